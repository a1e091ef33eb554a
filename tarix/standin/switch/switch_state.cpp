#include "tarix/switch.h"

#include "tarix/standin/call.h"
#include "tarix/standin/logging/logs.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/standin/chassis/inventory.h"

using namespace tarix;

namespace {

int enable(SwitchHandle handle, bool enabled)
{
    LogicalSwitch* asked = findSwitch(handle);
    if (!asked)
        return -1;
    setSwitchEnabled(*asked, enabled);
    return 0;
}

int enableAudited(SwitchHandle handle, bool enabled)
{
    const int status = enable(handle, enabled);
    if (status != 0)
        return status;
    note(Event::Raised, enabled ? "audit switch enabled" : "audit switch disabled");
    logOwnMessage(enabled ? SWITCH_WAS_ENABLED : SWITCH_WAS_DISABLED);
    return 0;
}

} // namespace

int tarix_init(int logicalSwitch, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return findSwitch(logicalSwitch) ? 0 : -1;
}

int fswitchStateGet(SwitchHandle handle)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int online = 1;
    constexpr int disabled = 2;
    const LogicalSwitch* asked = findSwitch(handle);
    if (!asked)
        return -1;
    return asked->enabled ? online : disabled;
}

int fswitchEnable(SwitchHandle handle)
{
    const Call call(__func__);
    return call.fails ? call.code : enable(handle, true);
}

int fswitchDisable(SwitchHandle handle)
{
    const Call call(__func__);
    return call.fails ? call.code : enable(handle, false);
}

int switchEnableAudit(SwitchHandle handle)
{
    const Call call(__func__);
    return call.fails ? call.code : enableAudited(handle, true);
}

int switchDisableAudit(SwitchHandle handle)
{
    const Call call(__func__);
    return call.fails ? call.code : enableAudited(handle, false);
}

int fswitchBeaconGet(SwitchHandle handle)
{
    const Call call(__func__);
    const LogicalSwitch* asked = findSwitch(handle);
    return call.fails ? call.code : asked && asked->beacon;
}

int fswitchBeaconSet(SwitchHandle handle, int on)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* asked = findSwitch(handle);
    if (!asked)
        return -1;
    asked->beacon = on != 0;
    return 0;
}

int fswitchisFCRCapable(SwitchHandle, int slot)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return model().part<RouterService>() && isBladeOn(slot);
}

void fsetMyDomain(int domain)
{
    const Call call(__func__);
    const LogicalSwitch* current = currentSwitch();
    if (call.fails || !current || current->enabled)
        return;
    SwitchRecord& record = model().records.switches[current->number];
    record.domain = record.principalDomain = domain;
}

int fisSwitch71FeatureCapable(SwitchHandle)
{
    const Call call(__func__);
    return call.fails ? call.code : 1;
}
