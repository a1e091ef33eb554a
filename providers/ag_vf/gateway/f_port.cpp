// Zorvant_AGFPort: the N-ports that an F-port uses, and the devices that may log in to it.
#include <mox/ag_vf.h>

#include "core/kit/required.h"
#include "platform/ports/ports.h"
#include "platform/text/words.h"
#include "providers/ag_vf/gateway/gateway_service.h"
#include "tarix/flow.h"
#include "tarix/port_config.h"

namespace mox {
namespace {

const auto& restKey = ZORVANT_AGFPORT_FPORTFPORT_ID;
constexpr char missingKey[] = "missing key property";

using WwnBytes = uint8_t[8];

struct Get : PropertyGet {
    Get(MOX_Session* session, MOX_Instance& instance, int32_t port) : PropertyGet(session, instance), port(port) {}

    const int32_t port;
    const Allocated<AgFPortInfo> info{agd_get_fport_info(port)};
    const int32_t online = info ? info->online : 0;
    const AgFPortInfo::NPorts nPorts = nPortsOf(info);
    const Allocated<AgPortGroup> group =
        nPorts.configured == AG_NO_PORT ? nullptr : groupOfNPort(*this, nPorts.configured);
};

struct Set : PropertySet {
    Set(MOX_Session* session, MOX_Instance& instance, int32_t port) : PropertySet(session, instance), port(port) {}

    const int port;
    int refusedPort = 0;
};

void getStaticNPort(Get& get)
{
    get.value(get.info && get.info->isStatic == 1 ? get.nPorts.configured : int(AG_NO_PORT));
}

void getAllowedDevices(Get& get)
{
    const int enabled = agd_is_policyenabled(AG_ADS_POLICY);
    if (enabled == 0)
        return;
    AgAllowedDevices* record = nullptr;
    const int code = enabled < 0 ? enabled : aglib_getadsinfo(get.port, &record);
    const Allocated<AgAllowedDevices> allowed(record);
    if (code < 0 || !allowed)
        return get.report(libraryError(MOX_FAILED, "Unable to get ads information"));
    std::vector<std::string> texts;
    if (allowed->mode == AG_ALLOW_ALL || allowed->mode == AG_ALLOW_NONE)
        texts.emplace_back(allowed->mode == AG_ALLOW_ALL ? "All" : "No");
    else
        for (int32_t i = 0; i < allowed->count; ++i)
            texts.push_back(wwnText(allowed->wwns[i]));
    get.texts(texts);
}

void getAlpaTable(Get& get)
{
    WwnBytes* wwns = nullptr;
    int32_t* alpas = nullptr;
    int count = 0;
    const int code = aglib_pwwn_alpa_map_mox(&get.port, &wwns, &alpas, &count);
    const Allocated<void> owners[] = {Allocated<void>(wwns), Allocated<void>(alpas)};
    if (code < 0)
        get.report(libraryError(MOX_FAILED, "Unable to get the ALPA and PWWN information"));
    std::vector<MapEntry> entries;
    for (int i = 0; code >= 0 && wwns && alpas && i < count; ++i) {
        entries.push_back({"MapId", wwnText(wwns[i])});
        entries.push_back({"Value", std::to_string(alpas[i])});
    }
    get.maps(entries);
}

void getOnline(Get& get)
{
    if (get.isRest())
        get.value(get.online);
}

void getOperationalStatus(Get& get)
{
    if (get.isRest())
        get.value(get.online ? "online" : "offline");
}

void getLogin(Get& get)
{
    if (!get.isRest() || !get.online)
        return;
    const auto exceeded = std::to_string(get.info->loginExceeded);
    const MapEntry entries[] = {
        {nPortEntry, agPortText(get.nPorts.current)},
        {"login-exceeded", exceeded, mox_ptype_uint8},
        {"login-exceeded-v2", exceeded, mox_ptype_boolean_v2},
    };
    get.maps(entries);
}

// Calls `send` with the listed devices, but only if all of them are valid WWNs.
void sendDevices(Set& set, const char* failure, auto send)
{
    const auto texts = listedTexts(*set.property);
    if (texts.empty())
        return;
    const auto wwns = std::make_unique<WwnBytes[]>(texts.size());
    bool allRead = true;
    for (size_t i = 0; i < texts.size(); ++i)
        allRead &= mox_string_to_wwn(texts[i].c_str(), wwns[i]) == 0;
    if (!allRead || send(wwns.get(), static_cast<int>(texts.size())) != 0)
        set.report(libraryError(MOX_FAILED, failure));
}

void setAllowedDevices(Set& set)
{
    constexpr char failure[] = "ADS set operation failed";
    constexpr Word<AgAllowMode> wholeAnswers[] = {
        {"No", AG_ALLOW_NONE}, {"None", AG_ALLOW_NONE}, {"All", AG_ALLOW_ALL}};
    const auto allow = [&](AgAllowMode mode, const WwnBytes* wwns, int count) {
        return aglib_adsset(mode, 0, wwns, count, &set.port, 1, &set.refusedPort);
    };
    const auto texts = set.texts();
    const auto* whole = texts.size() == 1 ? findWord(wholeAnswers, texts[0], Match::AnyCase) : nullptr;
    if (!whole)
        sendDevices(set, failure, [&](const WwnBytes* wwns, int count) { return allow(AG_ALLOW_LISTED, wwns, count); });
    else if (allow(whole->value, nullptr, 0) != 0)
        set.report(libraryError(MOX_FAILED, failure));
}

template <auto change>
void changeAllowedDevices(Set& set)
{
    sendDevices(set, "ADS add operation failed", [&](const WwnBytes* wwns, int count) {
        return change(0, wwns, count, &set.port, 1, &set.refusedPort);
    });
}

void clearAlpaTable(Set& set)
{
    if (set.integer() && aglib_clearPersistentTable(set.port) != 0)
        set.report(libraryError(MOX_FAILED, "Unable to clear Persistent Table"));
}

constexpr PropertyRule<Get, Set> rules[] = {
    {AGFPORT_FPORT, [](Get& get) { get.value(get.port); }},
    {AGFPORT_PORTGROUPID, getGroupId},
    {AGFPORT_PORTGROUPNAME, getGroupName},
    {AGFPORT_MAPPEDNPORT, [](Get& get) { get.value(get.nPorts.configured); }},
    {AGFPORT_STATICNPORT, getStaticNPort},
    {AGFPORT_PREFERREDNPORT, [](Get& get) { get.value(get.nPorts.preferred); }},
    {AGFPORT_ALLOWEDDEVICES, getAllowedDevices, setAllowedDevices},
    {AGFPORT_PAWWNMAP, getAlpaTable},
    {AGFPORT_ADDALLOWEDDEVICES, nullptr, changeAllowedDevices<aglib_adsadd>},
    {AGFPORT_DELETEALLOWEDDEVICES, nullptr, changeAllowedDevices<aglib_adsdel>},
    {AGFPORT_PACLEARWWNMAP, nullptr, clearAlpaTable},
    {AGFPORT_FPORTSTATUS, getOnline},
    {AGFPORT_FPORTOPERATIONALSTATUS, getOperationalStatus},
    {AGFPORT_FPORTINFO, getLogin},
};

int32_t portInKey(const ObjectRequest& request)
{
    const auto* key = find(request.instance, restKey);
    if (!key)
        refuseObject(request, MOX_MISSING_KEY, missingKey);
    const auto place = mox_ag_get_slotport(textOf(*key));
    if (!place)
        refuseObject(request, MOX_INVALID_PORT, "Invalid port Number");
    return place->port;
}

int32_t portInNumber(const ObjectRequest& request)
{
    return static_cast<int32_t>(requiredKeyInteger(request, ZORVANT_AGFPORT_FPORT_ID, missingKey));
}

void requireFPort(const ObjectRequest& request, int32_t port)
{
    const auto configuration = configurationOf(port);
    if (!configuration)
        request.refuse(MOX_FAILED, "Failed to get FPort details");
    if (configuration->isNPort() || configuration->words[PortConfig::mirror.word] & PortConfig::mirror.mask ||
        configuration->isUnconfigurable())
        refuseObject(request, MOX_INVALID_PORT, "Port is not an F-Port");
}

bool isFPort(int32_t port)
{
    if (const auto configuration = configurationOf(port); configuration && configuration->isUnconfigurable())
        return false;
    const auto* record = usablePort(port);
    return !(record && record->attributes & (PortRecord::ICL | PortRecord::EXTENSION)) && !tqIsPortMirrorPort(port);
}

// The F-ports. A port that the service cannot tell from an N-port is left out; no value when no other is listed.
std::optional<std::vector<int32_t>> mox_getFPortlist()
{
    std::vector<int32_t> ports;
    bool known = true;
    for (int32_t port = 0, limit = allPortsLimit(); port < limit; ++port) {
        const int isNPort = agd_is_nport(port);
        known &= isNPort >= 0;
        if (isNPort == 0 && isFPort(port))
            ports.push_back(port);
    }
    return known || !ports.empty() ? std::optional(ports) : std::nullopt;
}

mox_obj_err_t portsNotListed()
{
    return libraryError(MOX_NOT_FOUND, "cannot get f-port list");
}

} // namespace
} // namespace mox

using namespace mox;

MOX_Result mox_GetAGFPortObject(MOX_Session* session, MOX_Instance** object, int32_t port)
{
    return withPortObject(session, object, ZORVANT_AGFPORT_ID, [&](MOX_Instance& instance) {
        Get get(session, instance, port);
        return getProperties(get, rules);
    });
}

MOX_Result mox_SetAGFPortObject(MOX_Session* session, MOX_Instance** object, int32_t port)
{
    return withPortObject(session, object, ZORVANT_AGFPORT_ID, [&](MOX_Instance& instance) {
        Set set(session, instance, port);
        return setProperties(set, rules);
    });
}

MOX_Result mox::mox_GetAGFPortInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const bool byKey = request.isRest() || !findText(*instance, restKey).value_or("").empty();
    const int32_t port = byKey ? portInKey(request) : portInNumber(request);
    if (request.isRest())
        requireFPort(request, port);
    return mox_GetAGFPortObject(session, &instance, port);
}

MOX_Result mox::mox_SetAGFPortInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return mox_SetAGFPortObject(session, &instance, portInNumber(ObjectRequest(session, *instance, MOX_OP_SET)));
}

MOX_Result mox::mox_EnumerateAGFPortInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto ports = mox_getFPortlist();
    if (!ports)
        return list.error(portsNotListed());
    for (const int32_t port : *ports)
        set(session, list.addBare(), restKey, agPortText(port));
    return list.finish(isRestSession(session) ? IfNone::AddEmptyList : IfNone::NoEntries);
}

MOX_Result mox::mox_EnumerateSelectedAGFPortInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                     MOX_InstanceList* out, MOX_Instance* selection)
{
    ListBuilder list(session, id, out);
    const auto ports = mox_getFPortlist();
    if (!ports)
        return list.error(portsNotListed(), MOX_OP_ENUMERATE_SELECTED_INSTANCES);
    if (!isRestSession(session)) {
        for (const int32_t port : *ports) {
            auto* object = &list.addBare();
            for (const auto& original : selection->properties)
                addProperty(session, *object, *original->id, copyValue(original->id->type, original->value));
            check(mox_GetAGFPortObject(session, &object, port));
        }
    }
    return list.finish(IfNone::NoEntries);
}
