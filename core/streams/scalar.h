// Single values on their way into a document.
#pragma once

#include <string>
#include <string_view>

#include "core/objects/types.h"

namespace mox {

// Where a text is put in Base64: properties ask for it, but JSON does so only in lists and maps.
enum class Base64 : uint8_t { Never, InXml, Everywhere };

struct Scalar {
    ValueKind kind = ValueKind::Text; // Integer, Boolean, Real or Text
    Base64 base64 = Base64::Never;
    Integer integer{}; // also the truth value
    double real = 0;
    const char* text = nullptr; // with another kind: how XML writes the value

    Scalar(const char* text) : text(text) {}
    Scalar(int32_t number) : kind(ValueKind::Integer), integer{static_cast<uint64_t>(int64_t{number}), true} {}
    Scalar(ValueKind kind, Integer integer) : kind(kind), integer(integer) {}
    Scalar(double real) : kind(ValueKind::Real), real(real) {}
};

// A property's value, or an element of an array of that type.
Scalar scalarFrom(const PropertyType&, const void* value);

// What the text of a value map stands for.
Scalar scalarFrom(const MOX_ValueMapEntry&);

// The elements of a number or text array. A missing text, which has no text here either, is the last.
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

// Of any array value.
int32_t elementCount(const MOX_Property&);

// Whether a map's entries are values of one name, or members of their own names.
bool isListOfOneName(const MOX_Property&);

// How XML writes it: reals with so many decimals. The buffer holds what is no text already.
std::string_view xmlText(const Scalar&, int decimals, std::string& buffer);

} // namespace mox
