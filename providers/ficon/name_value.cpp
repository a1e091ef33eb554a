// Writes objects and results as "name=value" lines.
#include <mox/ficon.h>

#include "core/kit/provider.h"

using namespace mox;

namespace {

// Puts the number of items first: "a" and "b" become "2, a, b", and an empty list becomes "0".
std::string listOfItems(const std::vector<std::string>& items)
{
    std::string text = std::to_string(items.size());
    for (const auto& item : items)
        text += ", " + item;
    return text;
}

// Number has to be the real type of the array's items, since these are reached through an untyped
// pointer. Bytes are written as numbers: 1 and 255 give "2, 1, 255".
template <typename Number>
std::string listOfNumbers(const MOX_NumberArray& numbers)
{
    std::vector<std::string> items;
    for (const Number number : std::span(static_cast<const Number*>(numbers.items), numbers.count))
        items.push_back(std::to_string(number));
    return listOfItems(items);
}

// Gives no value for a type that is not listed, and the property then gets no line at all.
std::optional<std::string> valueOf(const MOX_Property& property)
{
    switch (property.id->type) {
    case mox_ptype_boolean:
    case mox_ptype_uint32:
    case mox_ptype_sint32:
        return std::to_string(integerOf(property));
    case mox_ptype_uint64:
        return std::to_string(property.value.uint64);
    case mox_ptype_string:
        return std::string(textOf(property));
    case mox_ptype_uint8_array:
        return listOfNumbers<uint8_t>(property.value.numbers);
    case mox_ptype_uint32_array:
        return listOfNumbers<uint32_t>(property.value.numbers);
    case mox_ptype_string_array:
        return listOfItems(textsOf(property));
    default:
        return std::nullopt;
    }
}

// The caller becomes the owner of the text, which strndup allocates, so free() releases it. Text
// beyond 32767 characters is cut off. The length does not count the final zero, and it is 0 if
// memory runs out.
MOX_Result handOver(const std::string& text, char** out, uint32_t* length)
{
    constexpr size_t longest = 32767;
    *out = strndup(text.c_str(), longest);
    *length = *out ? static_cast<uint32_t>(strlen(*out)) : 0;
    return *out ? success() : failure(MOX_NO_RESOURCES, "malloc error");
}

} // namespace

// Writes the head line, one line for each property that has a text form, and the tail line.
MOX_Result mox_NVEncodeCUPInstance(MOX_Session*, MOX_Instance* instance, const char* head, const char* tail, char** out,
                                   uint32_t* length)
{
    if (!instance || !head || !tail || !out || !length)
        return failure(MOX_INVALID_PARAMETER);
    return guarded([&] {
        std::string text = std::string(head) + '\n';
        for (const auto& property : instance->properties) {
            // A secret property keeps its line, but with nothing after the equals sign, so its
            // value does not get into the text.
            if (const auto value = valueOf(*property))
                text += format("%s=%s\n", property->id->name, property->id->secret ? "" : value->c_str());
        }
        return handOver(text + tail + '\n', out, length);
    });
}

// Both codes are written in hexadecimal without a prefix: 30 appears as "1e".
MOX_Result mox_NVEncodeErr(const MOX_Result* error, char** out, uint32_t* length)
{
    if (!error || !out || !length)
        return failure(MOX_INVALID_PARAMETER);
    return guarded([&] {
        return handOver(format("--BEGIN Error\nprimary_err_code=%x\nsub_err_code=%x\ndescr=%s\n--END Error\n",
                               error->code, error->subcode, error->text),
                        out, length);
    });
}
