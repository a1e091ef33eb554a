// Flow profiles.
#include "providers/monitoring/settings/classes.h"

#include "core/kit/enumeration.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_settings.h"
#include "tarix/optional.h"

namespace mox {
namespace {

std::string mox_validateProfileKeyProperty(const ObjectRequest& request)
{
    const auto* name = find(request.instance, ZORVANT_PROFILE_NAME_ID);
    if (!name)
        refuseObject(request, MOX_MISSING_KEY, "Missing key property: name");
    return std::string(textOf(*name));
}

QMTProfile storedProfile(const ObjectRequest& request, std::string_view name)
{
    const auto list = newRecord<QMTProfileList>();
    if (const int code = md_get_all_profiles(list.get()))
        request.refuse(monitoringError(code));
    for (const auto& profile : filledPart(list->profiles, list->count)) {
        if (!name.empty() && textOfField(profile.name) == name)
            return profile;
    }
    request.refuse(monitoringError(MD_NO_SUCH_FLOW_PROFILE));
}

using ProfileGet = GetFrom<QMTProfile>;

struct ProfileSet : PropertySet {
    using PropertySet::PropertySet;

    std::string name;
    std::optional<uint32_t> threshold;
    std::optional<std::string_view> description;
};

void setThreshold(ProfileSet& set)
{
    set.threshold = static_cast<uint32_t>(set.integer());
    const bool canExist = set.name.size() < sizeof QMTProfile::name;
    if (const int code =
            canExist ? validateProfileThreshold(set.name.c_str(), *set.threshold) : int{MD_NO_SUCH_FLOW_PROFILE})
        set.refuse(monitoringError(code)); // never a warning, with which REST clients see a success
}

void setDescription(ProfileSet& set)
{
    set.description = set.text();
    if (set.text().size() >= sizeof(QMTProfile::description))
        set.refuse(monitoringError(MD_DESCRIPTION_TOO_LONG));
}

void setNewName(ProfileSet& set)
{
    if (!set.text().empty() && set.text() != set.name)
        set.refuse(MOX_NOT_SUPPORTED, "A flow profile cannot be renamed");
}

constexpr PropertyRule<ProfileGet, ProfileSet> rules[] = {
    {PROFILE_NAME, [](auto& get) { get.value(textOfField(get.from.name)); }},
    {PROFILE_THRESHOLD, showField<&QMTProfile::threshold>, setThreshold},
    {PROFILE_CUSTOMDESCRIPTION, [](auto& get) { get.value(textOfField(get.from.description)); }, setDescription},
    {PROFILE_NEWNAME, nullptr, setNewName},
};

} // namespace

MOX_Result mox_GetProfileInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    return fillFrom(session, *instance, storedProfile(request, mox_validateProfileKeyProperty(request)), rules);
}

MOX_Result mox_GetAllProfileConfig(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                   MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto all = newRecord<QMTProfileList>();
    if (const int code = md_get_all_profiles(all.get()))
        return list.error(monitoringError(code), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& profile : filledPart(all->profiles, all->count))
        list.add(profile, rules);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_SetProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ProfileSet set(session, *instance);
    set.name = mox_validateProfileKeyProperty(set);
    check(setProperties(set, rules));
    auto profile = storedProfile(set, set.name);
    if (set.threshold.value_or(profile.threshold) == profile.threshold &&
        set.description.value_or(textOfField(profile.description)) == textOfField(profile.description))
        return success();
    if (!md_profile_update)
        set.refuse(MOX_NOT_SUPPORTED, "The threshold and the description of a flow profile cannot be changed");
    profile.threshold = set.threshold.value_or(profile.threshold);
    if (set.description)
        copyText(profile.description, *set.description);
    if (const int code = md_profile_update(&profile))
        set.refuse(monitoringError(code));
    return success();
}

} // namespace mox
