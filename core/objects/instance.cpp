#include "core/objects/instance.h"

#include <cstring>
#include <new>

#include "core/objects/types.h"
#include "platform/allocated.h"
#include "platform/switch/features.h"
#include "platform/switch/wwn.h"
#include "core/objects/secrets.h"
#include "core/objects/unreadable.h"

namespace mox {
namespace {

char* copyString(const char* text)
{
    if (!text)
        return nullptr;
    char* copy = strdup(text);
    if (!copy)
        throw std::bad_alloc();
    return copy;
}

void freeStrings(MOX_StringArray& strings)
{
    for (int32_t i = 0; strings.items && i < strings.count; ++i)
        free(strings.items[i]);
    free(strings.items);
}

void freeEntries(MOX_ValueMapArray& entries)
{
    for (int32_t i = 0; entries.items && i < entries.count; ++i) {
        free(entries.items[i].mapId);
        free(entries.items[i].value);
    }
    free(entries.items);
}

void copy(const MOX_StringArray& source, MOX_StringArray& out)
{
    out = {newArray<char*>(source.count), source.count};
    for (int32_t i = 0; source.items && i < source.count; ++i)
        out.items[i] = copyString(source.items[i]);
}

void copy(const MOX_ValueMapArray& source, MOX_ValueMapArray& out)
{
    out = {newArray<MOX_ValueMapEntry>(source.count), source.count, source.rowWidth};
    for (int32_t i = 0; source.items && i < source.count; ++i) {
        out.items[i].mapId = copyString(source.items[i].mapId);
        out.items[i].value = copyString(source.items[i].value);
        out.items[i].type = source.items[i].type;
    }
}

void copy(const MOX_InstanceArray& source, MOX_InstanceArray& out)
{
    out = {newArray<MOX_Instance*>(source.count), source.count};
    MOX_Session session{};
    for (int32_t i = 0; source.items && i < source.count && source.items[i]; ++i) {
        if (failed(MOX_CloneObject(&session, &out.items[i], source.items[i])))
            throw std::bad_alloc();
    }
}

void copy(const MOX_NumberArray& source, size_t size, MOX_NumberArray& out)
{
    out = {newArray<uint64_t>(source.count), source.count};
    if (source.items && source.count > 0)
        memcpy(out.items, source.items, static_cast<size_t>(source.count) * size);
}

// Returns the property if it is one of the instance's own, or NULL.
HeldProperty* heldBy(const MOX_Instance& instance, const MOX_Property* property)
{
    const auto place = static_cast<size_t>(property->place);
    const bool isHeld = place < instance.properties.size() && instance.properties[place].get() == property;
    return isHeld ? instance.properties[place].get() : nullptr;
}

int32_t placeOf(const MOX_Instance& instance, const MOX_Property& property)
{
    if (heldBy(instance, &property))
        return property.place;
    const auto* same = property.id ? instance.find(property.id->name) : nullptr;
    return same ? same->place : -1;
}

HeldProperty* append(MOX_Instance& instance, std::unique_ptr<HeldProperty> property)
{
    property->place = static_cast<int32_t>(instance.properties.size());
    instance.properties.push_back(std::move(property));
    return instance.properties.back().get();
}

// Adds a property to an object of this switch and notes its position.
void append(MOX_Instance& instance, std::unique_ptr<HeldProperty> property, int32_t placeInClass)
{
    if (instance.localClass->isOfModule())
        property->ownDescriptor();
    const auto* added = append(instance, std::move(property));
    instance.placeOf[placeInClass] = added->place;
    instance.numKeyProperties += added->id->isKey != 0;
}

void clearProperties(MOX_Instance& instance)
{
    instance.newKeys.clear();
    instance.propertyErrors.clear();
    instance.placeByName.clear();
    instance.properties.clear();
    instance.numKeyProperties = 0;
    std::fill(instance.placeOf.begin(), instance.placeOf.end(), -1);
}

// Adds a property to an object of this switch. One that the class does not have is ignored; one of another type than
// the class's is a failure.
MOX_Result addLocal(MOX_Instance& instance, std::unique_ptr<HeldProperty> property, const char* callersName)
{
    const auto& properties = instance.localClass->byName;
    const auto found = properties.find(propertyKey(callersName));
    if (found == properties.end())
        return success();
    const auto& descriptor = *instance.localClass->entry.properties[found->second].id;
    if (descriptor.type != property->id->type)
        return failure(MOX_INVALID_PARAMETER, format("property type mismatch for %s", callersName).substr(0, 127));
    if (descriptor.encoding != property->id->encoding)
        return failure(MOX_INVALID_PARAMETER, format("property encoding mismatch for %s", callersName).substr(0, 127));
    property->id = &descriptor;
    append(instance, std::move(property), found->second);
    return success();
}

void addRemote(MOX_Instance& instance, std::unique_ptr<HeldProperty> property)
{
    const auto* known = classByName(instance.classId.name);
    const auto* same = known ? known->property(property->id->name) : nullptr;
    property->ownDescriptor().secret |= same && isSecret(*same->id);
    const auto* added = append(instance, std::move(property));
    try {
        instance.placeByName.emplace(propertyKey(added->id->name), added->place);
    } catch (...) {
        instance.properties.pop_back();
        throw;
    }
}

// Adds a copy of a property, even if its type is not the one that its class declares.
bool addCopy(MOX_Session* session, MOX_Instance& instance, const MOX_Property& original, const ClassIndex* itsClass)
{
    const auto* ofClass = itsClass ? itsClass->property(original.id->name) : nullptr;
    const MOX_Property empty{ofClass ? ofClass->id : original.id, {}, original.unsupported};
    if (failed(MOX_AddProperty(session, &instance, &empty)))
        return false;
    if (auto* copy = instance.find(original.id->name)) {
        copy->setType(original.id->type);
        copy->value = copyValue(original.id->type, original.value);
    }
    return true;
}

} // namespace

void freeValue(mox_ptype type, MOX_Value& value)
{
    switch (propertyType(type).kind) {
    case ValueKind::ValueMap:
        if (type == mox_ptype_valuemap) {
            free(value.valueMap.mapId);
            free(value.valueMap.value);
            break;
        }
        [[fallthrough]];
    case ValueKind::NestedList:
        freeEntries(value.valueMaps);
        break;
    case ValueKind::Objects:
        freeList(value.objects.items);
        break;
    case ValueKind::Text:
        if (type == mox_ptype_string)
            free(value.string);
        else
            freeStrings(value.strings);
        break;
    default:
        if (propertyType(type).isArray)
            free(value.numbers.items);
        break;
    }
    value = {};
}

MOX_Value copyValue(mox_ptype type, const MOX_Value& source)
{
    ValueOwner owner(type);
    auto& value = owner.value;
    const auto& details = propertyType(type);
    switch (type) {
    case mox_ptype_string:
        value.string = copyString(source.string);
        break;
    case mox_ptype_string_array:
        copy(source.strings, value.strings);
        break;
    case mox_ptype_valuemap:
        value.valueMap.type = source.valueMap.type;
        value.valueMap.mapId = copyString(source.valueMap.mapId);
        value.valueMap.value = copyString(source.valueMap.value);
        break;
    case mox_ptype_valuemap_array:
    case mox_ptype_nested_list:
        copy(source.valueMaps, value.valueMaps);
        break;
    case mox_ptype_object_array:
        copy(source.objects, value.objects);
        break;
    default:
        if (details.isArray)
            copy(source.numbers, details.size, value.numbers);
        else
            value = source;
        break;
    }
    return owner.release();
}

HeldProperty::HeldProperty(const MOX_PropertyDesc& descriptor, const MOX_Value& value, int32_t unsupported)
    : MOX_Property{&descriptor, value, unsupported, -1}
{
}

HeldProperty::~HeldProperty()
{
    wipeSecret(*this);
    freeValue(id->type, value);
}

void HeldProperty::setType(mox_ptype type)
{
    if (type == id->type)
        return;
    freeValue(id->type, value);
    ownDescriptor().type = type;
}

MOX_PropertyDesc& HeldProperty::ownDescriptor()
{
    if (!own) {
        own = std::make_unique<MOX_PropertyDesc>(*id);
        id = own.get();
    }
    return *own;
}

void freeList(MOX_InstanceList list)
{
    for (auto* instance = list; instance && *instance; ++instance)
        delete *instance;
    free(list);
}

void InstanceDeleter::operator()(MOX_Instance* instance) const
{
    delete instance;
}

MOX_InstanceList InstanceList::release()
{
    auto* list = newArray<MOX_Instance*>(instances.size());
    for (size_t i = 0; i < instances.size(); ++i)
        list[i] = instances[i].release();
    instances.clear();
    return list;
}

MOX_InstanceList listOf(InstancePtr instance)
{
    InstanceList list;
    list.add(std::move(instance));
    return list.release();
}

NewInstance newInstance(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId& id)
{
    MOX_Instance* instance = nullptr;
    const auto result = MOX_AllocInstance(session, targetWwn, &id, &instance);
    return {result, InstancePtr(instance)};
}

MOX_Result addClassProperties(MOX_Session* session, MOX_Instance& instance, bool skipKeys)
{
    if (!instance.isLocal)
        return success();
    const bool rest = isRestObject(*session, instance);
    const SteadyMode steady;
    const auto& local = *instance.localClass;
    instance.properties.reserve(local.size);
    for (int32_t i = 0; i < local.size; ++i) {
        const auto* descriptor = local.entry.properties[i].id;
        if (!descriptor || instance.placeOf[i] >= 0 || (skipKeys && descriptor->isKey))
            continue;
        if (rest && (descriptor->isRest != 1 || !mox_rest_is_platform_supported(descriptor->platformMask)))
            continue;
        append(instance, std::make_unique<HeldProperty>(*descriptor, MOX_Value{}, 0), i);
    }
    return success();
}

void addProperty(MOX_Session* session, MOX_Instance& instance, const MOX_PropertyDesc& descriptor,
                 const MOX_Value& value)
{
    const auto* local = instance.localClass;
    const int32_t place = descriptor.index;
    if (!local || place < 0 || place >= local->size || local->entry.properties[place].id != &descriptor ||
        instance.placeOf[place] >= 0) {
        const MOX_Property property{&descriptor, value, 0, 0};
        return check(MOX_AddProperty(session, &instance, &property));
    }
    ValueOwner owner(descriptor.type);
    owner.value = value;
    auto added = std::make_unique<HeldProperty>(descriptor, value, 0);
    owner.release();
    append(instance, std::move(added), place);
}

MOX_Result addNewKey(MOX_Instance& instance, const MOX_PropertyDesc* key, const MOX_Value& value)
{
    if (!key)
        return failure(MOX_NOT_FOUND, "Incorrect property name");
    ValueOwner owner(key->type);
    owner.value = value;
    auto newValue = std::make_unique<HeldProperty>(*key, value, 0);
    owner.release();
    auto* property = instance.find(key->name);
    if (!property)
        return failure(MOX_NOT_FOUND, "Incorrect property name");
    newValue->ownDescriptor().secret |= isSecret(*property->id);
    const auto former = std::ranges::find(instance.newKeys, property, &NewKey::key);
    if (former == instance.newKeys.end()) {
        instance.newKeys.push_back({property, std::move(newValue)});
    } else { // the caller may still hold a pointer to it
        former->newValue->setType(key->type);
        std::swap(former->newValue->value, newValue->value);
    }
    return success();
}

} // namespace mox

using namespace mox;

HeldProperty* MOX_Instance::find(const char* name) const
{
    const auto key = propertyKey(name);
    int32_t place = -1;
    if (localClass) {
        const auto found = localClass->byName.find(key);
        place = found == localClass->byName.end() ? -1 : placeOf[found->second];
    } else {
        const auto found = placeByName.find(key);
        place = found == placeByName.end() ? -1 : found->second;
    }
    return place < 0 ? nullptr : properties[place].get();
}

int32_t MOX_Instance::placeOfError(const MOX_Property* property) const
{
    const auto* own = heldBy(*this, property);
    const auto place = static_cast<size_t>(own ? own->errorPlace : -1);
    return place < propertyErrors.size() && propertyErrors[place].property == property ? own->errorPlace : -1;
}

const mox_obj_err_t* MOX_Instance::errorOf(const MOX_Property* property) const
{
    const int32_t place = placeOfError(property);
    return place < 0 ? nullptr : &propertyErrors[place].error;
}

void MOX_Instance::addPropertyError(MOX_Property* property, const mox_obj_err_t& error)
{
    auto* own = placeOfError(property) < 0 ? heldBy(*this, property) : nullptr;
    try {
        propertyErrors.push_back({property, error});
    } catch (...) {
        objectError = HeldError::outOfMemory;
        throw;
    }
    if (own)
        own->errorPlace = static_cast<int32_t>(propertyErrors.size()) - 1;
}

void MOX_Instance::removePropertyError(int32_t place)
{
    propertyErrors.erase(propertyErrors.begin() + place);
    for (auto i = static_cast<int32_t>(propertyErrors.size()) - 1; i >= 0; --i) {
        if (auto* own = heldBy(*this, propertyErrors[i].property))
            own->errorPlace = i;
    }
}

MOX_Result MOX_AllocInstance(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId* id, MOX_Instance** out)
{
    if (out)
        *out = nullptr;
    if (!session || !id || !out)
        return failure(MOX_INVALID_PARAMETER, "Alloc - NULL parameters");
    return guarded([&] {
        auto instance = std::make_unique<MOX_Instance>();
        instance->isLocal = mox_isWWNLocal(targetWwn);
        if (targetWwn)
            memcpy(instance->targetWwn, targetWwn, sizeof instance->targetWwn);
        if (instance->isLocal) {
            instance->localClass = classByName(id->name);
            if (!instance->localClass)
                return failure(MOX_NOT_SUPPORTED, "Requested class not supported");
            instance->classId = *instance->localClass->entry.classId;
            instance->placeOf.assign(instance->localClass->size, -1);
        } else {
            instance->classId = *id;
            instance->classId.index = -1;
        }
        size_t propertyBytes = 80; // of a property with an ordinary value; a read may fill all of them
        if (instance->localClass && instance->localClass->isOfModule())
            propertyBytes += sizeof(MOX_PropertyDesc);
        instance->charge.take(sizeof(MOX_Instance) + 2 * sizeof(mox_obj_err_t) +
                              instance->placeOf.size() * propertyBytes);
        *out = instance.release();
        return success();
    });
}

MOX_Result MOX_FreeInstance(MOX_Session*, MOX_Instance* instance)
{
    delete instance;
    return success();
}

MOX_Result MOX_FreeInstances(MOX_Session*, MOX_InstanceList list, int32_t count)
{
    if (list && count >= 1) {
        for (int32_t i = 0; i < count; ++i)
            delete list[i];
        free(list);
    }
    return success();
}

MOX_Result MOX_FreeObjectContents(MOX_Session*, MOX_Instance* instance)
{
    if (instance) {
        clearProperties(*instance);
        instance->associations.clear();
    }
    return success();
}

MOX_Result MOX_FreeProperties(MOX_Session*, MOX_Instance* instance)
{
    if (instance)
        clearProperties(*instance);
    return success();
}

MOX_Result MOX_AddProperty(MOX_Session* session, MOX_Instance* instance, const MOX_Property* property)
{
    if (!property || !property->id)
        return failure(MOX_INVALID_PARAMETER, "Invalid parameters");
    std::unique_ptr<HeldProperty> added(new (std::nothrow)
                                            HeldProperty(*property->id, property->value, property->unsupported));
    if (!added) {
        MOX_Value value = property->value;
        freeValue(property->id->type, value);
        return failure(MOX_NO_RESOURCES, "malloc failed");
    }
    if (!session || !instance)
        return failure(MOX_INVALID_PARAMETER, "Invalid parameters");
    if (instance->find(property->id->name))
        return failure(MOX_ALREADY_EXISTS, "Parameter already exists");
    return guarded([&] {
        if (instance->isLocal)
            return addLocal(*instance, std::move(added), property->id->name);
        addRemote(*instance, std::move(added));
        return success();
    });
}

MOX_Result MOX_AddAllProperties(MOX_Session* session, MOX_Instance* instance)
{
    return mox_AddPropertiesFromMetaData(session, instance, 0);
}

MOX_Result mox_AddPropertiesFromMetaData(MOX_Session* session, MOX_Instance* instance, int32_t skipKeys)
{
    if (!session || !instance)
        return failure(MOX_INVALID_PARAMETER, "Object or Class is NULL");
    return guarded([&] { return addClassProperties(session, *instance, skipKeys != 0); });
}

MOX_Result MOX_GetProperty(MOX_Session* session, const MOX_Instance* instance, const MOX_PropertyDesc* descriptor,
                           MOX_Property** out)
{
    if (!session || !instance || !descriptor || !out)
        return failure(MOX_INVALID_PARAMETER);
    *out = instance->find(descriptor->name);
    if (*out && (*out)->unsupported == unreadableValue) {
        *out = nullptr;
        return failure(MOX_INVALID_PARAMETER, "Invalid input data");
    }
    return *out ? success() : failure(MOX_INVALID_PARAMETER, "Parameter not found");
}

MOX_Result MOX_GetNextProperty(MOX_Session* session, const MOX_Instance* instance, MOX_Property** cursor)
{
    if (!session || !instance || !cursor)
        return failure(MOX_INVALID_PARAMETER);
    size_t next = 0;
    if (*cursor) {
        const int32_t place = placeOf(*instance, **cursor);
        next = place < 0 ? instance->properties.size() : place + 1;
    }
    *cursor = next < instance->properties.size() ? instance->properties[next].get() : nullptr;
    return success();
}

MOX_Result MOX_CloneObject(MOX_Session* session, MOX_Instance** out, const MOX_Instance* source)
{
    if (out)
        *out = nullptr;
    if (!session || !source || !out)
        return failure(MOX_INVALID_PARAMETER, "NULL parameters");
    return guarded([&] {
        auto [result, clone] = newInstance(session, source->targetWwn, source->classId);
        if (failed(result))
            return result;
        for (const auto& property : source->properties) {
            if (!addCopy(session, *clone, *property, source->localClass))
                return failure(MOX_NO_RESOURCES, "not enough system resources");
        }
        for (const auto& association : source->associations)
            clone->associations.emplace_back().classId = association.classId;
        *out = clone.release();
        return success();
    });
}

MOX_Result MOX_GetNewKeyProperty(MOX_Session*, const MOX_Instance* instance, const MOX_PropertyDesc* key,
                                 MOX_Property** out)
{
    if (!instance || !key || !out)
        return failure(MOX_INVALID_PARAMETER);
    *out = nullptr;
    const auto* property = instance->find(key->name);
    if (!property)
        return failure(MOX_NOT_FOUND, "Incorrect property name");
    for (const auto& newKey : instance->newKeys) {
        if (newKey.key == property) {
            *out = newKey.newValue.get();
            return success();
        }
    }
    return failure(MOX_INVALID_PARAMETER, "Parameter not found");
}

MOX_Result mox_AddNewKeyProperty(MOX_Session*, MOX_Instance* instance, const MOX_PropertyDesc* key,
                                 const MOX_Value* newValue)
{
    if (!key)
        return failure(MOX_NOT_FOUND, "Incorrect property name");
    ValueOwner owner(key->type);
    owner.value = newValue ? *newValue : MOX_Value{};
    if (!instance || !newValue)
        return failure(MOX_INVALID_PARAMETER, "Invalid parameters");
    const auto* property = instance->find(key->name);
    if (property && property->id->type != key->type)
        return failure(MOX_INVALID_PARAMETER, "Invalid parameters");
    return guarded([&] { return addNewKey(*instance, key, owner.release()); });
}

MOX_Result mox_NewPropListToArray(const MOX_Instance* instance, MOX_Property*** out)
{
    if (!instance || !out)
        return failure(MOX_INVALID_PARAMETER);
    *out = nullptr;
    const auto& newKeys = instance->newKeys;
    if (newKeys.empty())
        return success();
    *out = static_cast<MOX_Property**>(calloc(newKeys.size() + 1, sizeof(MOX_Property*)));
    if (!*out)
        return failure(MOX_NO_RESOURCES, "malloc failed");
    for (size_t i = 0; i < newKeys.size(); ++i)
        (*out)[i] = newKeys[i].newValue.get();
    return success();
}

const char* mox_getClassName(const MOX_Instance* instance)
{
    return instance ? instance->classId.name : nullptr;
}

int32_t mox_getNumberOfProperties(const MOX_Instance* instance)
{
    return instance ? static_cast<int32_t>(instance->properties.size()) : 0;
}

int32_t mox_getNumberOfKeyProperties(const MOX_Instance* instance)
{
    return instance ? instance->numKeyProperties : 0;
}

int32_t mox_getNumberOfNonKeyProperties(const MOX_Instance* instance)
{
    return mox_getNumberOfProperties(instance) - mox_getNumberOfKeyProperties(instance);
}

int32_t isKeyProperty(const MOX_Property* property)
{
    return property && property->id ? property->id->isKey : 0;
}

int32_t mox_isArrayType(int32_t type)
{
    return propertyType(type).isArray;
}

void mox_propertyTypeToString(const MOX_Property* property, char* text, int32_t size)
{
    if (!property || !property->id || !text || size < 1)
        return;
    const auto name = propertyType(property->id->type).enumeratorName;
    copyText(text, size, name.empty() ? "*unknown*" : name);
}
