// Zorvant_Switch: services that can be turned on and off, and the applications that it hosts.
#include "platform/application_error.h"
#include "platform/events.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "providers/common/applications.h"
#include "providers/common/fc_router_state.h"
#include "providers/common/flag_answer.h"
#include "providers/switch/classes.h"
#include "providers/switch/settings.h"
#include "providers/switch/switch.h"
#include "tarix/distribution.h"
#include "tarix/portlog.h"
#include "tarix/switch_modes.h"

namespace mox {

namespace {

// ---- Read link status

constexpr char linkStatusOffKey[] = "rlsDisable";

void setLinkStatusService(SwitchSet& set)
{
    if (const int status = storeConfig(linkStatusOffKey, set.integer() == 0))
        return set.report(libraryError(status, "RLSServiceStatus set failed"));
    set.commitAfterwards();
}

// ---- Whether the switch is enabled when it starts

constexpr char startsDisabledKey[] = "switch.persistentDisable";

void setPersistentState(SwitchSet& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        return set.reportInvalid("invalid parameter");
    const int disable = set.integer() == 0;
    if (configInteger(startsDisabledKey, -1) == disable)
        return;
    const bool staysDisabled = wantsDisabled(set); // the call also enables or disables the switch now
    const int status = fswitchCfgPersistent(switchHandle(), disable, 1);
    if (status != 0 && status != 1)
        return set.report(applicationError(status, disable ? "switchCfgPersistentDisable failed"
                                                           : "switchCfgPersistentEnable failed"));
    if (!disable && staysDisabled)
        enableSwitch(set, false);
}

void getPersistentState(SwitchGet& get)
{
    get.value(true); // beside an error, plain replies show this. Sent back, a 0 would disable the switch
    showSetting(get, startsDisabledKey, 0, isOff);
}

// ---- The port log

void getPortLog(SwitchGet& get)
{
    showFlag(get, portLogDisabled(), "portLogDisabled failed", false);
}

void setPortLog(SwitchSet& set)
{
    const bool enable = set.integer() != 0;
    if (const int status = enable ? portLogEnable() : portLogDisable(); status < 0)
        set.report(applicationError(status, enable ? "portLogEnable failed" : "portLogDisable failed"));
}

// ---- Security. Switches no longer have IPsec

void setIpsec(SwitchSet& set)
{
    if (set.integer() != 1)
        set.reportInvalid("IPSEC feature is already disabled");
}

void flushSecurityAssociations(SwitchSet& set)
{
    constexpr uint32_t flushRefused = 0x560114;
    if (set.integer() != 1)
        return;
    set.reportInvalid("IPSEC feature is disabled");
    raiseEvent(flushRefused, "disabled");
}

void getAcceptedDatabases(SwitchGet& get)
{
    uint32_t accepted = 0;
    for (int database = 1; database <= lastDistributedDatabase; ++database) {
        const int accepts = acceptDist(database);
        if (accepts < 0)
            return showUnread(get, applicationError(accepts, "acceptDist failed"));
        if (accepts == 1)
            accepted |= 1u << database;
    }
    get.value(accepted);
}

// ---- Applications

void getApplications(SwitchGet& get)
{
    if (get.model == modelWithApplications)
        mox_fillAppVersions(get, get.firmware);
}

void getFcRouter(SwitchGet& get)
{
    if (!showFcRouterState(get))
        get.value(false);
}

constexpr SwitchRule rules[] = {
    {SWITCH_RLSSERVICESTATUS, [](SwitchGet& get) { showSetting(get, linkStatusOffKey, 1, isOff); },
     setLinkStatusService},
    {SWITCH_ISFCRENABLED, getFcRouter, [](SwitchSet& set) { setFcRouterState(set, SameRouterState::Refused); }},
    {SWITCH_ISFCRSUPPORTED, [](SwitchGet& get) { get.value(hasFcRouter()); }},
    {SWITCH_ISPORTLOGENABLED, getPortLog, setPortLog},
    {SWITCH_APPLNAMES, getApplications},
    {SWITCH_APPLVERSIONS, getApplications},
    {SWITCH_PERSISTENTENABLEDSTATE, getPersistentState, setPersistentState},
    {SWITCH_ISIPSECENABLED, [](SwitchGet& get) { get.value(false); }, setIpsec},
    {SWITCH_FWALARMSFILTERED, keepAsGiven, keepAsGiven},
    {SWITCH_ACLDBDISTCONFIG, getAcceptedDatabases},
    {SWITCH_FLUSHMANUALSA, keepAsGiven, flushSecurityAssociations},
};

} // namespace

const SwitchRules switchServiceRules = rules;

} // namespace mox
