// The management addresses: of the switch, its control processors and its IP-over-FC interfaces.
#pragma once

#include <cstdint>

#include <sys/socket.h>

extern "C" {

enum ipAdmInterface : int32_t { IPADM_ETHERNET = 0, IPADM_IPFC = 1 };
enum ipAdmOwner : int32_t { IPADM_SWITCH = 0, IPADM_CP = 1, IPADM_BLADE = 2 };

enum ipAdmFlag : uint32_t {
    IPADM_NO_ADDRESS = 0x1, // not set; also of a gateway
    IPADM_NO_PREFIX = 0x2,
    IPADM_STATEFUL = 0x10,       // by DHCPv6
    IPADM_STATIC_GATEWAY = 0x20, // IPv6
    IPADM_TENTATIVE = 0x4000000,
    IPADM_DEPRECATED = 0x8000000,
    IPADM_STATELESS = 0x10000000, // by autoconfiguration; of a gateway: learned
};

struct ipAdmLocalAddrId {
    int32_t interface;     // ipAdmInterface; of a blade: 0 eth0, 1 eth1
    int32_t logicalSwitch; // of an IPFC interface
    int32_t ownerKind;     // ipAdmOwner
    int32_t owner;         // a logical switch, the number of a control processor, or the slot of a blade
    int32_t family;        // AF_INET or AF_INET6
};

struct ipAdmGwAddrId {
    int32_t ownerKind;
    int32_t owner;
    int32_t family;
};

constexpr int ipAdmLocalLimit = 79;
constexpr int ipAdmGatewayLimit = 26;

// The caller's table. The counts hold the room of the arrays on entry.
struct ipAdmAddrTable {
    // With either of the last two the platform configures IPv6 addresses itself.
    enum Flag : uint32_t { DHCP = 0x1, AUTOCONFIGURATION = 0x2, DHCPV6 = 0x4 };

    int32_t localCount;
    ipAdmLocalAddrId* localIds;
    sockaddr_storage* localAddrs;
    uint8_t* localPrefixes;
    uint32_t* localFlags;
    int32_t gwCount;
    ipAdmGwAddrId* gwIds;
    sockaddr_storage* gwAddrs;
    uint32_t* gwFlags;
    uint32_t flags;
};

// The identities of all slots, set or not; then the rest of the table for those identities.
[[nodiscard]] int ipAdmLocalAddrIdGet(ipAdmLocalAddrId*, int32_t* count);
[[nodiscard]] int ipAdmGwAddrIdGet(ipAdmGwAddrId*, int32_t* count);
[[nodiscard]] int ipAdmIpAddrGet(ipAdmAddrTable*);
[[nodiscard]] int ipAdmIpAddrSet(const ipAdmAddrTable*, int, int);
const char* ipadm_error_to_string(int status); // of the calls above

[[nodiscard]] int ipAdmIsSlotBased(void); // 0: a fixed-port switch

enum ipAdmDynamicDns : int { IPADM_DDNS_ON = 1, IPADM_DDNS_OFF = 2 };
[[nodiscard]] int ipAdmUpdateDNS(int change); // for IPv6; 0 on success

// Texts of IPv4 addresses and masks: 0 valid, -1 refused.
[[nodiscard]] int ipAdmAddrValid(const char* text, int);
[[nodiscard]] int ipAdmMaskValid(const char* text, int);
[[nodiscard]] int ipAdmMaskToPrefix(const char* mask, uint8_t* prefix);
[[nodiscard]] int ipAdmPrefixToMask(int prefix, char* mask, int size);

// The name of a logical switch. 0, or -3 when it had that name; -134: a port has it; else the reply
// says why.
struct SwitchNameRequest {
    char name[32];
};
struct SwitchNameReply {
    uint16_t code;    // 33: another logical switch has the name
    int32_t fabricId; // of that one
};
[[nodiscard]] int ipAdmSwitchNameSet(int logicalSwitch, const SwitchNameRequest*, SwitchNameReply*);
const char* mapErrorToStr(int code);                                        // of a reply
[[nodiscard]] int isSwnameDupPortname(const char* name, char message[256]); // not 0: names the port

} // extern "C"
