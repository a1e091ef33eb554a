// Zorvant_Switch: the ports and modules that belong to the switch.

#include "platform/text/beginnings.h"
#include "providers/ports/ports.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"

using namespace mox;

namespace {

// An association, recognised by the beginning of its name.
struct SwitchAssociation {
    std::string_view name;
    const char* className; // of the associated objects
};
constexpr SwitchAssociation associations[] = {
    {"Port_In_Switch", "Zorvant_SwitchFCPort"},
    {"PortModule_In_Switch", "Zorvant_PortModule"},
    {"FCModule_In_Switch", "Zorvant_Media"},
    {"GetAllBNCustomSettingsPorts", "Zorvant_BNCfg"}, // from a plug-in module
};
// No class has only the GigE modules, so mox_EnumerateGigeMediaInstanceKeys() lists them.
constexpr std::string_view gigeModules = "GigeModule_In_Switch";
constexpr std::string_view excludedPorts = "GetAllBNExcludedPorts"; // always an empty list

bool begins(const MOX_ClassId& association, std::string_view name)
{
    return beginsWith(association.name, name);
}

using Enumeration = decltype(MOX_EnumerateInstances);

MOX_Result enumerate(const ObjectRequest& request, const uint8_t* targetWwn, const char* className,
                     MOX_InstanceList* out, Enumeration* enumeration)
{
    const auto* entry = MOX_getClassByName(className);
    if (!entry)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid association name");
    return enumeration(request.session, entry->classId, targetWwn, out);
}

} // namespace

MOX_Result mox::mox_EnumerateSwitchAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                          const MOX_ClassId* association, MOX_Instance* instance,
                                                          MOX_InstanceList* out)
{
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    if (!mox_ValidateSwitchInstance(session, *instance) || begins(*association, excludedPorts))
        return success();
    if (begins(*association, gigeModules))
        return mox_EnumerateGigeMediaInstanceKeys(session, association, targetWwn, out);
    for (const auto& known : associations) {
        if (begins(*association, known.name))
            return enumerate(request, targetWwn, known.className, out, MOX_EnumerateInstanceKeys);
    }
    request.refuse(MOX_INVALID_PARAMETER, "Unrecognized association name");
}

MOX_Result mox::mox_EnumerateSwitchAssociatedInstance(MOX_Session* session, const uint8_t* targetWwn,
                                                      const MOX_ClassId* association, MOX_Instance* instance,
                                                      MOX_InstanceList* out)
{
    if (!mox_ValidateSwitchInstance(session, *instance))
        return success();
    const auto& ports = associations[0];
    if (begins(*association, ports.name))
        return enumerate({session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES}, targetWwn, ports.className, out,
                         MOX_EnumerateInstances);
    return mox_DefaultEnumerateAssociatedInstances(session, targetWwn, association, instance, out);
}
