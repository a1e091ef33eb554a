// Creates, changes and deletes monitoring groups. REST sessions give the new state of a group; others name an action.
#include "core/kit/list_values.h"
#include "core/kit/repeated_set.h"
#include "platform/ports/port_lists.h"
#include "platform/text/comma_lists.h"
#include "providers/monitoring/policies/classes.h"
#include "providers/monitoring/policies/group.h"

namespace mox {
namespace {

using LibraryCall = int(const Group*, int* status);

struct GroupChange : ObjectRequest {
    GroupChange(MOX_Session* session, MOX_Instance* instance, int32_t opcode)
        : ObjectRequest(session, *instance, opcode)
    {
        copyText(group->name, mox_getQMTGroupKey(*this));
    }

    std::span<const MOX_ValueMapEntry> entriesOf(const MOX_PropertyDesc& descriptor) const
    {
        const auto* list = find(instance, descriptor);
        return list ? mapsOf(*list) : std::span<const MOX_ValueMapEntry>();
    }

    void require(int32_t code) const
    {
        if (code != 0)
            refuse(monitoringError(code));
    }

    // Refuses the request if the library returns an error.
    void send(LibraryCall* call) const
    {
        int status = 0;
        require(call(group.get(), &status));
    }

    // Like send, for actions: if the status word is set, it is the error, and the library's result is the error's
    // index.
    void sendAction(LibraryCall* call) const
    {
        int status = 0;
        const int answer = call(group.get(), &status);
        if (status == 0 && answer == 0)
            return;
        auto error = monitoringError(status != 0 ? status : answer);
        error.platform.index = answer;
        refuse(error);
    }

    const Allocated<Group> group = newRecord<Group>();
};

int32_t typeNamed(const ObjectRequest& request, std::string_view name)
{
    for (int32_t type = 0; type < mapGetGroupTypeSize(); ++type) {
        if (matchesWord(name, pelkGetGroupType(request, type), Match::AnyCase))
            return type;
    }
    return MD_NO_TYPE;
}

// Copies the type of the stored group into the record. Returns 0, or the library's code if there is no such group.
int takeConfiguredType(const GroupChange& change)
{
    const auto configured = newRecord<Group>();
    const int code = mdConfigGetGroup(change.group->name, 0, configured.get());
    if (code == 0)
        change.group->type = configured->type;
    return code;
}

// Joins the members of a list into the field. Refuses the request if they do not all fit.
void joinMembers(const GroupChange& change, const MOX_PropertyDesc& descriptor, MemberField& field)
{
    std::vector<std::string> members;
    for (const auto& entry : change.entriesOf(descriptor)) {
        if (!textOfEntry(entry).empty())
            members.emplace_back(textOfEntry(entry));
    }
    putField(change, field, joinList(members), MD_MEMBERS_OUT_OF_RANGE);
}

// Converts members to port indexes if the library stores them so. Returns 0, or the library's code.
int convertToPortIndexes(const GroupChange& change, MemberField& field)
{
    if (!hasPortIndexes(change.group->type) || !*field)
        return 0;
    char* converted = nullptr;
    const int code = md_convert_to_portindex(field, &converted);
    const auto indexes = takeText(converted);
    if (code == 0)
        putField(change, field, indexes.value_or(""), MD_MEMBERS_OUT_OF_RANGE);
    return code;
}

void moxGetMembersForNewGroup(const GroupChange& change)
{
    auto& group = *change.group;
    joinMembers(change, ZORVANT_QMTGROUP_MEMBER_ID, group.members);
    if (const auto name = findText(change.instance, ZORVANT_QMTGROUP_GTYPE_ID); name && !name->empty()) {
        const int32_t type = typeNamed(change, *name);
        if (change.opcode == MOX_OP_SET && type != MD_NO_TYPE && type != group.type)
            change.refuse(monitoringError(MD_GROUP_TYPE_FIXED));
        group.type = type;
    }
    if (group.type == MD_NO_TYPE)
        change.refuse(monitoringError(MD_BAD_GROUP_TYPE));
    if (convertToPortIndexes(change, group.members) != 0)
        change.refuse(monitoringError(MD_BAD_PORT));
}

void moxGetMembers(const GroupChange& change)
{
    change.require(takeConfiguredType(change));
    moxGetMembersForNewGroup(change);
}

// Takes feature and pattern from a REST request. Returns false if it has neither.
bool takeRestFeature(const GroupChange& change)
{
    const auto name = findText(change.instance, ZORVANT_QMTGROUP_FEATURENAME_ID);
    const auto pattern = findText(change.instance, ZORVANT_QMTGROUP_PATTERN_ID);
    if (!name && !pattern)
        return false;
    change.group->feature = valueOfWord(restFeatureNames, name.value_or(""), Match::AnyCase).value_or(Group::STATIC);
    if (change.group->feature == Group::STATIC)
        change.refuse(monitoringError(MD_BAD_FEATURE));
    if (!pattern)
        change.refuse(monitoringError(MD_PATTERN_MISSING));
    putField(change, change.group->pattern, *pattern);
    return true;
}

// Takes feature and pattern from the feature property. Returns false if the request lacks it.
bool takeFeature(const GroupChange& change)
{
    const auto requireWithin = [&](std::string_view text, size_t longest) {
        if (text.size() > longest)
            change.refuse(monitoringRefusal(format("Maximum permessible length is: %d", int{longestShownPattern})));
    };
    const auto entries = change.entriesOf(ZORVANT_QMTGROUP_FEATURE_ID);
    if (!entries.empty() && idOfEntry(entries[0]) == noFeature)
        return false;
    if (!entries.empty()) {
        const auto feature = valueOfWord(featureNames, idOfEntry(entries[0]), Match::AnyCase);
        if (!feature)
            change.refuse(MOX_INVALID_PARAMETER, "Invalid Feature");
        change.group->feature = *feature;
    }
    std::string pattern;
    for (const auto& entry : entries) {
        requireWithin(textOfEntry(entry), longestShownPattern - 1);
        pattern.append(pattern.empty() ? "" : ",").append(textOfEntry(entry));
        requireWithin(pattern, longestShownPattern);
    }
    copyText(change.group->pattern, pattern);
    return find(change.instance, ZORVANT_QMTGROUP_FEATURE_ID);
}

// Clients read the members of a group, add some and send them all. If the request lists all that the group has, this
// leaves only the others, so that ports that a pattern selects do not become fixed members. Returns 0, or the library's
// code.
int keepNewMembers(const GroupChange& change)
{
    const auto configured = newRecord<Group>();
    const int code = mdConfigGetGroup(change.group->name, 0, configured.get());
    const auto known = portListItems(textOfField(configured->members), MD_PORTS, false);
    const auto given = portListItems(change.group->members, MD_PORTS, false);
    const auto isIn = [](const auto& list) {
        return [&](const auto& port) { return std::ranges::count(list, port) > 0; };
    };
    const bool hasAll = std::ranges::all_of(known, isIn(given));
    const bool isNewPattern = configured->feature != change.group->feature ||
                              textOfField(configured->pattern) != textOfField(change.group->pattern);
    std::vector<std::string> members;
    for (size_t i = 0; i < given.size(); ++i) {
        const bool isAsRead = hasAll && isIn(known)(given[i]);
        if (!givesWay(change.instance, ZORVANT_QMTGROUP_MEMBER_ID, isAsRead && isNewPattern, static_cast<int32_t>(i)) &&
            !isAsRead)
            members.push_back(given[i]);
    }
    copyText(change.group->members, joinList(members));
    return code;
}

// A request with an empty list of members removes all that the group has, except those that its pattern selects. Beside
// lists of members to add or to remove, even empty ones, it means nothing: some clients fill every property.
void takeEmptyList(const GroupChange& change)
{
    auto& group = *change.group;
    const auto* members = find(change.instance, ZORVANT_QMTGROUP_MEMBER_ID);
    if (!members || !isEmptyList(*members) || find(change.instance, ZORVANT_QMTGROUP_ADDLIST_ID) ||
        find(change.instance, ZORVANT_QMTGROUP_DELLIST_ID))
        return;
    const auto configured = newRecord<Group>();
    change.require(mdConfigGetGroup(group.name, 0, configured.get()));
    if (!*configured->pattern) {
        copyText(group.removed, textOfField(configured->members));
    } else if (*configured->added) {
        // Removing a port also excludes it from those that the pattern selects. Restoring it does not.
        copyText(group.members, textOfField(configured->added));
        change.isRest() ? change.send(md_group_member_restore) : change.sendAction(md_group_member_restore);
        *group.members = '\0';
    }
}

void manageGroup(const GroupChange& change)
{
    auto& group = *change.group;
    isItValidHttpRequest(change,
                         {QMTGROUP_GROUPNAME, QMTGROUP_GTYPE, QMTGROUP_PATTERN, QMTGROUP_FEATURENAME, QMTGROUP_MEMBER});
    moxGetMembers(change);
    if (takeRestFeature(change)) {
        change.require(keepNewMembers(change));
        change.send(md_group_pattern_update);
    }
    if (mdConfigGetGrpFeature(group.name) == Group::STATIC)
        change.refuse(monitoringError(MD_BAD_FEATURE));
    copyText(group.added, group.members);
    takeEmptyList(change);
    change.send(md_group_member_update);
}

// Creates a group with a pattern, and then adds the members that the pattern does not select.
void createWithPattern(const GroupChange& change)
{
    auto& group = *change.group;
    const std::string members = group.members;
    *group.members = '\0';
    change.send(md_group_create);
    copyText(group.members, members);
    int status = 0;
    int code = keepNewMembers(change);
    if (code == 0 && *group.members)
        code = md_group_member_add(&group, &status);
    if (code != 0)
        bestEffort(md_group_delete(&group, &status));
    change.require(code);
}

// Refuses to delete a whole group if the request lists only some of its members. They may be given by port index or as
// a Get shows them.
void requireAllMembers(const GroupChange& change, const MOX_Property& list)
{
    const auto configured = newRecord<Group>();
    change.require(mdConfigGetGroup(change.group->name, 0, configured.get()));
    const int32_t type = configured->type;
    std::string members(textOfField(configured->members));
    const auto given = portListItems(joinList(listedTexts(list)), type, false);
    const auto isGiven = [&](const auto& member) { return std::ranges::count(given, member) > 0; };
    const auto areGiven = [&] { return std::ranges::all_of(portListItems(members, type, false), isGiven); };
    if (areGiven())
        return;
    if (hasPortIndexes(type) || isShownBySlot(type))
        change.require(convertToSlots(members));
    if (!areGiven())
        change.refuse(MOX_INVALID_PARAMETER, "Only some members of the group are given");
}

// ---- Actions

// Takes a list of members. The map ids of its entries name the type of the members.
void takeList(const GroupChange& change, const MOX_PropertyDesc& descriptor, MemberField& field)
{
    joinMembers(change, descriptor, field);
    for (const auto& entry : change.entriesOf(descriptor)) {
        if (const int32_t type = typeNamed(change, idOfEntry(entry)); type != MD_NO_TYPE)
            change.group->type = type;
    }
    if (const int code = convertToPortIndexes(change, field)) {
        auto error = libraryError(MOX_UNSUITABLE_VALUE, conversionFailed);
        error.library.index = code;
        change.refuse(error);
    }
}

void cloneGroup(const GroupChange& change, std::string_view name)
{
    if (name.empty())
        change.refuse(MOX_MISSING_KEY, "Missing action param property");
    copyText(change.group->source, change.group->name);
    putField(change, change.group->name, name, MD_GROUP_NAME_TOO_LONG);
    change.sendAction(md_group_clone);
}

void runAction(const GroupChange& change)
{
    auto& group = *change.group;
    const auto action = change.requiredText(ZORVANT_QMTGROUP_ACTION_ID, "Missing action property");
    const auto parameter = findText(change.instance, ZORVANT_QMTGROUP_ACTIONPARAM_ID).value_or("");
    if (action.starts_with("clone"))
        return cloneGroup(change, parameter);

    const bool adds = action.starts_with("add");
    const bool removes = action.starts_with("delete");
    const bool updates = action == "update";
    const bool updatesFeature = action.starts_with("updatefeature");
    const bool hasPattern = (updates || updatesFeature) && takeFeature(change);
    if (adds || removes || updates)
        takeList(change, ZORVANT_QMTGROUP_MEMBER_ID, group.members);
    takeList(change, ZORVANT_QMTGROUP_ADDLIST_ID, group.added);
    takeList(change, ZORVANT_QMTGROUP_DELLIST_ID, group.removed);

    if (adds || removes) {
        if (!*group.members)
            change.refuse(monitoringError(MD_BAD_MEMBERS));
        group.force = parameter.starts_with("force");
        change.sendAction(adds ? md_group_member_add : md_group_member_delete);
    } else if (action.starts_with("reset")) {
        copyText(group.members, "-all");
        change.sendAction(md_group_member_restore);
    } else if (updates) {
        if (isPredefinedGroup(change, group.name))
            group.feature = Group::PREDEFINED;
        else if (!*group.pattern)
            group.feature = Group::STATIC;
        takeEmptyList(change);
        change.sendAction(md_group_member_update);
    } else if (updatesFeature) {
        if (!hasPattern)
            change.refuse(-1, "Feature/Pattern is not specified");
        group.type = MD_PORTS;
        change.sendAction(md_group_pattern_update);
    } else {
        change.refuse(monitoringError(MD_BAD_OPTIONS));
    }
}

} // namespace

MOX_Result mox_CreateQMTGroupInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const GroupChange change(session, instance, MOX_OP_CREATE);
    const bool exists = takeConfiguredType(change) == 0;
    if (exists)
        isItValidHttpRequest(change, {QMTGROUP_GROUPNAME, QMTGROUP_MEMBER});
    const auto members = change.entriesOf(ZORVANT_QMTGROUP_MEMBER_ID);
    if (!change.isRest() && change.group->type == MD_NO_TYPE && !members.empty())
        change.group->type = typeNamed(change, idOfEntry(members[0]));
    moxGetMembersForNewGroup(change);
    change.isRest() ? takeRestFeature(change) : takeFeature(change);
    if (!exists && *change.group->pattern)
        createWithPattern(change);
    else
        change.send(exists && *change.group->members ? md_group_member_add : md_group_create);
    return success();
}

MOX_Result mox_SetQMTGroupInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const GroupChange change(session, instance, MOX_OP_SET);
    change.isRest() ? manageGroup(change) : runAction(change);
    return success();
}

MOX_Result mox_DeleteQMTGroupInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const GroupChange change(session, instance, MOX_OP_DELETE);
    isItValidHttpRequest(change, {QMTGROUP_GROUPNAME, QMTGROUP_MEMBER});
    const auto* members = find(*instance, ZORVANT_QMTGROUP_MEMBER_ID);
    const bool onlyMembers = change.isRest() && members && !isEmptyList(*members);
    if (onlyMembers)
        moxGetMembers(change);
    else if (members)
        requireAllMembers(change, *members);
    change.send(onlyMembers ? md_group_member_delete : md_group_delete);
    return success();
}

} // namespace mox
