// Profiles of fabric performance impact (FPI), and flow profiles.
#include "tarix/optional.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/store.h"

using namespace tarix;
using namespace tarix::md;

namespace {

constexpr char defaultProfile[] = "dflt_fpi_profile";
constexpr FpiState FpiProfile::*states[] = {&FpiProfile::oversubscription, &FpiProfile::performanceImpact,
                                            &FpiProfile::frameLoss};

MonitoringSettings& settings()
{
    return here<MonitoringSettings>();
}

int readProfile(const std::string& name, FpiProfile& out)
{
    if (!settings().fpiProfiles.contains(name))
        return MD_NO_SUCH_FPI_PROFILE;
    out = settings().fpiProfiles.at(name);
    leaveUnset(out.reserved40, out.reserved114);
    if (name == settings().fPortProfile || name == settings().ePortProfile)
        out.flags |= FpiProfile::ACTIVE;
    return 0;
}

// Stores the profile with the thresholds of `given`. Unless `zeroIsGiven`, a threshold of 0 counts as not given, except
// for the percentage.
int store(FpiProfile profile, const FpiProfile& given, bool zeroIsGiven)
{
    for (const auto state : states) {
        for (int i = 0; i <= FpiState::TRANSMIT_PERCENTAGE; i++) {
            const uint32_t value = (given.*state).thresholds[i];
            const bool isMarked = zeroIsGiven || (i == FpiState::TRANSMIT_PERCENTAGE && state == states[0]);
            if (value == FPI_NOT_GIVEN || (value == 0 && !isMarked))
                continue;
            if (i >= FpiState::CREDIT_ZERO_1_SEC && value > 100)
                return MD_BAD_THRESHOLD;
            (profile.*state).thresholds[i] = value;
        }
    }
    if (given.portKinds)
        profile.portKinds = given.portKinds;
    settings().fpiProfiles[profile.name] = profile;
    return 0;
}

int addCopy(const char* source, const char* name, const FpiProfile& given, bool zeroIsGiven)
{
    FpiProfile profile;
    if (const int code = readProfile(source, profile))
        return code;
    if (!isName(name))
        return MD_BAD_NAME;
    if (settings().fpiProfiles.contains(name))
        return MD_NAME_TAKEN;
    if (settings().fpiProfiles.size() == std::extent_v<decltype(FpiProfileList::profiles)>)
        return MD_LIMIT_REACHED;
    put(profile.name, name);
    profile.flags = 0;
    return store(profile, given, zeroIsGiven);
}

int readActive(const std::string& name, FpiProfileList& out)
{
    out.count = readProfile(name, out.profiles[0]) == 0;
    return 0;
}

} // namespace

std::map<std::string, FpiProfile> tarix::predefinedFpiProfiles()
{
    FpiProfile profile{
        .portKinds = FpiProfile::F_PORTS | FpiProfile::E_PORTS,
        .flags = FpiProfile::PREDEFINED,
        .performanceImpact = {.thresholds = {10, 0, 70, 50, 30}},
        .frameLoss = {.thresholds = {0, 80}},
    };
    put(profile.name, defaultProfile);
    profile.oversubscription.thresholds[FpiState::TRANSMIT_PERCENTAGE] = 85;
    return {{defaultProfile, profile}};
}

std::vector<FlowProfile> tarix::predefinedFlowProfiles()
{
    return {{"read_latency", 5000, "Microseconds until a read completes"},
            {"write_latency", 8000, "Microseconds until a write completes"},
            {"pending_io", 250, "Exchanges that are open at a time"}};
}

int md_get_fpi_policy(const char* name, FpiProfile* out)
{
    return answer(__func__, [&] { return readProfile(name, *out); });
}

void md_get_fpi_state_thresh(const char* name, FpiProfile* out)
{
    run(__func__, [&] { readProfile(name, *out); });
}

int md_get_fpi_all_policies(FpiProfileList** out, int)
{
    return answer(__func__, [&] {
        FpiProfileList& list = *(*out = allocate<FpiProfileList>());
        list.count = 0;
        for (const auto& [name, profile] : settings().fpiProfiles)
            readProfile(name, list.profiles[list.count++]);
        return 0;
    });
}

int md_fpi_policy_present(const FpiProfile* profile)
{
    return answer(__func__,
                  [&] { return settings().fpiProfiles.contains(profile->name) ? 0 : MD_NO_SUCH_FPI_PROFILE; });
}

int md_create_fpi_policy(const FpiProfileList* list)
{
    return answer(__func__, [&] { return addCopy(defaultProfile, list->profiles->name, *list->profiles, false); });
}

int md_clone_fpi_policy(const FpiProfileList* list)
{
    return answer(__func__,
                  [&] { return addCopy(list->profiles->name, list->profiles->actionParam, *list->profiles, true); });
}

int md_update_fpi_policy(const FpiProfileList* list)
{
    return answer(__func__, [&]() -> int {
        const auto found = settings().fpiProfiles.find(list->profiles->name);
        if (found == settings().fpiProfiles.end())
            return MD_NO_SUCH_FPI_PROFILE;
        return found->second.flags & FpiProfile::PREDEFINED ? MD_PREDEFINED
                                                            : store(found->second, *list->profiles, true);
    });
}

int md_delete_fpi_policy(const FpiProfileList* list)
{
    return answer(__func__, [&]() -> int {
        FpiProfile profile;
        if (const int code = readProfile(list->profiles->name, profile))
            return code;
        if (profile.flags)
            return profile.flags & FpiProfile::PREDEFINED ? MD_PREDEFINED : MD_IN_USE;
        settings().fpiProfiles.erase(profile.name);
        return 0;
    });
}

int md_enable_fpi_policy(const FpiProfileList* list)
{
    return answer(__func__, [&]() -> int {
        for (int i = 0; i < list->count; i++) {
            const FpiProfile& profile = list->profiles[i];
            if (!settings().fpiProfiles.contains(profile.name))
                return MD_NO_SUCH_FPI_PROFILE;
            if (profile.portKinds & FpiProfile::F_PORTS)
                settings().fPortProfile = profile.name;
            if (profile.portKinds & FpiProfile::E_PORTS)
                settings().ePortProfile = profile.name;
        }
        return 0;
    });
}

int md_config_get_fpi_act_f_port_pl(const FpiProfileList*, FpiProfileList* out)
{
    return answer(__func__, [&] { return readActive(settings().fPortProfile, *out); });
}

int md_config_get_fpi_act_e_port_pl(const FpiProfileList*, FpiProfileList* out)
{
    return answer(__func__, [&] { return readActive(settings().ePortProfile, *out); });
}

void fpipl_set_thesh_invalid_fltr(FpiProfile* profile)
{
    for (const auto state : states)
        std::ranges::fill((profile->*state).thresholds, FPI_NOT_GIVEN);
}

int md_get_all_profiles(QMTProfileList* out)
{
    return answer(__func__, [&] {
        leaveUnset(*out);
        out->count = int(settings().flowProfiles.size());
        for (int i = 0; const FlowProfile& profile : settings().flowProfiles) {
            put(out->profiles[i].name, profile.name);
            put(out->profiles[i].description, profile.description);
            out->profiles[i++].threshold = profile.threshold;
        }
        return 0;
    });
}

int validateProfileThreshold(const char* name, uint32_t threshold)
{
    return answer(__func__, [&]() -> int {
        if (std::ranges::count(settings().flowProfiles, name, &FlowProfile::name) == 0)
            return MD_NO_SUCH_FLOW_PROFILE;
        return threshold >= 1 && threshold <= 1'000'000 ? 0 : MD_BAD_THRESHOLD;
    });
}

int md_profile_update(const QMTProfile* changed)
{
    return answer(__func__, [&]() -> int {
        const auto profile = std::ranges::find(settings().flowProfiles, changed->name, &FlowProfile::name);
        if (profile == settings().flowProfiles.end())
            return MD_NO_SUCH_FLOW_PROFILE;
        *profile = {changed->name, changed->threshold, changed->description};
        return 0;
    });
}

int md_profile_ipc_reset()
{
    return answer(__func__, [] {
        settings().flowProfiles = predefinedFlowProfiles();
        return 0;
    });
}

int md_profile_ipc_activate()
{
    const Call call(__func__);
    return call.code;
}

int md_profile_ipc_deactivate()
{
    const Call call(__func__);
    return call.code;
}
