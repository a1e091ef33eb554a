// The profiles of any application. Features and states have their REST names.
#include "core/kit/as_read.h"
#include "platform/text/words.h"
#include "providers/monitoring/telemetry/classes.h"
#include "providers/monitoring/telemetry/profiles.h"

namespace mox {
namespace {

using namespace telemetry;

constexpr auto& applicationKey = ZORVANT_TELEMETRYPROFILEMGMT_APPID_ID;
constexpr auto& nameKey = ZORVANT_TELEMETRYPROFILEMGMT_PROFILENAME_ID;

// The names of the features, in REST and in the service.
constexpr Word<std::string_view> ftMap[] = {
    {"fiber-channel-port-metrics", "PortMetrics"},
    {"flow-metrics", "vyx_flow_stats"},
    {"fibrechannel-flow-violation-statistics", "vyx_flow_violation_stats"},
    {"device-port-metrics", "vyx_dev_port_stats"},
    {"gige-port-metrics", "GigEPortStats"},
    {"circuit-metrics", "FCIPCircuitMetrics"},
    {"tunnel-metrics", "FCIPTunnelMetrics"},
    {"eth-port-metrics", "EtherPortStats"},
    {"chassis-metrics", "ChassisMetrics"},
    {"tunnel-qos-metrics", "FCIPTunnelQosMetrics"},
    {"circuit-qos-metrics", "FCIPCircuitQosMetrics"},
};

constexpr Word<uint32_t> configStateTbl[] = {
    {"init", Profile::INIT},
    {"enable", Profile::ENABLED},
    {"disable", Profile::DISABLED},
};

constexpr Word<uint32_t> opStateTbl[] = {
    {"init", Profile::INIT},           {"enabling", Profile::ENABLING}, {"enabled", Profile::ENABLED},
    {"disabling", Profile::DISABLING}, {"disabled", Profile::DISABLED}, {"error", Profile::FAILED},
};

constexpr Word<uint32_t> opStatusTbl[] = {
    {"success", 0},
    {"schema-server-not-reachable", 1},
    {"stream-server-not-reachable", 2},
    {"kafka-internal-error", 3},
    {"invalid-schema", 4},
    {"incompatible-schema", 5},
    {"server-connection-fatal-error", 6},
    {"ca-certificate-not-found", 7},
};

constexpr FillRule<Profile> rules[] = {
    {TELEMETRYPROFILEMGMT_APPID, getText<&Profile::application>},
    {TELEMETRYPROFILEMGMT_PROFILENAME, getText<&Profile::name>},
    {TELEMETRYPROFILEMGMT_SCHEMASERVER, getText<&Profile::schemaServer>},
    {TELEMETRYPROFILEMGMT_STREAMSERVER, getText<&Profile::streamServer>},
    {TELEMETRYPROFILEMGMT_FEATURE, [](auto& get) { get.word(wordOfValue(ftMap, textOfField(get.from.feature))); }},
    {TELEMETRYPROFILEMGMT_INTERVAL, [](auto& get) { get.value(get.from.interval); }},
    {TELEMETRYPROFILEMGMT_CFGSTATE, [](auto& get) { get.word(wordOfValue(configStateTbl, get.from.configuredState)); }},
    {TELEMETRYPROFILEMGMT_OPSTATE, [](auto& get) { get.word(wordOfValue(opStateTbl, get.from.state)); }},
    {TELEMETRYPROFILEMGMT_OPSTATUS, [](auto& get) { get.word(wordOfValue(opStatusTbl, get.from.status)); }},
};

// Creates a profile, which is disabled at first.
int32_t create(const Profile& profile)
{
    const int32_t code = sendProfile(profile, TEL_PROFILES + TEL_CREATE);
    return code != TEL_OK ? code : sendState(profile, Profile::DISABLED);
}

// Changes the attributes of a profile or its state, if they differ from the stored ones. Both at once are refused.
int32_t modify(const Profile& profile, std::optional<uint32_t> state)
{
    const auto stored = readConfiguration();
    const auto* old =
        stored && stored->profileCount != 0 ? findEntry(stored->profiles, profile.name, profile.application) : nullptr;
    if (!old)
        return TEL_BAD_INPUT;
    const auto differs = [&](auto field) { return *(profile.*field) && textOfField(old->*field) != profile.*field; };
    const bool changesState = state && *state != old->configuredState;
    if (differs(&Profile::schemaServer) || differs(&Profile::streamServer) || differs(&Profile::feature))
        return changesState ? TEL_STATE_WITH_CHANGE : sendProfile(profile, TEL_PROFILES + TEL_CHANGE);
    return changesState ? sendState(profile, static_cast<Profile::State>(*state)) : TEL_OK;
}

int32_t mox_ValidateCommitProfileObject(const Change& change)
{
    const auto& object = change.instance;
    const auto feature = givenText(change, ZORVANT_TELEMETRYPROFILEMGMT_FEATURE_ID);
    const ProfileRequest given{
        findText(object, nameKey),
        findText(object, applicationKey).value_or(""),
        givenText(change, ZORVANT_TELEMETRYPROFILEMGMT_SCHEMASERVER_ID),
        givenText(change, ZORVANT_TELEMETRYPROFILEMGMT_STREAMSERVER_ID),
        valueOfWord(ftMap, feature.value_or("")),
        findInteger(object, ZORVANT_TELEMETRYPROFILEMGMT_INTERVAL_ID),
    };
    if (feature && !given.feature)
        return TEL_BAD_FEATURE;
    const auto* stateGiven = find(object, ZORVANT_TELEMETRYPROFILEMGMT_CFGSTATE_ID);
    const auto state = valueOfWord(configStateTbl, stateGiven ? textOf(*stateGiven) : "");
    if (stateGiven && state != Profile::ENABLED && state != Profile::DISABLED)
        return TEL_BAD_INPUT;
    if (change.action == TEL_CREATE && state == Profile::ENABLED)
        return TEL_CREATED_ENABLED;
    if (!given.hasAttributes() && (change.action == TEL_CREATE || !state))
        return TEL_NOTHING_TO_DO;
    Profile profile{};
    if (const int32_t code = given.writeTo(profile))
        return code;
    return change.action == TEL_CREATE ? create(profile) : modify(profile, state);
}

void requireKeys(const ObjectRequest& request)
{
    mox_ValidateProfileKey(request, nameKey);
    mox_ValidateProfileKey(request, applicationKey);
}

MOX_Result changeProfile(const Change& change)
{
    requireKeys(change);
    if (change.action != TEL_DELETE)
        return answerWith(change, mox_ValidateCommitProfileObject(change));
    const auto name = change.requiredText(nameKey, "No valid profile name");
    const auto application = change.requiredText(applicationKey, "No valid application ID");
    if (mox_isInvalidTelemetryName(application, longestApplication))
        change.refuse(MOX_INVALID_PARAMETER, "Application ID length invalid");
    return deleteProfile(change, name, application);
}

} // namespace

MOX_Result mox_GetTelemetryProfileMgmtInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requireKeys(request);
    const auto name = requiredKeyText(request, nameKey, "Profile name missing");
    const auto application = requiredKeyText(request, applicationKey, missingApplication);
    return fillFrom(session, *instance, storedProfile(request, name, application), rules);
}

MOX_Result mox_EnumerateTelemetryProfileMgmtInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                      MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const auto& profile : storedProfiles(list, queriedApplication(*session, list)))
        list.add(profile, rules);
    return list.finish(IfNone::NullList);
}

MOX_Result mox_CreateTelemetryProfileMgmtInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeProfile({session, instance, TEL_CREATE});
}

MOX_Result mox_SetTelemetryProfileMgmtInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const Change change(session, instance, TEL_CHANGE);
    const WithoutValuesAsRead edited(change, {&ZORVANT_TELEMETRYPROFILEMGMT_CFGSTATE_ID});
    return changeProfile(change);
}

MOX_Result mox_DeleteTelemetryProfileMgmtInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeProfile({session, instance, TEL_DELETE});
}

} // namespace mox
