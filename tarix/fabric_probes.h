// Tests of the fabric: ping, path trace, and a request for information to the other end of a link.
#pragma once

#include <cstdint>

#include "tarix/records.h"

extern "C" {

struct FcPingRequest {
    enum Flag : uint32_t {
        SEND_FRAMES = 0x10, // without it only the zoning is checked
        BETWEEN_PORTS = 0x20,
        DESTINATION_BY_WWN = 0x40,
        TO_PORT = 0x100,
        TO_SWITCH = 0x300,
    };

    uint8_t sourceWwn[8];
    int32_t sourceId;
    uint8_t reserved12[4];
    uint8_t destinationWwn[8];
    int32_t destinationId;
    int32_t destinationDomain;
    uint32_t flags;
    uint8_t reserved36[53];
};

struct FcPingStatistics {
    uint8_t reserved0[4];
    int32_t sent;
    int32_t received;
    int32_t rejected;
    int32_t timedOut;
    int32_t shortest; // round trips
    int32_t longest;
    int32_t average;
};

struct FcPingReply {
    enum Zoning : uint16_t { ZONED = 0x1 };

    uint8_t reserved0[2];
    uint16_t zoning;
    FcPingStatistics source;
    FcPingStatistics destination;
};

enum FcPingCode : int32_t { FCPING_BAD_SOURCE = -2, FCPING_BAD_DESTINATION = -3 };
[[nodiscard]] int fcPingCommand(const FcPingRequest*, FcPingReply*); // 0 ok

struct PathInfoRequest {
    enum Flag : uint32_t { WAY_BACK = 0x1, FABRIC_GIVEN = 0x100 };

    int32_t domain = 0;
    int32_t fabricId = -1; // -1 for none, as in the next two
    int32_t sourcePort = -1;
    int32_t destinationPort = -1;
    uint8_t reserved16[12]{};
    int32_t hopLimit = 25;
    uint32_t flags = 0;
    int32_t timeout = 11000;
    uint8_t reserved40[8]{};
};
static_assert(sizeof(PathInfoRequest) == 48);

// The reply is a frame, big-endian: {uint32 pathReplyMark, at 8 int16 total length, at 15 uint8 header length}, then
// for each hop {uint16 pathHopRecord, uint16 length, int16 domain, in port, out port, uint16 bandwidth, more to come,
// int16 cost, at 24 a name}. Anything else is an error text.
constexpr uint32_t pathReplyMark = 0xe1000000;
constexpr uint16_t pathHopRecord = 1;
[[nodiscard]] int msEstimatePathInfoSize(const PathInfoRequest*);
// `size` is the size of the buffer on entry and the length of the reply on return. 0 ok.
[[nodiscard]] int pathinfoCLI(const PathInfoRequest*, int requestSize, void* reply, int* size);

// Updates the PeerRecord of the port; 0 ok. The handle is that of SwitchInstance::peerHandle.
[[nodiscard]] int fportGetPeerInfoDirect(int32_t peerHandle, int port);

} // extern "C"
