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

// Calls the visitor for each of them, up to the first failure.
struct GigeWalk {
    MOX_Result result;
    int32_t visited; // successful calls
};
GigeWalk for_each_GigE_port(const std::function<MOX_Result(const GigePort&)>& visitor);

// The next one that can carry tunnels of the extension service; -1: none. Start with -1.
int32_t getNextGigePort(int32_t previous);

// "ge5", or "xge2" for the 10G port 12 of a blade that counts those apart. capabilities: the words
// of fportGetGeCapBm, or NULL.
std::string getGigePortname(int32_t slot, int32_t port, const uint32_t* capabilities);

// The kind of port that the extension manager takes for a slot's port.
enum EsmPortKind : int32_t { ESM_GE_PORT = 2, ESM_LAN_PORT = 8, ESM_XGE_PORT = 1024 };
int32_t get_esm_port_type_from_slot_port(int32_t slot, int32_t port);

// Of the control processor's management interface 0, 1 or 3; nothing when it cannot be asked.
std::optional<uint32_t> mox_getEthernetPortLinkState(int32_t interface); // not 0: the link is up
std::optional<uint32_t> mox_getEthernetPortLinkSpeed(int32_t interface); // Mbit/s

} // namespace mox
