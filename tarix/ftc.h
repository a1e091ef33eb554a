// The fabric traffic controller: the notifications and congestion signals that attached devices use (FC-LS-5).
#pragma once

#include <cstdint>

extern "C" {

struct FtcSignal {
    uint32_t capability; // low four bits: 1 warning, 2 warning and alarm
    uint16_t cycle;
    uint16_t scale; // 1 seconds to 4 nanoseconds
};

struct FtcSignals {
    FtcSignal tx;
    FtcSignal rx;
};

struct FtcLinkFaults {
    uint32_t degradeActivate;
    uint32_t degradeDeactivate;
    uint32_t fecDegradeInterval;
};

struct FtcNotifications {
    uint32_t sent;
    uint32_t received;
};

struct FtcDeviceEntry {
    enum Registration : uint32_t {
        FPIN_LINK_INTEGRITY = 0x80000000,
        FPIN_DELIVERY = 0x40000000,
        FPIN_PEER_CONGESTION = 0x20000000,
        FPIN_CONGESTION = 0x10000000,
        PMN_DECOMMISSION = 0x02000000,
        PMN_RECOMMISSION = 0x01000000,
        PMN_FCSB_PORT_ID = 0x00800000,
    };
    enum Congestion : uint32_t { LOST_CREDIT = 0x20000000, CREDIT_STALL = 0x10000000, OVERSUBSCRIBED = 0x08000000 };

    uint32_t portId;
    uint32_t edcOwner; // 0: no capabilities were exchanged
    uint8_t nPortWwn[8];
    uint8_t fPortWwn[8];
    int32_t portIndex;
    uint32_t registrations;
    FtcNotifications linkIntegrity;
    FtcNotifications peerCongestion;
    FtcNotifications congestion;
    FtcNotifications delivery;
    uint8_t reserved64[8];
    FtcSignals nPortSignals;
    uint8_t reserved88[8];
    FtcLinkFaults nPortFaults;
    uint32_t congestionStates;
    uint8_t reserved112[8];
    FtcSignals appliedSignals;
    uint8_t reserved136[8];
    FtcLinkFaults fPortFaults;
    uint8_t reserved156[20];
    FtcSignals fPortSignals;
    uint8_t reserved192[12];
};
static_assert(sizeof(FtcDeviceEntry) == 204);

// The number of entries; negative on failure. The array comes from malloc.
[[nodiscard]] int ftcLibGetAllEntries(FtcDeviceEntry** out, uint32_t*);
[[nodiscard]] int ftcLibGetOneEntryByPortID(uint32_t portId, FtcDeviceEntry*, uint32_t*);

} // extern "C"
