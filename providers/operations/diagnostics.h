// Shared by the methods for diagnostics and maintenance.
#pragma once

#include <charconv>

#include "core/kit/method_objects.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "platform/application_error.h"

namespace mox::diagnostics {

// The class of a method's only input object, and the texts that refuse any other input.
struct SoleInput {
    const char* className;
    const char* foreignText = "Invalid class name";
    const char* tooManyText = "Invalid no. of objects";
    const char* nullText = "Null object passed";
};

// Calls the handler with the input object. A method without an input object does nothing and succeeds.
inline MOX_Result withSoleInput(MOX_Session* session, MOX_Operation* operation, const SoleInput& input,
                                const std::function<void(const ObjectRequest&)>& handler)
{
    const auto& objects = operation->objects;
    const bool hasFirst = objects.count != 0 && objects.instances && objects.instances[0];
    if (objects.count > 1 || (objects.count < 0 && hasFirst && objects.instances[1]))
        return failure(MOX_INVALID_PARAMETER, input.tooManyText);
    if (objects.count == 1 && !hasFirst)
        return failure(MOX_INVALID_PARAMETER, input.nullText);
    forEachInput(session, operation,
                 {.className = input.className, .foreignText = input.foreignText, .foreignOpcode = MOX_OP_EXTRINSIC},
                 handler);
    return success();
}

// Whether a value is a boolean. Properties of the type BOOLEAN_V2 can contain any number.
inline bool isBoolean(int64_t value)
{
    return value == 0 || value == 1;
}

// Reads the hexadecimal digits at the start of a text, after an optional "0x". Returns 0 if there are none.
inline uint32_t leadingHex(std::string_view text)
{
    if (matchesWord(text, "0x", Match::LeadingAnyCase))
        text.remove_prefix(2);
    uint32_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number, 16);
    return number;
}

} // namespace mox::diagnostics
