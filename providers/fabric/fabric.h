// What other families use of the fabric's classes.
#pragma once

#include <mox/instance.h>

namespace mox {

// Lists what is attached to an FC port of this switch, as objects of Zorvant_Node: its devices, or the switch at the
// other end of its link. Failures are reported on the port's object; there may be no list then.
MOX_Result mox_GetConnectedNode(MOX_Session*, const uint8_t* targetWwn, MOX_Instance* port, const uint8_t portWwn[8],
                                MOX_InstanceList* out);

} // namespace mox
