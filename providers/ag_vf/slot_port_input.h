// What the classes of logical switches and of the Access Gateway have in common.
#pragma once

#include <charconv>

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/refusals.h"
#include "platform/ports/slot_port_text.h"

namespace mox {

[[noreturn]] inline void refuseInvalidInput(const ObjectRequest& request)
{
    request.refuse(MOX_INVALID_PARAMETER, "Invalid input(s)");
}

// Reads the decimal number at the beginning of a text, and removes it from the text together with leading blanks and
// the sign. Gives no value when there is none or when it is too large.
inline std::optional<int32_t> takeDecimal(std::string_view& text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    int32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    text.remove_prefix(end - text.data());
    return error == std::errc() ? std::optional(number) : std::nullopt;
}

// Reads "slot/port". Nothing may follow it: "1/4-7" is not port 1/4.
inline std::optional<SlotPort> mox_ag_get_slotport(std::string_view text)
{
    const auto slot = takeDecimal(text);
    if (!slot || !text.starts_with('/'))
        return std::nullopt;
    text.remove_prefix(1);
    const auto port = takeDecimal(text);
    return port && text.empty() ? std::optional(SlotPort{*slot, *port}) : std::nullopt;
}

} // namespace mox
