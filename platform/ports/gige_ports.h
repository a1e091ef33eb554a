// The GigE ports of the current logical switch. They are on its extension blades.
#pragma once

#include <string>
#include <vector>

#include "platform/result.h"
#include "tarix/records.h"

namespace mox {

struct GigePort {
    int32_t index; // user port number among the GigE ports
    int32_t slot;
    int32_t port; // within the slot
};

// Returns the record of a GE port, or NULL when there is none of this user port number in the logical switch.
const GePortRecord* findGePort(int32_t port);

// Returns the ports that exist and are enabled, sorted by index.
std::vector<GigePort> gigePorts();

// Returns "ge5" for port 5, or "xge2" for the 10G port 12 of a blade that numbers those separately. The capabilities
// are the words of fportGetGeCapBm, or NULL.
std::string getGigePortname(int32_t slot, int32_t port, const uint32_t* capabilities);

// The kind of a port in the extension manager's numbering.
enum EsmPortKind : int32_t { ESM_GE_PORT = 2, ESM_LAN_PORT = 8, ESM_XGE_PORT = 1024 };
int32_t get_esm_port_type_from_slot_port(int32_t slot, int32_t port);

} // namespace mox
