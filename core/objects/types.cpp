#include "core/objects/types.h"
#include "platform/text/beginnings.h"

#include <cstring>
#include <iterator>

namespace mox {
namespace {

using Kind = ValueKind;

// In the order of their codes.
// clang-format off
constexpr PropertyType types[] = {
    {mox_ptype_invalid,        "invalid",        "",                         Kind::None,       0, false, false},
    {mox_ptype_none,           "",               "",                         Kind::None,       0, false, false},
    {mox_ptype_boolean,        "boolean",        "mox_ptype_boolean",        Kind::Boolean,    4, true,  false},
    {mox_ptype_uint8,          "uint8",          "mox_ptype_uint8",          Kind::Integer,    1, false, false},
    {mox_ptype_uint8_array,    "uint8_array",    "mox_ptype_uint8_array",    Kind::Integer,    1, false, true},
    {mox_ptype_uint16,         "uint16",         "mox_ptype_uint16",         Kind::Integer,    2, false, false},
    {mox_ptype_uint16_array,   "uint16_array",   "mox_ptype_uint16_array",   Kind::Integer,    2, false, true},
    {mox_ptype_uint32,         "uint32",         "mox_ptype_uint32",         Kind::Integer,    4, false, false},
    {mox_ptype_uint32_array,   "uint32_array",   "mox_ptype_uint32_array",   Kind::Integer,    4, false, true},
    {mox_ptype_uint64,         "uint64",         "mox_ptype_uint64",         Kind::Integer,    8, false, false},
    {mox_ptype_uint64_array,   "uint64_array",   "mox_ptype_uint64_array",   Kind::Integer,    8, false, true},
    {mox_ptype_sint8,          "sint8",          "mox_ptype_sint8",          Kind::Integer,    1, true,  false},
    {mox_ptype_sint8_array,    "sint8_array",    "mox_ptype_sint8_array",    Kind::Integer,    1, true,  true},
    {mox_ptype_sint16,         "sint16",         "mox_ptype_sint16",         Kind::Integer,    2, true,  false},
    {mox_ptype_sint16_array,   "sint16_array",   "mox_ptype_sint16_array",   Kind::Integer,    2, true,  true},
    {mox_ptype_sint32,         "sint32",         "mox_ptype_sint32",         Kind::Integer,    4, true,  false},
    {mox_ptype_sint32_array,   "sint32_array",   "mox_ptype_sint32_array",   Kind::Integer,    4, true,  true},
    {mox_ptype_sint64,         "sint64",         "mox_ptype_sint64",         Kind::Integer,    8, true,  false},
    {mox_ptype_sint64_array,   "sint64_array",   "mox_ptype_sint64_array",   Kind::Integer,    8, true,  true},
    {mox_ptype_real32,         "float",          "mox_ptype_real32",         Kind::Real,       4, true,  false},
    {mox_ptype_string,         "string",         "mox_ptype_string",         Kind::Text,       0, false, false},
    {mox_ptype_string_array,   "string_array",   "mox_ptype_string_array",   Kind::Text,       0, false, true},
    {mox_ptype_datetime,       "datetime",       "mox_ptype_datetime",       Kind::Time,       4, false, false},
    {mox_ptype_valuemap,       "valuemap",       "",                         Kind::ValueMap,   0, false, false},
    {mox_ptype_valuemap_array, "valuemap_array", "mox_ptype_valuemap_array", Kind::ValueMap,   0, false, true},
    {mox_ptype_boolean_v2,     "boolean_v2",     "",                         Kind::Boolean,    4, true,  false},
    {mox_ptype_object_array,   "object_array",   "",                         Kind::Objects,    0, false, false},
    {mox_ptype_nested_list,    "",               "",                         Kind::NestedList, 0, false, false},
};
// clang-format on

constexpr bool isInCodeOrder()
{
    for (int32_t i = 0; i < static_cast<int32_t>(std::size(types)); ++i) {
        if (types[i].type != i)
            return false;
    }
    return true;
}
static_assert(isInCodeOrder());

constexpr std::string_view encodings[] = {"No Encoding", "Unknown Encoding", "Base64 Encoding"};

template <typename T>
T read(const void* value)
{
    T result;
    memcpy(&result, value, sizeof result);
    return result;
}

template <typename Signed, typename Unsigned>
uint64_t readBits(const void* value, bool isSigned)
{
    return isSigned ? static_cast<uint64_t>(int64_t{read<Signed>(value)}) : uint64_t{read<Unsigned>(value)};
}

template <typename T>
void write(void* value, uint64_t bits)
{
    const auto result = static_cast<T>(bits);
    memcpy(value, &result, sizeof result);
}

} // namespace

const PropertyType& propertyType(int32_t type)
{
    return types[type >= 0 && type < static_cast<int32_t>(std::size(types)) ? type : mox_ptype_invalid];
}

mox_ptype typeFromWireName(std::string_view text)
{
    for (const auto& type : types) {
        if (!type.wireName.empty() && beginsWith(type.wireName, text))
            return type.type;
    }
    return mox_ptype_none;
}

std::string_view encodingName(MOX_Encoding encoding)
{
    const auto place = static_cast<size_t>(encoding);
    return place < std::size(encodings) ? encodings[place] : encodings[MOX_UNKNOWN_ENCODING];
}

Integer readInteger(const PropertyType& type, const void* value)
{
    switch (type.size) {
    case 1:
        return {readBits<int8_t, uint8_t>(value, type.isSigned), type.isSigned};
    case 2:
        return {readBits<int16_t, uint16_t>(value, type.isSigned), type.isSigned};
    case 4:
        return {readBits<int32_t, uint32_t>(value, type.isSigned), type.isSigned};
    default:
        return {read<uint64_t>(value), type.isSigned};
    }
}

void writeInteger(const PropertyType& type, void* value, uint64_t bits)
{
    switch (type.size) {
    case 1:
        return write<uint8_t>(value, bits);
    case 2:
        return write<uint16_t>(value, bits);
    case 4:
        return write<uint32_t>(value, bits);
    default:
        return write<uint64_t>(value, bits);
    }
}

} // namespace mox
