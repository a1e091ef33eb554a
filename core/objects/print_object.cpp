// An object on standard output, for debugging.
#include <cinttypes>
#include <cstdio>
#include <ctime>

#include "core/objects/instance.h"
#include "core/objects/secrets.h"
#include "core/objects/types.h"

using namespace mox;

namespace {

void printHalf(const MOX_ErrorHalf& half, const char* prefix)
{
    if (half.index != -1)
        printf("index = %d\n", half.index);
    if (half.rc)
        printf("%s_error_rc = %d\n", prefix, half.rc);
    if (half.desc[0])
        printf("%s_error_desc = %s\n", prefix, half.desc);
    if (half.severity)
        printf("%s_error_severity = %d\n", prefix, half.severity);
    if (half.area)
        printf("%s_error_area = %d\n", prefix, half.area);
}

void mox_printObjectError(const mox_obj_err_t& error)
{
    printHalf(error.platform, "vyx");
    printHalf(error.library, "mox");
}

void printInteger(const char* before, Integer integer, const char* after)
{
    if (integer.isSigned)
        printf("%s%" PRId64 "%s", before, static_cast<int64_t>(integer.bits), after);
    else
        printf("%s%" PRIu64 "%s", before, integer.bits, after);
}

void printArray(const PropertyType& type, const MOX_Value& value)
{
    printf("Values:\n");
    if (type.kind == ValueKind::Text) {
        for (int32_t i = 0; value.strings.items && i < value.strings.count; ++i)
            printf("%s,", value.strings.items[i] ? value.strings.items[i] : "");
    } else {
        const auto* items = static_cast<const char*>(value.numbers.items);
        for (int32_t i = 0; items && i < value.numbers.count; ++i)
            printInteger("", readInteger(type, items + size_t(i) * type.size), ",");
    }
    printf("\n");
}

void printEntries(const MOX_ValueMapArray& entries)
{
    printf("prop->value.u.valuemap_array.size = %d\n", entries.count);
    for (int32_t i = 0; entries.items && i < entries.count; ++i) {
        for (const char* text : {entries.items[i].mapId, entries.items[i].value}) {
            if (text)
                printf("i = %d %s\n", i, text);
        }
    }
}

void printTime(uint32_t seconds)
{
    const time_t time = seconds;
    tm parts{};
    char text[64] = "";
    if (localtime_r(&time, &parts))
        strftime(text, sizeof text, "%a %b %d %T %Y", &parts);
    printf("Value: %s\n", text);
}

void printScalar(const PropertyType& type, const MOX_Value& value)
{
    if (type.kind == ValueKind::Real) {
        printf("Value: %f \n", double{value.real32});
    } else if (type.kind == ValueKind::Text) {
        printf("Value: %s\n", value.string ? value.string : "");
    } else if (type.kind == ValueKind::Time) {
        printTime(value.datetime);
    } else {
        const auto integer = readInteger(type, &value);
        printInteger("Value: ", integer, "");
        printf(" (0x%" PRIx64 ")\n", type.size == 8 ? integer.bits : integer.bits & 0xffffffff);
    }
}

bool isShown(const PropertyType& type)
{
    switch (type.kind) {
    case ValueKind::Integer:
        return type.size > 1 || type.type == mox_ptype_sint8 || type.type == mox_ptype_sint8_array;
    case ValueKind::ValueMap:
        return type.isArray;
    case ValueKind::Real:
    case ValueKind::Text:
    case ValueKind::Time:
        return true;
    default:
        return false;
    }
}

void printProperty(const MOX_Instance& object, const MOX_Property& property)
{
    char typeName[64] = "";
    mox_propertyTypeToString(&property, typeName, sizeof typeName);
    printf("Name: %s, Type: %s\n", property.id->name, typeName);
    if (const auto* error = object.errorOf(&property))
        mox_printObjectError(*error);
    const auto& type = propertyType(property.id->type);
    if (!isShown(type))
        return;
    if (isSecret(*property.id))
        printf("Value: ***\n");
    else if (type.kind == ValueKind::ValueMap)
        printEntries(property.value.valueMaps);
    else if (type.isArray)
        printArray(type, property.value);
    else
        printScalar(type, property.value);
}

} // namespace

void mox_printObject(MOX_Session*, const MOX_Instance* object)
{
    if (!object)
        return;
    printf("Class name: %s\n", object->classId.name);
    printf("Number of properties: %d\n", mox_getNumberOfProperties(object));
    printf("Number of key properties: %d\n", mox_getNumberOfKeyProperties(object));
    printf("Properties: \n");
    for (const auto& property : object->properties)
        printProperty(*object, *property);
}
