// Groups and their types, and paused members.
#include <fnmatch.h>

#include "tarix/standin/text.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/store.h"
#include "tarix/switch.h"

using namespace tarix;
using namespace tarix::md;

// Keeps monitoring groups, works out their members, and records which members are paused. A group
// is stored as its own members, a choice of ports by name, WWN or kind, and the names added to and
// removed from that choice; membersOf combines them anew at each use. Member edits go through
// edit, which works on a copy and stores it only on success. Lists from callers pass through
// membersIn, which turns ports into indexes, so stored ports are compared as indexes. Groups,
// rules and paused names share one MonitoringStore.
int32_t md_globals[] = {64};

// The position of a row must equal its number: names are looked up by using the type as an index,
// while the reverse search returns the number in the row.
const MdGroupTypeName g_typeKeyMap[MD_GROUP_TYPES] = {
    {"", "", 0},
    {"ps", "power-supply", 1},
    {"fan", "fan", 2},
    {"port", "fc-port", 3},
    {"circuit", "circuit", 4},
    {"circuitqos", "circuit-qos", 5},
    {"temp", "temperature-sensor", 6},
    {"sfp", "sfp", 7},
    {"blade", "blade", 8},
    {"flash", "flash", 9},
    {"switch", "switch", 10},
    {"chassis", "chassis", 11},
    {"wwn", "wwn-card", 12},
    {"cp", "control-processor", 13},
    {"flow", "flow", 14},
    {"certificate", "certificate", 15},
    {"asic", "asic", 16},
    {"beport", "backend-port", 17},
    {"tunnel", "tunnel", 18},
    {"geport", "ge-port", 19},
    {"dp", "data-processor", 20},
    {"tunnelqos", "tunnel-qos", 21},
    {"ethport", "ethernet-port", 22},
    {"pid", "device-pid", 23},
    {"rule", "rule", 24},
    {"gesfp", "ge-sfp", 25},
};

namespace {

using enum QMTGroupRecord::Feature;

// All bits are set, but chooses also compares with this value directly, so that a port whose kind
// has no bit set is still included.
constexpr uint32_t anyPort = ~0u;

MonitoringStore& store()
{
    return here<MonitoringStore>();
}

// Guards the indexing of g_typeKeyMap, so both ends are checked; MD_NO_TYPE itself does not count
// as a type.
bool isType(int type)
{
    return type > MD_NO_TYPE && type < MD_GROUP_TYPES;
}

// The order matters: the port must be known and a current switch must exist before the owner is
// compared with its number.
bool isOwnPort(int port)
{
    return model().ports.contains(port) && currentSwitch() && ownerOf(port) == currentSwitch()->number;
}

// Converts "5", "1/5", "4-7" or "1/4-7" to port indexes. Returns nothing unless all are ports of the current logical
// switch.
std::optional<Names> portIndexes(const std::string& list)
{
    Names indexes;
    for (const std::string& item : splitList(list)) {
        const size_t slash = item.find('/');
        const std::string slot = slash == item.npos ? "0" : item.substr(0, slash);
        // Without a slash, npos + 1 wraps to 0 and the whole item is the range. The same happens
        // with the dash below, so "5" gives 5 as both first and last.
        const std::string range = item.substr(slash + 1);
        const std::string first = range.substr(0, range.find('-'));
        const std::string last = range.substr(range.find('-') + 1);
        // The first number is checked before stoi converts it as the lower bound for the last one.
        // A reversed range such as "7-4" is therefore refused.
        if (!isNumberWithin(slot, 0, 255) || !isNumberWithin(first, 0, fcPortLimit) ||
            !isNumberWithin(last, stoi(first), fcPortLimit))
            return {};
        for (int number = stoi(first); number <= stoi(last); number++) {
            // A plain number is a port index, while a number after a slash counts within its slot:
            // "1/4-7" looks for ports 4, 5, 6 and 7 of slot 1.
            const auto found = std::ranges::find_if(model().ports, [&](const auto& port) {
                return slash == item.npos ? port.first == number
                                          : port.second.slot == stoi(slot) && port.second.portInSlot == number;
            });
            if (found == model().ports.end() || !isOwnPort(found->first))
                return {};
            addAll(indexes, {std::to_string(found->first)});
        }
    }
    return indexes;
}

// Reads a list of members. Returns nothing if one of them is not valid for the type.
std::optional<Names> membersIn(const std::string& list, int type)
{
    if (type == MD_PORTS || type == MD_SFPS)
        return portIndexes(list);
    const Names members = splitList(list);
    // Only names of flows are checked here; members of the remaining types are taken as they are.
    return type != MD_FLOWS || std::ranges::all_of(members, isName) ? std::optional(members) : std::nullopt;
}

// Patterns are shell wildcards compared without regard to case. For a WWN pattern, one matching
// device on the port is enough.
bool chooses(const MonitoringGroup& group, int port)
{
    const auto matches = [&](const char* text) { return fnmatch(group.pattern.c_str(), text, FNM_CASEFOLD) == 0; };
    if (group.feature == PORT_NAME)
        return matches(model().ports.at(port).name.c_str());
    if (group.feature == NODE_WWN)
        return std::ranges::any_of(here<Fabric>().devices, [&](const Device& device) {
            return device.port == port && matches(wwnText(device.nodeWwn.data()).c_str());
        });
    // With portKinds of 0, as in ALL_PS, no port is chosen and only the listed members count.
    return group.portKinds == anyPort || model().records.ports[port].kind & group.portKinds;
}

// Removed names are taken out last, so they win over both the choice and the added names. If a
// pattern chooses 4 and 5, with 9 added and 5 removed, the members are 4 and 9.
Names membersOf(const MonitoringGroup& group)
{
    Names members = group.members;
    for (const auto& [number, port] : model().ports)
        if (isOwnPort(number) && chooses(group, number))
            members.push_back(std::to_string(number));
    addAll(members, group.added);
    removeAll(members, group.removed);
    return members;
}

// The callback gets the stored group itself, not a copy, so whatever it assigns takes effect at
// once.
int withGroup(const char* name, auto&& use)
{
    const auto found = store().groups.find(name);
    return found == store().groups.end() ? MD_NO_SUCH_GROUP : use(found->second);
}

int readGroup(const char* name, QMTGroupRecord& out)
{
    return withGroup(name, [&](const MonitoringGroup& group) {
        out.type = group.type;
        out.feature = group.feature;
        out.isModifiable = group.isModifiable;
        put(out.name, name);
        put(out.members, joinList(membersOf(group)));
        put(out.pattern, group.pattern);
        put(out.added, joinList(group.added));
        put(out.removed, joinList(group.removed));
        return 0;
    });
}

// Changes a copy of the group, which replaces the group if the change succeeds.
int edit(const char* function, const QMTGroupRecord* record, int* status, auto&& apply)
{
    return change(function, status, [&] {
        return withGroup(record->name, [&](MonitoringGroup& group) -> int {
            if (!group.isModifiable)
                return MD_PREDEFINED;
            // MD_NO_TYPE in the record leaves the type open; otherwise it must agree with the
            // group, whose type cannot be changed this way.
            if (record->type != MD_NO_TYPE && record->type != group.type)
                return MD_BAD_GROUP_TYPE;
            // Steps may fail halfway, as in md_group_member_update, which removes members before
            // it adds others. Working on a copy leaves the stored group as it was.
            MonitoringGroup changed = group;
            if (const int code = apply(changed))
                return code;
            // The computed list is measured, not the edited names, so a new pattern that matches
            // too many ports is refused as well.
            if (joinList(membersOf(changed)).size() >= MD_MEMBER_LIST_SIZE)
                return MD_MEMBERS_OUT_OF_RANGE;
            group = changed;
            return 0;
        });
    });
}

int addMembers(MonitoringGroup& group, const char* list)
{
    const auto members = membersIn(list, group.type);
    if (!members)
        return MD_BAD_MEMBERS;
    // Names must leave the removed list before the members are computed. If a pattern chooses 4
    // and 5 and 5 was removed, adding 5 and 6 brings 5 back through the pattern, and only 6 is
    // stored as added.
    removeAll(group.removed, *members);
    Names more = *members;
    removeAll(more, membersOf(group));
    addAll(group.feature == STATIC ? group.members : group.added, more);
    return 0;
}

int removeMembers(MonitoringGroup& group, const char* list, bool force)
{
    // If the list is not valid, its items are used literally, so that the index of a port that has
    // left the switch can still be removed.
    const Names gone = membersIn(list, group.type).value_or(splitList(list));
    Names strangers = gone;
    removeAll(strangers, membersOf(group));
    if (!strangers.empty() && !force)
        return MD_BAD_MEMBERS;
    removeAll(group.feature == STATIC ? group.members : group.added, gone);
    // The pattern or kind would choose a port again at the next use, so the removal has to be
    // remembered. With force this includes names that are not members yet, which then stay out if
    // they match later.
    if (group.feature != STATIC)
        addAll(group.removed, gone);
    return 0;
}

int add(const char* name, const MonitoringGroup& group)
{
    if (!isName(name))
        return MD_BAD_NAME;
    if (store().groups.contains(name))
        return MD_NAME_TAKEN;
    // Predefined groups do not use up the limit: with 64 other groups present, the next one is
    // refused.
    if (std::ranges::count_if(store().groups, [](const auto& other) { return other.second.feature != PREDEFINED; }) >=
        md_globals[0])
        return MD_LIMIT_REACHED;
    store().groups[name] = group;
    return 0;
}

std::optional<std::string> groupNames(bool predefined)
{
    Names names;
    for (const auto& [name, group] : store().groups)
        if ((group.feature == PREDEFINED) == predefined)
            names.push_back(name);
    return unlessEmpty(joinList(names));
}

int pauseOrContinue(int type, int action, const std::string& list)
{
    Names& paused = store().paused[type];
    const bool pauses = action == QMTPauseRecord::PAUSE;
    // The single entry "all" stands for every member. An empty list means the same for flows, the
    // one pausable type that does not require members.
    if (list == "all" || (list.empty() && !isMembersRequired(type))) {
        paused = pauses ? Names{"all"} : Names();
        return 0;
    }
    const auto members = membersIn(list, type);
    if (!members)
        return MD_MEMBERS_OUT_OF_RANGE;
    // While "all" is stored there are no single names to take out, so continuing only some members
    // is refused; pausing more changes nothing and succeeds.
    if (has(paused, "all"))
        return pauses ? 0 : MD_BAD_MEMBERS;
    if (members->empty())
        return MD_BAD_MEMBERS;
    (pauses ? addAll : removeAll)(paused, *members);
    return 0;
}

} // namespace

std::map<std::string, MonitoringGroup> tarix::predefinedGroups()
{
    // These groups cannot be edited. ALL_F_PORTS is built without this helper and keeps the
    // default of isModifiable, and it is that flag which edit checks, not the feature.
    const auto fixed = [](const char* type, Names members, uint32_t portKinds = 0) {
        return MonitoringGroup{validateRestGroupType(type), PREDEFINED, members, "", portKinds, false};
    };
    return {
        {"ALL_PORTS", fixed("fc-port", {}, anyPort)},
        {"ALL_E_PORTS", fixed("fc-port", {}, PortRecord::E_PORT)},
        {"ALL_F_PORTS", {MD_PORTS, PREDEFINED, {}, "", PortRecord::F_PORT}},
        {"ALL_SFP", fixed("sfp", {}, PortRecord::E_PORT | PortRecord::F_PORT)},
        {"ALL_PS", fixed("power-supply", {"1", "2"})},
        {"ALL_PIDS", fixed("device-pid", {})},
        {"CHASSIS", fixed("chassis", {"0"})},
    };
}

int mapGetGroupTypeSize()
{
    return MD_GROUP_TYPES;
}

// A type out of range gives null, so the result needs a check before use as text.
const char* mapGetGroupType(int type)
{
    return isType(type) ? g_typeKeyMap[type].name : nullptr;
}

const char* mapGetRestGroupType(int type)
{
    return isType(type) ? g_typeKeyMap[type].restName : nullptr;
}

int validateRestGroupType(const char* restName)
{
    for (const auto& entry : g_typeKeyMap)
        if (same(entry.restName, restName))
            return entry.type;
    return MD_NO_TYPE;
}

// Accepts either spelling, the short one first: "ps" and "power-supply" both give 1.
int isItValidRestKeyType(const char* name)
{
    for (const auto& entry : g_typeKeyMap)
        if (same(entry.name, name))
            return entry.type;
    return validateRestGroupType(name);
}

int md_get_group(const char* name, int, QMTGroupRecord* out)
{
    return answer(__func__, [&] { return readGroup(name, *out); });
}

int mdConfigGetGroup(const char* name, int, QMTGroupRecord* out)
{
    return answer(__func__, [&] { return readGroup(name, *out); });
}

int mdConfigGetGrpFeature(const char* name)
{
    return answer(__func__, [&] {
        const auto found = store().groups.find(name);
        return found == store().groups.end() ? 0 : std::max<int>(found->second.feature, PREDEFINED);
    });
}

char* md_get_default_group_list(int)
{
    return handOut(__func__, [] { return groupNames(true); });
}

char* md_get_ud_group_list(int)
{
    return handOut(__func__, [] { return groupNames(false); });
}

int md_group_create(const QMTGroupRecord* record, int* status)
{
    return change(__func__, status, [&]() -> int {
        if (!isType(record->type))
            return MD_BAD_GROUP_TYPE;
        // Patterns and WWNs select ports, so groups of other types can only be static.
        if (record->feature != STATIC && record->type != MD_PORTS)
            return MD_BAD_FEATURE;
        MonitoringGroup group{.type = record->type, .feature = record->feature, .pattern = record->pattern};
        // Members are validated before the name, so a bad list is reported even if the name is
        // taken too. For a group that is not static, they are stored as added.
        const int code = addMembers(group, record->members);
        return code ? code : add(record->name, group);
    });
}

int md_group_clone(const QMTGroupRecord* record, int* status)
{
    return change(__func__, status, [&] {
        return withGroup(record->source, [&](const MonitoringGroup& source) {
            // The copy of a predefined group is a static snapshot that no longer follows the
            // ports. Other groups are copied with their pattern and their added and removed names,
            // and keep following them.
            return add(record->name,
                       source.feature == PREDEFINED ? MonitoringGroup{source.type, STATIC, membersOf(source)} : source);
        });
    });
}

int md_group_delete(const QMTGroupRecord* record, int* status)
{
    return change(__func__, status, [&] {
        return withGroup(record->name, [&](const MonitoringGroup& group) -> int {
            if (group.feature == PREDEFINED)
                return MD_PREDEFINED;
            // A rule refers to its group by name, so deleting a group in use would leave the rule
            // without one.
            for (const auto& [name, rule] : store().rules)
                if (strcmp(rule.group, record->name) == 0)
                    return MD_IN_USE;
            // This ends the life of the group that the callback refers to, so it must not be used
            // afterwards.
            store().groups.erase(record->name);
            return 0;
        });
    });
}

int md_group_member_add(const QMTGroupRecord* record, int* status)
{
    return edit(__func__, record, status, [&](MonitoringGroup& group) { return addMembers(group, record->members); });
}

int md_group_member_delete(const QMTGroupRecord* record, int* status)
{
    return edit(__func__, record, status, [&](MonitoringGroup& group) {
        return *record->members ? removeMembers(group, record->members, record->force) : MD_BAD_MEMBERS;
    });
}

int md_group_member_restore(const QMTGroupRecord* record, int* status)
{
    return edit(__func__, record, status, [&](MonitoringGroup& group) {
        // Restoring drops manual changes, so that the group's own choice counts again. Items are
        // compared as given, so ports have to be named by index, as they are stored.
        const bool all = same(record->members, "-all");
        const Names members = splitList(record->members);
        for (Names* changed : {&group.added, &group.removed})
            all ? changed->clear() : removeAll(*changed, members);
        return 0;
    });
}

int md_group_member_update(const QMTGroupRecord* record, int* status)
{
    return edit(__func__, record, status, [&](MonitoringGroup& group) {
        if (*record->members && !*record->pattern) { // beside a pattern, the members are those to add
            // The given list replaces the members: with members 1, 2, 3 and a list of 2 and 4,
            // first 1 and 3 are removed, then 4 is added. An invalid list removes everything from
            // the copy, but addMembers then fails and the copy is dropped.
            Names others = membersOf(group);
            removeAll(others, membersIn(record->members, group.type).value_or(Names()));
            removeMembers(group, joinList(others).c_str(), true);
        }
        int code = addMembers(group, record->members);
        code = code ? code : addMembers(group, record->added);
        return code ? code : removeMembers(group, record->removed, true);
    });
}

int md_group_pattern_update(const QMTGroupRecord* record, int* status)
{
    return edit(__func__, record, status, [&](MonitoringGroup& group) -> int {
        // Both the old and the new feature must be one that uses a pattern, so a static group
        // cannot become dynamic here. Added and removed names are kept.
        if (group.feature < QMTGroupRecord::PORT_NAME || record->feature < QMTGroupRecord::PORT_NAME)
            return MD_BAD_FEATURE;
        group.feature = record->feature;
        group.pattern = record->pattern;
        return 0;
    });
}

int md_convert_to_portindex(const char* members, char** out)
{
    return answer(__func__, [&]() -> int {
        const auto indexes = portIndexes(members);
        // One unknown or foreign port fails the whole conversion and leaves the output pointer
        // untouched. On success the text comes from strdup and is released with free.
        if (!indexes)
            return MD_BAD_PORT;
        *out = strdup(joinList(*indexes).c_str());
        return 0;
    });
}

// Converts port indexes to "slot/port". Other items are not changed.
int md_convert_to_slot(const char* members, char** out)
{
    return answer(__func__, [&] {
        // The check for a number comes before stoi, which would throw on other text. This lets
        // items already written as "1/5" pass through.
        Names items = splitList(members);
        for (std::string& item : items)
            if (isNumberWithin(item, 0, fcPortLimit) && model().ports.contains(stoi(item)))
                item = interfaceOf(model().ports.at(stoi(item)));
        *out = strdup(joinList(items).c_str());
        return 0;
    });
}

int isTypeValidForPauseContinue(int type)
{
    return type == MD_PORTS || type == MD_SFPS || type == MD_CIRCUITS || type == MD_FLOWS;
}

int isMembersRequired(int type)
{
    return type == MD_PORTS || type == MD_SFPS || type == MD_CIRCUITS;
}

char* mdConfigGetGroupPauseList(int type, int* status)
{
    return handOut(
        __func__,
        [&] {
            // A valid type with nothing paused gives an empty text, while a type that cannot be
            // paused gives no value.
            return isTypeValidForPauseContinue(type) ? std::optional(joinList(store().paused[type])) : std::nullopt;
        },
        status);
}

int md_config_apply(const QMTPauseRecord* record, int* status)
{
    return change(__func__, status, [&]() -> int {
        if (isTypeValidForPauseContinue(record->type))
            return pauseOrContinue(record->type, record->action, record->members);
        if (record->type != MD_ALL_TYPES)
            return MD_BAD_GROUP_TYPE;
        if (*record->members && !same(record->members, "all"))
            return MD_BAD_MEMBERS;
        // The results can be ignored, because "all" is accepted for each of these types and
        // returns 0.
        for (int type = 0; type < MD_GROUP_TYPES; type++)
            if (isTypeValidForPauseContinue(type))
                pauseOrContinue(type, record->action, "all");
        return 0;
    });
}
