// A class module whose class has only a name.
#include <mox/api.h>

extern "C" __attribute__((visibility("default"))) void libmox_plugin_module_names(int32_t* count,
                                                                                  const MOX_ClassEntry** entries)
{
    static const MOX_ClassId id = {-1, "Zorvant_Bare", ""};
    static const MOX_ClassEntry entry = {.classId = &id};
    *count = 1;
    *entries = &entry;
}
