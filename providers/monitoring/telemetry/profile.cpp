// The profiles of the built-in application. Features and states have the names that the service uses.
#include "core/kit/as_read.h"
#include "providers/monitoring/telemetry/classes.h"
#include "providers/monitoring/telemetry/profiles.h"

namespace mox {
namespace {

using namespace telemetry;

constexpr auto& nameKey = ZORVANT_TELEMETRYPROFILE_PROFILENAME_ID;

constexpr FillRule<Profile> rules[] = {
    {TELEMETRYPROFILE_PROFILENAME, getText<&Profile::name>},
    {TELEMETRYPROFILE_SCHEMASERVER, getText<&Profile::schemaServer>},
    {TELEMETRYPROFILE_STREAMSERVER, getText<&Profile::streamServer>},
    {TELEMETRYPROFILE_FEATURE, getText<&Profile::feature>},
    {TELEMETRYPROFILE_INTERVAL, [](auto& get) { get.value(get.from.interval); }},
    {TELEMETRYPROFILE_CFGSTATE, [](auto& get) { get.value(get.from.state); }},
    {TELEMETRYPROFILE_OPSTATUS, [](auto& get) { get.value(get.from.status); }},
};

// Sends the attributes first, then the state. If the state is refused, the attributes stay changed.
int32_t mox_ValidateCommitProfileObject(const Change& change)
{
    const auto& object = change.instance;
    const ProfileRequest given{
        findText(object, nameKey),
        builtInApplication,
        givenText(change, ZORVANT_TELEMETRYPROFILE_SCHEMASERVER_ID),
        givenText(change, ZORVANT_TELEMETRYPROFILE_STREAMSERVER_ID),
        givenText(change, ZORVANT_TELEMETRYPROFILE_FEATURE_ID),
        findInteger(object, ZORVANT_TELEMETRYPROFILE_INTERVAL_ID),
    };
    const auto state = findInteger(object, ZORVANT_TELEMETRYPROFILE_CFGSTATE_ID);
    if (!given.hasAttributes() && (change.action == TEL_CREATE || !state))
        return TEL_NOTHING_TO_DO;
    Profile profile{};
    if (const int32_t code = given.writeTo(profile))
        return code;
    if (const int32_t code = given.hasAttributes() ? sendProfile(profile, TEL_PROFILES + change.action) : TEL_OK)
        return code;

    if (!state || (change.action == TEL_CREATE && (*state == Profile::INIT || *state == Profile::DISABLED)))
        return TEL_OK;
    if (*state != Profile::ENABLED && *state != Profile::DISABLED)
        return TEL_BAD_INPUT;
    Profile named{};
    copyText(named.name, *given.name);
    copyText(named.application, builtInApplication);
    return sendState(named, static_cast<Profile::State>(*state));
}

MOX_Result changeProfile(const Change& change)
{
    mox_ValidateProfileKey(change, nameKey);
    if (change.action == TEL_DELETE)
        return deleteProfile(change, findText(change.instance, nameKey).value_or(""), builtInApplication);
    return answerWith(change, mox_ValidateCommitProfileObject(change));
}

} // namespace

MOX_Result mox_GetTelemetryProfileInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    mox_ValidateProfileKey(request, nameKey);
    const auto profile = storedProfile(request, findText(*instance, nameKey).value_or(""), builtInApplication);
    return fillFrom(session, *instance, profile, rules);
}

MOX_Result mox_EnumerateTelemetryProfileInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                  MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const auto& profile : storedProfiles(list, builtInApplication))
        list.add(profile, rules);
    return list.finish(IfNone::NullList);
}

MOX_Result mox_CreateTelemetryProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeProfile({session, instance, TEL_CREATE});
}

MOX_Result mox_SetTelemetryProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const Change change(session, instance, TEL_CHANGE);
    const WithoutValuesAsRead edited(change, {&ZORVANT_TELEMETRYPROFILE_CFGSTATE_ID});
    return changeProfile(change);
}

MOX_Result mox_DeleteTelemetryProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeProfile({session, instance, TEL_DELETE});
}

} // namespace mox
