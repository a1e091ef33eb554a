// Routing in the fabric.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int fspfClearDb(void);

// The links between switches as lines of six numbers, "%d,%d,%d,%d,%d,%d": domain and
// neighbour's domain, port and neighbour's port, cost, speed.
[[nodiscard]] int fspfGetTopoSize(void);                             // bytes with the NUL; below 1: there are no links
[[nodiscard]] int fspfGetTopology(char* text, int size, int* links); // returns and stores the number of links

enum FspfCode : int32_t {
    FSPF_NOT_ACTIVE = -3,
    FSPF_NO_MEMORY = 1,
    FSPF_API_ERROR = 2,
    FSPF_NO_DATA = 4,
    FSPF_BAD_DOMAIN = 5,
    FSPF_UNREACHABLE = 6,
    FSPF_NO_ROUTES = 7,
    FSPF_OWN_DOMAIN = 8,
};

// In all bitmaps, element n is bit n % 32 of word n / 32.
using DomainBitmap = uint32_t[8];
[[nodiscard]] int getLogicalDomainBitmap(DomainBitmap); // the translate domains of this switch's router; 0 ok

[[nodiscard]] int fspfGetPathCount(int domain, uint32_t* count); // 0 ok

struct FspfDomain {
    int32_t records; // the length of the array, in its first record only
    uint32_t domain;
    uint32_t outPortCount;
    uint32_t pathCount;
    uint32_t metric;
    uint32_t outPorts[15];
};
constexpr int FSPF_ALL_DOMAINS = -1;
[[nodiscard]] int fspfGetTopoDomainsInfo(int domain, FspfDomain** out); // 0 or an FspfCode; the array comes from malloc

struct FspfRoutes {
    struct Route {
        uint32_t outPort;
        uint32_t inPorts[58]; // a bitmap
    };
    uint32_t domain;
    uint32_t hops;
    uint32_t count;
    Route routes[16];
};

// 0 or an FspfCode; the caller frees the area.
[[nodiscard]] int fspfGetTopoDomRoutes(int domain, FspfRoutes*, void** workArea);

struct FspfErrors {
    uint32_t hasReport;
    uint8_t reserved4[4];
    uint32_t domainsLeft; // not 0: the report is not complete
    DomainBitmap unreachable;
    DomainBitmap nonRouting;
    DomainBitmap logicalIslRestricted;
    uint8_t reserved108[148];
};
[[nodiscard]] int fspfGetTopologyErrors(FspfErrors*); // 0 or an FspfCode

} // extern "C"
