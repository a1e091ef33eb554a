// The Access Gateways that are registered with the management server of the fabric.
#pragma once

#include <cstdint>

extern "C" {

struct MsGatewayFPort {
    uint32_t address;
    int32_t port;
    uint8_t portWwn[8];
};

// An Access Gateway that is connected through another one.
struct MsGatewayEdge {
    char name[256];
    uint8_t wwn[8];
    char links[560];
};

struct MsGateway {
    enum Connectivity : int32_t { REMOTE = 0, LOCAL = 1 }; // any other: both

    char name[256];
    uint8_t wwn[8];
    char ipv4[256]; // empty: none; this and ipv6 can begin with "http://"
    char ipv6[256];
    char firmware[292];
    int32_t switchType; // 0: unknown
    int32_t ports;
    int32_t fPorts;
    int32_t nPorts;
    int32_t connectivity;
    int32_t isEdge;

    int32_t nPortAddressCount;
    uint32_t nPortAddresses[64];
    int32_t fPortEntryCount;
    MsGatewayFPort fPortEntries[256];
    int32_t edgeCount;
    MsGatewayEdge edges[16];
};

struct MsGatewayList {
    int32_t count;
    MsGateway* gateways;
};

enum MsGatewaySelector : int32_t { MS_FABRIC_GATEWAYS = 0, MS_EDGE_GATEWAYS = 1 };

// 0 ok; the caller frees the list, a single block.
[[nodiscard]] int msag_get_gaginfo(MsGatewayList** list, int selector);

} // extern "C"
