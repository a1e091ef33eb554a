// Extrinsic methods that work on each of their input objects, and the answer of one status text.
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

// What a method takes, and what it does about anything else.
struct MethodObjects {
    const char* className;
    Match match = Match::Leading;
    const char* foreignText = "Invalid class name"; // for an object of another class, with MOX_INVALID_CLASS
    int32_t foreignOpcode = MOX_OP_NONE;            // an error of the object; or of this operation on it
    Then afterForeign = Then::Stop;
    Then afterRefusal = Then::Stop; // the handler has called refuse()
    IfNull ifNull = IfNull::Fail;
};

// Hands each object to the handler in order, as a request with MOX_OP_EXTRINSIC. False when the loop stopped early.
// Failures are thrown; a missing session or operation is one.
bool forEachInput(MOX_Session*, MOX_Operation*, const MethodObjects&, const std::function<void(const ObjectRequest&)>&);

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
