#include "codecs/request_values.h"

#include <charconv>
#include <cstring>
#include <limits>
#include <new>
#include <cmath>

#include "codecs/request.h"
#include "platform/text/base64.h"
#include "platform/text/values.h"

namespace mox {
namespace {

template <typename T>
void allocate(T*& items, size_t count, size_t size)
{
    items = static_cast<T*>(calloc(count, size));
    if (!items)
        throw std::bad_alloc();
}

// White space and a sign, which std::from_chars does not know.
const char* skipToDigits(const char* text, bool& negative)
{
    text += strspn(text, " \t\n\v\f\r");
    negative = *text == '-';
    return *text == '-' || *text == '+' ? text + 1 : text;
}

struct Number {
    bool negative = false;
    uint64_t magnitude = 0;
    bool isWhole = false; // the text is this number and nothing else
    bool overflows = false;
};

Number numberFrom(const char* text)
{
    Number number;
    const char* digits = skipToDigits(text, number.negative);
    const auto [end, error] = std::from_chars(digits, digits + strlen(digits), number.magnitude);
    number.isWhole = end != digits && *end == '\0';
    number.overflows = error == std::errc::result_out_of_range;
    if (number.overflows)
        number.magnitude = std::numeric_limits<uint64_t>::max();
    return number;
}

float realFrom(const char* text)
{
    bool negative = false;
    const char* digits = skipToDigits(text, negative);
    float real = 0;
    std::from_chars(digits, digits + strlen(digits), real);
    return negative ? -real : real;
}

// The text is a number that a float can hold, and nothing else.
bool isReal(const char* text)
{
    bool negative = false;
    const char* digits = skipToDigits(text, negative);
    float real = 0;
    const auto [end, error] = std::from_chars(digits, digits + strlen(digits), real);
    return error == std::errc{} && *end == '\0' && *digits != '-' && std::isfinite(real);
}

} // namespace

ValueBuilder::ValueBuilder(mox_ptype code, size_t items) : type(propertyType(code)), owner(code)
{
    if (!type.isArray || items == 0)
        return;
    if (type.kind == ValueKind::Text)
        allocate(owner.value.strings.items, items, sizeof(char*));
    else if (type.kind == ValueKind::ValueMap)
        allocate(owner.value.valueMaps.items, items, sizeof(MOX_ValueMapEntry));
    else
        allocate(owner.value.numbers.items, items, type.size);
}

void ValueBuilder::addInteger(uint64_t bits)
{
    if (!type.isArray)
        return writeInteger(type, &owner.value, bits);
    auto& numbers = owner.value.numbers;
    writeInteger(type, static_cast<char*>(numbers.items) + type.size * numbers.count++, bits);
}

void ValueBuilder::addReal(float real)
{
    owner.value.real32 = real;
}

void ValueBuilder::addText(std::string_view text)
{
    if (!type.isArray) {
        owner.value.string = copyOf(text);
        return;
    }
    auto& strings = owner.value.strings;
    strings.items[strings.count] = copyOf(text);
    ++strings.count;
}

void ValueBuilder::addEntry(const char* mapId, std::string_view text, int32_t textType)
{
    auto& maps = owner.value.valueMaps;
    auto& entry = type.isArray ? maps.items[maps.count++] : owner.value.valueMap;
    entry.type = textType;
    entry.mapId = mapId ? copyOf(mapId) : nullptr;
    entry.value = copyOf(text);
}

void addText(ValueBuilder& value, const MOX_PropertyDesc& descriptor, const char* text, const char* mapId)
{
    if (!text)
        text = "";
    switch (propertyType(descriptor.type).kind) {
    case ValueKind::Boolean:
        if (descriptor.type == mox_ptype_boolean_v2)
            return value.addInteger(mox_parse_booleanv2(text) == 1);
        [[fallthrough]];
    case ValueKind::Integer:
    case ValueKind::Time: {
        const auto number = numberFrom(text);
        return value.addInteger(number.negative ? -number.magnitude : number.magnitude);
    }
    case ValueKind::Real:
        return value.addReal(realFrom(text));
    case ValueKind::Text:
        return value.addText(text);
    case ValueKind::ValueMap:
        return value.addEntry(mapId, text, mox_ptype_invalid);
    default:
        return;
    }
}

const char* decoded(const MOX_PropertyDesc& descriptor, const char* text, int32_t opcode, DecodedText& buffer)
{
    // A number is written in digits, whatever its class says of its encoding.
    if (descriptor.encoding != MOX_BASE64_ENCODING || descriptor.type == mox_ptype_uint32 || !text || !*text)
        return text;
    auto bytes = isBase64(text) ? base64Decode(text) : std::nullopt;
    // A text ends at its first NUL: what follows must not be lost in silence.
    if (bytes && !isRead(opcode) &&
        bytes->find_first_not_of('\0', std::min(bytes->find('\0'), bytes->size())) != std::string::npos)
        bytes.reset();
    if (!bytes && propertyType(descriptor.type).isArray)
        fail(MOX_NO_RESOURCES, "cannot create property");
    if (!bytes && !isRead(opcode))
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
    buffer.text = bytes ? std::move(*bytes) : std::string();
    return buffer.text.c_str();
}

bool isChecked(const MOX_PropertyDesc& descriptor, int32_t opcode)
{
    switch (opcode) {
    case MOX_OP_GET:
        return descriptor.isKey;
    case MOX_OP_ENUMERATE_INSTANCES:
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES:
    case MOX_OP_ENUMERATE_SELECTED_INSTANCES:
        return false;
    default:
        return true;
    }
}

bool mox_rest_prop_validation(const PropertyType& type, const char* text)
{
    if (!text)
        text = "";
    if (type.type == mox_ptype_boolean)
        return strcmp(text, "0") == 0 || strcmp(text, "1") == 0;
    if (type.type == mox_ptype_boolean_v2)
        return mox_parse_booleanv2(text) >= 0;
    if (type.kind == ValueKind::Real)
        return isReal(text);
    if (type.kind != ValueKind::Integer && type.kind != ValueKind::Time)
        return true;
    const auto number = numberFrom(text);
    if (!number.isWhole || number.overflows)
        return false;
    if (type.size == 8)
        return true;
    if (number.negative && !type.isSigned)
        return false; // not even -0
    constexpr auto largest = std::numeric_limits<uint32_t>::max();
    if (number.magnitude > largest || (type.type == mox_ptype_uint32 && number.magnitude == largest))
        return false;
    const auto magnitude = static_cast<int64_t>(number.magnitude);
    return fits(type, number.negative ? -magnitude : magnitude);
}

bool fits(const PropertyType& type, int64_t number)
{
    if (type.size == 8)
        return true;
    const int64_t values = int64_t{1} << (8 * type.size);
    return number < values && number >= (type.isSigned ? -values / 2 : 0);
}

} // namespace mox
