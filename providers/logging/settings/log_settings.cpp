// Zorvant_logsetting: settings for the logs as a whole, and the clearing of single logs.
#include <mox/logging.h>

#include "platform/application_error.h"
#include "platform/events.h"
#include "providers/common/flag_answer.h"
#include "providers/logging/log_administration.h"
#include "providers/logging/settings/classes.h"
#include "tarix/chassis.h"
#include "tarix/config.h"
#include "tarix/resources.h"
#include "tarix/syslogd.h"

namespace mox {

namespace {

constexpr char invalidValue[] = "Invalid Value";
constexpr std::string_view facilityStem = "log_local";
constexpr int64_t longestAlivePeriod = 24;
constexpr uint32_t errorLogCleared = 0x50004;

[[noreturn]] void failWith(const char* text)
{
    fail(-1, text, -1);
}

void openConfiguration()
{
    if (configInit() < 0)
        failWith("Error in Config Init");
}

struct SettingsGet : PropertyGet {
    using PropertyGet::PropertyGet;
    bool isListing = false;
};

void getFacility(SettingsGet& get)
{
    const int facility = syslogdFacilityGet();
    if (facility >= 0)
        return get.value(std::string(facilityStem) + std::to_string(facility));
    const auto error = applicationError(facility, "syslogFacilityGet failed");
    if (get.isListing && !get.isRest())
        addObjectError(get.session, get.instance, error);
    else
        showUnread(get, error);
}

void setFacility(PropertySet& set)
{
    const auto text = set.text();
    if (text.size() != facilityStem.size() + 1 || !text.starts_with(facilityStem) || text.back() < '0' ||
        text.back() > '7')
        failWith("Error: Invalid facility level");
    if (const int status = syslogdFacilitySet(text.back() - '0'))
        set.report(applicationError(status, "syslog set facility failed"));
}

int sourceMode()
{
    if (!isSlotBased())
        failWith("This option is available only on a Chassis");
    openConfiguration();
    const int mode = syslogdGetSourceIP();
    if (mode < 0)
        failWith("Not able to get the syslog source IP");
    return mode;
}

void getSource(SettingsGet& get)
{
    if (get.isListing && !isSlotBased())
        get.unsupported();
    else
        get.valueAs(mox_ptype_boolean_v2, sourceMode());
}

void setSource(PropertySet& set)
{
    if (sourceMode() != set.integer() && syslogdUpdateSourceIP(static_cast<int>(set.integer())) < 0)
        failWith("Not able to update syslog source IP");
}

int32_t alivePeriod()
{
    openConfiguration();
    int32_t period = 0;
    if (configGet("sysrm.keepalive.period", CONFIG_INT32, &period) < 0)
        failWith("Not able to get the alive period");
    return period;
}

void setAlivePeriod(PropertySet& set)
{
    if (alivePeriod() == set.integer())
        return;
    if (set.integer() > longestAlivePeriod)
        failWith(invalidValue);
    if (update_aliveperiod(static_cast<int>(set.integer())) < 0)
        failWith("Not able to update alive period");
}

void clearLogs(PropertySet& set)
{
    const bool all = set.text() == "all";
    const bool audit = all || set.text().starts_with("audit-log");
    const bool errors = all || set.text().starts_with("error-log");
    if (!audit && !errors)
        failWith(invalidValue);
    if (const auto result = audit ? mox_ClearAuditLogInstances() : success(); failed(result))
        set.report(applicationError(result.code, result.text));
    if (!errors)
        return;
    if (const int status = raslogm_clear_log(); status < 0)
        set.report(applicationError(status, "Failed to clear Errorlog"));
    else
        raiseEvent(errorLogCleared);
}

constexpr PropertyRule<SettingsGet> rules[] = {
    {LOGSETTING_LOGLEVEL, getFacility, setFacility},
    {LOGSETTING_SOURCEIP, getSource, setSource},
    {LOGSETTING_ALIVEPERIOD, [](SettingsGet& get) { get.value(alivePeriod()); }, setAlivePeriod},
    {LOGSETTING_CLEARLOG, [](SettingsGet& get) { get.unsupported(); }, clearLogs},
};

} // namespace

} // namespace mox

MOX_Result mox::mox_GetFacilitylevelInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    openEventLog();
    SettingsGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetFacilitylevelInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    openEventLog();
    PropertySet set(session, *instance);
    return setProperties(set, rules);
}

MOX_Result mox::mox_EnumerateLogSettingKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                            MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        SettingsGet get(session, object);
        get.isListing = true;
        return getProperties(get, rules);
    });
}

MOX_Result mox::mox_EnumerateLogSettingInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    return logging::enumerateThroughKeys(session, id, targetWwn, out);
}
