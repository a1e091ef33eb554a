#include <mox/metadata.h>

#include "core/objects/instance.h"

using namespace mox;

const MOX_Property* mox_getPropertyByName(const MOX_Instance* instance, const char* name)
{
    return instance && instance->localClass && name ? instance->localClass->property(name) : nullptr;
}

const MOX_Property* mox_getPropertyByRestName(const MOX_Instance* instance, const char* restName)
{
    return instance && instance->localClass && restName ? instance->localClass->restProperty(restName) : nullptr;
}

const MOX_Property* mox_getPropertyByClassRestName(const MOX_ClassEntry* entry, const char* restName)
{
    const auto* known = entry && entry->classId && restName ? classByName(entry->classId->name) : nullptr;
    return known ? known->restProperty(restName) : nullptr;
}

MOX_Result mox_is_valid_local_class(const MOX_Instance* instance)
{
    return instance && instance->localClass ? success()
                                            : failure(MOX_INVALID_PARAMETER, "Invalid class for local switch");
}
