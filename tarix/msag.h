// The Access Gateways that are registered with the management server of the fabric. The server's answer is one block:
// first an MsGatewayList, then each gateway with its lists behind it. Offsets are in bytes.
#pragma once

#include <cstdint>

extern "C" {

struct MsGatewayFPort {
    uint32_t address;
    int32_t port;
    uint8_t portWwn[8];
};

// An Access Gateway that is connected through another one. The next entry begins where the text ends.
struct MsGatewayEdge {
    char name[256];
    uint8_t wwn[8];
    int32_t linksSize; // of the text, in units of 8 bytes
    char links[8];
};

struct MsGateway {
    enum Connectivity : int32_t { REMOTE = 0, LOCAL = 1 }; // any other: both
    struct List {
        int32_t offset; // from the start of the gateway
        int32_t isPresent;
    };

    char name[256];
    uint8_t wwn[8];
    uint8_t hasIpv4;
    char ipv4[255]; // this and ipv6 can begin with "http://"
    uint8_t hasIpv6;
    char ipv6[255];
    char firmware[292];
    int32_t switchType; // 0: unknown
    int32_t ports;
    int32_t fPorts;
    int32_t nPorts;
    int32_t nPortAddressCount;
    int32_t fPortEntryCount;
    int32_t connectivity;
    int32_t isEdge;
    int32_t edgeCount;
    List nPortAddresses; // each a uint32_t
    List fPortEntries;
    List edges;
};
constexpr int32_t msGatewayEdgeGap = 4; // unused bytes between the lists and the next gateway, for each edge entry

struct MsGatewayList {
    int32_t count;
    int32_t gateways; // the offset of the first one from the start of the block
    int32_t isPresent;
};

enum MsGatewaySelector : int32_t { MS_FABRIC_GATEWAYS = 0, MS_EDGE_GATEWAYS = 1 };

// 0 ok; the caller frees the block.
[[nodiscard]] int msag_get_gaginfo(MsGatewayList** list, int selector);

} // extern "C"
