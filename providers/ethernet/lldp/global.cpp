// Zorvant_LLDPSwitch: the LLDP settings of the whole switch.
#include "providers/ethernet/lldp/classes.h"
#include "providers/ethernet/lldp/lldp.h"

namespace mox {

namespace {

using Global = LldpGlobalRecord;
using GlobalGet = GetFrom<Global>;

std::optional<Global> query()
{
    return queryGlobal(hasCeePorts() ? EthernetMessages::lldpQuery : EthernetMessages::managementQuery);
}

void getTlvs(GlobalGet& get, uint32_t among)
{
    std::vector<MapEntry> entries;
    for (uint32_t tlv = 1; tlv <= among; tlv <<= 1) {
        if (get.from.tlvs & among & tlv)
            entries.push_back(entryOf(static_cast<Tlv>(tlv)));
    }
    get.maps(entries);
}

// The TLVs that DCBX carries. They are shown only while it is enabled.
constexpr uint32_t dcbxTlvs = fcoeTlvs | TLV_ISCSI_APPLICATION;

void getOptionalTlvs(GlobalGet& get)
{
    getTlvs(get, get.from.tlvs & TLV_DCBX ? optionalTlvs : optionalTlvs & ~dcbxTlvs);
}

constexpr FillRule<Global> fillRules[] = {
    {LLDPSWITCH_MULTIPLIER, showField<&Global::multiplier>},
    {LLDPSWITCH_TXINTERVAL, showField<&Global::txInterval>},
    {LLDPSWITCH_SYSTEMNAME, showField<&Global::systemName>},
    {LLDPSWITCH_SYSTEMDESCRIPTION, showField<&Global::systemDescription>},
    {LLDPSWITCH_LLDPSTATE, [](GlobalGet& get) { get.value(!(get.from.flags & Global::DISABLED)); }},
    {LLDPSWITCH_LLDPMANDATORYTLVS, [](GlobalGet& get) { getTlvs(get, mandatoryTlvs); }},
    {LLDPSWITCH_LLDPOPTIONALTLVS, getOptionalTlvs},
};

LldpChange& valueChange(LldpSet& set)
{
    set.refuseIf(!set.takesValues, LldpFault::InvalidElements);
    return set.change;
}

std::string checkedText(const LldpSet& set, size_t longest, LldpFault ifNot)
{
    std::string text(set.text());
    set.refuseIf(text.empty() || text.size() > longest, ifNot);
    set.refuseIf(verify_lldp_input_string(text.c_str()) != 0, LldpFault::Characters);
    return text;
}

void setSystemName(LldpSet& set)
{
    valueChange(set).systemName(checkedText(set, longestLldpName, LldpFault::SystemNameLength));
}

void setSystemDescription(LldpSet& set)
{
    valueChange(set).systemDescription(checkedText(set, longestSystemDescription, LldpFault::DescriptionLength));
}

void setTlvs(LldpSet& set)
{
    const auto alreadyIsSo = [&](const char* tlv) { return verify_lldp_global_tlv(set.change.changes(), tlv) == 1; };
    const uint32_t tlvs = set.takeTlvs(alreadyIsSo, LldpFault::UnknownTlv);
    const bool hasDcbx = is_dcbx_tlv_exist(0, 0) != 0;
    set.refuseIf(set.lacksDcbx(tlvs) && (set.opcode == MOX_OP_SET || !hasDcbx), LldpFault::NeedsDcbx);
    set.hiddenTlvs = hasDcbx || tlvs & TLV_DCBX ? 0 : dcbxTlvs;
}

constexpr PropertyRule<PropertyGet, LldpSet> changeRules[] = {
    {LLDPSWITCH_MULTIPLIER, nullptr, [](LldpSet& set) { valueChange(set).multiplier(set.multiplier()); }},
    {LLDPSWITCH_TXINTERVAL, nullptr, [](LldpSet& set) { valueChange(set).txInterval(set.txInterval()); }},
    {LLDPSWITCH_SYSTEMNAME, nullptr, setSystemName},
    {LLDPSWITCH_SYSTEMDESCRIPTION, nullptr, setSystemDescription},
    {LLDPSWITCH_LLDPSTATE, nullptr, [](LldpSet& set) { valueChange(set).enable(set.integer() != 0); }},
    {LLDPSWITCH_LLDPOPTIONALTLVS, nullptr, setTlvs},
};

MOX_Result configureLLDPSwitchParameters(MOX_Session* session, MOX_Instance* instance, int32_t opcode)
{
    LldpSet set(session, *instance, opcode);
    if (opcode != MOX_OP_SET && !set.isRest())
        set.refuse(MOX_METHOD_NOT_SUPPORTED, "method not supported");
    check(setProperties(set, changeRules));
    set.refuseIf(opcode != MOX_OP_SET && !set.listedTlvs, LldpFault::NotPermitted);
    set.sendChange();
    return success();
}

} // namespace

MOX_Result mox_GetLLDPSwitchInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto global = query();
    if (!global)
        request.refuse(-1, "Failed to retrive LLDP global profile details");
    return fillFrom(session, *instance, *global, fillRules);
}

MOX_Result mox_EnumerateLLDPSwitchInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                            MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto global = query();
    if (!global)
        return list.error(libraryError(-1, "Failed to Retrive the Global LLDP profile details"),
                          MOX_OP_ENUMERATE_INSTANCES);
    list.add(*global, fillRules);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_SetLLDPSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return configureLLDPSwitchParameters(session, instance, MOX_OP_SET);
}

MOX_Result mox_CreateLLDPSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return configureLLDPSwitchParameters(session, instance, MOX_OP_CREATE);
}

MOX_Result mox_DeleteLLDPSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return configureLLDPSwitchParameters(session, instance, MOX_OP_DELETE);
}

} // namespace mox
