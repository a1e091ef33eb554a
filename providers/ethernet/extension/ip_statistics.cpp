// Zorvant_IPPortStats: no longer supported, but older clients still ask for it.
#include "platform/log.h"
#include "providers/ethernet/extension/classes.h"
#include "providers/ethernet/extension/extension_ports.h"

MOX_Result mox::mox_GetIPPortStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    if (!find(*instance, ZORVANT_IPPORTSTATS_SLOT_ID))
        request.refuse(MOX_MISSING_KEY, "missing slot property");
    request.refuse(MOX_NOT_ON_PLATFORM, "Not supported on this platform");
}

MOX_Result mox::mox_EnumerateIPPortStatsInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    MOX_LOG(Failure, "IP-STATS Request no longer supported");
    return ListBuilder(session, id, targetWwn, out).finish(IfNone::NullList);
}
