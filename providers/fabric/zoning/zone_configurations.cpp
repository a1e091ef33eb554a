// Zorvant_cfg: zone configurations, which are named lists of zones.
#include "providers/fabric/zoning/classes.h"
#include "providers/fabric/zoning/zoning.h"

using namespace mox;

static const ZoningClass configurations = {
    .type = ZONING_CONFIGURATION,
    .name = ZORVANT_CFG_CFGNAME_ID,
    .members = ZORVANT_CFG_CFGMEMBER_ID,
    .memberKind = "zone-name",
    .nameTooLong = "Cfg name is too long",
    .membersMissing = "Missing cfg-member attribute in the request",
    .membersEmpty = "Invalid cfg members in the request",
    .memberInvalid = "Invalid attribute in the cfg object",
};

MOX_Result mox::mox_GetCfgInstance(MOX_Session*, const uint8_t*, MOX_Instance* instance)
{
    return leaveZoningOut(instance);
}

MOX_Result mox::mox_EnumerateCfgInstances(MOX_Session*, const MOX_ClassId*, const uint8_t*, MOX_InstanceList*)
{
    return success();
}

MOX_Result mox::mox_CreateCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createZoningList(session, instance, configurations);
}

MOX_Result mox::mox_SetCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setZoningList(session, instance, configurations);
}

MOX_Result mox::mox_DeleteCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteZoningList(session, instance, configurations);
}
