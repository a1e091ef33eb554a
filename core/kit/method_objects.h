// For extrinsic methods that handle each of their input objects, or that answer with one status text.
//
//   constexpr MethodObjects inputs{.className = "Zorvant_PortOperation"};
//
//   InstanceList results;
//   if (forEachInput(session, operation, inputs, [&](const ObjectRequest& request) { results.add(...); }))
//       addResults(*operation, results.release());
//   return success();
#pragma once

#include <functional>

#include "core/requests/extrinsic.h"
#include "core/kit/provider.h"
#include "platform/text/words.h"

namespace mox {

enum class Then { Stop, GoOn };
enum class IfNull { Fail, Stop, Skip }; // the failure is MOX_INVALID_PARAMETER, "Null object passed"

// Which objects a method takes, and what happens when it gets others.
struct MethodObjects {
    const char* className;
    Match match = Match::Leading;
    const char* foreignText = "Invalid class name"; // error for an object of another class (MOX_INVALID_CLASS)
    int32_t foreignOpcode = MOX_OP_NONE;            // of that error; with MOX_OP_NONE it belongs to the object itself
    Then afterForeign = Then::Stop;
    Then afterRefusal = Then::Stop; // when the handler has called refuse()
    IfNull ifNull = IfNull::Fail;
    int32_t opcode = MOX_OP_EXTRINSIC; // of the errors with which the handler refuses an object
};

// Calls the handler for each object in order. Returns false when the loop stopped early. Failures are thrown.
bool forEachInput(MOX_Session*, MOX_Operation*, const MethodObjects&, const std::function<void(const ObjectRequest&)>&);

// The class of a method's only input object, and the texts that refuse any other input.
struct SoleInput {
    const char* className;
    const char* foreignText = "Invalid class name";
    const char* tooManyText = "Invalid no. of objects";
    const char* nullText = "Null object passed";
};

// Calls the handler with the input object. A method without an input object does nothing and succeeds.
MOX_Result withSoleInput(MOX_Session*, MOX_Operation*, const SoleInput&,
                         const std::function<void(const ObjectRequest&)>&);

// Adds a result object that has this one property.
void addStatusResult(MOX_Session*, const uint8_t* targetWwn, MOX_Operation&, const MOX_ClassId&,
                     const MOX_PropertyDesc&, std::string_view text);

// A copy of an input object, for the results.
inline InstancePtr cloneOf(const ObjectRequest& request)
{
    MOX_Instance* clone = nullptr;
    check(MOX_CloneObject(request.session, &clone, &request.instance));
    return InstancePtr(clone);
}

} // namespace mox
