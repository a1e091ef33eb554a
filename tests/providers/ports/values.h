// Values of properties as texts.
#pragma once

#include "tests/fixture.h"

namespace mox::test {

// A property's value, or "-" when it has none.
inline std::string valueIn(const MOX_Instance& object, const char* name)
{
    const auto* property = object.find(name);
    // A property marked as unsupported also reads as "-", the same as one that is absent.
    if (!property || property->unsupported)
        return "-";
    std::string list;
    switch (property->id->type) {
    case mox_ptype_string:
        return std::string(textOf(*property));
    case mox_ptype_real32:
        return format("%g", property->value.real32);
    case mox_ptype_string_array:
        // Each text is followed by a ';', the last one included: "a" and "b" give "a;b;", and an
        // empty array gives an empty text, not "-".
        for (const auto& text : textsOf(*property))
            list += text + ';';
        return list;
    case mox_ptype_valuemap_array:
        for (const auto& entry : mapsOf(*property))
            list += format("%s=%s;", entry.mapId, entry.value);
        return list;
    default:
        return std::to_string(integerOf(*property));
    }
}

} // namespace mox::test
