// Writes properties with made-up values in each form of document.
#pragma once

#include <cstring>
#include <vector>

#include "core/objects/types.h"
#include "tests/documents.h"

namespace mox::test {

// Only the first character decides for JSON, so a leading space rules it out; after that the word
// restFormat anywhere marks REST XML. Everything else, even an empty document, counts as plain
// XML.
inline Form formOf(std::string_view document)
{
    return document.starts_with('{')                      ? Form::Json
           : document.find("restFormat") != document.npos ? Form::RestXml
                                                          : Form::PlainXml;
}

// Returns the properties that a request of this form can hold.
inline std::vector<const MOX_PropertyDesc*> propertiesOf(const MOX_ClassEntry& entry, Form form)
{
    std::vector<const MOX_PropertyDesc*> all;
    for (const auto& property : std::span(entry.properties, *entry.numProperties)) {
        const auto* id = property.id;
        // Null ids are skipped, the REST forms get only REST properties, and object arrays are
        // left out because written() puts one simple value into each property.
        if (id && (form == Form::PlainXml || id->isRest) && id->type != mox_ptype_object_array)
            all.push_back(id);
    }
    return all;
}

inline std::string sampleOf(const MOX_PropertyDesc& property)
{
    const std::string_view name = property.name;
    if (property.type == mox_ptype_boolean_v2)
        return "true";
    if (propertyType(property.type).kind != ValueKind::Text && propertyType(property.type).kind != ValueKind::ValueMap)
        return "1";
    // This comes before the tests of the name, so an encoded property keeps Base64 text even when
    // it is called a host or a port.
    if (property.encoding == MOX_BASE64_ENCODING)
        return "c2FtcGxlLVRleHQx";
    const auto has = [&](const char* word) { return strcasestr(name.data(), word) != nullptr; };
    if (has("host") || has("server"))
        return "192.0.2.30";
    if (has("protocol"))
        return "scp";
    // The order decides when several words match: a text property named portWwn gets the WWN and
    // not 0/1, because wwn is tried before port.
    return has("wwn") ? "10:00:02:0a:0b:00:01:00" : has("port") ? "0/1" : has("addr") ? "192.0.2.7" : "sample";
}

// Writes one property with its sample. An array gets a single item: with the leaf ports, the item
// port and the value 1, JSON reads "ports": {"port": [1]}.
inline std::string written(const MOX_PropertyDesc& property, Form form)
{
    const auto& type = propertyType(property.type);
    const auto value = sampleOf(property);
    const std::string leaf = property.restName, item = property.restItemName;
    if (form == Form::PlainXml)
        return "<Property name=\"" + std::string(property.name) + "\" type=\"" + std::string(type.wireName) +
               "\"><Value" + (type.kind == ValueKind::ValueMap ? " mapId=\"" + item + '"' : "") + '>' + value +
               "</Value></Property>";
    if (form == Form::RestXml)
        return '<' + leaf + '>' + (type.isArray ? '<' + item + '>' + value + "</" + item + '>' : value) + "</" + leaf +
               '>';
    // JSON numbers and booleans have to stand without quotes; the other samples are text.
    const auto text = value == "1" || value == "true" ? value : '"' + value + '"';
    return '"' + leaf + "\": " + (type.isArray ? "{\"" + item + "\": [" + text + "]}" : text);
}

} // namespace mox::test
