// Single values in the form that documents need.
#pragma once

#include <cmath>
#include <string>
#include <string_view>

#include "core/objects/types.h"

namespace mox {

// Which documents show a text in Base64. Properties ask for it, but JSON does so only in lists and maps.
enum class Base64 : uint8_t { Never, InXml, Everywhere };

struct Scalar {
    ValueKind kind = ValueKind::Text; // Integer, Boolean, Real or Text
    Base64 base64 = Base64::Never;
    Integer integer{}; // also holds a boolean
    double real = 0;
    const char* text = nullptr; // for other kinds: how XML writes the value, if not in the usual way

    Scalar(const char* text) : text(text) {}
    Scalar(int32_t number) : kind(ValueKind::Integer), integer{static_cast<uint64_t>(int64_t{number}), true} {}
    Scalar(ValueKind kind, Integer integer) : kind(kind), integer(integer) {}
    Scalar(double real) : kind(ValueKind::Real), real(real) {}

    // Whether it is infinite or NaN. REST documents leave such values out.
    bool isNoNumber() const { return kind == ValueKind::Real && !std::isfinite(real); }
};

// Reads a property's value, or one element of an array of that type.
Scalar scalarFrom(const PropertyType&, const void* value);

// Reads the value that the text of a value map stands for.
Scalar scalarFrom(const MOX_ValueMapEntry&);

// Calls a function for each element of a number or text array. A NULL among the texts ends the array, after a call
// without text.
template <typename Visit>
void forEachElement(const MOX_Property& property, Visit visit)
{
    const auto& type = propertyType(property.id->type);
    if (type.kind == ValueKind::Text) {
        const auto& strings = property.value.strings;
        for (int32_t i = 0; strings.items && i < strings.count; ++i) {
            visit(scalarFrom(type, &strings.items[i]));
            if (!strings.items[i])
                return;
        }
        return;
    }
    const auto& numbers = property.value.numbers;
    for (int32_t i = 0; numbers.items && i < numbers.count; ++i)
        visit(scalarFrom(type, static_cast<const char*>(numbers.items) + size_t(i) * type.size));
}

// The number of elements of an array value.
int32_t elementCount(const MOX_Property&);

// Whether the entries of a map are several values of the same name. Otherwise each entry has a name of its own.
bool isListOfOneName(const MOX_Property&);

// Returns the value as XML writes it, with this many decimals for reals. The buffer holds the text if it has to be
// made.
std::string_view xmlText(const Scalar&, int decimals, std::string& buffer);

} // namespace mox
