// Reads objects as front ends and other switches write them: "Class" elements with "Property" elements.
#include "codecs/xml/xml_objects.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/xml/xml_values.h"
#include "core/kit/provider.h"
#include "core/objects/error_properties.h"
#include "core/objects/unreadable.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"

namespace mox {
namespace {

// The most associations of an object in a request, more than any class has. The answer to each holds a copy of the
// object.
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

// Returns one part of a name like "mox_property.mox_error_rc.PortName", or nothing when the name has fewer parts.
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
    MOX_PropertyDesc property{.index = -1};
    copyText(property.name, owner.value_or(""));
    check(mox_DecodeErrorProperty(context.session, &instance, owner ? &property : nullptr, &field, opcode));
}

// Adds the new value that a Rename gives to a key. Its property is named "mox_new.<key>".
void addNewKeyField(MOX_Instance& instance, MOX_PropertyDesc field, ValueOwner& value)
{
    const auto key = partOf(field.name, 1).value_or("");
    const auto* property = instance.find(key.c_str());
    if (property && property->id->type != field.type)
        fail(MOX_INVALID_PARAMETER, format("property type mismatch for %s", field.name));
    copyText(field.name, key);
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
    MOX_PropertyDesc descriptor{
        .index = -1, .type = typeFromWireName(type), .encoding = encodingFrom(element.attribute("encoding"))};
    copyText(descriptor.name, name);
    return descriptor;
}

bool isEmpty(const XmlElement& element)
{
    return !element.firstChild && !holdsOwnText(element);
}

// Refuses any content of the element but this many values: the change would be made without the rest. An empty number
// is no item of a list. An itemCount that is negative or no number would mean an empty list.
void requireOnlyValues(const PropertyType& type, const XmlElement& property, int32_t limit)
{
    const auto isItem = [&](const XmlElement& value) {
        return value.text || !type.isArray || type.kind != ValueKind::Integer;
    };
    const char* count = property.attribute("itemCount");
    requireInput(!count || parseNumber<int64_t>(trimbuffer(count), 0));
    requireInput(!holdsOwnText(property));
    for (auto* child = property.firstChild; child; child = child->next) {
        const bool isRead = findValue(child) == child && isItem(*child) && limit-- > 0;
        requireInput(isRead || isEmpty(*child));
    }
}

// Reads the value of a property, or the values of an array. Returns nothing for a property without a value, unless its
// itemCount is 0.
std::optional<MOX_Value> readValue(const MOX_PropertyDesc& descriptor, const XmlElement& element, int32_t opcode,
                                   Strictness strictness)
{
    const auto& type = propertyType(descriptor.type);
    const bool isArray = type.isArray;
    auto* first = findValue(element.firstChild);
    const int32_t itemCount = element.number("itemCount", INT32_MAX);
    if (strictness == Strictness::Whole)
        requireOnlyValues(type, element, isArray ? itemCount : 1);
    if (!first && itemCount > 0) {
        // Without its items, a Delete would remove the whole object.
        const bool lacksItems = isArray || element.attribute("itemCount");
        requireInput(opcode != MOX_OP_DELETE || strictness != Strictness::Whole || !lacksItems);
        return std::nullopt;
    }
    if (!isArray)
        return mox_makeprop(descriptor, first, XmlForm::Plain, strictness);
    ValueOwner owner(descriptor.type);
    owner.value = xmlArray(descriptor, first, itemCount, XmlForm::Plain, strictness);
    if (itemCount > 0 && strictness == Strictness::Whole)
        requireItems(descriptor, owner.value, opcode);
    return owner.release();
}

// Whether the object's class ignores a property in every request: it does not have it, or only replies can show it.
bool isIgnored(const MOX_Instance& instance, const MOX_Property* ofClass)
{
    if (!instance.localClass)
        return false;
    const auto kind = ofClass ? propertyType(ofClass->id->type).kind : ValueKind::None;
    return kind == ValueKind::None || kind == ValueKind::Objects || kind == ValueKind::NestedList;
}

void readProperty(const ObjectContext& context, MOX_Instance& instance, const XmlElement& element, int32_t opcode)
{
    const auto descriptor = descriptorFrom(element);
    const auto strictness = isChange(context, opcode) ? Strictness::Whole : Strictness::None;
    const bool isError = isErrorField(descriptor.name);
    if (isError || strstr(descriptor.name, "mox_new")) {
        ValueOwner owner(descriptor.type);
        const auto value = readValue(descriptor, element, opcode, strictness);
        if (!value)
            return;
        owner.value = *value;
        return isError ? addErrorField(context, instance, {&descriptor, owner.value, 0, 0}, opcode)
                       : addNewKeyField(instance, descriptor, owner);
    }
    const auto* ofClass = instance.localClass ? instance.localClass->property(descriptor.name) : nullptr;
    if (isIgnored(instance, ofClass))
        return;
    MOX_Property property{&descriptor};
    try {
        const auto value = readValue(descriptor, element, readAs(instance.localClass, opcode), strictness);
        if (!value)
            return;
        property.value = *value;
    } catch (const Failure&) {
        // Most properties that clients cannot set are ignored. The few that are not refuse the change when it uses
        // them.
        if (!ofClass || ofClass->id->access != MOX_READ || ofClass->id->isKey)
            throw;
        property.unsupported = unreadableValue;
    }
    check(MOX_AddProperty(context.session, &instance, &property));
}

// Puts the properties with an unreadable value first, so that a change which uses one is refused before it has changed
// anything.
void moveUnreadableToFront(MOX_Instance& instance)
{
    auto& properties = instance.properties;
    const auto isUnreadable = [](const auto& property) { return property->unsupported == unreadableValue; };
    if (std::ranges::none_of(properties, isUnreadable))
        return;
    std::stable_partition(properties.begin(), properties.end(), isUnreadable);
    for (size_t i = 0; i < properties.size(); ++i) {
        properties[i]->place = static_cast<int32_t>(i);
        instance.placeOf[instance.localClass->byName.at(propertyKey(properties[i]->id->name))] = properties[i]->place;
    }
}

void readAssociation(const ObjectContext& context, MOX_Instance& instance, const XmlElement& element, int32_t opcode)
{
    const char* name = element.attribute("name");
    if (!name || !hasAssociations(opcode)) {
        requireInput(!isChange(context, opcode) || isEmpty(element));
        return;
    }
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
    const bool mayLose = !isChange(context, opcode);
    requireInput(mayLose || !holdsOwnText(element));
    bool hasRows = false; // a Get writes objects and rows of nested lists after their property
    for (auto* child = element.firstChild; child; child = child->next) {
        if (child->isNamed("Property")) {
            readProperty(context, *instance, *child, opcode);
            const auto kind = propertyType(typeFromWireName(child->attribute("type"))).kind;
            hasRows = kind == ValueKind::Objects || kind == ValueKind::None;
        } else if (child->isNamed("Association")) {
            readAssociation(context, *instance, *child, opcode);
        } else {
            requireInput(mayLose || hasRows || (isEmpty(*child) && !child->isNamed("Class")));
        }
    }
    moveUnreadableToFront(*instance);
    return instance;
}

// Whether a reply lists associated objects after the object that was asked about. Its objectCount does not include
// them.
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
    for (auto* element = findNamed(parent.firstChild, "Class"); element; element = findNamed(element->next, "Class")) {
        if (objects.size() < count)
            objects.add(mox_ParseObj(context, *element, opcode));
        else if (isChange(context, opcode)) // a "Class" without content only names its class
            requireInput(!element->firstChild);
        else
            break;
    }
    return objects.release();
}

} // namespace mox
