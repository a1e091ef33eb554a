// What the methods for diagnostics and maintenance share.
#pragma once

#include <charconv>

#include "core/kit/method_objects.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "platform/application_error.h"

namespace mox::diagnostics {

// A method of at most one input object, and its words for anything else.
struct SoleInput {
    const char* className;
    const char* foreignText = "Invalid class name";
    const char* tooManyText = "Invalid no. of objects";
    const char* nullText = "Null object passed";
};

// Hands the object to the handler. Without one there is nothing to do, and nothing to put an error on.
inline MOX_Result withSoleInput(MOX_Session* session, MOX_Operation* operation, const SoleInput& input,
                                const std::function<void(const ObjectRequest&)>& handler)
{
    if (!session || !operation)
        return failure(MOX_INVALID_PARAMETER);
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

// Booleans of the second form arrive as any number.
inline bool isBoolean(int64_t value)
{
    return value == 0 || value == 1;
}

// The hexadecimal digits that a text begins with, after any "0x"; 0 without any.
inline uint32_t leadingHex(std::string_view text)
{
    if (matchesWord(text, "0x", Match::LeadingAnyCase))
        text.remove_prefix(2);
    uint32_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number, 16);
    return number;
}

} // namespace mox::diagnostics
