// The channel between the control processors.
#pragma once

#include <cstdint>

extern "C" {

enum NodeRole : uint32_t { ACTIVE_NODE = 0x10001, STANDBY_NODE = 0x10002 };
[[nodiscard]] int get_nodeid(uint32_t role);
uint32_t get_nodeip(int node, int otherNode); // the IPv4 address of `node` on the link to the other one; 0: none

struct IscRegistration {
    char facility[16];
    char instance[20];
    char name[24];
    int32_t kind;
};

struct IscRequest {
    uint32_t type;
    uint8_t reserved4[4];
    uint32_t operation; // only for services with several operations of a type
    uint32_t length;
    uint8_t reserved16[4];
    const void* data;
};

struct IscResponse {
    uint8_t reserved0[8];
    int32_t status;  // the result of the service on the other control processor
    uint32_t length; // the size of the buffer
    uint8_t reserved16[4];
    void* data;
};

// How long to wait for the reply, and where it goes.
struct IscWait {
    uint32_t seconds;
    uint8_t reserved4[4];
    IscResponse* response;
};

[[nodiscard]] int isc_register(int service, const IscRegistration*, int); // a handle; negative on failure, as the next
[[nodiscard]] int isc_send_request(int handle, const IscRequest*, const IscWait*);
void isc_unregister(int handle);

} // extern "C"
