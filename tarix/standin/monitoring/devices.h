// Data about devices that only monitoring uses, and the incidents of their fabric.
#pragma once

#include <array>
#include <ctime>
#include <map>
#include <vector>

#include "tarix/appsrv_devices.h"
#include "tarix/ftc_gateway.h"
#include "tarix/standin/model.h"

namespace tarix {

// Part of a logical switch.
struct WatchedDevices {
    struct Logins {
        int16_t port;
        int16_t count;
    };

    std::map<Wwn, std::vector<Logins>> logins; // by node WWN; the master port comes first
    std::vector<AppServerDevice> applications;
};

// Part of a port of an Access Gateway.
struct PortSignalling {
    uint32_t congestion = 0;
    bool exchanged = false; // whether capabilities were exchanged with the device, or with the fabric
    FtcSignals signals{{FTC_WARNING_AND_ALARM, 100, FTC_MILLISECONDS}, {FTC_WARNING, 1, FTC_SECONDS}};
    FtcLinkFaults faults{40, 20, 1000};
};

// Part of a logical switch.
struct FabricIncidents {
    struct Incident {
        uint32_t count = 0;
        uint32_t port = 0; // port and time of the latest incident
        time_t time = 0;
    };

    Incident forcedDomainChange;
    Incident ePortOffline;
    Incident reconfiguration;
    std::array<uint32_t, 34> segmentations{}; // by slot: the fabric service has one for each reason
    uint32_t latestSegmentationSlot = 0;      // counted from 1
    Incident latestSegmentation;
};

} // namespace tarix
