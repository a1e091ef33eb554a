#include "core/kit/provider.h"

#include "core/objects/secrets.h"
#include "core/objects/unreadable.h"
#include "platform/allocated.h"
#include "platform/switch/configuration.h"
#include "tarix/config.h"

namespace mox {
namespace {

void fill(MOX_ValueMapEntry& out, const MapEntry& entry)
{
    out.type = entry.type;
    out.mapId = copyOf(entry.id);
    out.value = copyOf(entry.value);
}

// Frees the old value and sets the new one, which must be complete by now.
void replace(MOX_Property& property, ValueOwner& owner)
{
    clearValue(property);
    property.value = owner.release();
}

void setEntries(MOX_Property& property, std::span<const MapEntry> entries, int32_t rowWidth)
{
    ValueOwner owner(property.id->type);
    auto& maps = owner.value.valueMaps;
    maps = {newArray<MOX_ValueMapEntry>(entries.size()), static_cast<int32_t>(entries.size()), rowWidth};
    for (size_t i = 0; i < entries.size(); ++i)
        fill(maps.items[i], entries[i]);
    replace(property, owner);
}

void requireReadable(const MOX_Property& property)
{
    if (property.unsupported == unreadableValue)
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
}

} // namespace

void clearValue(MOX_Property& property)
{
    freeValue(property.id->type, property.value);
    property.unsupported = 0;
}

void emptyForGet(MOX_Property& property)
{
    if (property.id->isKey)
        return;
    wipeSecret(property);
    freeValue(property.id->type, property.value);
    property.unsupported = std::min(property.unsupported, 0); // as_read.cpp finds its negative marks again
}

void setInteger(MOX_Property& property, int64_t number)
{
    clearValue(property);
    const auto& type = propertyType(property.id->type);
    switch (type.kind) {
    case ValueKind::Integer:
        writeInteger(type, &property.value, static_cast<uint64_t>(number));
        break;
    case ValueKind::Boolean:
        property.value.boolean = static_cast<int32_t>(number);
        break;
    case ValueKind::Time:
        property.value.datetime = static_cast<uint32_t>(number);
        break;
    case ValueKind::Real:
        property.value.real32 = static_cast<float>(number);
        break;
    default:
        assert(!"a number for a property that holds none");
    }
}

void setReal(MOX_Property& property, double number)
{
    assert(property.id->type == mox_ptype_real32);
    clearValue(property);
    property.value.real32 = static_cast<float>(number);
}

void setText(MOX_Property& property, std::string_view text)
{
    assert(property.id->type == mox_ptype_string);
    char* copy = copyOf(text); // the text may be the property's own
    clearValue(property);
    property.value.string = copy;
}

void setTexts(MOX_Property& property, std::span<const std::string> texts)
{
    assert(property.id->type == mox_ptype_string_array);
    ValueOwner owner(mox_ptype_string_array);
    auto& strings = owner.value.strings;
    strings = {newArray<char*>(texts.size()), static_cast<int32_t>(texts.size())};
    for (size_t i = 0; i < texts.size(); ++i)
        strings.items[i] = copyOf(texts[i]);
    replace(property, owner);
}

void setIntegers(MOX_Property& property, std::span<const int64_t> numbers)
{
    const auto& type = propertyType(property.id->type);
    assert(type.isArray && type.kind == ValueKind::Integer);
    ValueOwner owner(property.id->type);
    owner.value.numbers = {newArray<uint64_t>(numbers.size()), static_cast<int32_t>(numbers.size())};
    auto* item = static_cast<uint8_t*>(owner.value.numbers.items);
    for (const int64_t number : numbers) {
        writeInteger(type, item, static_cast<uint64_t>(number));
        item += type.size;
    }
    replace(property, owner);
}

void setMap(MOX_Property& property, const MapEntry& entry)
{
    assert(property.id->type == mox_ptype_valuemap);
    ValueOwner owner(mox_ptype_valuemap);
    fill(owner.value.valueMap, entry);
    replace(property, owner);
}

void setMaps(MOX_Property& property, std::span<const MapEntry> entries)
{
    assert(property.id->type == mox_ptype_valuemap_array);
    setEntries(property, entries, 0);
}

void setNestedList(MOX_Property& property, std::span<const MapEntry> entries, int32_t rowWidth)
{
    assert(property.id->type == mox_ptype_nested_list);
    setEntries(property, entries, rowWidth);
}

void setObjects(MOX_Property& property, InstanceList objects)
{
    assert(property.id->type == mox_ptype_object_array);
    const auto count = static_cast<int32_t>(objects.size());
    auto* items = objects.release();
    clearValue(property);
    property.value.objects = {items, count};
}

int64_t integerOf(const MOX_Property& property)
{
    requireReadable(property);
    const auto& type = propertyType(property.id->type);
    switch (type.kind) {
    case ValueKind::Integer:
        return type.isArray ? 0 : static_cast<int64_t>(readInteger(type, &property.value).bits);
    case ValueKind::Boolean:
        return property.value.boolean;
    case ValueKind::Time:
        return property.value.datetime;
    case ValueKind::Real:
        return static_cast<int64_t>(property.value.real32);
    default:
        return 0;
    }
}

std::string_view textOf(const MOX_Property& property)
{
    if (property.id->type != mox_ptype_string)
        return "";
    requireReadable(property);
    return property.value.string ? property.value.string : "";
}

std::vector<std::string> textsOf(const MOX_Property& property)
{
    std::vector<std::string> texts;
    if (property.id->type != mox_ptype_string_array)
        return texts;
    requireReadable(property);
    if (!property.value.strings.items)
        return texts;
    for (int32_t i = 0; i < property.value.strings.count; ++i) {
        const char* text = property.value.strings.items[i];
        texts.emplace_back(text ? text : "");
    }
    return texts;
}

std::span<const MOX_ValueMapEntry> mapsOf(const MOX_Property& property)
{
    if (propertyType(property.id->type).kind != ValueKind::ValueMap && property.id->type != mox_ptype_nested_list)
        return {};
    requireReadable(property);
    if (property.id->type == mox_ptype_valuemap)
        return {&property.value.valueMap, 1};
    const auto& maps = property.value.valueMaps;
    return {maps.items, maps.items ? static_cast<size_t>(std::max(maps.count, 0)) : 0};
}

std::optional<std::string_view> findText(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    const auto* property = find(instance, descriptor);
    if (!property || property->id->type != mox_ptype_string)
        return {};
    requireReadable(*property);
    return property->value.string ? std::optional<std::string_view>(property->value.string) : std::nullopt;
}

std::optional<int64_t> findInteger(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    const auto* property = find(instance, descriptor);
    return property ? std::optional(integerOf(*property)) : std::nullopt;
}

MOX_Property& property(MOX_Session* session, MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    if (auto* found = find(instance, descriptor))
        return *found;
    const MOX_Property empty{&descriptor};
    check(MOX_AddProperty(session, &instance, &empty));
    auto* added = find(instance, descriptor);
    if (!added)
        fail(MOX_NOT_FOUND, "Incorrect property name");
    return *added;
}

void leaveOut(MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    if (auto* asked = find(instance, descriptor)) {
        clearValue(*asked);
        asked->unsupported = 1;
    }
}

void showOnlyKeys(MOX_Instance& instance)
{
    for (const auto& property : instance.properties)
        property->unsupported = !property->id->isKey;
}

InstancePtr newObject(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId& id)
{
    auto [result, instance] = newInstance(session, targetWwn, id);
    check(result);
    return std::move(instance);
}

std::string_view ObjectRequest::requiredText(const MOX_PropertyDesc& descriptor, std::string_view missing,
                                             int32_t code) const
{
    const auto text = findText(instance, descriptor);
    if (!text)
        refuse(code, missing);
    return *text;
}

int64_t ObjectRequest::requiredInteger(const MOX_PropertyDesc& descriptor, std::string_view missing) const
{
    const auto number = findInteger(instance, descriptor);
    if (!number)
        refuse(MOX_MISSING_KEY, missing);
    return *number;
}

void ObjectRequest::refuse(const mox_obj_err_t& error) const
{
    reportOperation(error);
    throw Failure{success()};
}

void refuseObject(const ObjectRequest& request, const mox_obj_err_t& error)
{
    addObjectError(request.session, request.instance, error);
    throw Failure{success()};
}

void refuseObject(const ObjectRequest& request, int32_t code, std::string_view text)
{
    refuseObject(request, libraryError(code, text));
}

void PropertyTurn::report(const mox_obj_err_t& error, int32_t element)
{
    auto record = error;
    if (element >= 0)
        record.platform.index = record.library.index = element;
    addPropertyError(session, instance, descriptor(), record);
}

// Says that the stored settings will be lost at the next restart. An earlier error of the operation is kept.
static void reportLostChanges(const ObjectRequest& request)
{
    const auto error = platformError(-1, "configcommit failed", MOX_ERROR, MOX_AREA_FABRIC);
    if (!holdsError(request.instance.operationError))
        request.reportOperation(error);
}

void applyConfiguration(const ObjectRequest& request)
{
    if (!commitConfigAndApply())
        reportLostChanges(request);
}

CommitAfterwards::~CommitAfterwards()
{
    if (set.commitNeeded && configUpdate() < 0)
        reportLostChanges(set);
}

RowWriter::RowWriter(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId& id, MOX_InstanceList* out)
    : session(session), targetWwn(targetWwn), id(id), out(out)
{
    *out = nullptr;
    check(MOX_AllocFileWriteInstance(session, targetWwn, &id, &row));
    streams = session->responseFile != nullptr;
    try {
        check(addClassProperties(session, *row, false));
    } catch (...) {
        MOX_FreeFileWriteInstance(session, row);
        throw;
    }
}

RowWriter::~RowWriter()
{
    if (row)
        MOX_FreeFileWriteInstance(session, row);
}

MOX_Instance& RowWriter::next()
{
    if (!streams) {
        current = newObject(session, targetWwn, id);
        check(addClassProperties(session, *current, false));
        return *current;
    }
    for (auto& property : row->properties)
        clearValue(*property);
    for (size_t i = 0; i < row->placeOf.size(); ++i) {
        if (const int32_t place = row->placeOf[i]; place >= 0)
            row->properties[place]->setType(row->localClass->entry.properties[i].id->type);
    }
    row->propertyErrors.clear();
    row->operationError.clear();
    row->operationErrorOpcode = 0;
    row->objectError.clear();
    return *row;
}

void RowWriter::write()
{
    if (!streams)
        list.add(std::move(current));
    else if (MOX_FileWriteInstance(session, &row) != MOX_SUCCESS)
        fail(MOX_NO_RESOURCES, "not enough system resources"); // neither memory nor room for the file
}

void RowWriter::finish()
{
    check(MOX_FreeFileWriteInstance(session, std::exchange(row, nullptr)));
    if (streams)
        return;
    if (list.size() == 0)
        list.add(newObject(session, targetWwn, id)); // without properties it stands for an empty answer
    *out = list.release();
}

} // namespace mox
