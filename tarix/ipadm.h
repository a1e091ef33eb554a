// The management addresses: of the switch, its control processors and its IP-over-FC interfaces.
#pragma once

#include <cstdint>

#include <sys/socket.h>

extern "C" {

enum ipAdmInterface : int32_t { IPADM_ETHERNET = 0, IPADM_IPFC = 1 };
enum ipAdmOwner : int32_t { IPADM_SWITCH = 0, IPADM_CP = 1, IPADM_BLADE = 2 };

enum ipAdmFlag : uint32_t {
    IPADM_NO_ADDRESS = 0x1, // there is no address, or no gateway
    IPADM_NO_PREFIX = 0x2,
    IPADM_STATEFUL = 0x10,       // by DHCPv6
    IPADM_STATIC_GATEWAY = 0x20, // IPv6
    IPADM_TENTATIVE = 0x4000000,
    IPADM_DEPRECATED = 0x8000000,
    IPADM_STATELESS = 0x10000000, // an autoconfigured address, or a learned gateway
};

struct ipAdmLocalAddrId {
    uint8_t reserved0[8];
    int32_t interface;     // ipAdmInterface
    int32_t logicalSwitch; // of an IPADM_IPFC interface; of a blade: 0 eth0, 1 eth1
    int32_t ownerKind;     // ipAdmOwner
    int32_t owner;         // a logical switch, the number of a control processor, or the slot of a blade
    int32_t family;        // AF_INET or AF_INET6
    uint8_t reserved28[4];
};

struct ipAdmGwAddrId {
    int32_t ownerKind;
    int32_t owner;
    int32_t family;
    uint8_t reserved12[4];
};

constexpr int ipAdmLocalLimit = 79;
constexpr int ipAdmGatewayLimit = 26;

// A table whose arrays and areas belong to the caller. On entry the counts are the sizes of the arrays.
struct ipAdmAddrTable {
    using Area40 = uint8_t[140];
    using Area44 = uint8_t[384];

    // AUTOCONFIGURATION and DHCPV6 both mean that the switch gets IPv6 addresses by itself.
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
    Area40* reserved40;
    Area44* reserved44;
};

// First read the ids of all addresses and gateways, including unset ones. Then ipAdmIpAddrGet fills in the rest of the
// table.
[[nodiscard]] int ipAdmLocalAddrIdGet(ipAdmLocalAddrId*, int32_t* count);
[[nodiscard]] int ipAdmGwAddrIdGet(ipAdmGwAddrId*, int32_t* count);
[[nodiscard]] int ipAdmIpAddrGet(ipAdmAddrTable*);
[[nodiscard]] int ipAdmIpAddrSet(const ipAdmAddrTable*, int, int);
const char* ipadm_error_to_string(int status); // explains the codes of the functions above

[[nodiscard]] int ipAdmIsSlotBased(void); // 0: a fixed-port switch

enum ipAdmDynamicDns : int { IPADM_DDNS_ON = 1, IPADM_DDNS_OFF = 2 };
[[nodiscard]] int ipAdmUpdateDNS(int change); // for IPv6; 0 on success

// Texts of IPv4 addresses and masks: 0 valid, -1 refused.
[[nodiscard]] int ipAdmAddrValid(const char* text, int);
[[nodiscard]] int ipAdmMaskValid(const char* text, int);
[[nodiscard]] int ipAdmMaskToPrefix(const char* mask, uint8_t* prefix);
[[nodiscard]] int ipAdmPrefixToMask(int prefix, char* mask, int size);

// Names a logical switch. Returns 0, -3 when it already has this name, or -134 when a port has it. For other codes see
// the reply.
struct SwitchNameRequest {
    char name[32];
};
struct SwitchNameReply {
    uint8_t reserved0[2];
    uint16_t code;    // 33: another logical switch has the name
    int32_t fabricId; // the fabric id of that logical switch
    uint8_t reserved8[120];
};
[[nodiscard]] int ipAdmSwitchNameSet(int logicalSwitch, const SwitchNameRequest*, SwitchNameReply*);
const char* mapErrorToStr(int code); // explains SwitchNameReply::code

// Not 0: a port has this name; the message says which.
[[nodiscard]] int isSwnameDupPortname(const char* name, char message[256]);

} // extern "C"
