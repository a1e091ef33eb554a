// The functions by which class modules and other programs use the values of properties.
#include <algorithm>
#include <cinttypes>
#include <cstdlib>
#include <cstring>

#include "core/objects/answer_budget.h"
#include "core/objects/instance.h"
#include "core/objects/secrets.h"
#include "core/objects/types.h"

using namespace mox;

namespace {

const PropertyType& typeOf(const MOX_Property* property)
{
    return propertyType(property && property->id ? property->id->type : mox_ptype_invalid);
}

bool holdsEntries(const PropertyType& type)
{
    return type.type == mox_ptype_valuemap_array || type.type == mox_ptype_nested_list;
}

void* itemsOf(const PropertyType& type, const MOX_Value& value)
{
    if (holdsEntries(type))
        return value.valueMaps.items;
    return type.kind == ValueKind::Text ? value.strings.items : value.numbers.items;
}

size_t bytesOf(const char* text)
{
    constexpr size_t perBlock = 24; // the pointer, and what the allocator adds
    return text ? strlen(text) + perBlock : 0;
}

size_t bytesOf(const MOX_Property& property)
{
    const auto& type = typeOf(&property);
    const auto& value = property.value;
    if (type.kind == ValueKind::Objects)
        return largeValueBytes(value.objects.items);
    if (type.type == mox_ptype_string)
        return bytesOf(value.string);
    if (type.type == mox_ptype_valuemap)
        return bytesOf(value.valueMap.value);
    const int32_t count = mox_getArraySize(&property);
    if (count <= 0 || !itemsOf(type, value))
        return 0;
    if (!holdsEntries(type) && type.kind != ValueKind::Text)
        return size_t(count) * type.size;
    size_t bytes = 0;
    for (int32_t i = 0; i < count; ++i)
        bytes += holdsEntries(type) ? bytesOf(value.valueMaps.items[i].mapId) + bytesOf(value.valueMaps.items[i].value)
                                    : bytesOf(value.strings.items[i]);
    return bytes;
}

} // namespace

size_t mox::largeValueBytes(const MOX_Instance& object)
{
    constexpr size_t ordinary = 64; // every object is charged this much for each property
    size_t bytes = object.propertyErrors.size() * sizeof(PropertyError);
    for (const auto& property : object.properties)
        bytes += std::max(bytesOf(*property), ordinary) - ordinary;
    for (const auto& association : object.associations)
        bytes += largeValueBytes(association.instances);
    return bytes;
}

size_t mox::largeValueBytes(MOX_InstanceList objects)
{
    size_t bytes = 0;
    for (; objects && *objects; ++objects)
        bytes += largeValueBytes(**objects);
    return bytes;
}

void freePropertyValue(MOX_Property* property)
{
    if (!property || !property->id)
        return;
    wipeSecret(*property);
    freeValue(property->id->type, property->value);
}

void mox_FreeValueMapArray(MOX_Property* property)
{
    freePropertyValue(property);
}

void mox_FreeValueMapList(MOX_Property* property)
{
    freePropertyValue(property);
}

void mox_FreeUint64Array(MOX_Property* property)
{
    freePropertyValue(property);
}

void mox_FreeStringArray(MOX_Property* property)
{
    freePropertyValue(property);
}

void mox_freeArrayValue(MOX_Property* property)
{
    if (const auto& type = typeOf(property); type.isArray || holdsEntries(type)) {
        free(itemsOf(type, property->value));
        property->value = {};
    }
}

int32_t mox_getArraySize(const MOX_Property* property)
{
    const auto& type = typeOf(property);
    if (holdsEntries(type))
        return property->value.valueMaps.count;
    if (!type.isArray)
        return 0;
    return type.kind == ValueKind::Text ? property->value.strings.count : property->value.numbers.count;
}

uint32_t mox_printArrayElement(FILE* stream, const MOX_Property* property, int32_t index)
{
    if (!stream || !property)
        return MOX_NO_RESPONSE_FILE;
    const auto& type = typeOf(property);
    if (index < 0 || index >= mox_getArraySize(property) || !itemsOf(type, property->value))
        return MOX_SUCCESS;
    if (type.kind == ValueKind::Text) {
        if (const char* text = property->value.strings.items[index])
            fputs(text, stream);
    } else if (type.kind == ValueKind::Integer) {
        const auto* items = static_cast<const char*>(property->value.numbers.items);
        const auto [bits, isSigned] = readInteger(type, items + size_t(index) * type.size);
        if (isSigned && type.size > 1) // signed bytes, too, are written 0 to 255
            fprintf(stream, "%" PRId64, static_cast<int64_t>(bits));
        else
            fprintf(stream, "%" PRIu64, type.size == 1 ? bits & 0xff : bits);
    }
    return MOX_SUCCESS;
}

int32_t copyProperty(MOX_Property* copy, const MOX_Property* source)
{
    if (!copy || !source || !source->id)
        return MOX_INVALID_PARAMETER;
    auto* descriptor = static_cast<MOX_PropertyDesc*>(malloc(sizeof(MOX_PropertyDesc)));
    if (!descriptor)
        return MOX_NO_RESOURCES;
    *descriptor = *source->id;
    *copy = {descriptor, source->value, source->unsupported, -1};
    return MOX_SUCCESS;
}

void freeProperty(MOX_Property* property)
{
    if (!property || !property->id)
        return;
    freePropertyValue(property);
    free(const_cast<MOX_PropertyDesc*>(property->id));
    free(property);
}
