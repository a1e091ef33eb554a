// Zorvant_LogModule: the modules that own messages of the catalogue.
#include <bitset>
#include <mutex>

#include "platform/events.h"
#include "providers/common/flag_answer.h"
#include "providers/logging/messages/catalogue.h"
#include "providers/logging/messages/classes.h"

namespace mox {

using namespace logging;

namespace {

constexpr char missingKey[] = "Missing key property: Module Id";
constexpr char unknownModule[] = "Invalid Module Id";

enum ModuleEvent : uint32_t { DISABLED = 0x50008, ENABLED = 0x50009 };

std::optional<uint32_t> moduleNamed(std::string_view name)
{
    for (uint32_t module = 1; module < modlog_list.size(); ++module) {
        if (modlog_list[module].id && modlog_list[module].id == name)
            return module;
    }
    return std::nullopt;
}

// Returns the modules that have at least one message that is not internal.
std::bitset<modlog_list.size()> modulesInUse()
{
    std::bitset<modlog_list.size()> used;
    for (const auto& filter : std::span(log_msgid_fil, std::max(log_msg_count, 0))) {
        if (!rasIsInternal(filter.id) && rasModuleOf(filter.id) < used.size())
            used.set(rasModuleOf(filter.id));
    }
    return used;
}

// Adds whether a module is enabled. REST replies leave it out.
void showEnabled(MOX_Session* session, MOX_Instance& object, uint32_t module,
                 const std::optional<std::vector<uint32_t>>& disabled)
{
    PropertyGet get(session, object);
    get.property = &property(session, object, ZORVANT_LOGMODULE_LOGENABLED_ID);
    if (!disabled)
        return showUnread(get, libraryError(MOX_INVALID_PARAMETER, "Failed to get log status"));
    get.value(std::ranges::count(*disabled, module) == 0);
    get.property->unsupported = 1;
}

// Turns the messages of a module on or off. Exceptions for single messages are removed.
Refusal set_module_logging(uint32_t module, bool enable)
{
    RasModuleKey key{module, {}};
    copyText(key.catalogue, catalogueName);
    if (rlmc_set_mod_block(&key, enable ? RAS_ENABLED : RAS_DISABLED) < 0)
        return "Configurations failed";
    raiseEvent(enable ? ENABLED : DISABLED, modlog_list[module].id);
    if (rasadmin_update_key(module, enabledMessagesKey) == ListChange::Failed)
        return "Config key Update failed";
    if (rasadmin_update_key(module, disabledMessagesKey) == ListChange::Failed ||
        rasadmin_update_mod_config(module, enable) == ListChange::Failed)
        return "Config key set failed";
    return nullptr;
}

} // namespace

} // namespace mox

MOX_Result mox::mox_GetLogModuleInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    const auto module =
        moduleNamed(requiredKey(get, ZORVANT_LOGMODULE_MODULEID_ID, missingKey, "Module Id property is empty"));
    if (!module)
        get.refuse(MOX_MISSING_KEY, unknownModule);
    requireCatalogue(get);
    if (!modulesInUse()[*module])
        get.refuse(MOX_MISSING_KEY, unknownModule);
    set(session, *instance, ZORVANT_LOGMODULE_MODULEID_ID, modlog_list[*module].id);
    if (find(*instance, ZORVANT_LOGMODULE_LOGENABLED_ID))
        showEnabled(session, *instance, *module, disabledModules());
    return success();
}

MOX_Result mox::mox_EnumerateLogModuleInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (__log_init__() != 0)
        return list.error(libraryError(MOX_NOT_FOUND, notOpened));
    const auto used = modulesInUse();
    const auto disabled = disabledModules();
    for (uint32_t module = 1; module < modlog_list.size(); ++module) {
        if (!used[module] || !modlog_list[module].id)
            continue;
        auto& object = list.addBare();
        set(session, object, ZORVANT_LOGMODULE_MODULEID_ID, modlog_list[module].id);
        showEnabled(session, object, module, disabled);
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_EnumerateRaslogInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    static std::mutex listing; // may be locked under the global lock, since its holder never waits for that
    const std::lock_guard lock(listing);
    return enumerateThroughKeys(session, id, targetWwn, out);
}

MOX_Result mox::mox_SetLogModuleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance, MOX_OP_GET); // errors name the operation Get
    const auto name = requiredKey(set, ZORVANT_LOGMODULE_MODULEID_ID, missingKey, "Module Id is empty");
    requireCatalogue(set);
    const auto module = moduleNamed(name);
    if (!module)
        return failure(MOX_INVALID_PARAMETER, unknownModule);
    if ((set.property = find(*instance, ZORVANT_LOGMODULE_LOGENABLED_ID)))
        reportRefusal(set, set_module_logging(*module, set.integer() == 1));
    return success();
}
