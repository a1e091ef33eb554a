// Devices in the monitoring suite: devices with logins at several ports, and quarantined devices.
#pragma once

#include "tarix/md_dashboard.h"
#include "tarix/port_health.h"

extern "C" {

// Stores the daemon's big-endian records, for the caller to free. A record has the node WWN, the number of ports (4
// bytes), the state (4 bytes), 2 unused bytes, then for each port the number of logins (2 bytes) and the user port (2
// bytes). The first port is the master.
[[nodiscard]] int devLoginShow(int32_t* count, int32_t* unused, void** records); // 0 or an MdCode
[[nodiscard]] int devLoginRebalance(const char* nodeWwn);                        // the same
extern const StringMap mdRestDevLogin[];                                         // the states

void getSlotPortName_r(int port, char* text, int size); // empty: no such port

struct AgAVQDeviceRecord {
    uint32_t portId;
    uint8_t portWwn[8];
    uint32_t userPort;
    uint8_t reserved16[4];
};

// Stores the devices, for the caller to free, and returns their number; negative on failure.
[[nodiscard]] int agGetAllAVQDevice(AgAVQDeviceRecord** out);

// Stores a line "<label>: <alias> <alias>" with two more characters at its end, for the caller to free. Negative when
// the device has no alias.
[[nodiscard]] int zoneAliasShow(const AVQDeviceRecord*, int, char** text);

} // extern "C"
