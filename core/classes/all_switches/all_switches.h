// Lists over all logical switches: one object for each, which holds the switch's objects of another
// class.
//
// A request that is to run in several logical switches runs in one after the other, so that each call
// here sees one. Some of the other classes come from plug-in modules and may be missing.
#pragma once

#include <mox/class.h>

namespace mox {

// The last argument names the other class.
MOX_Result mox_EnumerateVfAllInstances(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                       MOX_InstanceList* out, const char* wrapped);
MOX_Result mox_EnumerateVfAllInstanceKeys(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                          MOX_InstanceList* out, const char* wrapped);
// Fills the objects that the outer one holds.
MOX_Result mox_GetVfAllInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& outer, const char* wrapped);

} // namespace mox
