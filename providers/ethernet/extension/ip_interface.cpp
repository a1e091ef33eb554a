// Zorvant_SwitchPortIPInterface: the IP interfaces of GE and LAN ports, and the path-MTU probe.
#include <functional>

#include "platform/log.h"
#include "platform/ports/gige_ports.h"
#include "platform/switch/switch_records.h"
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ethernet/extension/classes.h"
#include "providers/ethernet/extension/ip_selector.h"
#include "tarix/esm.h"
#include "tarix/ge_state.h"

namespace mox {

namespace {

constexpr uint16_t usualMtu = 1500;
constexpr int64_t specialMtu = 1; // stands for the extension manager's special MTU setting in requests and replies

const IpKeys keys{{ZORVANT_SWITCHPORTIPINTERFACE_SLOTPORT_ID, ZORVANT_SWITCHPORTIPINTERFACE_SLOTNUMBER_ID,
                   ZORVANT_SWITCHPORTIPINTERFACE_GIGEPORTNUMBER_ID},
                  ZORVANT_SWITCHPORTIPINTERFACE_DP_ID,
                  ZORVANT_SWITCHPORTIPINTERFACE_IPADDRESS_ID,
                  ZORVANT_SWITCHPORTIPINTERFACE_NETMASK_ID,
                  ZORVANT_SWITCHPORTIPINTERFACE_PREFIXLENGTH_ID,
                  &ZORVANT_SWITCHPORTIPINTERFACE_LANPORT_ID,
                  MOX_MISSING_KEY};

const SelectorRules getRules{keys, Prefix::Optional, "IP Address should not embeded prefix length"};
const SelectorRules createRules{keys, Prefix::Required, "IP Address should not contain prefix length.",
                                "IP prefix length is not specified", true};
const SelectorRules setRules{keys, Prefix::KeptByRest, "IP Address should not contain the prefix length.", nullptr,
                             true};
const SelectorRules deleteRules{keys, Prefix::Ignored, "IP Address should not contain prefix length."};

// ---- Values

int64_t mtuOf(const esm_ipaddr_rec& record)
{
    return record.ifFlags & esm_ipaddr_rec::SPECIAL_MTU ? specialMtu : record.mtu;
}

std::string statusOf(const esm_ipaddr_rec& record)
{
    return flagsText(esm_ipaddr_flags_ntos, record.status, 45);
}

std::string addressOf(const MOX_Session* session, const esm_ipaddr_rec& record)
{
    return isRestSession(session) ? ipText(record.address, record.family) : addressWithPrefix(record);
}

// ---- Enumerations

bool isShown(const esm_ipaddr_rec& record)
{
    if (record.family != IP_V6 || !matchesWord(ipText(record.address, IP_V6), "fe80", Match::LeadingAnyCase))
        return true;
    MOX_LOG(Trace, "Skipping link local address");
    return false;
}

EsmRecords<esm_ipaddr_rec> interfacesOf(const MOX_Session* session, int32_t port)
{
    auto records = fetchRecords(esm_ipaddr_get, session, esmAllNodes, port);
    if (records.status != 0) {
        MOX_LOG(Failure, "%s", mox_esm_lasterr(records.status).c_str());
        fail(MOX_INVALID_PARAMETER, "IP interface retrieval failed");
    }
    std::erase_if(records.all, std::not_fn(isShown));
    return records;
}

void addPortKeys(MOX_Session* session, MOX_Instance& object, const EsmPort& port, const esm_ipaddr_rec& record)
{
    if (isRestSession(session))
        return set(session, object, keys.port.slotPort, port.restName());
    set(session, object, keys.port.slot, port.place.slot);
    if (record.ifFlags & esm_ipaddr_rec::LAN)
        set(session, object, *keys.lanPort, "lan");
    else
        set(session, object, keys.port.port, port.place.port);
}

void addInterface(MOX_Session* session, MOX_Instance& object, const esm_ipaddr_rec& record, Detail detail)
{
    set(session, object, keys.dp, record.dp);
    set(session, object, keys.address, addressOf(session, record));
    set(session, object, keys.prefixLength, prefixLengthOf(record));
    if (detail == Detail::Keys)
        return;
    set(session, object, ZORVANT_SWITCHPORTIPINTERFACE_VLAN_ID, record.vlan);
    set(session, object, ZORVANT_SWITCHPORTIPINTERFACE_MTUSIZE_ID, mtuOf(record));
    set(session, object, ZORVANT_SWITCHPORTIPINTERFACE_FLAGS_ID, statusOf(record));
}

// Lists keys or whole objects, in plain sessions, too.
MOX_Result mox_EnumerateSwitchPortIPInterfaceInstanceKeys_rest(MOX_Session* session, const MOX_ClassId* id,
                                                               const uint8_t* targetWwn, MOX_InstanceList* out,
                                                               Detail detail)
{
    ListBuilder list(session, id, targetWwn, out);
    auto records = interfacesOf(session, esmAllPorts).byPort();
    for (const EsmPort& port : allEsmPorts()) {
        for (const auto& record : records[port.number]) {
            auto& object = list.addBare();
            addPortKeys(session, object, port, record);
            addInterface(session, object, record, detail);
        }
    }
    return list.finish(IfNone::AddEmptyList);
}

// ---- The path-MTU probe

std::optional<uint16_t> probeOption(const ObjectRequest& request, const MOX_PropertyDesc& option, int64_t highest,
                                    const char* refusal)
{
    const auto value = findInteger(request.instance, option);
    if (value > highest)
        refuseLogged(request, MOX_INVALID_PARAMETER, refusal);
    return value;
}

EsmPathProbe probeFor(const ObjectRequest& request, const IpSelector& source, const ExtensionAddress& destination)
{
    if (destination.family != source.address.family)
        refuseLogged(request, MOX_INVALID_PARAMETER, "Different ip versions for source and destination ip address");
    const auto l2cos = probeOption(request, ZORVANT_SWITCHPORTIPINTERFACE_L2COS_ID, 7, "Invalid l2cos value.");
    const auto typeOfService = probeOption(request, ZORVANT_SWITCHPORTIPINTERFACE_IPTOS_ID, 255, "Invalid dscp value.");
    const auto dscp = probeOption(request, ZORVANT_SWITCHPORTIPINTERFACE_DSCP_ID, 63, "Invalid dscp value.");

    EsmPathProbe probe{.tool = EsmPathProbe::PATH_MTU, .size = esmSmallestProbe, .limit = EsmPathProbe::USUAL_LIMIT};
    probe.node = static_cast<uint16_t>(source.node);
    probe.uport = source.port;
    probe.family = destination.family;
    std::ranges::copy(source.address.bytes, probe.source);
    std::ranges::copy(destination.bytes, probe.destination);
    probe.typeOfService = dscp ? *dscp << 2 : typeOfService.value_or(0);
    probe.l2cos = l2cos.value_or(0);
    probe.options = probe.l2cos ? EsmPathProbe::WITH_L2COS : 0;
    return probe;
}

bool canSend(int32_t port)
{
    if (esm_get_port_type(port) == ESM_LAN_PORT)
        return true;
    const auto* record = findGePort(port);
    return record && record->status == GE_ONLINE;
}

std::string whyProbeFailed(int code, int32_t port)
{
    if (code != esmPortNotOnline)
        return mox_esm_lasterr(code);
    const char* state = fgeportStateName(port);
    return format("Port state invalid,outbound port state is %s", state ? state : "unknown");
}

void probePath(const ObjectRequest& request, const IpSelector& source, const ExtensionAddress& destination)
{
    constexpr int probeApplication = 2;
    const EsmPathProbe probe = probeFor(request, source, destination);
    EsmPathReply* given = nullptr;
    const int code = canSend(source.port) ? esm_iptool_pmtu(probeApplication, &probe, &given) : esmPortNotOnline;
    const Allocated<EsmPathReply> owner(given);
    if (code != 0)
        refuseLogged(request, MOX_INVALID_PARAMETER, whyProbeFailed(code, source.port));

    const EsmPathReply reply = given ? *given : EsmPathReply{.mtu = esmSmallestProbe};
    if (reply.mtu == esmSmallestProbe) {
        const bool sawPeer =
            std::ranges::any_of(reply.attempts, [](uint8_t one) { return one & EsmPathReply::PEER_SEEN; });
        refuseLogged(request, MOX_INVALID_PARAMETER,
                     sawPeer ? "Path MTU detected the peer interface but did not get a response"
                             : "Path MTU did not get a response from the peer interface.Please make sure the peer "
                               "interface is up/configured and that you have ICMP enabled on the network path.");
    }
    setIfAsked(request.instance, ZORVANT_SWITCHPORTIPINTERFACE_MTUSIZE_ID, reply.mtu);
}

// ---- Get

constexpr FillRule<esm_ipaddr_rec> rules[] = {
    {SWITCHPORTIPINTERFACE_IPADDRESS, [](auto& get) { get.value(addressOf(get.session, get.from)); }},
    {SWITCHPORTIPINTERFACE_NETMASK, getNetMask},
    {SWITCHPORTIPINTERFACE_PREFIXLENGTH, [](auto& get) { get.value(prefixLengthOf(get.from)); }},
    {SWITCHPORTIPINTERFACE_MTUSIZE, [](auto& get) { get.value(mtuOf(get.from)); }},
    {SWITCHPORTIPINTERFACE_DP, showField<&esm_ipaddr_rec::dp>},
    {SWITCHPORTIPINTERFACE_VLAN, showField<&esm_ipaddr_rec::vlan>},
    {SWITCHPORTIPINTERFACE_FLAGS, [](auto& get) { get.value(statusOf(get.from)); }},
};

esm_ipaddr_rec lookUp(const ObjectRequest& request, const IpSelector& selector)
{
    const auto mask = readMask(request, getRules, selector);
    const int32_t length = mask ? ip_get_pfx(mask->data(), selector.address.family) : 0;
    const auto records = fetchRecords(esm_ipaddr_get, request.session, selector.node, selector.port);
    for (const auto& record : records.all)
        if (isSelected(record, selector, length))
            return record;
    if (records.status != 0)
        MOX_LOG(Failure, "%s: Requested Extension IP Interface not found.", mox_esm_lasterr(records.status).c_str());
    else
        MOX_LOG(Failure, "No IP interface found matching requested parameters.");
    request.refuse(MOX_NO_DATA, "Requested Extension IP interface not found.");
}

// ---- Create, Set and Delete

void putMtu(esm_ipaddr_rec& record, int64_t mtu, int32_t opcode)
{
    if (mtu == specialMtu) {
        record.ifFlags |= esm_ipaddr_rec::SPECIAL_MTU;
        return markSupplied(record, ESM_IP_SPECIAL_MTU);
    }
    record.mtu = static_cast<uint16_t>(mtu);
    markSupplied(record, ESM_IP_MTU);
    if (opcode == MOX_OP_SET)
        record.changeMask |= ESM_IP_SPECIAL_MTU; // clears the flag
}

esm_ipaddr_rec requestedChange(const ObjectRequest& request, const uint8_t* targetWwn, const SelectorRules& rules)
{
    requireAdminDomainControl(request, targetWwn);
    const IpSelector selector = readSelector(request, rules);
    const auto mask = readMask(request, rules, selector);

    esm_ipaddr_rec record{.unassigned = -1, .mtu = usualMtu, .validMask = ESM_IP_MTU};
    putSelector(record, selector, mask);
    if (selector.namedAsLanPort)
        record.ifFlags |= esm_ipaddr_rec::LAN;
    if (mask)
        markSupplied(record, ESM_IP_MASK);
    if (const auto mtu = findInteger(request.instance, ZORVANT_SWITCHPORTIPINTERFACE_MTUSIZE_ID))
        putMtu(record, *mtu, request.opcode);
    if (const auto vlan = findInteger(request.instance, ZORVANT_SWITCHPORTIPINTERFACE_VLAN_ID)) {
        record.vlan = static_cast<uint16_t>(*vlan);
        markSupplied(record, ESM_IP_VLAN);
    }
    if (request.opcode == MOX_OP_DELETE)
        markSupplied(record, ESM_IP_PORT | ESM_IP_DP | ESM_IP_ADDRESS | ESM_IP_MASK);
    else if (isRestSession(request.session) && find(request.instance, ZORVANT_SWITCHPORTIPINTERFACE_FLAGS_ID))
        refuseLogged(request, MOX_INVALID_PARAMETER, readOnlyGiven);
    return record;
}

} // namespace

MOX_Result createSwitchPortIPKeys(MOX_Session* session, const uint8_t* targetWwn, SlotPort place, MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_SWITCHPORTIPINTERFACE_ID, targetWwn, out);
    const int32_t port = esmPortAt(place).number;
    if (port < 0)
        return list.finish(IfNone::NoEntries);
    for (const auto records = interfacesOf(session, port); const auto& record : records.all) {
        auto& object = list.addBare();
        set(session, object, keys.port.slot, place.slot);
        set(session, object, keys.port.port, place.port);
        if (isRestSession(session))
            set(session, object, keys.port.slotPort, slotPortText(place));
        addInterface(session, object, record, Detail::Whole);
    }
    return list.finish(IfNone::NoEntries);
}

} // namespace mox

MOX_Result mox::mox_EnumerateSwitchPortIPInterfaceInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                               const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateSwitchPortIPInterfaceInstanceKeys_rest(session, id, targetWwn, out, Detail::Keys);
}

MOX_Result mox::mox_EnumerateIPInterfaceInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    if (isExtensionSwitch(session) && isRestSession(session))
        return mox_EnumerateSwitchPortIPInterfaceInstanceKeys_rest(session, id, targetWwn, out, Detail::Whole);
    return mox_DefaultEnumerateInstances(session, id, targetWwn, out);
}

MOX_Result mox::mox_EnumerateSwitchPortIPInterfaceAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                                         const MOX_ClassId* associated,
                                                                         MOX_Instance* instance, MOX_InstanceList* out)
{
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    if (!matchesWord(associated->name, "iSCSIPort_In_SwitchIPInterface", Match::LeadingAnyCase))
        request.refuse(MOX_NOT_SUPPORTED, "Operation not supported");
    *out = nullptr;
    SlotPort place;
    if (failed(mox_get_slot_port_key_values(session, *instance, keys.port, place, PortKind::GE)))
        request.refuse(MOX_MISSING_KEY, "SlotNumber or GigEPortNumber is absent");
    if (!esmPortAt(place).isPresent()) {
        addObjectError(session, *instance, libraryError(MOX_MISSING_KEY, "GigE port is not present in the system"));
        return success();
    }
    try {
        *out = iscsiPortList(session, targetWwn, place);
    } catch (const Failure&) {
        // Without the class of iSCSI ports there is nothing to list.
    }
    return success();
}

MOX_Result mox::mox_GetSwitchPortIPInterfaceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const IpSelector selector = readSelector(request, getRules);
    const auto destinationText = givenText(request, ZORVANT_SWITCHPORTIPINTERFACE_DESTIPADDRESS_ID);
    if (const auto destination =
            destinationText.empty() ? std::nullopt : mox_ValidateAndGetIPAddress(request, destinationText)) {
        probePath(request, selector, *destination);
        return success();
    }
    const auto record = lookUp(request, selector);
    if (!isRestSession(session))
        check(MOX_AddAllProperties(session, instance));
    return fillFrom(session, *instance, record, rules);
}

MOX_Result mox::mox_CreateSwitchPortIPInterface(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const auto record = requestedChange(request, targetWwn, createRules);
    reportEsmFailure(request, esm_ipaddr_add(mox_get_extension_app_name(session), &record),
                     "IP interface creation failed.");
    return success();
}

MOX_Result mox::mox_SetSwitchPortIPInterface(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto record = requestedChange(request, targetWwn, setRules);
    reportEsmFailure(request, mox_esm_get_set_error(esm_ipaddr_mod(mox_get_extension_app_name(session), &record)),
                     "IP interface modification failed.");
    return success();
}

MOX_Result mox::mox_DeleteSwitchPortIPInterface(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const auto record = requestedChange(request, targetWwn, deleteRules);
    reportEsmFailure(request, esm_ipaddr_del(mox_get_extension_app_name(session), &record),
                     "Failed to delete IP interface.");
    return success();
}
