// Trunks and trunk areas.
#pragma once

#include <cstdint>

#include "tarix/switch.h"

extern "C" {

struct TrunkEntry {
    int32_t port;
    int32_t deskew;
};

constexpr int trunkEntryLimit = 8;

struct TrunkInfo {
    TrunkEntry members[trunkEntryLimit];
    int32_t count; // can be larger than the array
};

constexpr int trunkTableSize = 64;

// Stores the members of the ISL trunk with this master, and their number.
[[nodiscard]] int fportGetTInfo(SwitchHandle, int master, TrunkEntry members[trunkTableSize], int* count);
[[nodiscard]] int fportTrunkable(SwitchHandle, int port);  // not 0: the port can trunk
[[nodiscard]] int fportGetTMaster(SwitchHandle, int port); // -1: the port belongs to no ISL trunk

// The same for F-port trunks.
[[nodiscard]] int getTrunkInfo(int master, TrunkInfo*);
[[nodiscard]] int fportGetTFMaster(SwitchHandle, int port);

// The ports of a trunk area share one index and are represented by a logical port.
[[nodiscard]] int trunkAreaValid(int port);       // 0: the port belongs to no trunk area
[[nodiscard]] int getTrunkAreaFromPort(int port); // the area's index; negative: none
[[nodiscard]] int getIndexFromBoundPort(int port, int);

// 0: the master port, 1: the logical port; negative: none.
[[nodiscard]] int getBoundPortFromIndex(int index, int, int which);

[[nodiscard]] int getLgcPortFromPort(int port); // negative: none

// Creates trunk areas and removes ports from them. Returns 0, possibly with a warning, or a code with an error.
enum TrunkAreaAction : int32_t { TRUNK_AREA_ENABLE = 1, TRUNK_AREA_DISABLE = 2, TRUNK_AREA_DISABLE_ALL = 3 };
constexpr int32_t TRUNK_AREA_WARNING = -149;
struct TrunkAreaNotice {
    int32_t code;
    int32_t details[4];
};
[[nodiscard]] int fswitchTrunkArea(SwitchHandle, int index, const int32_t* ports, int count, int action,
                                   TrunkAreaNotice* error, TrunkAreaNotice* warning, int);
void trunkAreaErrStr(char* text, int size, const TrunkAreaNotice*);

// The trunk that a port belongs to, and its load.
struct TrunkPerfRecord {
    enum Kind : uint32_t { ISL_TRUNK = 1, SINGLE_ISL = 2, F_PORT_TRUNK = 3, SINGLE_F_PORT = 4 };

    int32_t trunkPort;
    uint32_t trunkKind;
    TrunkEntry members[trunkEntryLimit]; // the master comes first
    int32_t memberCount;
    double bandwidth;
    double txPercentage;
    double rxPercentage;
    uint64_t txThroughput;
    uint64_t rxThroughput;
    double txrxPercentage;
    double capacity;
};
[[nodiscard]] int fabPortPerformance(int port, TrunkPerfRecord*); // 0 ok

// The first combines three bytes into an FC address. The second tells whether an Access Gateway is logged in at an
// address.
uint32_t fabGetID(const SwitchRecord*, uint8_t domain, uint8_t area, uint8_t last);
[[nodiscard]] int fswitchGetAGForPID(SwitchHandle, uint32_t address, int* isGateway);

} // extern "C"
