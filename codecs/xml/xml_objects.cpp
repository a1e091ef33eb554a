// Objects as front ends and other switches write them: "Class" elements with "Property" elements.
#include "codecs/xml/xml_objects.h"

#include <cstring>
#include <optional>

#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/xml/xml_values.h"
#include "core/kit/provider.h"
#include "core/objects/error_properties.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"

namespace mox {
namespace {

// Of an object: more than any class has. Each is answered with a copy of the object.
constexpr size_t associationLimit = 100;

bool hasAssociations(int32_t opcode)
{
    switch (opcode) {
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES:
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS:
    case MOX_OP_CREATE_ASSOCIATED_INSTANCES:
    case MOX_OP_DELETE_ASSOCIATED_INSTANCES:
    case MOX_OP_SET_ASSOCIATED_INSTANCE:
    case MOX_OP_GET_ASSOCIATED_INSTANCE:
        return true;
    default:
        return false;
    }
}

MOX_Encoding encodingFrom(const char* text)
{
    if (!text)
        return MOX_NO_ENCODING;
    for (const auto encoding : {MOX_NO_ENCODING, MOX_UNKNOWN_ENCODING, MOX_BASE64_ENCODING}) {
        const auto name = encodingName(encoding);
        if (sameText(std::string_view(text).substr(0, name.size()), name))
            return encoding;
    }
    return MOX_UNKNOWN_ENCODING;
}

// A part of a name like "mox_property.mox_error_rc.PortName"; nothing when it has fewer.
std::optional<std::string> partOf(std::string_view name, int place)
{
    for (; place > 0; --place) {
        const auto point = name.find('.');
        if (point == name.npos)
            return std::nullopt;
        name.remove_prefix(point + 1);
    }
    return std::string(name.substr(0, name.find('.')));
}

bool isErrorField(const char* name)
{
    return strstr(name, "mox_object") || strstr(name, "mox_operation") || strstr(name, "mox_property");
}

void addErrorField(const ObjectContext& context, MOX_Instance& instance, const MOX_Property& field, int32_t opcode)
{
    const auto owner = strstr(field.id->name, "mox_property") ? partOf(field.id->name, 2) : std::nullopt;
    const MOX_PropertyDesc property{.index = -1, .name = owner ? owner->c_str() : nullptr};
    check(mox_DecodeErrorProperty(context.session, &instance, owner ? &property : nullptr, &field, opcode));
}

// A Rename's new value for a key, named "mox_new.<key>".
void addNewKeyField(MOX_Instance& instance, MOX_PropertyDesc field, ValueOwner& value)
{
    const auto key = partOf(field.name, 1).value_or("");
    const auto* property = instance.find(key.c_str());
    if (property && property->id->type != field.type)
        fail(MOX_INVALID_PARAMETER, format("property type mismatch for %s", field.name));
    field.name = key.c_str();
    check(addNewKey(instance, &field, value.release()));
}

MOX_PropertyDesc descriptorFrom(const XmlElement& element)
{
    const char* type = element.attribute("type");
    if (!type)
        fail(MOX_NO_RESOURCES, "Property tag in xml has no \"type\"");
    const char* name = element.attribute("name");
    if (!name)
        fail(MOX_NO_RESOURCES, "Property tag in xml has no \"name\"");
    const auto encoding = encodingFrom(element.attribute("encoding"));
    return {.index = -1, .type = typeFromWireName(type), .name = name, .encoding = encoding};
}

// Numbers are read as far as their digits go, and cut to their type. In the key of a change that would name another
// object: slot 65537 is not slot 1. Some clients say -1 for "none".
void requireWholeKey(const MOX_Instance& instance, const MOX_PropertyDesc& given, const XmlElement* value,
                     int32_t opcode)
{
    const auto& type = propertyType(given.type);
    if (isRead(opcode) || !value || type.isArray || type.kind != ValueKind::Integer || type.size == sizeof(int64_t))
        return;
    const auto* property = instance.find(given.name);
    if (!property || !property->id->isKey)
        return;
    DecodedText bytes;
    const char* text = decoded(given, value->text, opcode, bytes);
    const auto digits = trimbuffer(text ? text : "");
    const auto number = digits.empty() ? 0 : parseNumber<int64_t>(digits.substr(digits.starts_with('+')));
    if (!number || (*number != -1 && !fits(type, *number)))
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
}

// A property holds its value, or the values of an array; one without is there only when it says that it
// has no items.
void readProperty(const ObjectContext& context, MOX_Instance& instance, const XmlElement& element, int32_t opcode)
{
    const auto descriptor = descriptorFrom(element);
    auto* first = findValue(element.firstChild);
    const int32_t itemCount = element.number("itemCount", INT32_MAX);
    if (!first && itemCount > 0)
        return;
    ValueOwner owner(descriptor.type);
    owner.value = propertyType(descriptor.type).isArray ? xmlArray(descriptor, first, itemCount, XmlForm::Plain, opcode)
                                                        : mox_makeprop(descriptor, first, XmlForm::Plain, opcode);
    if (isErrorField(descriptor.name))
        return addErrorField(context, instance, {&descriptor, owner.value, 0, 0}, opcode);
    if (strstr(descriptor.name, "mox_new"))
        return addNewKeyField(instance, descriptor, owner);
    const MOX_Property property{&descriptor, owner.release(), 0, 0};
    check(MOX_AddProperty(context.session, &instance, &property));
    requireWholeKey(instance, descriptor, first, opcode);
}

void readAssociation(const ObjectContext& context, MOX_Instance& instance, const XmlElement& element, int32_t opcode)
{
    const char* name = element.attribute("name");
    if (!name)
        return;
    if (instance.associations.size() == associationLimit)
        fail(MOX_NO_RESOURCES, "cannot allocate enough mem for objects");
    auto& association = instance.associations.emplace_back();
    association.classId.index = -1;
    copyText(association.classId.name, name);
    const auto objects = mox_ParseObjects(context, element, opcode);
    association.instances = objects.instances;
    association.count = objects.count;
}

InstancePtr mox_ParseObj(const ObjectContext& context, const XmlElement& element, int32_t opcode)
{
    MOX_ClassId id{.index = -1};
    if (const char* name = element.attribute("name"))
        copyText(id.name, name);
    for (const char* name : {"name", "majorVersion", "minorVersion", "propertyCount"}) {
        if (!element.attribute(name))
            fail(MOX_NO_RESOURCES, format("xml has no class %s", name));
    }
    auto instance = newObject(context.session, context.targetWwn, id);
    instance->restOperation = opcode;
    for (auto* child = element.firstChild; child; child = child->next) {
        if (child->isNamed("Property"))
            readProperty(context, *instance, *child, opcode);
        else if (child->isNamed("Association") && hasAssociations(opcode))
            readAssociation(context, *instance, *child, opcode);
    }
    return instance;
}

// A reply shows associated objects beside the object that was asked about. It counts that one only.
bool showsAssociated(const XmlElement& parent, int32_t opcode)
{
    const bool isEnumeration =
        opcode == MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES || opcode == MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS;
    return isEnumeration && parent.isNamed("Response");
}

} // namespace

MOX_ObjArray mox_ParseObjects(const ObjectContext& context, const XmlElement& parent, int32_t opcode)
{
    const int32_t count = showsAssociated(parent, opcode) ? INT32_MAX : parent.number("objectCount");
    RequestObjects objects;
    for (auto* element = parent.firstChild; element && objects.size() < count; element = element->next) {
        if (element->isNamed("Class"))
            objects.add(mox_ParseObj(context, *element, opcode));
    }
    return objects.release();
}

} // namespace mox
