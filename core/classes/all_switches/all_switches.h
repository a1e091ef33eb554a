// Classes that list the objects of another class on all logical switches. Each of their own objects stands for one
// switch and holds that switch's objects of the other class.
//
// A request for several logical switches runs on one after the other, so a call here sees only one. The other class may
// come from a plug-in module and be missing.
#pragma once

#include <mox/class.h>

namespace mox {

// The last argument names the other class.
MOX_Result mox_EnumerateVfAllInstances(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                       MOX_InstanceList* out, const char* wrapped);
MOX_Result mox_EnumerateVfAllInstanceKeys(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                          MOX_InstanceList* out, const char* wrapped);
// Fills the objects that the outer object holds.
MOX_Result mox_GetVfAllInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance& outer, const char* wrapped);

} // namespace mox
