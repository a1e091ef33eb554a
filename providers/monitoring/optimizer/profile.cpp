// The profiles of the traffic optimizer: their settings, and which one is active or scheduled.
#include <mox/monitoring.h>

#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/monitoring/optimizer/classes.h"
#include "providers/monitoring/optimizer/optimizer.h"

// getDescription() uses the profile id as the row number and does not compare the first column, so
// each row must stand at the position equal to its id.
const MOX_ProfileDescription predef_profile_desc_table[4] = {
    {0, "custom profile", "user defined use cases"},
    {TO_BY_SPEED, "This System profile contains Performance Groups that are created based on device speed",
     "Optimal for fabrics which needs isolation across multiple generation speed devices"},
    {TO_BY_SPEED_AND_PROTOCOL,
     "This System profile contains Performance Groups that are created based on device speed, protocol and "
     "congestion state",
     "Optimal for fabrics which need isolation across multiple generation speeds, protocols and also protection from "
     "congestion events."},
    {TO_CUSTOM,
     "This custom profile contains Performance Groups that are created based on user inputs on the fabric "
     "environment like speed and protocol.",
     "Optimal for customer fabrics which support limited number of speeds and protocols and also require protection "
     "from congestion events"},
};

namespace mox {
namespace {

using namespace optimizer;

// The values are bit masks that listSettings() tests one by one; the order here is the order of
// the entries shown.
constexpr Word<uint16_t> speedProtocols[] = {
    {"NVMe-64G", TO_NVME_64G}, {"NVMe-32G", TO_NVME_32G}, {"SCSI-64G", TO_SCSI_64G}, {"SCSI-32G", TO_SCSI_32G},
    {"SCSI-16G", TO_SCSI_16G}, {"SCSI-8G", TO_SCSI_8G},   {"SCSI-4G", TO_SCSI_4G},
};

// Both parts count together: 1 day and 1380 minutes is one hour short of two days.
struct Delay {
    uint32_t days;
    uint32_t minutes;
};

// A profile as the rules below show it, joined from the optimizer's record and the Choice of the
// request.
struct Profile {
    int32_t id;
    std::string name;
    bool isPredefined;
    std::optional<bool> isActive; // nothing if the optimizer has not answered
    bool isScheduled = false;
    std::optional<Delay> delay; // only for a scheduled profile
};
using ProfileGet = GetFrom<Profile>;

// Returns the time until a scheduled profile is activated. The optimizer counts down in whole days; the reference time
// is the start of the current day.
Delay delayOf(const TOScheduleRecord& schedule)
{
    // The current day is taken off here and returned as minutes below. With 2880 minutes
    // remaining, 2 days become 1; with 600, the quotient 0 is raised to 1 first, so the unsigned
    // subtraction gives 0 and does not wrap.
    const uint32_t days = std::max(schedule.remainingMinutes / minutesOfDay, 1u) - 1;
    const int64_t seconds = int64_t(time(nullptr)) - schedule.referenceTime;
    if (seconds <= 0)
        return {days, 0};
    // In the first minute the formula below would give 1440 minutes, so that is carried over as a
    // whole day.
    if (seconds < 60)
        return {days + 1, 0};
    // An hour after the reference time this gives 1440 - 60 = 1380 minutes. Once more than a day
    // has passed, the result is held at 0.
    return {days, static_cast<uint32_t>(std::max<int64_t>(minutesOfDay - seconds / 60, 0))};
}

// Which profile is active and which is scheduled, read once for each request.
struct Choice {
    // The member defaults are set before this body runs, so activeId keeps unansweredId if the
    // first call writes nothing.
    Choice()
    {
        cfsGetActiveProfile(&activeId);
        cfsGetScheduleProfile(&schedule);
    }

    int32_t activeId = unansweredId;
    TOScheduleRecord schedule{};
};

Profile profileOf(const TOProfileRecord& record, const Choice& choice)
{
    // Predefined profiles are recognised by their two names, ignoring case, and not by id.
    Profile profile{record.id, std::string(textOfField(record.name)),
                    hasName(record, "Sys_TrafOpt_Version1") || hasName(record, "Sys_TrafOpt_Version2")};
    // Without an answer isActive stays empty, which getIsActive() reports as unread instead of
    // false.
    if (choice.activeId != unansweredId)
        profile.isActive = record.id == choice.activeId;
    profile.isScheduled = record.id == choice.schedule.profileId;
    if (profile.isScheduled)
        profile.delay = delayOf(choice.schedule);
    return profile;
}

void getIsActive(ProfileGet& get)
{
    if (get.from.isActive)
        get.value(*get.from.isActive);
    else
        showUnread(get, libraryError(MOX_NO_DATA, noProfileData));
}

// The member pointer picks days or minutes, so one function serves both rules. The leading *
// applies to the optional first, then .* selects the part. A profile that is not scheduled has no
// delay, and the property is unsupported.
template <uint32_t Delay::*part>
void getDelay(ProfileGet& get)
{
    get.from.delay ? get.value(*get.from.delay.*part) : get.unsupported();
}

void getDescription(ProfileGet& get)
{
    // A negative id turns into a very large row number, so the one comparison below rejects it as
    // well: -1 gives an empty description.
    const auto row = static_cast<size_t>(get.from.id);
    get.textUnlessEmpty(row < std::size(predef_profile_desc_table) ? predef_profile_desc_table[row].description : "");
}

// Goes from the profile to its criteria and from each criterion to its group names, all collected
// in one list.
void getGroups(ProfileGet& get)
{
    const char* profile = get.from.name.c_str();
    TOCriterion criteria[TO_MOST_CRITERIA]{};
    std::vector<MapEntry> entries;
    for (const auto& criterion : filledPart(criteria, cfsGetProfileProperties(criteria, profile))) {
        PGClassNames scratch{}, groups{};
        const int groupCount = cfs_getPgClassName(&criterion, &scratch, &groups, profile);
        // One failed criterion discards the names gathered so far, so a partial list is not shown.
        if (groupCount < 0)
            return get.unsupported();
        for (const auto& name : filledPart(groups.names, groupCount))
            entries.push_back({"identifier", std::string(textOfField(name))});
    }
    get.maps(entries);
}

// Turns the set bits into entries that share one id: with the bits of NVMe-64G and SCSI-8G set,
// there are two entries. With no bit set, an empty list is passed on.
void listSettings(ProfileGet& get, const char* id, const TOProfileConfig& config)
{
    std::vector<MapEntry> entries;
    for (const auto& [word, bit] : speedProtocols) {
        if (config.settings.speedProtocols & bit)
            entries.push_back({id, word});
    }
    get.maps(entries);
}

// Whether the optimizer has given a configuration. If not, the property is shown as unread.
bool isRead(ProfileGet& get, const TOProfileConfig& config)
{
    // Callers must zero the configuration before asking the library, because an id still 0 is the
    // sign that no answer came.
    if (config.id == 0)
        showUnread(get, libraryError(MOX_NO_DATA, noProfileData));
    return config.id != 0;
}

void getConfiguredTypes(ProfileGet& get)
{
    if (get.from.isPredefined)
        return get.unsupported();
    TOProfileConfig active{};
    cfsGetActiveProfileConfig(&active);
    // The settings in force are listed only while the custom profile is active. Otherwise the
    // property is left without a value, unless isRead() has already marked it unread.
    if (isRead(get, active) && active.id == TO_CUSTOM)
        listSettings(get, "configured-speed-protocol-type", active);
}

// Compares what is stored for this profile with what is in force.
void getPendingTypes(ProfileGet& get)
{
    if (get.from.isPredefined)
        return get.unsupported();
    TOProfileConfig active{}, stored{};
    cfsGetActiveProfileConfig(&active);
    cfsGetProfileConfig(&stored, get.from.name.c_str());
    // The || stops at the first unread configuration, so the property is reported once at most.
    if (!isRead(get, active) || !isRead(get, stored))
        return;
    // While another profile is active, all stored settings are pending. Once the custom profile is
    // active, they are pending only if they differ; equal settings leave the property without a
    // value.
    if (active.id != TO_CUSTOM || active.settings != stored.settings)
        listSettings(get, "pending-speed-protocol-type", stored);
}

constexpr FillRule<Profile> rules[] = {
    {PERFORMANCEGROUPPROFILE_NAME, [](auto& get) { get.value(get.from.name); }},
    {PERFORMANCEGROUPPROFILE_PROFILEACTIVATED, getIsActive},
    {PERFORMANCEGROUPPROFILE_PROFILESCHEDULEDTOACTIVATE, [](auto& get) { get.value(get.from.isScheduled); }},
    {PERFORMANCEGROUPPROFILE_DELAYDAYS, getDelay<&Delay::days>},
    {PERFORMANCEGROUPPROFILE_DELAYMINS, getDelay<&Delay::minutes>},
    {PERFORMANCEGROUPPROFILE_DESCRIPTION, getDescription},
    {PERFORMANCEGROUPPROFILE_PERFORMANCEGROUPS, getGroups},
    {PERFORMANCEGROUPPROFILE_CONFIGUREDSPEEDPROTOCOLTYPES, getConfiguredTypes},
    {PERFORMANCEGROUPPROFILE_PENDINGSPEEDPROTOCOLTYPES, getPendingTypes},
};

} // namespace

MOX_Result mox_GetTOProfileInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = requiredKey(request, ZORVANT_PERFORMANCEGROUPPROFILE_NAME_ID, missingName);
    const auto profiles = readProfiles();
    if (profiles.empty())
        refuseObject(request, MOX_MISSING_KEY, noProfileData);
    for (const auto& record : profiles) {
        // The {} runs the constructor of Choice, so the active and scheduled profiles are asked
        // for here too, and only after the name has matched.
        if (hasName(record, name))
            return fillFrom(session, *instance, profileOf(record, {}), rules);
    }
    refuseObject(request, MOX_MISSING_KEY, "Given profile not found");
}

MOX_Result mox_EnumerateTOProfileInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                          MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto profiles = readProfiles();
    if (profiles.empty())
        return failure(MOX_NO_RESOURCES, noObjects);
    // Read before the loop, so all entries are judged by the same answer even if the active
    // profile changes meanwhile.
    const Choice choice;
    for (const auto& record : profiles)
        list.add(profileOf(record, choice), rules);
    return list.finish(IfNone::NullList);
}

} // namespace mox
