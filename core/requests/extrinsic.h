// The named methods of the switch, reached with opcode 13.
//
// A method is a row MOX_METHOD("Name", handler) in the .def file of the class that describes its parameters.
// A handler gets the operation: its method name, its input objects, and the list that result objects
// go to. Faults of the request's content become errors of the input object, with a success result; a
// failure is for faults of the call itself. Handlers run one at a time, under the global lock.
#pragma once

#include <span>
#include <string_view>

#include <mox/request.h>

#include "core/objects/instance.h"

extern "C" {

// Allocates a set of result objects: an empty, NULL-terminated array with room for count instances. The caller sets the
// set's own count. Returns 0, or -1 when memory is short.
int32_t mox_CreateObjArryInstance(MOX_ObjArray** out, int32_t count);

} // extern "C"

namespace mox {

struct ExtrinsicMethod {
    const char* name; // as clients write it, in any case
    MOX_ExtrinsicHandler* handler;
    const MOX_ClassId* parameters; // the class of its objects; callers need the right to it, whatever they send
};
extern const std::span<const ExtrinsicMethod> extrinsicMethods;
const ExtrinsicMethod* findMethod(const char* name); // NULL for none

MOX_Result mox_ExecuteExtrinsicOp(MOX_Session*, const uint8_t* targetWwn, MOX_Operation&);

// Appends a set of result objects, or a NULL-terminated list of them. The operation then owns it. The reply holds the
// result sets instead of the input objects.
void addResults(MOX_Operation&, MOX_ObjArray*);
void addResults(MOX_Operation&, MOX_InstanceList);
void addResult(MOX_Operation&, InstancePtr);

// The input object of a method that takes one.
struct MethodInput {
    MOX_Result result; // what the method returns when there is no object
    MOX_Instance* object = nullptr;
};

// Checks that the method has an input object of this class, or of one whose name begins like it. An object of another
// class gets an error, and the method's result is success.
MethodInput methodInput(MOX_Session*, MOX_Operation*, std::string_view className,
                        std::string_view foreignClass = "Invalid class name");

// For methods that use the first of any number of objects. If it is of another class, it gets an error with this
// opcode; with MOX_OP_NONE the error belongs to the object and not to the operation.
MethodInput firstInput(MOX_Session*, MOX_Operation*, std::string_view className, int32_t foreignOpcode = MOX_OP_NONE);

} // namespace mox
