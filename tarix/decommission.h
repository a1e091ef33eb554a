// Taking the four ports of a QSFP out of service; for one port see portDecommissionRequest.
#pragma once

#include <cstdint>

extern "C" {

constexpr int portsOfQsfp = 4;

struct QsfpDecommissionReply {
    struct {
        int32_t port;
        int32_t code;
    } members[portsOfQsfp];
};

constexpr int QSFP_MEMBERS_FAILED = -1;

// 0, QSFP_MEMBERS_FAILED, or another code when nothing was done.
[[nodiscard]] int portDecommissionQsfpRequest(int port, int, int, QsfpDecommissionReply*);

const char* portDecommissionErrorStr(int code);

} // extern "C"
