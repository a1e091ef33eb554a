// Ports that carry Fibre Channel over IP.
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
    std::map<int, GePort> lanPorts; // by user port; inside their blade, and known to the extension manager alone
    std::vector<esm_ipaddr_rec> interfaces;
    std::vector<esm_iproute_rec> routes;      // the static ones; each interface brings that to its own network
    std::map<std::string, uint32_t> pathMtus; // by the addresses that answer a probe
    EsmPathProbe lastProbe;
    std::string error; // text of the last failure
};

// Part of a GE port.
struct GeLink {
    bool cabled = false;
    bool disabled = false;
    bool persistentlyDisabled = false;
    GeCounters counters{};
};

const GePort* findExtensionPort(int port); // GE or LAN
bool isGePortOnline(int port);
int resetGePort(int port); // to the settings that it was delivered with

// For the extension manager's functions to return: a code, with the text as the last failure.
int esmRefusal(const std::string& text);

} // namespace tarix
