#include "codecs/request_values.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <limits>
#include <new>
#include <cmath>

#include "codecs/request.h"
#include "core/kit/list_values.h"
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

constexpr char blanks[] = " \t\n\v\f\r";

std::string_view trimmed(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Skips white space and a sign, which std::from_chars does not accept.
std::string_view skipToDigits(std::string_view text, bool& negative)
{
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    negative = text.starts_with('-');
    text.remove_prefix(negative || text.starts_with('+'));
    return text;
}

struct Number {
    bool negative = false;
    uint64_t magnitude = 0;
    bool isWhole = false; // the text holds only this number

    uint64_t bits() const { return negative ? -magnitude : magnitude; }
};

Number numberFrom(std::string_view text)
{
    Number number;
    const auto digits = skipToDigits(text, number.negative);
    const auto* last = digits.data() + digits.size();
    const auto [end, error] = std::from_chars(digits.data(), last, number.magnitude);
    number.isWhole = error == std::errc{} && end == last;
    if (error == std::errc::result_out_of_range)
        number.magnitude = std::numeric_limits<uint64_t>::max();
    return number;
}

// Whether a number fits the type. Some clients send -1 for "none", and some send negative numbers in unsigned form.
bool holds(const PropertyType& type, const Number& number)
{
    const uint64_t largest = std::numeric_limits<uint64_t>::max() >> (64 - 8 * type.size);
    const uint64_t lowest = type.isSigned ? largest / 2 + 1 : 1; // largest magnitude of a negative number
    return number.isWhole && number.magnitude <= (number.negative ? lowest : largest);
}

struct Real {
    float value = 0;
    bool isWhole = false;
};

Real realFrom(std::string_view text)
{
    Real real;
    bool negative = false;
    const auto digits = skipToDigits(text, negative);
    const auto* last = digits.data() + digits.size();
    const auto [end, error] = std::from_chars(digits.data(), last, real.value);
    real.isWhole = error == std::errc{} && end == last && !digits.starts_with('-');
    if (negative)
        real.value = -real.value;
    return real;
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

bool addText(ValueBuilder& value, const MOX_PropertyDesc& descriptor, const char* given, const char* mapId)
{
    const std::string_view text = given ? given : "";
    const auto digits = trimmed(text);
    const auto& type = propertyType(descriptor.type);
    switch (type.kind) {
    case ValueKind::Text:
        value.addText(text);
        return true;
    case ValueKind::ValueMap:
        value.addEntry(mapId, text, mox_ptype_invalid);
        return true;
    case ValueKind::Boolean:
    case ValueKind::Integer: // some replies show a number as a truth value
        if (sameText(digits, "true") || sameText(digits, "false")) {
            value.addInteger(digits.size() == strlen("true"));
            return true;
        }
        if (descriptor.type == mox_ptype_boolean_v2) {
            const auto number = numberFrom(digits);
            value.addInteger(number.bits() == 1);
            return digits.empty() || (number.isWhole && number.bits() <= 1);
        }
        [[fallthrough]];
    case ValueKind::Time: {
        const auto number = numberFrom(digits);
        value.addInteger(number.bits());
        return digits.empty() || holds(type, number);
    }
    case ValueKind::Real: {
        const auto real = realFrom(digits);
        value.addReal(real.value);
        return digits.empty() || real.isWhole;
    }
    default:
        return true;
    }
}

Strictness strictnessFor(const MOX_PropertyDesc& leaf, int32_t opcode)
{
    switch (opcode) {
    case MOX_OP_GET:
        return leaf.isKey ? Strictness::Values : Strictness::None;
    case MOX_OP_ENUMERATE_INSTANCES:
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES:
    case MOX_OP_ENUMERATE_SELECTED_INSTANCES:
        return Strictness::None;
    default:
        return isRead(opcode) ? Strictness::Values : Strictness::Whole;
    }
}

int32_t readAs(const ClassIndex* itsClass, int32_t opcode)
{
    const bool mayBeEmpty = itsClass && itsClass->entry.operations && !itsClass->entry.operations->set;
    return opcode == MOX_OP_DELETE && mayBeEmpty ? MOX_OP_CREATE : opcode;
}

void requireItems(const MOX_PropertyDesc& list, const MOX_Value& value, int32_t opcode)
{
    // A monitoring group without members is shown with an empty "Member". Its class keeps a group that has some.
    if (opcode != MOX_OP_DELETE || sameText(list.name, "Member"))
        return;
    const MOX_Property property{&list, value, 0, 0};
    const auto kind = propertyType(list.type).kind;
    if (kind == ValueKind::Text)
        requireInput(!std::ranges::all_of(textsOf(property), [](const auto& text) { return text.empty(); }));
    else
        requireInput(kind == ValueKind::ValueMap ? !listedEntries(property).empty() : value.numbers.count > 0);
}

const char* decoded(const MOX_PropertyDesc& descriptor, const char* text, Strictness strictness, DecodedText& buffer)
{
    if (descriptor.encoding != MOX_BASE64_ENCODING || !text || !*text)
        return text;
    // Clients send this type in digits, replies have it in Base64. There a number begins with M, N or O.
    if (descriptor.type == mox_ptype_uint32 && (*text < 'M' || *text > 'O'))
        return text;
    auto bytes = isBase64(text) ? base64Decode(text) : std::nullopt;
    bool isTaken = bytes.has_value();
    buffer.text = std::move(bytes).value_or("");
    // A text ends at its first NUL: what follows must not be lost in silence.
    if (strictness == Strictness::Whole &&
        buffer.text.find_first_not_of('\0', std::min(buffer.text.find('\0'), buffer.text.size())) != std::string::npos)
        isTaken = false;
    if (!isTaken && propertyType(descriptor.type).isArray)
        fail(MOX_NO_RESOURCES, "cannot create property");
    requireInput(isTaken || strictness != Strictness::Whole);
    return buffer.text.c_str();
}

bool mox_rest_prop_validation(const PropertyType& type, const char* text)
{
    if (!text)
        text = "";
    if (type.type == mox_ptype_boolean)
        return strcmp(text, "0") == 0 || strcmp(text, "1") == 0;
    if (type.type == mox_ptype_boolean_v2)
        return mox_parse_booleanv2(text) >= 0;
    if (type.kind == ValueKind::Real) {
        const auto real = realFrom(text);
        return real.isWhole && std::isfinite(real.value);
    }
    if (type.kind != ValueKind::Integer && type.kind != ValueKind::Time)
        return true;
    const auto number = numberFrom(text);
    if (!number.isWhole)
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
