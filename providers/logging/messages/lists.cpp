// The lists in the configuration that hold the changes to messages and modules of the catalogue.
#include "platform/events.h"
#include "platform/switch/configuration.h"
#include "platform/switch/system_module.h"
#include "platform/system/child.h"
#include "platform/text/addresses.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/logging/messages/catalogue.h"
#include "tarix/config.h"
#include "tarix/ham.h"
#include "tarix/isc.h"
#include "tarix/ls.h"

namespace mox::logging {

namespace {

constexpr char severitiesKey[] = "raslog.msg.sev"; // ",A@2,B@4"
constexpr char disabledModulesKey[] = "raslog.mod.filter";
constexpr uint32_t unknownEntry = 0x1005001a;

using Entries = std::vector<std::string>;

// Nothing where it cannot be read.
std::optional<Entries> readList(const char* key)
{
    const auto text = storedText(key);
    return text ? std::optional(splitList(*text)) : std::nullopt;
}

// Stores a list. If the commit fails, the old list is restored: otherwise a repeated request would find nothing to
// change.
ListChange writeList(const char* key, const Entries& entries)
{
    const auto before = configText(key);
    if (storeConfig(key, entries.empty() ? "" : ',' + joinList(entries)) != 0)
        return ListChange::Failed;
    if (configUpdate() >= 0)
        return ListChange::Done;
    bestEffort(storeConfig(key, before));
    return ListChange::Failed;
}

std::optional<std::string> standbyAddress()
{
    if (const OpenModule system; !system.opened || !sysCfgIsSlotBased(system.module))
        return std::nullopt;
    if (const int status = getHAMStat(); status < 0 || !(status & HAM_STANDBY_HEALTHY))
        return std::nullopt;
    const uint32_t address = get_nodeip(get_nodeid(STANDBY_NODE), get_nodeid(ACTIVE_NODE));
    if (!address)
        return std::nullopt;
    return getIPAddrFromInt(address);
}

// Changes the severity on the standby processor too. If that fails, the change on this processor is kept.
void repeatOnStandby(const std::string& address, const std::string& name, uint32_t severity)
{
    std::vector<std::string> command = {"/usr/bin/rsh", "-n", address, "ROLE_ID=root", "LOGIN_ID=root"};
    if (VF_ENABLED())
        command.insert(command.end(), {"CHASSIS_ROLEID=0", "TARIX_SWITCHNO=-1", "CURRENT_VF=255"});
    command.insert(command.end(), {"CURRENT_AD=0", "/tarix/sbin/rasadmin", "--set", "-log", name, "-severity",
                                   get_default_severity(severity)});
    runChild(command);
}

} // namespace

std::optional<std::vector<uint32_t>> disabledModules()
{
    const auto entries = readList(disabledModulesKey);
    if (!entries)
        return std::nullopt;
    std::vector<uint32_t> modules;
    for (const auto& entry : *entries)
        modules.push_back(parseNumber<uint32_t>(entry).value_or(0));
    return modules;
}

std::optional<bool> is_mod_enabled(uint32_t module)
{
    const auto disabled = disabledModules();
    return disabled ? std::optional(std::ranges::count(*disabled, module) == 0) : std::nullopt;
}

ListChange rasadmin_update_config(std::string_view name, bool listed, const char* key)
{
    auto entries = readList(key);
    if (!entries)
        return ListChange::Failed;
    if (!listed)
        return std::erase(*entries, name) ? writeList(key, *entries) : ListChange::NoSuchEntry;
    if (std::ranges::count(*entries, name))
        return ListChange::Done;
    entries->emplace_back(name);
    return writeList(key, *entries);
}

ListChange rasadmin_update_mod_config(uint32_t module, bool enabled)
{
    return rasadmin_update_config(std::to_string(module), !enabled, disabledModulesKey);
}

ListChange rasadmin_update_key(uint32_t module, const char* key)
{
    const auto entries = readList(key);
    if (!entries)
        return ListChange::Failed;
    Entries kept;
    for (const auto& entry : *entries) {
        const auto id = log_find_cat_msg_id(entry);
        if (!id) {
            raiseEvent(unknownEntry, entry.c_str(), key);
            return ListChange::Failed;
        }
        if (rasModuleOf(*id) != module)
            kept.push_back(entry);
    }
    return entries->empty() ? ListChange::Done : writeList(key, kept);
}

ListChange rasadmin_update_user_severity(const std::string& name, uint32_t severity)
{
    const auto start = name + '@';
    const auto isOfMessage = [&](const std::string& entry) { return entry.starts_with(start); };
    const auto stored = readList(severitiesKey);
    if (!stored)
        return ListChange::Failed;
    auto entries = *stored;
    if (severity == RAS_NO_SEVERITY) {
        if (entries.empty())
            return ListChange::Done;
        return std::erase_if(entries, isOfMessage) ? writeList(severitiesKey, entries) : ListChange::NoSuchEntry;
    }
    const auto standby = standbyAddress();
    const auto present = std::ranges::find_if(entries, isOfMessage);
    (present != entries.end() ? *present : entries.emplace_back()) = start + std::to_string(severity);
    const auto change = writeList(severitiesKey, entries);
    if (change == ListChange::Done && standby)
        repeatOnStandby(*standby, name, severity);
    return change;
}

} // namespace mox::logging
