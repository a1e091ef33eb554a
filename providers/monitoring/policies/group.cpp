// Reads monitoring groups.
#include "providers/monitoring/policies/group.h"

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/ports/port_lists.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "providers/monitoring/policies/classes.h"

namespace mox {

// REST and other clients have separate name tables. An unknown type gives an empty text, because a
// string_view must not be made from a null pointer.
std::string_view pelkGetGroupType(const ObjectRequest& request, int32_t type)
{
    const char* name = request.isRest() ? mapGetRestGroupType(type) : mapGetGroupType(type);
    return name ? name : "";
}

std::string mox_getQMTGroupKey(const ObjectRequest& request)
{
    const auto name = findText(request.instance, ZORVANT_QMTGROUP_GROUPNAME_ID).value_or("");
    if (name.empty())
        request.refuse(MOX_MISSING_KEY, "Missing key property: Group name is missing");
    // A name exactly as long as the field is refused too, since it leaves no byte for the
    // terminating zero.
    if (name.size() >= sizeof(Group::name))
        request.refuse(monitoringError(MD_GROUP_NAME_TOO_LONG));
    return std::string(name);
}

// Compares whole list items, so a name that is only part of a listed one does not count. An
// unreadable list refuses the request; otherwise a predefined group could pass as user-defined.
bool isPredefinedGroup(const ObjectRequest& request, const std::string& name)
{
    const auto list = takeText(md_get_default_group_list(0));
    if (!list)
        request.refuse(monitoringRefusal(noPredefinedGroups));
    return std::ranges::count(splitList(*list), name) > 0;
}

// Overwrites the members even if the conversion fails, and leaves them empty if there is no
// converted text. Callers have to test the code before using them.
int convertToSlots(std::string& members)
{
    char* converted = nullptr;
    const int code = md_convert_to_slot(members.c_str(), &converted);
    members = takeText(converted).value_or("");
    return code;
}

// Shared by the member list and the two change lists. The members are passed by value because the
// conversion rewrites them.
void listMembers(PropertyGet& get, std::string members, int32_t type, const std::string& mapId, bool asSlotAndPort)
{
    // An empty list still yields one entry, with the id alone, and skips the conversion.
    if (members.empty())
        return get.maps(std::array{MapEntry{mapId}});
    // The code is 0 if no conversion is wanted. After a failure REST clients see the property as
    // unsupported, while others get an error with the library's code and a cleared value.
    if (const int code = asSlotAndPort ? convertToSlots(members) : 0) {
        if (get.isRest())
            return get.unsupported();
        auto error = libraryError(MOX_MISSING_KEY, conversionFailed);
        error.library.index = code;
        get.reportOperation(error);
        return clearValue(*get.property);
    }
    get.maps(entriesNamed(mapId, portListItems(members, type, get.isRest())));
}

namespace {

// Loads one group on construction and carries it through all the property rules, so the library is
// asked once per object. A group that cannot be read is refused before any property is set.
struct GroupGet : PropertyGet {
    GroupGet(MOX_Session* session, MOX_Instance& instance, const std::string& name, bool isPredefined)
        : PropertyGet(session, instance), name(name), isPredefined(isPredefined)
    {
        if (const int code = md_get_group(name.c_str(), isPredefined, group.get()))
            refuse(monitoringError(code));
    }

    std::string typeName() const { return std::string(pelkGetGroupType(*this, group->type)); }
    std::string pattern() const
    {
        // REST clients get the whole pattern, others at most longestShownPattern of it.
        const auto text = textOfField(group->pattern);
        return std::string(isRest() ? text : cutText(text, longestShownPattern));
    }
    // Both conditions are needed: a feature without a pattern is shown like a static group.
    bool isDynamic() const { return group->feature != Group::STATIC && *group->pattern; }

    // A reference, so the caller's string must outlive this object.
    const std::string& name;
    const bool isPredefined;
    const Allocated<Group> group = newRecord<Group>();
};

void getType(GroupGet& get)
{
    // A type without a name leaves the property as it was.
    if (const auto name = get.typeName(); !name.empty())
        get.value(name);
}

void getFeatureName(GroupGet& get)
{
    get.isDynamic() ? get.value(wordOfValue(restFeatureNames, get.group->feature)) : get.unsupported();
}

void getMembers(GroupGet& get)
{
    const int32_t type = get.group->type;
    const auto mapId = get.isRest() ? "member" : get.typeName();
    // For flows and PIDs an empty list is given a text of its own. Other types with no members get
    // the bare entry from listMembers().
    if (!*get.group->members && (type == MD_FLOWS || type == MD_PIDS))
        return get.maps(std::array{MapEntry{mapId, type == MD_FLOWS ? "Monitored Flow" : "All Pids monitored"}});
    listMembers(get, std::string(textOfField(get.group->members)), type, mapId,
                hasPortIndexes(type) || isShownBySlot(type));
}

// The member pointer selects the added or the removed list. Here the type name is the id for REST
// clients too, and only types with port indexes are converted.
template <MemberField Group::*list>
void getChanges(GroupGet& get)
{
    const auto& group = *get.group;
    listMembers(get, std::string(textOfField(group.*list)), group.type, get.typeName(), hasPortIndexes(group.type));
}

// Gives a single pair of feature and pattern; a group that is not dynamic gets noFeature with a
// dash.
void getFeature(GroupGet& get)
{
    get.maps(std::array{get.isDynamic() ? MapEntry{wordOfValue(featureNames, get.group->feature, ""), get.pattern()}
                                        : MapEntry{noFeature, "-"}});
}

constexpr PropertyRule<GroupGet> rules[] = {
    {QMTGROUP_GROUPNAME, [](GroupGet& get) { get.value(get.name); }},
    {QMTGROUP_GTYPE, getType},
    {QMTGROUP_PATTERN, [](GroupGet& get) { get.isDynamic() ? get.value(get.pattern()) : get.unsupported(); }},
    {QMTGROUP_FEATURENAME, getFeatureName},
    {QMTGROUP_MEMBER, getMembers},
    {QMTGROUP_ADDLIST, getChanges<&Group::added>},
    {QMTGROUP_DELLIST, getChanges<&Group::removed>},
    {QMTGROUP_ISDEFAULT, [](GroupGet& get) { get.value(get.isPredefined); }},
    {QMTGROUP_ISITDEFAULT, [](GroupGet& get) { valueAsBoolean(get, get.isPredefined); }},
    {QMTGROUP_FEATURE, getFeature},
    {QMTGROUP_ISAUGMENTABLE, [](GroupGet& get) { valueAsBoolean(get, get.group->isModifiable); }},
};

// Both entry points below end here, so a group looks the same whether fetched or enumerated.
MOX_Result mox_GetQMTGroupObject(MOX_Session* session, MOX_Instance& instance, const std::string& name,
                                 bool isPredefined)
{
    GroupGet get(session, instance, name, isPredefined);
    return getProperties(get, rules);
}

} // namespace

MOX_Result mox_GetQMTGroupInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = mox_getQMTGroupKey(request);
    // Whether the group is predefined has to be known first, because md_get_group() takes it as an
    // argument.
    return mox_GetQMTGroupObject(session, *instance, name, isPredefinedGroup(request, name));
}

MOX_Result mox_EnumerateQMTGroupInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                          MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    // Each group is built in its own callback, which receives the list's new instance to fill.
    const auto addAll = [&](const std::string& names, bool isPredefined) {
        for (const auto& name : splitList(names))
            list.add([&](MOX_Instance& group) { return mox_GetQMTGroupObject(session, group, name, isPredefined); });
    };
    const auto predefined = takeText(md_get_default_group_list(0));
    // Without the predefined list the enumeration ends in an error, whereas a missing user-defined
    // list below counts as empty.
    if (!predefined)
        return list.error(monitoringRefusal(noPredefinedGroups), MOX_OP_ENUMERATE_INSTANCES);
    addAll(*predefined, true);
    addAll(takeText(md_get_ud_group_list(0)).value_or(""), false);
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
