// Shared by the methods for diagnostics and maintenance.
#pragma once

#include <charconv>

#include "core/kit/method_objects.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "platform/application_error.h"

namespace mox::diagnostics {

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
