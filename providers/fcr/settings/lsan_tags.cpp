// The LSAN tags of Zorvant_FCRConfigure: a Set replaces them, Create adds some and Delete removes some.
#include <cctype>

#include "core/kit/list_values.h"
#include "providers/fcr/settings/settings.h"

using namespace mox;
using namespace mox::fcr;

namespace {

using Texts = std::vector<std::string>;

constexpr size_t mostTags = std::extent_v<decltype(LsanTagList::tags)>; // the limit for both kinds together
constexpr size_t longestTag = 8;
constexpr char invalidTag[] = "Invalid LSAN tag";
constexpr char invalidEntry[] = "Invalid value ";
constexpr char tooManyTags[] = "Provided list is greater than the Max allowed lsan tags";
constexpr char invalidListSize[] = "Invalid list size";

// ---- Checks

void require(const PropertySet& set, bool holds, std::string_view otherwise)
{
    if (!holds)
        refuseValue(set, routerError(MOX_FAILED, otherwise));
}

auto sameTagAs(std::string_view tag)
{
    return [tag](std::string_view other) { return matchesWord(other, tag, Match::AnyCase); };
}

std::string checkedTag(const PropertySet& set, std::string_view tag)
{
    require(set, !tag.empty(), invalidTag);
    require(set, tag.size() <= longestTag, "Tag is too long. Max allowed length = 8");
    require(set, std::ranges::all_of(tag, [](unsigned char c) { return c < 0x80 && isalnum(c); }), invalidTag);
    return std::string(tag);
}

std::string checkedTag(const PropertySet& set, const MOX_ValueMapEntry& entry)
{
    require(set, idOfEntry(entry) == "tag", invalidEntry);
    return checkedTag(set, textOfEntry(entry));
}

void requireNew(const PropertySet& set, const std::string& tag, const Texts& existing)
{
    require(set, std::ranges::none_of(existing, sameTagAs(tag)), format("Tag '%s' already exists", tag.c_str()));
}

// Reads the enforce tags of a request. Duplicates and existing tags are refused.
Texts checkedTags(const PropertySet& set, const Texts& existing = {})
{
    const auto tags = listedTexts(*set.property);
    for (const auto& entry : mapsOf(*set.property)) // an entry without text counts too: it would mean "no tags"
        require(set, idOfEntry(entry).empty() || idOfEntry(entry) == "tag", invalidEntry);
    for (const auto& entry : listedEntries(*set.property)) {
        const auto tag = checkedTag(set, entry);
        require(set, std::ranges::count_if(tags, sameTagAs(tag)) == 1, "provided list contains duplicate lsan tags");
        requireNew(set, tag, existing);
    }
    return tags;
}

// ---- Changes

const char* mox_fcrConfigErrText(int status)
{
    constexpr Word<> texts[] = {
        {"Low memory", ISW_NO_MEMORY},
        {"Invalid parameters", ISW_BAD_ARGUMENT},
        {"Invalid parameters", -52},
        {notRunning, ISW_NOT_RUNNING},
    };
    return wordOfValue(texts, status, "Unable to set config");
}

void checkChange(const PropertySet& set, int status)
{
    if (status != 0)
        refuseValue(set, routerError(status, mox_fcrConfigErrText(status)));
}

struct Step {
    const char* tag;
    LsanTagAction action;
};

// Removes and adds tags. When a step fails, the steps before it are undone.
void replaceTags(const PropertySet& set, LsanTagKind kind, const Texts& removed, const Texts& added)
{
    std::vector<Step> steps;
    for (const auto& tag : removed)
        steps.push_back({tag.c_str(), LSAN_TAG_REMOVE});
    for (const auto& tag : added)
        steps.push_back({tag.c_str(), LSAN_TAG_ADD});

    for (size_t done = 0; done < steps.size(); ++done) {
        const int status = isw_set_lsan_tag(steps[done].tag, steps[done].action, kind);
        if (status == 0)
            continue;
        for (size_t i = removed.size(); i < done; ++i)
            bestEffort(isw_set_lsan_tag(steps[i].tag, LSAN_TAG_REMOVE, kind));
        for (size_t i = 0; i < std::min(done, removed.size()); ++i)
            bestEffort(isw_set_lsan_tag(steps[i].tag, LSAN_TAG_ADD, kind));
        checkChange(set, status);
    }
}

void removeTag(const PropertySet& set, LsanTagKind kind, const std::string& tag, const Texts& existing)
{
    const auto found = std::ranges::find_if(existing, sameTagAs(tag));
    require(set, found != existing.end(), format("Tag %s is not configured", tag.c_str()));
    checkChange(set, isw_set_lsan_tag(found->c_str(), LSAN_TAG_REMOVE, kind));
}

// ---- Create and Delete

class TagChange : public PropertySet {
public:
    TagChange(MOX_Session* session, MOX_Instance& instance, int32_t opcode) : PropertySet(session, instance, opcode)
    {
        requireSwitchStatus(*this);
        refresh();
    }

    void refresh()
    {
        tags = readTags();
        if (tags.missing)
            refuse(readError(tags.status, tagsNotRead, notRunning));
    }

    Tags tags;
};

std::span<const MOX_ValueMapEntry> givenList(const TagChange& change)
{
    if (!change.property->value.valueMaps.items)
        refuseValue(change, libraryError(MOX_INVALID_PARAMETER, invalidListData));
    return listedEntries(*change.property);
}

void requireRoom(const TagChange& change)
{
    require(change, change.tags.size() < mostTags, format("Max %zu lsan tags are configured on the switch", mostTags));
}

void addEnforceTags(TagChange& change)
{
    require(change, is_base_switch_on(), onlyOnBaseSwitch);
    requireDisabledSwitch(change);
    const auto entries = givenList(change);
    requireRoom(change);
    require(change, !entries.empty(), invalidListSize);
    require(change, change.tags.size() + entries.size() <= mostTags, tooManyTags);
    replaceTags(change, LSAN_ENFORCE_TAG, {}, checkedTags(change, change.tags.enforce));
}

void addSpeedTag(TagChange& change)
{
    require(change, is_base_switch_on(), onlyOnBaseSwitch);
    requireRoom(change);
    const auto tag = checkedTag(change, change.text());
    requireNew(change, tag, change.tags.speed);
    require(change, change.tags.speed.empty(), "SPEED Tag already exists, Please remove old tag.");
    replaceTags(change, LSAN_SPEED_TAG, {}, {tag});
}

// Removes enforce tags one by one. When one is refused, the tags before it stay removed.
void removeEnforceTags(TagChange& change)
{
    require(change, is_base_switch_on(), "Should be performed only on base switch");
    requireDisabledSwitch(change);
    const auto entries = givenList(change);
    require(change, !entries.empty(), invalidListSize);
    require(change, entries.size() <= change.tags.size(), "Provided list is greater than the current lsan tags list");
    for (const auto& entry : entries)
        removeTag(change, LSAN_ENFORCE_TAG, checkedTag(change, entry), change.tags.enforce);
}

void removeSpeedTag(TagChange& change)
{
    require(change, is_base_switch_on(), onlyOnBaseSwitch);
    const auto tag = checkedTag(change, change.text());
    change.refresh();
    removeTag(change, LSAN_SPEED_TAG, tag, change.tags.speed);
}

MOX_Result changeTags(TagChange change, void (*ofEnforceTags)(TagChange&), void (*ofSpeedTag)(TagChange&))
{
    for (const auto& property : change.instance.properties) {
        change.property = property.get();
        if (property->id->index == FCRCONFIGURE_LSANENFORCETAGS)
            ofEnforceTags(change);
        else if (property->id->index == FCRCONFIGURE_LSANSPEEDTAG)
            ofSpeedTag(change);
        else
            refuseValue(change, routerError(MOX_METHOD_NOT_SUPPORTED, "Operation not allowed"));
    }
    return success();
}

} // namespace

Tags fcr::readTags(TagSlots slots)
{
    LsanTagList* given = nullptr;
    Tags tags{.status = isw_get_lsan_tag(&given)};
    const Allocated<LsanTagList> list(given);
    tags.missing = tags.status != 0 || !list;
    if (tags.missing)
        return tags;
    const size_t count = slots == TagSlots::All ? mostTags : std::clamp<int32_t>(list->count, 0, mostTags);
    for (const LsanTag& tag : std::span(list->tags, count)) {
        if (tag.kind == LSAN_ENFORCE_TAG)
            tags.enforce.emplace_back(textOfField(tag.text));
        else if (tag.kind == LSAN_SPEED_TAG)
            tags.speed.emplace_back(textOfField(tag.text));
    }
    return tags;
}

void fcr::replaceEnforceTags(const PropertySet& set, const Tags& current)
{
    requireDisabledSwitch(set);
    require(set, current.speed.size() + listedEntries(*set.property).size() <= mostTags, tooManyTags);
    replaceTags(set, LSAN_ENFORCE_TAG, current.enforce, checkedTags(set));
}

void fcr::replaceSpeedTag(const PropertySet& set, const Tags& current)
{
    replaceTags(set, LSAN_SPEED_TAG, current.speed, set.text().empty() ? Texts() : Texts{checkedTag(set, set.text())});
}

MOX_Result mox::mox_CreateFCRouterConfigureInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeTags({session, *instance, MOX_OP_CREATE}, addEnforceTags, addSpeedTag);
}

MOX_Result mox::mox_DeleteFCRouterConfigureInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return changeTags({session, *instance, MOX_OP_DELETE}, removeEnforceTags, removeSpeedTag);
}
