// Operations, as the core itself uses them.
#pragma once

#include "core/objects/instance.h"

namespace mox {

// "method not supported". The first is for operations on one object and plain enumerations, the second for operations
// on associations and for Rename.
extern const mox_obj_err_t methodNotSupported;
extern const mox_obj_err_t associationNotSupported;

// Makes a request that holds one operation on the given objects. The request does not own them.
MOX_Request mox_CreateRequest(int32_t opcode, MOX_InstanceList objects, int32_t count);

// Runs one operation on one object at another switch. With a list, the answer's objects go into it; without one, the
// answer replaces the object's contents.
MOX_Result mox_ProcessRemoteReq(MOX_Session*, const uint8_t* targetWwn, int32_t opcode, MOX_Instance&,
                                MOX_InstanceList* out);

} // namespace mox
