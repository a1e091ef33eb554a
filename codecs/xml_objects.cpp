// Objects as front ends and other switches write them: "Class" elements with "Property" elements.
#include "codecs/xml_objects.h"

#include <cstring>
#include <optional>

#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/xml_reader.h"
#include "codecs/xml_values.h"
#include "core/error_properties.h"
#include "core/provider.h"

namespace mox {
namespace {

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

// The new value keeps its name, "mox_new.<key>": so it can be written into a document again.
void addNewKey(MOX_Instance& instance, const MOX_PropertyDesc& descriptor, const MOX_Value& value)
{
    auto newValue = std::make_unique<HeldProperty>(descriptor, value, 0);
    const auto key = partOf(descriptor.name, 1);
    auto* property = key ? instance.find(key->c_str()) : nullptr;
    if (!property)
        fail(MOX_NOT_FOUND, "Incorrect property name");
    newValue->ownNames();
    instance.newKeys.push_back({property, std::move(newValue)});
}

// A property holds its value, or the values of an array; one without is there only when it says that it
// has no items.
void readProperty(const ObjectContext& context, MOX_Instance& instance, xmlNode* element, int32_t opcode)
{
    const char* name = attribute(element, "name");
    const char* type = attribute(element, "type");
    if (!type)
        fail(MOX_NO_RESOURCES, "Property tag in xml has no \"type\"");
    if (!name)
        fail(MOX_NO_RESOURCES, "Property tag in xml has no \"name\"");
    auto* first = findValue(xmlFirstElementChild(element));
    const int32_t itemCount = numberAttribute(element, "itemCount", INT32_MAX);
    if (!first && itemCount > 0)
        return;

    const MOX_PropertyDesc descriptor{.index = -1,
                                      .type = typeFromWireName(type),
                                      .name = name,
                                      .encoding = encodingFrom(attribute(element, "encoding"))};
    ValueOwner owner(descriptor.type);
    if (propertyType(descriptor.type).isArray)
        owner.value = xmlArray(descriptor, first, itemCount, XmlForm::Plain, opcode);
    else if (first)
        owner.value = xmlValue(descriptor, first, XmlForm::Plain, opcode);

    if (isErrorField(name))
        return addErrorField(context, instance, {&descriptor, owner.value, 0, 0}, opcode);
    if (strstr(name, "mox_new"))
        return addNewKey(instance, descriptor, owner.release());
    const MOX_Property property{&descriptor, owner.release(), 0, 0};
    check(MOX_AddProperty(context.session, &instance, &property));
}

void readAssociation(const ObjectContext& context, MOX_Instance& instance, xmlNode* element, int32_t opcode)
{
    const char* name = attribute(element, "name");
    if (!name)
        return;
    auto& association = instance.associations.emplace_back();
    association.classId.index = -1;
    copyText(association.classId.name, name);
    const auto objects = readObjects(context, element, opcode);
    association.instances = objects.instances;
    association.count = objects.count;
}

InstancePtr readObject(const ObjectContext& context, xmlNode* element, int32_t opcode)
{
    MOX_ClassId id{.index = -1};
    if (const char* name = attribute(element, "name"))
        copyText(id.name, name);
    for (const char* name : {"name", "majorVersion", "minorVersion", "propertyCount"}) {
        if (!attribute(element, name))
            fail(MOX_NO_RESOURCES, format("xml has no class %s", name));
    }
    auto instance = newObject(context.session, context.targetWwn, id);
    instance->restOperation = opcode;
    for (auto* child = xmlFirstElementChild(element); child; child = xmlNextElementSibling(child)) {
        if (isNamed(child, "Property"))
            readProperty(context, *instance, child, opcode);
        else if (isNamed(child, "Association") && hasAssociations(opcode))
            readAssociation(context, *instance, child, opcode);
    }
    return instance;
}

} // namespace

MOX_ObjArray readObjects(const ObjectContext& context, xmlNode* parent, int32_t opcode)
{
    const int32_t count = numberAttribute(parent, "objectCount");
    RequestObjects objects;
    auto* element = xmlFirstElementChild(parent);
    for (; element && objects.size() < count; element = xmlNextElementSibling(element)) {
        if (isNamed(element, "Class"))
            objects.add(readObject(context, element, opcode));
    }
    return objects.release();
}

} // namespace mox
