// A class module that gives the library's own class of Ethernet ports a row in the class table.
#include <mox/api.h>
#include <mox/classes/ethernet_cee.h>

extern "C" __attribute__((visibility("default"))) void libmox_ethernet_module_names(int32_t* count,
                                                                                    const MOX_ClassEntry** entries)
{
    static const MOX_ClassEntry entry = {&ZORVANT_CEEPHYSICALINTERFACE_ID,
                                         ZORVANT_CEEPHYSICALINTERFACE_properties,
                                         &ZORVANT_CEEPHYSICALINTERFACE_num_properties,
                                         &ZORVANT_CEEPHYSICALINTERFACE_vtable,
                                         1,
                                         MOX_LIST};
    *count = 1;
    *entries = &entry;
}
