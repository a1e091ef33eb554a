// A class module, as small as it can be: a class with one property.
//
//   g++ -std=c++20 -shared -fPIC battery.cpp $(pkg-config --cflags libmox) -o libmox_battery.so.1.0
#include <cstring>

#include <mox/api.h>

namespace {

const MOX_ClassId id = {-1, "Zorvant_Battery", "battery"};
// In percent, or a word.
const MOX_PropertyDesc charge = {.type = mox_ptype_uint8, .name = "Charge", .isRest = 1, .restName = "charge"};
const MOX_Property properties[] = {{&charge}};
const int32_t count = 1;

MOX_Result get(MOX_Session* session, const uint8_t*, MOX_Instance* battery)
{
    MOX_Property* property = nullptr;
    const MOX_Result result = MOX_GetProperty(session, battery, &charge, &property);
    if (result.code != MOX_SUCCESS)
        return result;
    freePropertyValue(property);
    // The property has a descriptor of its own, so it can get the type of the value that follows.
    const_cast<MOX_PropertyDesc*>(property->id)->type = mox_ptype_string;
    property->value.string = strdup("full");
    return result;
}

const MOX_OperationTable operations = {.get = get};
const MOX_ClassEntry entry = {&id, properties, &count, &operations, 1, MOX_CONTAINER};

} // namespace

// The library calls this when it starts. The function is named after the file.
extern "C" __attribute__((visibility("default"))) void libmox_battery_module_names(int32_t* classCount,
                                                                                   const MOX_ClassEntry** entries)
{
    *classCount = 1;
    *entries = &entry;
}
