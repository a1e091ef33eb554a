// The fabric traffic controller of an Access Gateway: the congestion of its ports and the signals for it.
#pragma once

#include "tarix/ftc.h"

extern "C" {

enum FtcCapability : uint32_t { FTC_WARNING = 1, FTC_WARNING_AND_ALARM = 2, FTC_CAPABILITY_BITS = 0xf };
enum FtcScale : uint16_t { FTC_SECONDS = 1, FTC_MILLISECONDS, FTC_MICROSECONDS, FTC_NANOSECONDS };

struct FtcAgFportEntry {
    int32_t port;
    int32_t mappedNPort;
    uint32_t edcOwner; // the FC address that has exchanged diagnostic capabilities; 0: none
    uint8_t reserved12[8];
    FtcSignals nPortSignals;
    uint8_t reserved36[8];
    FtcLinkFaults nPortFaults;
    uint32_t congestion; // FtcDeviceEntry::Congestion
    uint8_t reserved60[8];
    FtcSignals appliedSignals;
    uint8_t reserved84[8];
    FtcLinkFaults fPortFaults;
    uint8_t reserved104[20];
    FtcSignals fPortSignals;
    uint8_t reserved140[12];
};

struct FtcAgNportEntry {
    enum Flag : uint32_t { NEIGHBOUR_NOTIFIES = 0x1 };

    int32_t port;
    uint32_t portId;
    uint8_t reserved8[4];
    uint32_t flags;
};

// These return the number of entries, or a negative code. The caller frees the arrays.
[[nodiscard]] int ftcLibGetAgFportEntries(FtcAgFportEntry** out, int* count);
[[nodiscard]] int ftcLibGetAgNportEntries(FtcAgNportEntry** out, int* count);
[[nodiscard]] int ftcLibGetAgFportEntryByPortIndex(int port, FtcAgFportEntry*, int* unused);
[[nodiscard]] int ftcLibGetAgNportEntryByPortIndex(int port, FtcAgNportEntry*, int* unused);

} // extern "C"
