// Access control policies for clients that do not use REST. The fabric-wide consistency policy appears among the active
// ones.
#include <map>
#include <set>

#include "core/kit/enumeration.h"
#include "platform/switch/configuration.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/security/acl/classes.h"
#include "providers/security/acl/store.h"
#include "providers/security/fabric_members.h"
#include "providers/security/policy_requests.h"
#include "tarix/distribution.h"
#include "tarix/security.h"

using namespace mox;
using namespace mox::policy;

namespace {

// ---- Reading

MapEntry dccEntry(const std::string& member)
{
    // Only a comma makes it "ports": "WWN" is a device, "WWN(1,3)" has ports, and "WWN(3-5)"
    // counts as a port although it names a range.
    return {!contains(member, "(") ? "Device" : contains(member, ",") ? "Switch(ports)" : "Switch(port)", member};
}

// A member in domain 3 becomes "WWN(3)(core1)", or "WWN(3)(Unknown)" if the domain has no name.
// Without a domain above 0 it becomes "WWN(-)(Unknown)". withoutDetails takes these additions off
// when a client sends them back.
MapEntry fcsEntry(const std::string& member)
{
    const int domain = domainOf(wwnOfMember(member));
    const auto name = domain > 0 ? nameOfDomain(domain).value_or("Unknown") : "";
    return {"Switch(DId)(SName)", domain > 0 ? format("%s(%d)(%s)", member.c_str(), domain, name.c_str())
                                             : format("%s(-)(Unknown)", member.c_str())};
}

// A row with entryOf does not use its memberId, which is why such rows leave it null. A null type
// leaves the TYPE property unset.
struct Kind {
    const char* word; // how the names of such policies begin
    const char* type;
    const char* memberId = "Switch";
    MapEntry (*entryOf)(const std::string& member) = nullptr; // NULL: an entry is the id and the member as it is
};

// Names are matched by how they begin, so "DCC_POLICY_" covers every DCC policy whatever its
// ending. The empty word in the last row fits any name; it must stay, and stay last, because
// mox_FillACLPolicyData uses the result without a test.
constexpr Kind kinds[] = {
    {sccPolicy, "SCC"},
    {"DCC_POLICY_", "DCC", nullptr, dccEntry},
    {fcsPolicy, "FCS", nullptr, fcsEntry},
    {"TELNET_POLICY", "Telnet"},
    {"HTTP_POLICY", "HTTP"},
    {"API_POLICY", "API"},
    {"RSNMP_POLICY", "RSNMP"},
    {"WSNMP_POLICY", "WSNMP"},
    {"SES_POLICY", "SES"},
    {"MS_POLICY", "MS"},
    {"SERIAL_POLICY", "Serial"},
    {"FRONTPANEL_POLICY", "FrontPanel"},
    {"OPTIONS_POLICY", "Options", "Option"},
    {fabricWidePolicy, "FabWide", "FabWide"},
    {"", nullptr, "Unknown"},
};

// Callers have to check the code of the result before they use its policies.
StoredPolicies mox_GetPolicies(std::initializer_list<AclDatabase> databases)
{
    StoredPolicies policies;
    for (const auto database : databases) {
        policies.read(database);
        // The fabric-wide policy is kept as configuration text, not in the policy database, so it
        // is added by hand, and only among the active ones. Empty text means that there is no such
        // policy.
        if (const auto text = database == ACL_ACTIVE ? configText(fabricWidePolicyKey) : ""; !text.empty())
            policies.all.push_back({fabricWidePolicy, text, ACL_ACTIVE});
    }
    return policies;
}

void mox_FillACLPolicyData(MOX_Instance& object, const StoredPolicy& stored)
{
    // The lookup cannot fail, thanks to the last row of kinds.
    const Kind& kind = *findWord(kinds, stored.name, Match::Leading);
    const auto members = stored.members();
    setIfAsked(object, ZORVANT_ACLPOLICY_NAME_ID, stored.name);
    setIfAsked(object, ZORVANT_ACLPOLICY_STATUS_ID, stored.database == ACL_ACTIVE);
    if (kind.type)
        setIfAsked(object, ZORVANT_ACLPOLICY_TYPE_ID, kind.type);
    std::vector<MapEntry> entries;
    for (const auto& member : members)
        entries.push_back(kind.entryOf ? kind.entryOf(member) : MapEntry{kind.memberId, member});
    setIfAsked(object, ZORVANT_ACLPOLICY_MEMBERS_ID, entries);
    // The first member for which the library answers exactly 1 is the primary; other answers,
    // errors among them, do not count. If no member qualifies, the property is left as it was.
    if (auto* asked = find(object, ZORVANT_ACLPOLICY_PRIMARYFCS_ID); asked && stored.name.starts_with(fcsPolicy)) {
        const auto isPrimary = [](const auto& member) { return secIsSwitchPrimary(wwnOfMember(member).data()) == 1; };
        if (const auto primary = std::ranges::find_if(members, isPrimary); primary != members.end())
            setText(*asked, *primary);
    }
}

// ---- Changing

// A member without its ports, or what a Get shows behind it.
std::string withoutDetails(std::string_view member)
{
    // Cuts at the first bracket of either kind: "WWN(3)(core1)" and "WWN[1,2]" both give "WWN".
    // Without a bracket the whole text is kept.
    return std::string(member.substr(0, member.find_first_of("([")));
}

// The ports that DCC members name, by switch: 1 and 3 to 5 in "WWN(1,3-5)".
std::map<Wwn, std::set<std::string>> portsBySwitch(const std::vector<std::string>& members)
{
    // Also limits how far a range can be expanded: an item with a number above this is kept as
    // text.
    constexpr int32_t highestPort = 4095;
    std::map<Wwn, std::set<std::string>> all;
    for (const auto& member : members) {
        const auto wwn = parseWwn(withoutDetails(member));
        // Names, domains and "*" are no WWNs and are left out. Several members for one switch are
        // merged into one set.
        if (!wwn)
            continue;
        const size_t open = member.find_first_of("([");
        // A WWN alone stands for "*", and "WWN[1,2]" gives "1,2". If the closing bracket is
        // missing, the rest of the text is taken.
        const auto list = open == member.npos ? "*" : member.substr(open + 1, member.find_first_of(")]") - open - 1);
        for (const auto& item : splitList(list, ",")) {
            // Without a dash, find gives npos and npos + 1 wraps to 0, so both halves are the
            // whole item: "7" becomes the range 7 to 7.
            const size_t dash = item.find('-');
            const auto first = parseNumber(item.substr(0, dash), 0, highestPort);
            const auto last = parseNumber(item.substr(dash + 1), 0, highestPort);
            if (!first || !last) {
                all[*wwn].insert(item); // such as "1/5"
                continue;
            }
            // Spelling out ranges makes "3-5" equal to "3,4,5" when sets are compared. A range
            // that runs backwards, such as "5-3", adds nothing.
            for (int32_t port = *first; port <= *last; ++port)
                all[*wwn].insert(std::to_string(port));
        }
    }
    return all;
}

// Whether a list names some ports of a switch, but not all that the policy has.
bool namesSomePorts(const std::vector<std::string>& listed, const std::vector<std::string>& members)
{
    const auto all = portsBySwitch(members);
    // If the policy has ports 1, 3, 4 and 5 of a switch, the list "3-5" is a part. "1,3-5" is all
    // of them, and "1,9" is no part because the policy lacks 9. Switches that the policy does not
    // have are ignored.
    return std::ranges::any_of(portsBySwitch(listed), [&](const auto& each) {
        const auto found = all.find(each.first);
        return found != all.end() && found->second != each.second && std::ranges::includes(found->second, each.second);
    });
}

// The members of a defined policy or of the fabric-wide one. There are none if the policy does not exist.
std::vector<std::string> storedMembers(const ObjectRequest& request, const std::string& name)
{
    // This policy is one configuration text with ";" between its members, so it is not looked up
    // in the database.
    if (name == fabricWidePolicy) {
        const auto text = storedText(fabricWidePolicyKey);
        if (!text)
            request.refuse(aclError(ACL_CONFIGURATION_FAILED, "Failed to get ACL policy data"));
        return splitList(*text, ";");
    }
    StoredPolicies policies;
    policies.read(ACL_DEFINED);
    // Without this check a failed read would look like a policy that does not exist, and
    // refusePart would let the Delete pass.
    if (policies.code != 0)
        request.refuse(policies.error());
    const auto stored = std::ranges::find(policies.all, name, &StoredPolicy::name);
    return stored != policies.all.end() ? stored->members() : std::vector<std::string>();
}

// Refuses a Delete whose members are surely only a part of the policy's. They may be as a Create takes them.
void refusePart(const ObjectRequest& request, const std::string& name)
{
    const auto* given = find(request.instance, ZORVANT_ACLPOLICY_MEMBERS_ID);
    const auto listed = given ? listedTexts(*given) : std::vector<std::string>();
    if (listed.empty() || std::ranges::any_of(listed, [](const auto& each) { return each.starts_with('*'); }))
        return; // "*" stands for all members

    // A Create adds this switch to an FCS policy, and to a DCC policy the devices at ports in "[]".
    const auto own = wwnText(switchWwn().data());
    const bool addsDevices = std::ranges::any_of(listed, [](const auto& each) { return contains(each, "["); });
    // Stored members that a Create may have added by itself. A client cannot be expected to list
    // them, so they do not count as missing.
    const auto isAdded = [&](const auto& member) {
        return name.starts_with(fcsPolicy) ? member == own : addsDevices && !contains(member, "(");
    };
    const auto members = storedMembers(request, name);
    // A copy, from which each match is removed, so that one listed member cannot stand for two
    // stored ones. What is left at the end matched nothing.
    auto others = listed;
    int missing = 0;
    for (const auto& member : members) {
        const auto found = std::ranges::find_if(others, [&](const auto& each) {
            return matchesWord(withoutDetails(each), withoutDetails(member), Match::AnyCase);
        });
        if (found != others.end())
            others.erase(found);
        else if (!isAdded(member))
            ++missing;
    }
    // What is no WWN may be the name or domain of a missing switch.
    const auto names = std::ranges::count_if(
        others, [](const auto& each) { return !each.empty() && !parseWwn(withoutDetails(each)); });
    // Of the stored A, B and C, the list "A, B" misses one and has no names left over, so it is
    // refused. With "A, B, core1" the name may stand for C, and the Delete goes on. A policy that
    // does not exist has no members to miss, so it passes here.
    if (missing > names || (names == 0 && namesSomePorts(listed, members)))
        request.refuse(MOX_INVALID_PARAMETER, extraParameters);
}

// Name and status together identify a policy, since the defined and the active database may each
// hold one of the same name.
struct PolicyKey {
    std::string name;
    bool active;
};

// The policy that a Create or Delete names. Refuses the request without its name or status.
PolicyKey requiredKey(const ObjectRequest& request, int32_t code)
{
    const auto name = request.requiredText(ZORVANT_ACLPOLICY_NAME_ID, "Missing NAME property", code);
    const auto status = findInteger(request.instance, ZORVANT_ACLPOLICY_STATUS_ID);
    if (!status)
        request.refuse(code, "Missing STATUS property");
    // Any status but 0 means active. The caller chooses the error code for a missing key: a Create
    // sends MOX_INVALID_PARAMETER, a Delete MOX_MISSING_KEY.
    return {std::string(name), *status != 0};
}

// Attaches the error to the MEMBERS property, with the position of the member at fault counted
// from 0, or -1 if no single one is meant. The request then ends with MOX_SUCCESS as its result,
// so the error is found in the instance and not in that code.
[[noreturn]] void refuseMember(const ObjectRequest& request, int32_t index, std::string_view text)
{
    auto error = libraryError(MOX_INVALID_PARAMETER, text);
    error.library.index = index;
    addPropertyError(request.session, request.instance, ZORVANT_ACLPOLICY_MEMBERS_ID, error);
    fail(MOX_SUCCESS);
}

// Whether a member names a database that the switch rejects from others. The fabric-wide policy cannot hold those.
bool isRejected(std::string_view member)
{
    // Zero and negative answers both count as rejection. The database name may stand anywhere in
    // the member, and a member that names neither is not rejected.
    return (contains(member, "SCC") && acceptDist(DIST_SCC) <= 0) ||
           (contains(member, "DCC") && acceptDist(DIST_DCC) <= 0);
}

// Members of an FCS policy may be sent as a Get shows them, with domain and name.
std::vector<std::string> membersIn(const MOX_Property& list, std::string_view policyName)
{
    auto members = listedTexts(list);
    // Only FCS members are cut. In a DCC member the brackets hold the ports, which have to reach
    // the library.
    if (beginsWith(policyName, fcsPolicy))
        std::ranges::transform(members, members.begin(), withoutDetails);
    return members;
}

std::string memberText(const ObjectRequest& request, const std::vector<std::string>& members, bool isFabricWide)
{
    for (size_t i = 0; i < members.size(); ++i) {
        const char* member = members[i].c_str();
        // Members are joined with ";" below, so one that contains it would turn into two.
        if (contains(member, ";"))
            refuseMember(request, i, invalidInput);
        // Only the wording depends on the operation; the rule is the same for Create and Set.
        if (isFabricWide && isRejected(member))
            refuseMember(request, i,
                         request.opcode == MOX_OP_CREATE
                             ? format("Cannot create FabWide policy with %s when distributionis set to reject", member)
                             : format("Cannot set FabWide policy for %s when distribution is set to reject", member));
    }
    return joinList(members, ";");
}

// Refuses the request unless the security library accepts the WWN of every member. Members with ports are not checked.
void mox_parseWwnMembers(const ObjectRequest& request, const std::string& text)
{
    constexpr size_t longestSwitch = 49;
    const auto members = splitList(text, ";");
    if (members.empty())
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    for (const auto& member : members) {
        // Without a "(" find gives npos, which is far above the limit, so a plain WWN goes on to
        // the check.
        if (member.find('(') < longestSwitch)
            continue;
        int32_t status = 0;
        // Only the status is wanted, so the text that the library returns is freed at once.
        free(secGetInputWwn(member.c_str(), &status));
        if (status == ACL_BAD_WWN)
            request.refuse(status, format("Invalid wwn format %.255s", member.c_str()));
        if (status == ACL_ZERO_WWN)
            request.refuse(status, format("WWN cannot be zero %.255s", member.c_str()));
    }
}

void checkChange(const ObjectRequest& request, int code, const char* otherwise)
{
    if (code != 0)
        request.refuse(aclError(code, otherwise));
}

// Replaces the whole text, so an empty one clears the policy, which is how a Delete removes it.
// Errors are given as those of a Set even when a Create or Delete calls this.
void setFabricWide(const ObjectRequest& request, const std::string& text)
{
    if (const int code = fddSetFabwide(text.c_str()))
        refuseAs(request, MOX_OP_SET, securityError(code, textOr(fddMapFabwide(code), "fddSetFabwide call failed")));
}

// Adds this switch to the members of a new FCS policy, which must include it.
std::string withThisSwitch(const std::string& members)
{
    const auto own = wwnText(switchWwn().data());
    if (members.empty())
        return own;
    // "A;B" becomes "A;B;own". A list that begins with "*" or already has this switch stays as it
    // is, so the switch is not entered twice.
    return members.starts_with('*') || secCheckDupMember(members.c_str(), own.c_str()) ? members : members + ';' + own;
}

// The old and the new position of a server that a request moves within the FCS policy.
std::array<int, 2> positionsOfMove(const ObjectRequest& request, const std::string& name, const MOX_Property& members)
{
    if (!beginsWith(name, fcsPolicy)) {
        auto error = libraryError(MOX_INVALID_PARAMETER, "Cannot perform policy move operation otherthan FCS Policy");
        error.library.index = 0;
        refuseObject(request, error);
    }
    // Both entries must have an id that begins with "Pos", and their order matters: the first
    // holds the old position and the second the new one. Values 3 and 1 move the server from 3 to
    // 1.
    const auto entries = mapsOf(members);
    if (entries.size() != 2)
        refuseObject(request, MOX_INVALID_PARAMETER, "For secpolicyfcsmove operation 2 members required ");
    if (!beginsWith(idOfEntry(entries[0]), "Pos") || !beginsWith(idOfEntry(entries[1]), "Pos"))
        refuseObject(request, MOX_INVALID_PARAMETER, "Members should have value type Pos for secpolicyfcsmove");
    const auto from = parseNumber(textOfEntry(entries[0]));
    const auto to = parseNumber(textOfEntry(entries[1]));
    if (!from || !to)
        refuseMember(request, -1, "Invalid Position");
    return {*from, *to};
}

// Member changes and moves work on the defined database only, so a key with the active status is
// refused before the library is called.
void requireDefined(const ObjectRequest& request, const PolicyKey& key)
{
    if (key.active)
        refuseObject(request, MOX_INVALID_PARAMETER, "Can only act on defined policies for specified policy type");
}

void changeMembers(const ObjectRequest& request, const PolicyKey& key, std::string_view action, const std::string& text)
{
    requireDefined(request, key);
    // Only the beginning of the action is compared, so longer words that start the same way are
    // taken too.
    if (beginsWith(action, "remove")) {
        // The sec and the acl calls take the same arguments; secure mode decides which one
        // applies. The same choice is made for adding, creating and deleting.
        const auto remove = secAmISecure() ? secPolicyRemove : aclPolicyRemove;
        checkChange(request, remove(key.name.c_str(), text.c_str()), "Error in policy remove");
    } else if (beginsWith(action, "append")) {
        // New members are checked before they are added. A removal skips this check and leaves the
        // answer to the library.
        mox_parseWwnMembers(request, text);
        const auto add = secAmISecure() ? secPolicyAdd : aclPolicyAdd;
        checkChange(request, add(key.name.c_str(), text.c_str()), "Error in policy add");
    } else {
        refuseObject(request, MOX_INVALID_PARAMETER, "invalid value for ACTION property");
    }
}

void replaceFabricWide(const ObjectRequest& request, const PolicyKey& key, std::string_view action,
                       const std::string& text)
{
    // The opposite of requireDefined: this policy exists only as an active one. It cannot be
    // changed member by member, so the text given must be the complete new policy.
    if (!key.active)
        refuseObject(request, MOX_INVALID_PARAMETER, "Can only act on active policies for FABWIDE_POLICY");
    if (!beginsWith(action, "replace"))
        request.refuse(securityError(-1, "The only valid action for FabWide policies is \"replace\""));
    setFabricWide(request, text);
}

} // namespace

MOX_Result mox::mox_GetACLPolicyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_NONE);
    const auto name = request.requiredText(ZORVANT_ACLPOLICY_NAME_ID, "missing NAME property");
    const auto status = findInteger(*instance, ZORVANT_ACLPOLICY_STATUS_ID);
    if (!status)
        request.refuse(MOX_MISSING_KEY, "missing STATUS  property");
    // Reads just the database that the status names: 0 is the defined one, and any other number
    // the active one.
    const auto policies = mox_GetPolicies({*status == 0 ? ACL_DEFINED : ACL_ACTIVE});
    if (policies.code != 0)
        refuseObject(request, policies.error());
    const auto* stored = policies.named(name);
    if (!stored)
        request.refuse(MOX_INVALID_PARAMETER, "object not found");
    // What mox_FillACLPolicyData does not set, such as the type of an unknown policy, must not
    // keep the client's value. The policy is looked up before this, while the instance still holds
    // the requested name.
    for (const auto& property : instance->properties) {
        if (property->id->index != ACLPOLICY_ACTION) // it tells a Set what to do, so it stays as given
            emptyForGet(*property);
    }
    mox_FillACLPolicyData(*instance, *stored);
    return success();
}

MOX_Result mox::mox_EnumerateACLPolicyInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    // A policy found in both databases gives two keys, which differ only in STATUS.
    const auto policies = mox_GetPolicies({ACL_DEFINED, ACL_ACTIVE});
    if (policies.code != 0)
        return list.error(policies.error());
    for (const auto& stored : policies.all) {
        auto& object = list.addBare();
        set(session, object, ZORVANT_ACLPOLICY_NAME_ID, stored.name);
        set(session, object, ZORVANT_ACLPOLICY_STATUS_ID, stored.database == ACL_ACTIVE);
    }
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_EnumerateACLPolicyInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                                MOX_InstanceList* out)
{
    const Wwn own = switchWwn();
    // Serves only to return an error. The rows themselves are written by the RowWriter below, and
    // only once there is something to write.
    ListBuilder none(session, &ZORVANT_ACLPOLICY_ID, own.data(), out);
    const auto policies = mox_GetPolicies({ACL_DEFINED, ACL_ACTIVE});
    if (policies.code != 0)
        return none.error(policies.error(), MOX_OP_ENUMERATE_INSTANCES);
    if (policies.all.empty())
        return success();
    RowWriter rows(session, own.data(), ZORVANT_ACLPOLICY_ID, out);
    for (const auto& stored : policies.all) {
        mox_FillACLPolicyData(rows.next(), stored);
        rows.write();
    }
    rows.finish();
    return success();
}

MOX_Result mox::mox_CreateACLPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    // Both keys are required before the members are looked at.
    const auto [name, active] = requiredKey(request, MOX_INVALID_PARAMETER);
    const bool isFcs = name.starts_with(fcsPolicy);
    const bool isFabricWide = beginsWith(name, fabricWidePolicy);

    std::string text;
    const auto* given = find(*instance, ZORVANT_ACLPOLICY_MEMBERS_ID);
    if (given && !isEmptyList(*given)) {
        const auto members = membersIn(*given, name);
        // A lone "*" is accepted only for SCC, DCC and FCS policies.
        const bool locksDown = members.size() == 1 && members[0].starts_with('*');
        if (locksDown && !name.starts_with("SCC") && !name.starts_with("DCC") && !isFcs)
            request.refuse(MOX_NOT_SUPPORTED, "Lockdown operation is not allowed on non SCC and DCC policies");
        text = memberText(request, members, isFabricWide);
        // "*" is no WWN, so such a list skips the check.
        if (!text.starts_with('*'))
            mox_parseWwnMembers(request, text);
    } else if (!isFcs) {
        // Only an FCS policy may come without members, because withThisSwitch then makes this
        // switch its one member.
        request.refuse(MOX_INVALID_PARAMETER, "Missing MEMBERS property");
    }

    // The two flags must agree: the fabric-wide policy needs a status other than 0, and each other
    // policy needs 0.
    if (active != isFabricWide)
        refuseAs(request, MOX_OP_SET,
                 libraryError(MOX_INVALID_PARAMETER, isFabricWide
                                                         ? "Can only create FABWIDE_POLICY as active"
                                                         : "Can only create defined policy for specified policy type"));
    // This policy is not created in a database; setting its text is all it takes.
    if (isFabricWide) {
        setFabricWide(request, text);
        return success();
    }
    const auto create = secAmISecure() ? secPolicyCreate : aclPolicyCreate;
    // This switch is added after the checks above, so they see only what the client sent.
    if (const int code = create(name.c_str(), (isFcs ? withThisSwitch(text) : text).c_str()))
        request.refuse(aclError(code, securityMessage(code).c_str()));
    return success();
}

MOX_Result mox::mox_SetACLPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto name = findText(*instance, ZORVANT_ACLPOLICY_NAME_ID);
    const auto status = findInteger(*instance, ZORVANT_ACLPOLICY_STATUS_ID);
    if (!name || !status) {
        addObjectError(session, *instance,
                       libraryError(MOX_MISSING_KEY, name ? "missing STATUS property" : "missing NAME property"));
        return lookUp(request, name ? ZORVANT_ACLPOLICY_STATUS_ID : ZORVANT_ACLPOLICY_NAME_ID);
    }
    const PolicyKey key{std::string(*name), *status != 0};
    const auto action = findText(*instance, ZORVANT_ACLPOLICY_ACTION_ID);
    const auto* members = find(*instance, ZORVANT_ACLPOLICY_MEMBERS_ID);
    // Without an action or members there is nothing to change, and the Set succeeds without
    // touching the policy.
    if (!action || action->empty() || !members || isEmptyList(*members))
        return success();

    // Tested before the policy's name, because the entries of a move are positions and not
    // members. A move of the fabric-wide policy therefore ends in positionsOfMove, which refuses
    // all but FCS policies.
    if (beginsWith(*action, "move")) {
        const auto [from, to] = positionsOfMove(request, key.name, *members);
        requireDefined(request, key);
        checkChange(request, aclPolicyFCSMove(from, to), "Error in policy ");
    } else if (beginsWith(key.name, fabricWidePolicy)) {
        // The last argument turns on the check for rejected databases, which applies to this
        // policy alone.
        replaceFabricWide(request, key, *action, memberText(request, listedTexts(*members), true));
    } else {
        changeMembers(request, key, *action, memberText(request, membersIn(*members, key.name), false));
    }
    return success();
}

MOX_Result mox::mox_DeleteACLPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const auto [name, active] = requiredKey(request, MOX_MISSING_KEY);
    if (name.starts_with(fabricWidePolicy)) {
        if (!active)
            request.refuse(MOX_INVALID_PARAMETER, "Can only delete active policies of FABWIDE_POLICY");
        // The next call clears the whole policy whatever members were listed, so a list that names
        // only a part has to be refused first.
        refusePart(request, fabricWidePolicy);
        setFabricWide(request, "");
    } else {
        if (active)
            request.refuse(MOX_INVALID_PARAMETER, "Can only delete defined policies of specified policy type");
        // As above, this must come before the removal, which takes only the name and deletes all
        // members.
        refusePart(request, name);
        const auto remove = secAmISecure() ? secPolicyDelete : aclPolicyDelete;
        checkChange(request, remove(name.c_str()), "Error in policy delete");
    }
    return success();
}
