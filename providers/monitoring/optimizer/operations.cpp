// Activates and schedules the traffic optimizer's profiles, and changes the custom profile.
#include "core/kit/list_values.h"
#include "core/requests/extrinsic.h"
#include "platform/log.h"
#include "platform/text/words.h"
#include "providers/monitoring/optimizer/classes.h"
#include "providers/monitoring/optimizer/optimizer.h"

namespace mox {
namespace {

using namespace optimizer;

constexpr int64_t longestDelay = 60; // days

constexpr char badSettings[] = "Invalid inputs. Please check the configuration of the Custom Profile.";
constexpr char otherFailure[] = "Operation Failed";

// The name of the profile is put in the place of "%s".
constexpr Word<> activationFailures[] = {
    {"Unknown Profile name %s.", TO_UNKNOWN_PROFILE},
    {"Current profile same as the requested profile %s.", TO_ACTIVE_ALREADY},
    {"Activating profile %s is disruptive.Please disable chassis to proceed", TO_NEEDS_DISABLED_CHASSIS},
    {"profile %s cannot be scheduled because it is disruptive. Please use activate-all-vf", TO_DISRUPTIVE_SCHEDULE},
    {"profile %s cannot be scheduled because standby CP has v9.0.x firmware.", TO_STANDBY_CANNOT_SCHEDULE},
    {"Fabric is busy. Please retry after some time.", TO_FABRIC_BUSY},
    {"profile %s cannot be activated because standby CP has v9.1.x or v9.0.x firmware.", TO_STANDBY_CANNOT_ACTIVATE},
    {"Custom Profile Configuration is empty. Please Update the profile with speed and protocol before activating",
     TO_NO_SETTINGS},
    {badSettings, TO_BAD_SETTINGS},
    {"The input config is already part of Custom Profile's config.\n", TO_SET_ALREADY},
    {"Current profile configuration is same as the input profile's configuration.", TO_SAME_SETTINGS},
};

constexpr Word<> updateFailures[] = {
    {"Updating Predefined Profiles Not Allowed", TO_PREDEFINED},
    {"Updation is failed because Custom Profile Supports only 3 speed-proto settings.", TO_TOO_MANY_SETTINGS},
    {"Custom Profile Configuration is empty. Please Update the profile with speed-proto setting before activating",
     TO_NO_SETTINGS},
    {"Custom Profile can not be updated because standby CP has v9.1.x or v9.0.x firmware.", TO_STANDBY_CANNOT_UPDATE},
    {"Invalid Profile Name", TO_BAD_NAME},
    {badSettings, TO_BAD_SETTINGS},
    {"The input config is already part of Custom Profile's config.", TO_SET_ALREADY},
};

using Speeds = std::span<const Word<uint16_t>>;
constexpr Word<uint16_t> scsiSpeeds[] = {
    {"4", TO_SCSI_4G}, {"8", TO_SCSI_8G}, {"16", TO_SCSI_16G}, {"32", TO_SCSI_32G}, {"64", TO_SCSI_64G},
};
constexpr Word<uint16_t> nvmeSpeeds[] = {{"32", TO_NVME_32G}, {"64", TO_NVME_64G}};
constexpr Word<Speeds> protocols[] = {{"scsi", scsiSpeeds}, {"nvme", nvmeSpeeds}};

[[noreturn]] void refuseInput(const ObjectRequest& request, std::string_view text)
{
    refuseObject(request, MOX_INVALID_PARAMETER, text);
}

std::string_view requestedName(const ObjectRequest& request)
{
    return requiredKeyText(request, ZORVANT_TRAFFICOPTIMIZERPARAMETERS_NAME_ID,
                           "Profile name is missing from the input");
}

TOProfileRecord requestedProfile(const ObjectRequest& request, const char* unknown = "Invalid Profile name")
{
    const auto name = requestedName(request);
    for (const auto& profile : readProfiles()) {
        if (hasName(profile, name))
            return profile;
    }
    refuseObject(request, MOX_MISSING_KEY, unknown);
}

void reportAnswer(const ObjectRequest& request, int32_t code, std::span<const Word<>> failures)
{
    if (code == 0)
        return;
    std::string text = wordOfValue(failures, code, otherFailure);
    if (const size_t place = text.find("%s"); place != text.npos)
        text.replace(place, 2, requestedName(request));
    auto error = libraryError(MOX_INVALID_PARAMETER, text);
    error.library.index = 0;
    addObjectError(request.session, request.instance, error);
}

void activate(const ObjectRequest& request, std::string_view)
{
    auto profile = requestedProfile(request);
    profile.delayMinutes = 0;
    reportAnswer(request, cfsSetProfile(&profile), activationFailures);
}

void schedule(const ObjectRequest& request, std::string_view)
{
    auto profile = requestedProfile(request, "Unknown Profile name");
    const auto days = findInteger(request.instance, ZORVANT_TRAFFICOPTIMIZERPARAMETERS_DELAY_ID);
    if (!days)
        refuseInput(request, "Delay property needed when action is schedule");
    if (*days < 1 || *days > longestDelay)
        refuseInput(request, "Delay value should be in the range 1 to 60");
    profile.delayMinutes = static_cast<int32_t>(*days * minutesOfDay);
    reportAnswer(request, cfsSetProfile(&profile), activationFailures);
}

void abortSchedule(const ObjectRequest& request, std::string_view)
{
    if (const int code = cfsAbortSchedule())
        refuseInput(request,
                    code == TO_NOTHING_SCHEDULED ? "No profile scheduled to Activate" : "Abort request got failed");
}

// Reads a speed such as "32" or "32-gfc".
std::optional<uint16_t> settingOf(std::string_view speed, Speeds speeds)
{
    const size_t dash = speed.find('-');
    if (dash != speed.npos && !matchesWord(speed.substr(dash), "-gfc", Match::AnyCase))
        return std::nullopt;
    return valueOfWord(speeds, speed.substr(0, dash));
}

template <TOProfileConfig::Flag change>
void changeMembers(const ObjectRequest& request, std::string_view actionName)
{
    const std::string action(actionName);
    TOProfileConfig update{};
    copyText(update.name, textOfField(requestedProfile(request).name));

    const auto* protocol = find(request.instance, ZORVANT_TRAFFICOPTIMIZERPARAMETERS_PROTOCOL_ID);
    if (!protocol)
        refuseInput(request, "Protocol name needed when action is " + action);
    const auto known = valueOfWord(protocols, textOf(*protocol));
    if (!known)
        refuseInput(request, "Invalid Protocol name for action " + action);

    const auto* speeds = find(request.instance, ZORVANT_TRAFFICOPTIMIZERPARAMETERS_SPEEDS_ID);
    if (!speeds)
        refuseInput(request, "Missing speed entry for " + action);
    if (isEmptyList(*speeds))
        return MOX_LOG(Trace, "mox_trafficoptimizer: Error: No member");
    for (const auto& speed : listedTexts(*speeds)) {
        const auto setting = settingOf(speed, *known);
        if (!setting)
            refuseInput(request, "Unsupported speed and protocol configuration");
        update.settings.speedProtocols |= *setting;
    }
    update.flags = change | TOProfileConfig::PROTOCOL_GIVEN | TOProfileConfig::SPEED_GIVEN;
    reportAnswer(request, cfsUpdateProfile(&update), updateFailures);
}

constexpr Word<void (*)(const ObjectRequest&, std::string_view action)> actions[] = {
    {"activate-all-vf", activate},
    {"schedule", schedule},
    {"abort", abortSchedule},
    {"add-config-member", changeMembers<TOProfileConfig::ADD>},
    {"remove-config-member", changeMembers<TOProfileConfig::REMOVE>},
};

void operate(const ObjectRequest& request)
{
    if (!find(request.instance, ZORVANT_TRAFFICOPTIMIZERPARAMETERS_ACTION_ID))
        refuseObject(request, MOX_MISSING_KEY, "Action is missing from the input");
    const auto name =
        requiredKeyText(request, ZORVANT_TRAFFICOPTIMIZERPARAMETERS_ACTION_ID,
                        "Invalid action. Please use 'activate-all-vf' or 'schedule' or 'abort'", MOX_INVALID_PARAMETER);
    const auto action = valueOfWord(actions, name);
    if (!action)
        refuseInput(request, "Invalid action");
    (*action)(request, name);
}

} // namespace

MOX_Result mox_trafficoptimizerOperations(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    if (operation->objects.count > 1)
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    const auto input = firstInput(session, operation, ZORVANT_TRAFFICOPTIMIZERPARAMETERS_ID.name, MOX_OP_EXTRINSIC);
    if (input.object)
        operate({session, *input.object, MOX_OP_EXTRINSIC});
    return input.result;
}

} // namespace mox
