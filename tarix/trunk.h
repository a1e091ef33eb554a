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
    int32_t count; // may be larger
};

// Of the trunk between switches that a port leads: the first members, and how many there are.
[[nodiscard]] int fportGetTInfo(SwitchHandle, int master, TrunkEntry members[trunkEntryLimit], int* count);
[[nodiscard]] int fportTrunkable(SwitchHandle, int port);  // not 0: the port can trunk
[[nodiscard]] int fportGetTMaster(SwitchHandle, int port); // -1: the port is in no such trunk

// The same of a trunk of F-ports.
[[nodiscard]] int getTrunkInfo(int master, TrunkInfo*);
[[nodiscard]] int fportGetTFMaster(SwitchHandle, int port);

// A trunk area gives its ports one index, and a logical port that stands for them.
[[nodiscard]] int trunkAreaValid(int port);       // 0: the port is in none
[[nodiscard]] int getTrunkAreaFromPort(int port); // the area's index; negative: none
[[nodiscard]] int getIndexFromBoundPort(int port, int);
[[nodiscard]] int getBoundPortFromIndex(int index, int,
                                        int which); // 0: the master port, 1: the logical port; negative: none
[[nodiscard]] int getLgcPortFromPort(int port);     // negative: none

// Makes trunk areas and takes ports out of them. 0, or a code with the error; a success may come with a warning.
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

// The FC address that the three bytes make, and whether an Access Gateway is logged in at one.
uint32_t fabGetID(const SwitchRecord*, uint8_t domain, uint8_t area, uint8_t last);
[[nodiscard]] int fswitchGetAGForPID(SwitchHandle, uint32_t address, int* isGateway);

} // extern "C"
