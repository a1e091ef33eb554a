// Checks of addresses and lists of ports, for front ends and other programs on the switch.
#pragma once

#include <mox/session.h>

#pragma GCC visibility push(default)
extern "C" {

// 1 for a valid text, else 0.
int32_t MOX_IsValidIPV4(const char* text);
int32_t MOX_IsValidIPV6AddressPrefix(const char* text, int32_t prefixRequired);
int32_t MOX_IsValidAddressPrefix(const char* text); // IPv4, or IPv6 with a prefix length

// Resolves a host name or an address. 0 on success, else the error code of the resolver, or -1 when it found no
// address.
int32_t MOX_IsValidAddress(const char* node);

// Checks the form of a host name: 4 to 63 characters without a blank. 0 when it is valid, else -1.
int32_t validateDNSName(const char* text);

// Tells whether an entry of an access list allows a client: 0 when it does, -1 when the entry is not an address. A zero
// byte in an IPv4 entry matches any value. An IPv6 entry may have a prefix length.
int32_t verify_ipaccess(const char* accessHost, const char* client);

// The management capabilities of the switch with this domain id. 0 when it has none, -1 when it does not answer.
int32_t MOX_GetRemoteCapability(int32_t domain, int32_t option);

// The items of a port list. The list and its texts belong to the caller of the parser.
struct MOX_QMTPortList {
    uint32_t capacity;
    uint32_t count;
    char* items[1]; // room for capacity items
};

// Splits "1/3-6,9" into "1/3", "1/4", "1/5", "1/6" and "9". How the items of a range are written depends on objectType,
// the type of the monitored objects. NULL when memory is short.
MOX_QMTPortList* MOXQMTPortListParser(const char* text, int32_t objectType, MOX_Session*);
int32_t MOXaddToPortlist(const char* item, MOX_QMTPortList**); // 0, or -1 when it was not added
void MOXFreeQMTPortList(MOX_QMTPortList**);

// The ports of a flow-monitoring request.
struct MOX_TQSlotRange {
    uint8_t slotStart;
    uint8_t slotStop;
    uint8_t portStart; // 255 in both: all ports of the slots
    uint8_t portStop;
};

struct MOX_TQIndexRange {
    uint8_t domain;
    uint8_t reserved;
    uint16_t indexStart; // 0xffff in both: all ports of the domain
    uint16_t indexStop;
};

struct MOX_TQPortSelection {
    union {
        MOX_TQSlotRange slotRanges[9];
        MOX_TQIndexRange indexRanges[6];
    };
    int32_t allPorts; // set to 1 for "*"; clear it before the call
};
static_assert(sizeof(MOX_TQPortSelection) == 40);

// Both return the number of ranges that they have stored. They end at the first invalid item.
int32_t MOX_TQSlotPortListParser(const char* text, MOX_TQPortSelection*);  // "1-2/3-7,4/*", "*"
int32_t MOX_TQIndexPortListParser(const char* text, MOX_TQPortSelection*); // "12-20", "3,12-20", "*"

} // extern "C"
#pragma GCC visibility pop
