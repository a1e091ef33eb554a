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
int fportGetTInfo(SwitchHandle, int master, TrunkEntry members[trunkEntryLimit], int* count);
int fportTrunkable(SwitchHandle, int port);  // not 0: the port can trunk
int fportGetTMaster(SwitchHandle, int port); // -1: the port is in no such trunk

// The same of a trunk of F-ports.
int getTrunkInfo(int master, TrunkInfo*);
int fportGetTFMaster(SwitchHandle, int port);

// A trunk area gives its ports one index, and a logical port that stands for them.
int trunkAreaValid(int port);       // 0: the port is in none
int getTrunkAreaFromPort(int port); // the area's index; negative: none
int getIndexFromBoundPort(int port, int);
int getBoundPortFromIndex(int index, int, int which); // 0: the master port, 1: the logical port; negative: none
int getLgcPortFromPort(int port);                     // negative: none

} // extern "C"
