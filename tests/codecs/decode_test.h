// Decodes documents as the request handlers do, and describes the result in a line of text.
#pragma once

#include <string>

#include "core/objects/types.h"
#include "core/objects/unreadable.h"
#include "tests/fixture.h"

namespace mox::test {

// Writes a map entry as "{id: text}", with its type if the document gave one.
inline std::string textOf(const MOX_ValueMapEntry& entry)
{
    // A type of 0 means that the document gave none, as for map entries from XML leaves, and then
    // nothing follows the text.
    const std::string type = entry.type ? "/" + std::string(propertyType(entry.type).wireName) : "";
    return std::string("{") + (entry.mapId ? entry.mapId : "NULL") + ": " + entry.value + type + "}";
}

inline std::string textOf(const PropertyType& type, const void* value)
{
    // For a signed type the bits are read as two's complement: 18446744073709551613 becomes -3.
    const auto [bits, isSigned] = readInteger(type, value);
    return isSigned ? std::to_string(static_cast<int64_t>(bits)) : std::to_string(bits);
}

// Writes a value as "5", "abc" or "[1 2]".
inline std::string valueOf(const MOX_Property& property)
{
    const auto& type = propertyType(property.id->type);
    const auto& value = property.value;
    // Items are joined by single blanks, so an empty string between others shows as two blanks in
    // a row and an empty list as [].
    const auto list = [](int32_t count, auto item) {
        std::string text = "[";
        for (int32_t i = 0; i < count; ++i)
            text += (i ? " " : "") + item(i);
        return text + "]";
    };
    switch (type.kind) {
    case ValueKind::Real:
        return format("%g", value.real32);
    case ValueKind::Text:
        if (type.isArray)
            return list(value.strings.count, [&](int32_t i) { return std::string(value.strings.items[i]); });
        return value.string ? value.string : "NULL";
    case ValueKind::ValueMap:
        if (type.isArray)
            return list(value.valueMaps.count, [&](int32_t i) { return textOf(value.valueMaps.items[i]); });
        return value.valueMap.value ? textOf(value.valueMap) : "NULL";
    default:
        if (!type.isArray)
            return textOf(type, &value);
        // The items are untyped here, so the place is counted in bytes of the type's size: item 2
        // of a 4-byte type starts at byte 8.
        const auto* items = static_cast<const char*>(value.numbers.items);
        return list(value.numbers.count, [&](int32_t i) { return textOf(type, items + i * type.size); });
    }
}

// Writes the properties as "uint16=7 string=abc".
inline std::string propertiesOf(const MOX_Instance& instance)
{
    std::string text;
    for (const auto& property : instance.properties) {
        // The mark decides first; the value of such a property is not looked at.
        const bool isUnreadable = property->unsupported == unreadableValue;
        text += (text.empty() ? "" : " ") + std::string(property->id->name) + "=";
        text += isUnreadable ? "unreadable" : valueOf(*property);
    }
    return text;
}

// Holds the request and attributes that the decoders fill. Each decode clears the previous result
// first, so a reference from object() is not to be used after the next decode.
class DecodeTest : public SwitchTest {
protected:
    ~DecodeTest() override { clear(); }

    // Without a target the document is decoded for wwn; a test of a class that is not known there
    // passes another.
    MOX_Result decodeXml(const std::string& document, const uint8_t* target = nullptr)
    {
        clear();
        return MOX_DecodeXML(&session, document.c_str(), static_cast<int32_t>(document.size()), target ? target : wwn,
                             &request);
    }

    MOX_Result decodeJson(const std::string& document)
    {
        clear();
        return MOX_DecodeJSON(&session, document.c_str(), 0, wwn, &request, &attributes);
    }

    // Returns the decoded objects, or why there are none.
    std::string outcome(const MOX_Result& result) const
    {
        // Codes are in hexadecimal. An empty line stands for success, with no object or with one
        // that has no properties.
        if (failed(result))
            return format("%x ", result.code) + result.text;
        std::string text;
        for (int32_t i = 0; i < request.op.objects.count; ++i)
            text += (i ? "; " : "") + propertiesOf(object(i));
        return text;
    }

    MOX_Instance& object(int32_t place = 0) const { return *request.op.objects.instances[place]; }

    // The structures are zeroed after their contents are freed, so that clearing twice in a row,
    // as a decode and then the destructor may do, frees nothing twice.
    void clear()
    {
        mox_FreeRequest(&session, &request);
        request = {};
        free(attributes.className);
        free(attributes.opname);
        free(attributes.responseUrl);
        attributes = {};
    }

    MOX_Request request{};
    MOX_RequestAttributes attributes{};
};

} // namespace mox::test
