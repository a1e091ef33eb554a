// Zorvant_FCRConfigure: the settings of the FC router.
#include <bitset>
#include <mutex>

#include "core/kit/list_values.h"
#include "platform/system/settle.h"
#include "providers/fcr/settings/settings.h"
#include "tarix/ls.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr char persistenceNotRead[] = "Failed: retrieving persist translate domain state";

using Settings = std::bitset<FCRCONFIGURE_INDEX_COUNT>; // indexed by property

// The settings that only the base switch has.
constexpr Settings baseOnly = 1 << FCRCONFIGURE_FCRLSANCOUNT | 1 << FCRCONFIGURE_LSANENFORCETAGS |
                              1 << FCRCONFIGURE_LSANSPEEDTAG | 1 << FCRCONFIGURE_PERSISTENTTRANSLATEDOMAIN;

// Reads the mode of the shortest inter-fabric links. The service answers only one such call at a time.
int readShortestIfl(uint32_t* on)
{
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    return isw_get_shortestifl_mode(on);
}

// ---- Get. It ends at the first failure

enum class Zero { Valid, Unreadable };

template <typename Value>
Value readValue(const PropertyGet& get, int (*read)(Value*), const char* failure, Zero zero = Zero::Valid)
{
    Value value = 0;
    const int status = read(&value);
    if (status != 0 || (value == 0 && zero == Zero::Unreadable))
        refuseValue(get, readError(status, failure, notRunning));
    return value;
}

uint16_t backboneId(const PropertyGet& get)
{
    return readValue(get, isw_get_fabric_tag, "Error retrieving backbone fabric information", Zero::Unreadable);
}

Tags tagsFor(const PropertyGet& get)
{
    auto tags = readTags(TagSlots::Counted);
    if (tags.missing)
        refuseValue(get, readError(tags.status, tagsNotRead, notRunning));
    return tags;
}

void getLsanCount(PropertyGet& get)
{
    get.value(readValue(get, isw_get_lsan_count, "Error retrieving lsan count value", Zero::Unreadable));
}

void getShortestIfl(PropertyGet& get)
{
    get.value(readValue(get, readShortestIfl, "Error retrieving shortest IFL status") != 0);
}

void getEnforceTags(PropertyGet& get)
{
    get.maps(entriesNamed("tag", tagsFor(get).enforce));
}

void getSpeedTag(PropertyGet& get)
{
    if (const auto tags = tagsFor(get); !tags.speed.empty())
        get.value(tags.speed.back());
}

void getMigration(PropertyGet& get)
{
    get.value(readValue(get, isw_get_migration_mode, "Error retrieving migration mode status") != 0);
}

void getPersistence(PropertyGet& get)
{
    uint16_t state = 0;
    if (const int status = isw_get_persistxd_state(&state); status != 0 || state > 1)
        refuseValue(get, routerError(status, persistenceNotRead));
    get.value(state);
}

void getAlias(PropertyGet& get)
{
    const uint16_t fabricId = backboneId(get);
    const Aliases aliases;
    if (aliases.status != 0)
        get.refuse(routerError(aliases.status, aliasesNotRead));
    get.value(aliases.of(fabricId).value_or(""));
}

template <void (*rule)(PropertyGet&)>
void ofBaseSwitch(PropertyGet& get)
{
    is_base_switch_on() ? rule(get) : get.unsupported();
}

constexpr PropertyRule<> getRules[] = {
    {FCRCONFIGURE_FCRLSANCOUNT, ofBaseSwitch<getLsanCount>},
    {FCRCONFIGURE_BBFID, [](PropertyGet& get) { get.value(backboneId(get)); }},
    {FCRCONFIGURE_FCRSHORTESTIFL, getShortestIfl},
    {FCRCONFIGURE_LSANENFORCETAGS, ofBaseSwitch<getEnforceTags>},
    {FCRCONFIGURE_LSANSPEEDTAG, ofBaseSwitch<getSpeedTag>},
    {FCRCONFIGURE_MIGRATIONMODE, getMigration},
    {FCRCONFIGURE_PERSISTENTTRANSLATEDOMAIN, ofBaseSwitch<getPersistence>},
    {FCRCONFIGURE_BACKBONEFABRICALIAS, getAlias},
};

// ---- Set, step 1: finds the properties that would change something

class RouterSet : public PropertySet {
public:
    using PropertySet::PropertySet;

    // Refuses the request when a read failed.
    void checkRead(int status) const
    {
        if (status != 0)
            refuse(readError(status, "Error in processing", notRunning));
    }

    template <typename Value>
    Value current(int (*read)(Value*), Zero zero = Zero::Valid)
    {
        Value value = 0;
        checkRead(read(&value));
        unreadable |= value == 0 && zero == Zero::Unreadable;
        return value;
    }

    const Tags& tags()
    {
        if (!tagsRead) {
            tagsRead = readTags();
            checkRead(tagsRead->status);
            unreadable |= tagsRead->missing;
        }
        return *tagsRead;
    }

    bool wantsOn() const { return integer() != 0; }

    bool unreadable = false;

private:
    std::optional<Tags> tagsRead;
};

bool hasPersistence(RouterSet& set)
{
    uint16_t state = 0;
    if (const int status = isw_get_persistxd_state(&state))
        refuseValue(set, routerError(status, persistenceNotRead));
    return state == set.wantsOn();
}

// Whether the alias already has the requested value. A name that is not empty always counts as a change, so that it is
// checked.
bool hasAlias(RouterSet& set)
{
    const uint16_t fabricId = set.current(isw_get_fabric_tag, Zero::Unreadable);
    const Aliases aliases;
    set.checkRead(aliases.status);
    return !aliases.missing() && set.text().empty() && aliases.of(fabricId).value_or("").empty();
}

// ---- Set, step 2: makes the changes, and ends at the first failure

void setLsanCount(RouterSet& set)
{
    constexpr int unchanged = -11, notOnOffer = -53, tooManyZones = -54;
    constexpr Word<> texts[] = {
        {"Remote CP supports less no. of LSAN zones", -52},
        {"Invalid parameters", ISW_BAD_ARGUMENT},
        {"Low memory", ISW_NO_MEMORY},
        {notRunning, ISW_NOT_RUNNING},
    };
    const auto count = static_cast<uint32_t>(set.integer());
    const int status = isw_set_lsan_count(count);
    if (status == tooManyZones)
        refuseValue(set, routerError(status, format("More than %u LSAN zones already set", count)));
    if (status == notOnOffer)
        refuseValue(set, routerError(status, "Valid options are 3000 or 5000 or 7500"));
    if (status != 0 && status != unchanged)
        refuseValue(set, routerError(status, wordOfValue(texts, status, "Unable to set config")));
}

// Takes the alias from the backbone's former id if the request gives the new one the same alias, or none.
void moveAlias(const RouterSet& set, int32_t formerId)
{
    const auto alias = findText(set.instance, ZORVANT_FCRCONFIGURE_BACKBONEFABRICALIAS_ID);
    const Aliases aliases;
    const auto former = aliases.of(formerId);
    if (!alias || !former || (!alias->empty() && former != alias))
        return;
    auto error = storeAlias(formerId, "");
    if (!error && !alias->empty())
        error = storeAlias(static_cast<int32_t>(set.integer()), *alias);
    if (error)
        refuseValue(set, *error);
}

void setBackboneId(RouterSet& set)
{
    constexpr Word<> texts[] = {
        {"No valid argument", ISW_BAD_ARGUMENT},
        {"FC Router needs to be disabled for this operation", ISW_BUSY},
        {"Low memory", ISW_NO_MEMORY},
        {notRunning, ISW_NOT_RUNNING},
    };
    if (VF_ENABLED())
        refuseValue(set, routerError(MOX_FAILED, "VF needs to be disabled for this operation"));
    requireDisabledSwitch(set);
    if (!isFabricId(set.integer()))
        refuseValue(set, routerError(MOX_FAILED, invalidFabricId));
    const int32_t formerId = set.current(isw_get_fabric_tag);
    if (const int status = isw_set_fabric_tag(static_cast<uint16_t>(set.integer())))
        refuseValue(set, routerError(status, wordOfValue(texts, status, "Unknown error")));
    moveAlias(set, formerId);
}

const char* mox_fcrShortestIflErrText(int status)
{
    return status == -1 ? "Shortest IFL path cannot be enabled as standby CP has a pre-7.1.0 firmware"
                        : "Set failed due to unknown error";
}

void setShortestIfl(RouterSet& set)
{
    if (const int status = isw_set_shortestifl_mode(set.wantsOn()); status != 0 && status != ISW_UNCHANGED)
        refuseValue(set, routerError(status, mox_fcrShortestIflErrText(status)));
}

void setMigration(RouterSet& set)
{
    constexpr int notFromBackbone = -1;
    const bool on = set.wantsOn();
    if (on) {
        uint16_t state = 0;
        if (isw_get_fcr_state(&state) != 0)
            set.refuse(routerError(MOX_FAILED, noAnswer));
        if (state != ISW_ENABLED)
            set.refuse(routerError(MOX_FAILED, "Please enable FC Router to enable migration mode"));
    }
    const int status = isw_set_migration_mode(on);
    if (on && (status == 0 || status == notFromBackbone))
        letSettle(std::chrono::seconds(5));
    if (on && status == notFromBackbone)
        set.report(
            platformError(status, "Migration of FCR B2E traffic is not supported", MOX_WARNING, MOX_AREA_FC_ROUTE));
    else if (status != 0 && status != ISW_UNCHANGED)
        refuseValue(set, routerError(status, format("Operation failed due to unknown error rc = %d", status)));
}

void setPersistence(RouterSet& set)
{
    if (const int status = isw_set_persistxd_state(set.wantsOn()))
        refuseValue(set, routerError(status, "Failed: to set persist translate domain state"));
}

void setAlias(RouterSet& set)
{
    uint16_t fabricId = 0;
    if (const int status = isw_get_fabric_tag(&fabricId))
        set.refuse(routerError(status, "Operation Failed"));
    const Aliases aliases;
    if (aliases.status != 0)
        set.refuse(routerError(aliases.status, "Failed to configure Alias Name"));
    if (!set.property->value.string)
        refuseValue(set, libraryError(MOX_INVALID_PARAMETER, invalidListData));
    if (set.text().size() > longestAlias)
        refuseValue(set, routerError(MOX_FAILED, aliasTooLong));

    if (!set.text().empty()) {
        if (aliases.of(fabricId) != set.text())
            nameFabric(set, fabricId);
    } else if (aliases.of(fabricId)) {
        if (const auto error = storeAlias(fabricId, ""))
            refuseValue(set, *error);
    }
}

struct SetRule {
    int32_t index;
    bool (*isSoAlready)(RouterSet&);
    void (*change)(RouterSet&);
};

constexpr SetRule setRules[] = {
    {FCRCONFIGURE_FCRLSANCOUNT,
     [](RouterSet& set) { return set.current(isw_get_lsan_count, Zero::Unreadable) == set.integer(); }, setLsanCount},
    {FCRCONFIGURE_BBFID,
     [](RouterSet& set) { return set.current(isw_get_fabric_tag, Zero::Unreadable) == set.integer(); }, setBackboneId},
    {FCRCONFIGURE_FCRSHORTESTIFL, [](RouterSet& set) { return (set.current(readShortestIfl) != 0) == set.wantsOn(); },
     setShortestIfl},
    {FCRCONFIGURE_LSANENFORCETAGS,
     [](RouterSet& set) { return std::ranges::is_permutation(set.tags().enforce, listedTexts(*set.property)); },
     [](RouterSet& set) { replaceEnforceTags(set, set.tags()); }},
    {FCRCONFIGURE_LSANSPEEDTAG, [](RouterSet& set) { return std::ranges::count(set.tags().speed, set.text()) > 0; },
     [](RouterSet& set) { replaceSpeedTag(set, set.tags()); }},
    {FCRCONFIGURE_MIGRATIONMODE,
     [](RouterSet& set) { return (set.current(isw_get_migration_mode) != 0) == set.wantsOn(); }, setMigration},
    {FCRCONFIGURE_PERSISTENTTRANSLATEDOMAIN, hasPersistence, setPersistence},
    {FCRCONFIGURE_BACKBONEFABRICALIAS, hasAlias, setAlias},
};

// Visits the settings in the order of the request.
template <typename Visit>
void forEachSetting(RouterSet& set, Visit visit)
{
    for (const auto& property : set.instance.properties) {
        set.property = property.get();
        if (const auto* rule = findRule(setRules, property->id->index))
            visit(*rule);
    }
}

} // namespace

MOX_Result mox::mox_GetFCRouterConfigureInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, getRules);
}

MOX_Result mox::mox_EnumerateFCRouterConfigureInstance(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox::mox_GetFCRouterConfigureInstance);
}

MOX_Result mox::mox_SetFCRouterConfigureInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    RouterSet set(session, *instance);
    requireSwitchStatus(set, MOX_FAILED);
    const Settings notHere = is_base_switch_on() ? Settings() : baseOnly;

    Settings changed;
    forEachSetting(set,
                   [&](const SetRule& rule) { changed[rule.index] = notHere[rule.index] || !rule.isSoAlready(set); });
    if (set.unreadable)
        set.refuse(routerError(MOX_FAILED, "Error in processing"));
    if ((changed & notHere).any() && (changed & ~notHere).any())
        set.refuse(MOX_INVALID_PARAMETER, "Invalid usage");

    forEachSetting(set, [&](const SetRule& rule) {
        if (notHere[rule.index])
            refuseValue(set, routerError(MOX_FAILED, onlyOnBaseSwitch));
        if (changed[rule.index])
            rule.change(set);
    });
    return success();
}
