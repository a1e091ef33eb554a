// What other families use of the fabric's classes.
#pragma once

#include <string>

#include <mox/instance.h>

namespace mox {

// What is attached to an FC port of this switch, as objects of Zorvant_Node: its devices, or the switch at the other
// end of its link. What is wrong becomes an error of the port's object; there may be no list then.
MOX_Result mox_GetConnectedNode(MOX_Session*, const uint8_t* targetWwn, MOX_Instance* port, const uint8_t portWwn[8],
                                MOX_InstanceList* out);

// "192.0.2.1", from the most significant byte down.
std::string getIPAddrFromInt(uint32_t address);

} // namespace mox
