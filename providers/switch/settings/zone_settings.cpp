// Zorvant_ConfigureZone: zoning by node name, and the fabric's zoning lock. The first error ends a Set.
#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "platform/allocated.h"
#include "providers/switch/settings.h"
#include "providers/switch/settings/classes.h"
#include "tarix/zoning.h"

namespace mox {

namespace {

constexpr char noNodeNamesKey[] = "zoning.check.nodeNameDisabled";

void stopWith(PropertySet& set, const SettingStatus& status)
{
    MOX_LOG(Failure, "%s: Error! rc %d", set.descriptor().name, status.code);
    set.report(settingError(status, MOX_AREA_APPLICATION));
    set.stop();
}

void setNodeNameZoning(PropertySet& set)
{
    if (isAsRead(set, set.descriptor()))
        return;
    if (!switchIsDisabled())
        return stopWith(set, {-2, switchMustBeDisabled});
    if (inAccessGatewayMode())
        return stopWith(set, {-1, "Zoning configuration not supported in Access Gateway mode"});
    const int32_t disabled = set.integer() == 0;
    const auto change = changeSetting({noNodeNamesKey}, disabled, storedInteger(noNodeNamesKey));
    if (change.failed())
        return stopWith(set, change);
    if (change.stored)
        raiseEvent(switchSettingChanged, "Zoning parameter disabled node name", disabled);
    set.commitAfterwards(); // an earlier request may have stored the value without a commit
}

void setLockTimeout(PropertySet& set)
{
    ZoneRestStatus reason{};
    const int status = zoneFabLock_set(static_cast<uint16_t>(set.integer()), &reason, 0);
    if (status != 0)
        stopWith(set, {status, std::string(status < 0 && *reason.message ? textOfField(reason.message)
                                                                         : "Unknown error code")});
}

constexpr PropertyRule<> rules[] = {
    {CONFIGUREZONE_NODENAMEZONINGENABLED, [](PropertyGet& get) { showSetting(get, noNodeNamesKey, 0, isOff); },
     setNodeNameZoning},
    {CONFIGUREZONE_FABRICLOCKTIMEOUT,
     [](PropertyGet& get) { showSetting(get, "zoning.FabLockTimeout", 0, std::identity()); }, setLockTimeout},
};

} // namespace

MOX_Result mox_GetConfigureZoneInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateConfigureZoneInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox_GetConfigureZoneInstance);
}

MOX_Result mox_SetConfigureZoneInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    return setProperties(set, rules);
}

} // namespace mox
