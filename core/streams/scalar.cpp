#include "core/streams/scalar.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

#include "platform/text/base64.h"

namespace mox {
namespace {

Integer integerFrom(mox_ptype type, const char* text)
{
    if (type == mox_ptype_uint64)
        return {strtoull(text, nullptr, 10), false};
    const long long number = strtoll(text, nullptr, 10);
    if (type == mox_ptype_uint32)
        return {static_cast<uint32_t>(number), false};
    return {static_cast<uint64_t>(type == mox_ptype_sint64 ? number : static_cast<int32_t>(number)), true};
}

template <typename... Format>
std::string_view print(std::string& buffer, Format... value)
{
    buffer.resize(64); // a float with six decimals has at most 47 characters
    const auto end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value...).ptr;
    return {buffer.data(), static_cast<size_t>(end - buffer.data())};
}

std::string_view plainText(const Scalar& scalar, int decimals, std::string& buffer)
{
    if (scalar.text)
        return scalar.text;
    const auto [bits, isSigned] = scalar.integer;
    switch (scalar.kind) {
    case ValueKind::Integer:
        return isSigned ? print(buffer, static_cast<int64_t>(bits)) : print(buffer, bits);
    case ValueKind::Boolean:
        return bits == 1 ? "true" : "false";
    case ValueKind::Real:
        return print(buffer, scalar.real, std::chars_format::fixed, decimals);
    default:
        return {};
    }
}

} // namespace

Scalar scalarFrom(const PropertyType& type, const void* value)
{
    switch (type.kind) {
    case ValueKind::Text:
        return *static_cast<char* const*>(value);
    case ValueKind::Real:
        return double{*static_cast<const float*>(value)};
    case ValueKind::Boolean:
        return {type.type == mox_ptype_boolean_v2 ? ValueKind::Boolean : ValueKind::Integer, readInteger(type, value)};
    default:
        break;
    }
    auto integer = readInteger(type, value);
    if (type.size == 1)
        integer.bits &= 0xff; // signed bytes, too, are written 0 to 255
    return {ValueKind::Integer, integer};
}

Scalar scalarFrom(const MOX_ValueMapEntry& entry)
{
    Scalar scalar(entry.value);
    const auto& type = propertyType(entry.type);
    if (type.isArray)
        return scalar;
    if (type.kind == ValueKind::Integer || type.kind == ValueKind::Boolean) {
        scalar.kind = type.type == mox_ptype_boolean_v2 ? ValueKind::Boolean : ValueKind::Integer;
        scalar.integer = integerFrom(type.type, entry.value);
    } else if (type.kind == ValueKind::Real) {
        scalar.kind = ValueKind::Real;
        scalar.real = strtod(entry.value, nullptr);
    }
    return scalar;
}

int32_t elementCount(const MOX_Property& property)
{
    const auto& type = propertyType(property.id->type);
    if (type.kind == ValueKind::ValueMap || type.kind == ValueKind::NestedList)
        return property.value.valueMaps.count;
    if (type.kind == ValueKind::Objects)
        return property.value.objects.count;
    return type.kind == ValueKind::Text ? property.value.strings.count : property.value.numbers.count;
}

bool isListOfOneName(const MOX_Property& property)
{
    const auto& entries = property.value.valueMaps;
    if (entries.count >= 2 && entries.items[0].mapId && entries.items[1].mapId)
        return std::string_view(entries.items[0].mapId) == entries.items[1].mapId;
    // A single entry does not show it, so the REST name decides.
    constexpr std::string_view withOwnNames[] = {"egress-power-loss", "ingress-power-loss", "remote-media-signal-loss"};
    return std::ranges::count(withOwnNames, std::string_view(property.id->restName)) == 0;
}

std::string_view xmlText(const Scalar& scalar, int decimals, std::string& buffer)
{
    const auto text = plainText(scalar, decimals, buffer);
    if (scalar.base64 == Base64::Never || text.empty())
        return text;
    return buffer = base64Encode(text);
}

} // namespace mox
