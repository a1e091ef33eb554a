#include "providers/monitoring/telemetry/profiles.h"

#include "core/kit/as_read.h"

namespace mox::telemetry {
namespace {

constexpr char noProfiles[] = "No valid profile configuration";

// Copies a name into a field, which stays empty without one. Returns false for an invalid name.
template <size_t size>
bool takeName(char (&field)[size], std::optional<std::string_view> name)
{
    return !name || (!mox_isInvalidTelemetryName(*name, size - 1) && copyText(field, *name));
}

} // namespace

int32_t ProfileRequest::writeTo(Profile& profile) const
{
    if (!name)
        return TEL_BAD_INPUT;
    if (!takeName(profile.name, name))
        return TEL_BAD_PROFILE_NAME;
    if (!takeName(profile.schemaServer, schemaServer) || !takeName(profile.streamServer, streamServer))
        return TEL_BAD_SERVER_NAME;
    if (!takeName(profile.feature, feature))
        return TEL_BAD_FEATURE;
    if (!takeName(profile.application, application))
        return TEL_BAD_APPLICATION;
    if (interval == 0)
        return TEL_BAD_INTERVAL;
    profile.interval = static_cast<int32_t>(interval.value_or(Profile::NO_INTERVAL));
    return TEL_OK;
}

std::optional<std::string_view> givenText(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    const auto name = findText(request.instance, descriptor);
    return name == "" && isAsRead(request, descriptor) ? std::nullopt : name;
}

void mox_ValidateProfileKey(const ObjectRequest& request, const MOX_PropertyDesc& key)
{
    if (!find(request.instance, key))
        refuseObject(request, MOX_MISSING_KEY, "Missing key resource");
}

int32_t sendProfile(const Profile& profile, uint32_t operation)
{
    const auto request = newRecord<Record>();
    request->profiles[0] = profile;
    request->profileCount = 1;
    request->operation = operation;
    return setTelemetryConfig(request.get());
}

int32_t sendState(Profile profile, Profile::State state)
{
    profile.state = state;
    return sendProfile(profile, state == Profile::ENABLED ? TEL_ENABLE_PROFILE : TEL_DISABLE_PROFILE);
}

MOX_Result deleteProfile(const ObjectRequest& request, std::string_view name, std::string_view application)
{
    Profile profile{};
    if (!copyText(profile.name, name))
        return answerWith(request, TEL_BAD_PROFILE_NAME);
    copyText(profile.application, application);
    return answerWith(request, sendProfile(profile, TEL_PROFILES + TEL_DELETE));
}

Profile storedProfile(const ObjectRequest& request, std::string_view name, std::string_view application)
{
    const auto stored = readConfiguration();
    if (!stored)
        refuseObject(request, MOX_OBJECT_NOT_FOUND, unreadable);
    if (stored->profileCount == 0)
        addObjectError(request.session, request.instance, libraryError(MOX_INVALID_PARAMETER, noProfiles));
    const auto* profile = findEntry(stored->profiles, name, application);
    if (!profile)
        refuseObject(request, MOX_INVALID_PARAMETER, "Invalid profile name");
    return *profile;
}

std::vector<Profile> storedProfiles(ListBuilder& list, std::optional<std::string_view> application)
{
    const auto stored = readConfiguration();
    if (!stored)
        throw Failure{list.error(libraryError(MOX_OBJECT_NOT_FOUND, noProfiles), MOX_OP_ENUMERATE_INSTANCES)};
    std::vector<Profile> profiles;
    if (application || stored->profileCount != 0)
        std::ranges::copy_if(stored->profiles, back_inserter(profiles),
                             [&](const Profile& profile) { return isListed(profile, application); });
    return profiles;
}

} // namespace mox::telemetry
