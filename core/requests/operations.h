// Operations, as the core itself uses them.
#pragma once

#include "core/objects/instance.h"

namespace mox {

// "method not supported": of the operations on one object and the plain enumerations, and of the
// association operations and Rename.
extern const mox_obj_err_t methodNotSupported;
extern const mox_obj_err_t associationNotSupported;

// A request that holds one operation on the given objects, which it does not own.
MOX_Request mox_CreateRequest(int32_t opcode, MOX_InstanceList objects, int32_t count);

// Runs one operation on one object at another switch. With a list the answer's objects go there,
// else the object itself becomes the answer.
MOX_Result mox_ProcessRemoteReq(MOX_Session*, const uint8_t* targetWwn, int32_t opcode, MOX_Instance&,
                                MOX_InstanceList* out);

} // namespace mox
