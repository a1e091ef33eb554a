// Zorvant_alias: names for groups of devices, which zones can have as members.
#include "providers/fabric/zoning/classes.h"
#include "providers/fabric/zoning/zoning.h"

using namespace mox;

static const ZoningClass aliases = {
    .type = ZONING_ALIAS,
    .name = ZORVANT_ALIAS_ALIASNAME_ID,
    .members = ZORVANT_ALIAS_ALIASMEMBER_ID,
    .memberKind = "alias-entry-name",
    .nameTooLong = "Alias name is too long",
    .membersMissing = "Missing alias-member attribute in the request",
    .membersEmpty = "Invalid alias-members in the request",
    .memberInvalid = "Invalid attribute in the alias object",
};

MOX_Result mox::mox_GetAliasInstance(MOX_Session*, const uint8_t*, MOX_Instance* instance)
{
    return leaveZoningOut(instance);
}

MOX_Result mox::mox_EnumerateAliasInstances(MOX_Session*, const MOX_ClassId*, const uint8_t*, MOX_InstanceList*)
{
    return success();
}

MOX_Result mox::mox_CreateAliasInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return createZoningList(session, instance, aliases);
}

MOX_Result mox::mox_SetAliasInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return setZoningList(session, instance, aliases);
}

MOX_Result mox::mox_DeleteAliasInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return deleteZoningList(session, instance, aliases);
}
