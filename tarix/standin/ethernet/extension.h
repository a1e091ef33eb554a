// Extension ports, which carry Fibre Channel over IP.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tarix/esm.h"
#include "tarix/esm_ip.h"
#include "tarix/ge_state.h"
#include "tarix/standin/model.h"

namespace tarix {

constexpr int dataProcessorsPerSlot = 2;

// Part of the model.
struct Extension {
    std::vector<EsmPortConfig> ports;
    std::map<int, GePort> lanPorts; // indexed by user port; internal ports that only the extension manager knows
    std::vector<esm_ipaddr_rec> interfaces;
    std::vector<esm_iproute_rec> routes;      // the static ones; each interface adds a route to its network
    std::map<std::string, uint32_t> pathMtus; // indexed by the addresses that answer a probe
    EsmPathProbe lastProbe{};
};

// Part of a GE port.
struct GeLink {
    bool cabled = false;
    bool disabled = false;
    bool persistentlyDisabled = false;
    GeCounters counters{};
};

const GePort* findExtensionPort(int port); // GE or LAN
bool isGePortOnline(int port);             // GE or LAN
int resetGePort(int port);                 // restores the factory settings
void updateGeLink(int port);               // shows the state of a GE port in its record

std::string& lastEsmText(); // what esm_lasterr tells this thread

// For functions of the extension manager to return: a failure code. The text becomes that of the last failure.
int esmRefusal(const std::string& text);

} // namespace tarix
