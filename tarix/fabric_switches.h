// Information about the switches in the fabric of the current logical switch, including this one.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int domainReachable(int domain); // 0: it is not

// 0, or negative when there is no such switch.
[[nodiscard]] int essGetChassisWwn(int domain, uint8_t wwn[8], int);
[[nodiscard]] int essGetChassisName(int domain, char name[32], int);
[[nodiscard]] int fabGetModelRevPlusFlags(int domain, int* model, int* revision, int* flags);

struct SwitchAddresses {
    uint32_t ipv4; // its first byte is the most significant
    uint8_t ipv6[16];
};
enum SwitchInterface : int32_t { SWITCH_ETHERNET = 0, SWITCH_IP_OVER_FC = 1 };
[[nodiscard]] int fabGetIpAddr2(int domain, int interface, SwitchAddresses*); // 0 ok
uint32_t fabGetIpAddr(int domain, int interface);                             // all bits set: not known

// Items of essQueryVendUniqCap whose value is a text. For these, domain 0 means this switch.
enum SwitchItem : int32_t { ESS_FIRMWARE = 47, ESS_SERIAL_NUMBER = 51 };
constexpr int ESS_NOT_SUPPORTED = -1002;

// Sends a request to the controller of a domain. The caller frees the reply, which may be NULL. 0 ok.
enum SapiCommand : int32_t { SAPI_ALL_ATTACHED_PORTS = 0x818, SAPI_XDR_QUERY = 0x1000 };
constexpr int SAPI_NO_ANSWER = 0xff1000;
[[nodiscard]] int sapi_TxHandler(int, int destination, int command, const void* request, int length, int, int,
                                 char** reply, int* replyLength, int flags, int, int, const char* user);

} // extern "C"
