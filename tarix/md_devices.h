// Devices that the monitoring suite looks after: those that log in at several ports, and those in quarantine.
#pragma once

#include "tarix/md_dashboard.h"
#include "tarix/port_health.h"

extern "C" {

// The daemon's records as they came, from malloc, big-endian and one after the other: node WWN, number of ports (4
// bytes), state (4), 2 unused bytes, and for each port its logins (2) and its user port (2). The first is the master.
[[nodiscard]] int devLoginShow(int32_t* count, int32_t* size, void** records); // 0 or an MdCode
[[nodiscard]] int devLoginRebalance(const char* nodeWwn);                      // the same
extern const StringMap mdRestDevLogin[];                                       // the states

void getSlotPortName_r(int port, char* text, int size); // empty: no such port

struct AgAVQDeviceRecord {
    uint32_t portId;
    uint8_t portWwn[8];
    uint32_t userPort;
};
[[nodiscard]] int agGetAllAVQDevice(AgAVQDeviceRecord** out); // how many, from malloc; negative: failure

// A line from malloc, "<label>: <alias> <alias>" and two closing characters. Negative: the device has no alias.
[[nodiscard]] int zoneAliasShow(const AVQDeviceRecord*, int, char** text);

} // extern "C"
