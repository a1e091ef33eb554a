// Zorvant_AGWWNEntity: the N-port that a device uses, independent of the F-port where it logs in.
#include "providers/ag_vf/gateway/gateway_service.h"

namespace mox {
namespace {

const auto& wwnKey = ZORVANT_AGWWNENTITY_WWN_ID;
constexpr char listFailed[] = ": Get mapping list failed";

struct Field {
    const MOX_PropertyDesc& descriptor;
    uint32_t AgWwnMapping::*member;

    uint32_t counted(int64_t value) const { return descriptor.type == mox_ptype_boolean ? value != 0 : value; }
};

const Field settings[] = {
    {ZORVANT_AGWWNENTITY_NPORT_ID, &AgWwnMapping::nPort},
    {ZORVANT_AGWWNENTITY_FAILOVERNPORT_ID, &AgWwnMapping::failoverNPort},
    {ZORVANT_AGWWNENTITY_PORTGROUP_ID, &AgWwnMapping::portGroup},
    {ZORVANT_AGWWNENTITY_FAILOVERENABLED_ID, &AgWwnMapping::failoverEnabled},
    {ZORVANT_AGWWNENTITY_FAILBACKENABLED_ID, &AgWwnMapping::failbackEnabled},
    {ZORVANT_AGWWNENTITY_RULEENABLED_ID, &AgWwnMapping::ruleEnabled},
};

mox_obj_err_t wwnError(int code, const char* suffix = "")
{
    return libraryError(MOX_INVALID_PARAMETER, wwnCodeText(code) + suffix);
}

struct MappingList {
    MappingList()
    {
        AgWwnMapping* first = nullptr;
        int count = 0;
        code = aglib_wwn_get_mapping_list(&count, &first);
        owner.reset(first);
        if (code == AG_WWN_OK && first && count > 0)
            mappings = {first, static_cast<size_t>(count)};
    }

    int code;
    Allocated<AgWwnMapping> owner;
    std::span<const AgWwnMapping> mappings;
};

AgWwnMapping existingMapping(const ObjectRequest& request, const Wwn& wwn)
{
    const MappingList list;
    if (list.code != AG_WWN_OK || !list.owner)
        refuseObject(request, wwnError(list.code, listFailed));
    for (const auto& mapping : list.mappings)
        if (std::ranges::equal(mapping.wwn, wwn))
            return mapping;
    refuseObject(request, MOX_FAILED, "Given Device WWN is not present in the list");
}

AgWwnMapping mappingOf(const Wwn& wwn, AgWwnMapping pattern)
{
    std::ranges::copy(wwn, pattern.wwn);
    return pattern;
}

AgWwnMapping withSettings(AgWwnMapping mapping, const MOX_Instance& instance)
{
    for (const auto& field : settings)
        if (const auto value = findInteger(instance, field.descriptor))
            mapping.*field.member = field.counted(*value);
    return mapping;
}

MOX_Result send(const ObjectRequest& request, const AgWwnMapping& mapping, const char* failure)
{
    if (const int code = aglib_wwn_set_mapping(&mapping); code != AG_WWN_OK)
        refuseObject(request, wwnError(code, failure));
    return success();
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetAGWWNEntityInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto mapping = existingMapping(request, mox_ValidateAGWWNEntitykeyproperty(request, wwnKey));
    for (const auto& field : settings)
        setIfAsked(*instance, field.descriptor, field.counted(mapping.*field.member));
    setIfAsked(*instance, ZORVANT_AGWWNENTITY_CURRENTNPORT_ID, mapping.currentNPort);
    return success();
}

MOX_Result mox::mox_SetAGWWNEntityInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const Wwn wwn = mox_ValidateAGWWNEntitykeyproperty(request, wwnKey);
    existingMapping(request, wwn);
    return send(request, withSettings(mappingOf(wwn, wwn_blank_mapping), *instance), ": Set mapping failed");
}

MOX_Result mox::mox_CreateAGWWNEntityInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const auto mapping =
        withSettings(mappingOf(mox_ValidateAGWWNEntitykeyproperty(request, wwnKey), wwn_default_mapping), *instance);
    if (mapping.nPort != AG_WWN_NOT_SET && mapping.nPort == mapping.failoverNPort)
        refuseObject(request, wwnError(AG_WWN_SAME_N_PORT));
    return send(request, mapping, "");
}

MOX_Result mox::mox_DeleteAGWWNEntityInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    return send(request, mappingOf(mox_ValidateAGWWNEntitykeyproperty(request, wwnKey), wwn_erase_mapping),
                ": Delete mapping list failed");
}

MOX_Result mox::mox_EnumerateAGWWNEntityInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const MappingList all;
    if (all.code != AG_WWN_OK)
        return list.error(wwnError(all.code, listFailed));
    for (const auto& mapping : all.mappings)
        set(session, list.addBare(), wwnKey, wwnText(mapping.wwn));
    return list.finish(IfNone::NoEntries);
}
