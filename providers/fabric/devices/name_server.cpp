// Zorvant_NsInfo: the entries of the fabric's name server.
#include "core/kit/query.h"
#include "platform/application_error.h"
#include "platform/text/numbers.h"
#include "providers/fabric/devices/classes.h"
#include "providers/fabric/devices/devices.h"
#include "tarix/fdmi.h"

namespace mox {
namespace {

struct EntryGet : PropertyGet {
    EntryGet(MOX_Session* session, MOX_Instance& object, const nsEntryInternal& whole)
        : PropertyGet(session, object), whole(whole)
    {
    }

    const nsEntryInternal& whole;
    const NsEntry& entry = whole.entry;

    bool has(uint32_t flag) const { return whole.flags & flag; }
    uint32_t portId() const { return entry.portId & 0xffffff; }
};

template <uint32_t flag>
void getYesOrNo(EntryGet& get)
{
    get.valueAs(mox_ptype_string, wordsFor<32>(nsYesNoStr, get.has(flag)));
}

void getFc4Types(EntryGet& get)
{
    const auto text = wordsFor<264>(nsFC4sToStrEx, get.entry.fc4Types);
    get.value(matchesWord(text, "none", Match::LeadingAnyCase) ? "" : text);
}

void getFc4Features(EntryGet& get)
{
    get.value(textFrom<255>(
        [&](char* text, int size) { nsFC4FeaturesToStrREST(get.entry.fc4Types, get.whole.fc4Features, text, size); }));
}

void getRegistration(EntryGet& get)
{
    const uint32_t registration = get.whole.registration;
    const bool isKnownToBeNone = registration == 0 && get.has(nsEntryInternal::LSAN_KNOWN);
    get.value(textFrom<96>([&](char* text, int size) { nsSCRToStrEx(registration, text, size, isKnownToBeNone); }));
}

void getLsan(EntryGet& get)
{
    if (get.has(nsEntryInternal::LSAN_KNOWN))
        getYesOrNo<nsEntryInternal::LSAN>(get);
    else
        get.value("unknown");
}

void getProtocolSpeed(EntryGet& get)
{
    const int protocol = get.has(nsEntryInternal::FCOE) ? NS_ETHERNET : NS_FIBRE_CHANNEL;
    get.value(textFrom<32>([&](char* text, int size) {
        if (nsBwAndProtocolStr(get.whole.linkSpeed, protocol, text, size) < 0)
            copyText(text, size, "not-established");
    }));
}

constexpr PropertyRule<EntryGet> rules[] = {
    {NSINFO_CREATIONCLASSNAME, [](EntryGet& get) { get.value("Zorvant_NSINFO"); }},
    {NSINFO_PORTNUMBER, [](EntryGet& get) { get.value(fportAddressFind(switchHandle(), get.portId(), 1)); }},
    {NSINFO_PID, [](EntryGet& get) { get.value(format("0x%06x", get.portId())); }},
    {NSINFO_PORT_NAME, [](EntryGet& get) { get.value(wwnText(get.entry.portWwn)); }},
    {NSINFO_PORT_SYMBOLIC_NAME, [](EntryGet& get) { get.value(symbolicNameText(get.entry.portName)); }},
    {NSINFO_FAB_PORT_NAME, [](EntryGet& get) { get.value(wwnText(get.entry.fabricPortWwn)); }},
    {NSINFO_PERM_PORT_NAME, [](EntryGet& get) { get.value(wwnText(get.whole.permanentPortWwn)); }},
    {NSINFO_NODE_NAME, [](EntryGet& get) { get.value(wwnText(get.entry.nodeWwn)); }},
    {NSINFO_NODE_SYMBOLIC_NAME, [](EntryGet& get) { get.value(symbolicNameText(get.entry.nodeName)); }},
    {NSINFO_COS, [](EntryGet& get) { get.value(fdmi_CosToStr(get.entry.classesOfService, 0)); }},
    {NSINFO_FC4_TYPE, getFc4Types},
    {NSINFO_FC4_FEAT, getFc4Features},
    {NSINFO_PORT_TYPE, [](EntryGet& get) { get.valueAs(mox_ptype_string, fdmi_PorttypeToStr(get.entry.portType, 0)); }},
    {NSINFO_SCR, getRegistration},
    {NSINFO_DEV_TYPE, [](EntryGet& get) { get.value(wordsFor<64>(nsDevTypeToStr, get.entry.deviceType)); }},
    {NSINFO_PORT_INDEX, [](EntryGet& get) { get.value(get.whole.portIndex); }},
    {NSINFO_REDIRECT, getYesOrNo<nsEntryInternal::REDIRECTED>},
    {NSINFO_PARTIAL, getYesOrNo<nsEntryInternal::PARTIAL>},
    {NSINFO_LSAN, getLsan},
    {NSINFO_LINK_SPEED, [](EntryGet& get) { get.value(wordsFor<8>(nsLinkSpeedStrEx, get.whole.linkSpeed)); }},
    {NSINFO_PROTOCOL_SPEED, getProtocolSpeed},
    {NSINFO_PORT_PROP, [](EntryGet& get) { get.value(wordsFor<64>(nsPortPropertyToStrEx, get.whole.portProperties)); }},
    {NSINFO_CASCADED, getYesOrNo<nsEntryInternal::CASCADED_GATEWAY>},
    {NSINFO_AG_CONNECT, getYesOrNo<nsEntryInternal::THROUGH_GATEWAY>},
    {NSINFO_REAL, getYesOrNo<nsEntryInternal::BEHIND_GATEWAY>},
    {NSINFO_FCOE, getYesOrNo<nsEntryInternal::FCOE>},
    {NSINFO_AVQ_SD, getYesOrNo<nsEntryInternal::QUARANTINED>},
    {NSINFO_FC_LAG_CONNECT, [](EntryGet& get) { get.value(get.has(nsEntryInternal::THROUGH_FC_LAG)); }},
};

MOX_Result fill(MOX_Session* session, MOX_Instance& object, const nsEntryInternal& entry)
{
    EntryGet get(session, object, entry);
    return getProperties(get, rules);
}

// Reads a port id such as "0x010a00".
std::optional<uint32_t> parsePortId(std::string_view text)
{
    return text.size() == 8 ? parseHex(text, HexPrefix::Required) : std::nullopt;
}

// ---- Queries. Each returns the entries that match a value. A malformed value gives no result, and a negative count is
// a failure.

using Selection = HandedArray<nsEntryInternal>;

template <typename LookUp>
Selection oneOrNone(LookUp&& lookUp)
{
    return Selection([&](nsEntryInternal** entry) {
        *entry = static_cast<nsEntryInternal*>(calloc(1, sizeof **entry));
        if (!*entry)
            throw std::bad_alloc();
        return std::min(lookUp(*entry), 1);
    });
}

std::optional<Selection> byNodeName(std::string_view value)
{
    const auto wwn = parseWwn(value);
    if (!wwn)
        return {};
    return Selection([&](nsEntryInternal** entries) { return nsGetEntryInternalByNWWN(wwn->data(), entries, 2); });
}

std::optional<Selection> byPortName(std::string_view value)
{
    const auto wwn = parseWwn(value);
    if (!wwn)
        return {};
    return oneOrNone([&](nsEntryInternal* entry) { return std::max(nsGetEntryInternalByPWWN(wwn->data(), entry), 0); });
}

std::optional<Selection> byPortId(std::string_view value)
{
    const auto portId = parsePortId(value);
    if (!portId)
        return {};
    return oneOrNone([&](nsEntryInternal* entry) { return nsGetEntryInternalByPid(*portId, NS_EXACT, entry); });
}

constexpr struct {
    const char* word;
    std::optional<Selection> (*select)(std::string_view);
    const char* malformed;
} queries[] = {
    {"node-name", byNodeName, "Invalid node-name property"},
    {"port-name", byPortName, "Invalid port-name property"},
    {"port-id", byPortId, "Invalid port-id property"},
};

} // namespace

MOX_Result mox_GetNSInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto found = byPortId(request.requiredText(ZORVANT_NSINFO_PID_ID, "missing PORT_ID property"));
    if (!found || found->entries().empty())
        request.refuse(MOX_INVALID_PARAMETER, "invalid port-identifier property");
    return fill(session, *instance, found->entries()[0]);
}

MOX_Result mox_EnumerateNSInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                    MOX_InstanceList* out)
{
    ListBuilder refusal(session, id, targetWwn, out);
    const auto parameters = queryParameters(*session);
    if (parameters.size() > 1)
        return refusal.error(libraryError(MOX_QUERY_NOT_SUPPORTED, "Multi-parameter queries not supported"));
    const auto* query = parameters.empty() ? nullptr : findWord(queries, parameters[0].name, Match::Leading);
    if (!parameters.empty() && !query)
        return failure(MOX_UNKNOWN_QUERY);
    const auto entries = query ? query->select(parameters[0].value) : Selection(nsGetAllEntriesInternal);
    if (!entries)
        return refusal.error(libraryError(MOX_INVALID_PARAMETER, query->malformed));
    if (entries->count < 0)
        return refusal.error(applicationError(entries->count, "ns error"));

    RowWriter rows(session, targetWwn, *id, out);
    for (const auto& entry : entries->entries()) {
        check(fill(session, rows.next(), entry));
        rows.write();
    }
    rows.finish();
    return success();
}

} // namespace mox
