#include "codecs/xml/plain_form.h"

#include <algorithm>

#include "codecs/rest/rest_leaf.h"
#include "core/objects/error_properties.h"
#include "core/objects/secrets.h"
#include "core/objects/unreadable.h"

namespace mox {
namespace {

constexpr int decimals = 6;
constexpr std::string_view newKeyPrefix = "mox_new.";

// Whether a reply shows a property. A value of a change that could not be read would look like 0.
bool isShown(const MOX_Property& property)
{
    return property.unsupported != unreadableValue;
}

} // namespace

void PlainForm::openObject(const MOX_Instance& object)
{
    out.openObject("Class");
    out.attribute("name", object.classId.name);
    out.attribute("majorVersion", session.majorVersion);
    out.attribute("minorVersion", session.minorVersion);
    out.attribute("propertyCount", static_cast<int32_t>(std::ranges::count_if(
                                       object.properties, [](const auto& one) { return isShown(*one); })));
    const bool hasError = MOX_CheckErrors(nullptr, &object, MOX_CHECK_PROPERTY_ERRORS, nullptr, nullptr, 0) != 0;
    out.attribute("hasError", hasError);
}

void PlainForm::error(const mox_obj_err_t& error, const MOX_PropertyDesc* property, int32_t opcode)
{
    for (const auto& field : mox_EncodeErrorProperties(error, property, opcode)) {
        openProperty(field.name, field.type, MOX_NO_ENCODING);
        scalar(field.type == mox_ptype_string ? std::string(field.text) : std::to_string(field.number));
        out.closeObject();
    }
}

void PlainForm::property(const MOX_Property& property)
{
    if (!isShown(property))
        return;
    const auto& descriptor = *property.id;
    const auto kind = propertyType(descriptor.type).kind;
    if (kind == ValueKind::None) {
        out.openObject("Property");
        return out.closeObject();
    }
    openProperty(descriptor.name, descriptor.type, descriptor.encoding);
    values(property);
    out.closeObject();
    // Objects and the rows of a nested list are written after their property, not in it.
    if (kind == ValueKind::Objects)
        objects(property.value.objects);
    else if (kind == ValueKind::NestedList)
        writeRows(out, property);
}

void PlainForm::newKey(const MOX_Property& key)
{
    std::string name = key.id->name;
    if (!name.starts_with(newKeyPrefix))
        name.insert(0, newKeyPrefix);
    openProperty(name, key.id->type, key.id->encoding);
    values(key);
    out.closeObject();
}

void PlainForm::openAssociation(const char* className, size_t objectCount)
{
    out.openObject("Association");
    out.attribute("name", className);
    out.attribute("objectCount", static_cast<int32_t>(objectCount));
}

void PlainForm::openProperty(std::string_view name, mox_ptype type, MOX_Encoding encoding)
{
    out.openObject("Property");
    out.attribute("name", name);
    out.attribute("type", propertyType(type).wireName);
    out.attribute("encoding", encodingName(encoding));
}

void PlainForm::scalar(std::string_view text)
{
    out.attribute("typeLength", static_cast<int32_t>(text.size()));
    value(text);
}

void PlainForm::value(std::string_view text, const char* mapId)
{
    out.openObject("Value");
    if (mapId)
        out.attribute("mapId", mapId);
    out.content(text);
    out.closeObject();
}

void PlainForm::values(const MOX_Property& property)
{
    const auto& type = propertyType(property.id->type);
    const auto base64 = property.id->encoding == MOX_BASE64_ENCODING ? Base64::InXml : Base64::Never;
    const auto text = [&](Scalar scalar) {
        scalar.base64 = base64;
        return xmlText(scalar, decimals, buffer);
    };
    if (type.type == mox_ptype_valuemap) {
        const auto& entry = property.value.valueMap;
        if (entry.mapId && entry.value) {
            out.attribute("typeLength", static_cast<int32_t>(text(entry.value).size()));
            value(text(entry.value), entry.mapId);
        }
        return;
    }
    if (!type.isArray && type.kind != ValueKind::Objects && type.kind != ValueKind::NestedList)
        return scalar(text(scalarFrom(type, &property.value)));
    out.attribute("itemCount", elementCount(property));
    if (type.type == mox_ptype_valuemap_array) {
        const auto entries = filledEntries(property);
        for (const auto& entry : entries)
            value(text(entry.value), entry.mapId);
        if (entries.size() < static_cast<size_t>(std::max(elementCount(property), 0)))
            value({});
    } else if (type.isArray) {
        forEachElement(property, [&](const Scalar& element) { value(text(element)); });
    }
}

void PlainForm::objects(const MOX_InstanceArray& objects)
{
    for (int32_t i = 0; objects.items && i < objects.count && objects.items[i]; ++i) {
        out.openObject(RestName(*objects.items[i]));
        for (const auto& inner : objects.items[i]->properties)
            property(withoutSecret(*inner));
        out.closeObject();
    }
}

} // namespace mox
