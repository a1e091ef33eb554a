// GigE ports of the current logical switch: those of its extension blades.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/result.h"

namespace mox {

struct GigePort {
    int32_t index; // user port number among the GigE ports
    int32_t slot;
    int32_t port; // within the slot
};

// Those that are there and enabled, in the order of their indexes.
std::vector<GigePort> gigePorts();

// "ge5", or "xge2" for the 10G port 12 of a blade that counts those apart. capabilities: the words
// of fportGetGeCapBm, or NULL.
std::string getGigePortname(int32_t slot, int32_t port, const uint32_t* capabilities);

// The kind of port that the extension manager takes for a slot's port.
enum EsmPortKind : int32_t { ESM_GE_PORT = 2, ESM_LAN_PORT = 8, ESM_XGE_PORT = 1024 };
int32_t get_esm_port_type_from_slot_port(int32_t slot, int32_t port);

} // namespace mox
