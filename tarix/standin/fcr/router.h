// The FC router.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "tarix/isw_config.h"
#include "tarix/isw_fabrics.h"
#include "tarix/standin/model.h"

namespace tarix {

struct EdgeZone {
    std::string name;
    uint16_t fabricId;
    std::vector<Wwn> members;
};

// A device that is logged in to an edge fabric.
struct EdgeDevice {
    uint16_t fabricId;
    uint32_t address;
    Wwn nodeWwn;
};

struct Router {
    uint16_t state = 2;                  // 1 enabled, 2 disabled, 3 being disabled
    uint16_t backboneFabricId = 128;     // without a base switch; service.h has the one in use
    std::map<int, ExPortConfig> exPorts; // indexed by user port
    std::vector<IswRoute> routes;        // without what follows from the port; service.h has the ones in use
    std::vector<LsanTag> lsanTags{{LSAN_ENFORCE_TAG, "backup"}, {LSAN_SPEED_TAG, "fast"}};

    uint32_t lsanLimit = 3000;
    uint32_t shortestIfl = 0;
    uint32_t migration = 0;
    uint16_t persistentTranslateDomains = 1;
    std::map<int, std::string> aliases; // indexed by fabric
    std::vector<uint32_t> otherRouters; // their domains in the backbone fabric

    std::vector<EdgeZone> zones;
    std::map<Wwn, EdgeDevice> devices;                      // indexed by port WWN
    std::map<std::pair<uint16_t, Wwn>, int32_t> proxySlots; // indexed by importing fabric and port WWN
    std::vector<IswTranslateDomain> translateDomains;
    std::map<int, std::vector<IswStaleDomain>> staleDomains; // indexed by fabric
};

using RouterService = std::optional<Router>; // part of the model; empty where the hardware cannot route

} // namespace tarix
