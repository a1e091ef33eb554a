// What other families use of Access Gateway and virtual fabrics: showing an FC port as an N-port or an F-port.
//
//   auto object = newObject(session, targetWwn, ZORVANT_AGNPORT_ID);
//   check(MOX_AddAllProperties(session, object.get()));
//   auto* filled = object.get();
//   check(mox_GetAGNPortObject(session, &filled, port));
#pragma once

#include <mox/ag_vf.h>
#include <mox/classes/ag_vf_gateway.h>
