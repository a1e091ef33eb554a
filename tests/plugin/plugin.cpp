// A class module made only with the installed headers. It has one complete class, and one that has only a name.
#include <mox/api.h>

namespace {

const MOX_ClassId id = {-1, "Zorvant_Plugin", "plugin"};
const MOX_PropertyDesc answer = {0, mox_ptype_uint32, "Answer", 0, MOX_NO_ENCODING, 1, "answer", MOX_READ,
                                 0, "answer",         0};
const MOX_Property properties[] = {{&answer, {}, 0, 0}};
const int32_t count = 1;

MOX_Result get(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    MOX_Property* property = nullptr;
    const MOX_Result result = MOX_GetProperty(session, instance, &answer, &property);
    if (result.code == MOX_SUCCESS)
        property->value.uint32 = 42;
    return result;
}

const MOX_OperationTable operations = {.get = get};
const MOX_ClassId bareId = {-1, "Zorvant_Bare", ""};
const MOX_ClassEntry entries[] = {{&id, properties, &count, &operations, 1, MOX_CONTAINER}, {.classId = &bareId}};

} // namespace

extern "C" __attribute__((visibility("default"))) void libmox_plugin_module_names(int32_t* moduleCount,
                                                                                  const MOX_ClassEntry** moduleEntries)
{
    *moduleCount = 2;
    *moduleEntries = entries;
}
