// The access control policies of each logical switch, and its counters of violations.
#include <cstring>

#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "tarix/fabric.h"
#include "tarix/standin/text.h"
#include "tarix/standin/call.h"
#include "tarix/standin/events.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/security/policies.h"
#include "tarix/standin/security/transactions.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/switch_modes.h"

using namespace tarix;
using mox::joinList;
using mox::splitList;

namespace {

using Members = std::vector<std::string>;

// Zero is success, and these codes travel through the same return values as the ACL_ codes.
// aclMapError looks both kinds up in one table, so a new value here must differ from all of those.
enum Code : int { badName = -10, exists = -11, unknown = -12, notMember = -13, badPosition = -14, badPorts = -15 };

// In bytes of the form that recordsOf gives, so names, separators and NULs count as well: 1 << 20
// is 1048576. A database of exactly this size is still accepted.
constexpr int32_t databaseSize = 1 << 20;
constexpr std::string_view dccStem = "DCC_POLICY_";
// The position of a name is the position of its number in a row of violations. secStatsReset
// relies on that, so the two must keep the same order.
constexpr std::string_view counterNames[SEC_COUNTERS] = {"TELNET_POLICY", "HTTP_POLICY", "SCC_POLICY",  "DCC_POLICY",
                                                         "LOGIN",         "AUTH_FAIL",   "TS_OUT_SYNC", "ILLEGAL_CMD"};

// Looked up again at each use, because the switch being served may differ from one call to the
// next.
AclPolicies& policies()
{
    return servedSwitch().part<AclPolicies>();
}

std::string textOf(const Wwn& wwn)
{
    return wwnText(wwn.data());
}

// Each policy becomes its name, a NUL, its members joined by ";" and another NUL: a policy P with
// members A and B gives "P\0A;B\0". The size limit is measured on this form and callers receive
// it, so a change here alters both.
std::string recordsOf(const std::vector<AclPolicy>& database)
{
    std::string bytes;
    for (const AclPolicy& policy : database)
        bytes += policy.name + '\0' + joinList(policy.members, ";") + '\0';
    return bytes;
}

// ---- Members

bool listsSwitches(std::string_view name)
{
    // The members of these two policies are switches. They are brought to the text of a WWN before
    // they are stored, and "*" stands for switches in them.
    return name == "SCC_POLICY" || name == "FCS_POLICY";
}

bool isPolicyName(std::string_view name)
{
    constexpr std::string_view others[] = {"TELNET_POLICY",  "HTTP_POLICY",      "API_POLICY", "RSNMP_POLICY",
                                           "WSNMP_POLICY",   "SES_POLICY",       "MS_POLICY",  "SERIAL_POLICY",
                                           "OPTIONS_POLICY", "FRONTPANEL_POLICY"};
    // Names are compared with their case. The DCC stem needs something behind it:
    // "DCC_POLICY_hosts" passes, "DCC_POLICY_" alone does not.
    return listsSwitches(name) || (name.starts_with(dccStem) && name != dccStem) || std::ranges::count(others, name);
}

// Turns a member into the text of a WWN. It may be given as a WWN, or as the name or domain of a switch.
int normalise(std::string& member)
{
    // A switch of the fabric is looked for first, so that a name or a domain becomes a WWN. Other
    // text must parse as a WWN itself, which admits switches that are not in the fabric now.
    Wwn wwn{};
    if (const auto domain = domainNamed(member))
        wwn = *domain == currentDomain() ? currentSwitch()->wwn : findDomain(*domain)->wwn;
    else if (wwnscanf(member.c_str(), wwn.data()) < 0)
        return ACL_BAD_WWN;
    // Members are compared as strings later on, so one WWN must have one spelling. The text is
    // replaced even when the result is the zero WWN and an error follows.
    member = textOf(wwn);
    return wwn == Wwn{} ? ACL_ZERO_WWN : 0;
}

// The ports of an item such as "4", "4-7", "1/4" or "1/4-7". There are none if it cannot be read.
std::set<int> portsIn(const std::string& item)
{
    // "*" becomes the number -1, which no real port has. The set is therefore not empty, and "*"
    // matches nothing but another "*".
    constexpr int every = -1, lastSlot = 12;
    if (item == "*")
        return {every};
    // Without a slash, npos + 1 wraps to 0, so the substr below takes the whole item as the port
    // part.
    const size_t slash = item.find('/');
    const auto slot = slash == item.npos ? 0 : mox::parseNumber(item.substr(0, slash), 0, lastSlot);
    const Members bounds = splitList(item.substr(slash + 1), "-", mox::EmptyItems::Keep);
    if (!slot || bounds.empty() || bounds.size() > 2)
        return {};
    const auto first = mox::parseNumber(bounds.front(), 0, fcPortLimit);
    const auto last = mox::parseNumber(bounds.back(), 0, fcPortLimit);
    std::set<int> ports;
    // Slot 0, which stands for no slot, and slot 1 both start at port 0, so "4" and "1/4" are the
    // same port, while "2/4" is portsPerSlot + 4. A range that runs backwards, such as "7-4",
    // gives no ports and is refused by readDccMember.
    for (int port = first.value_or(1); port <= last.value_or(0); port++)
        ports.insert((std::max(*slot, 1) - 1) * portsPerSlot + port);
    return ports;
}

// Reads "X", "X(ports)" or "X[ports]", where X is whatever normalise accepts. Both bracketed forms
// are stored with round brackets. Square ones also add the WWNs of the devices logged in at those
// ports, behind the member with the ports; removeFromPolicy depends on that order.
int readDccMember(const std::string& given, Members& members)
{
    const size_t open = given.find_first_of("([");
    std::string wwn = given.substr(0, open);
    if (const int code = normalise(wwn))
        return code;
    if (open == given.npos)
        return members.push_back(wwn), 0;

    const bool withDevices = given[open] == '[';
    // The last character is dropped here and checked just below. For a text that ends at its
    // opening bracket the length wraps to a huge value, substr gives an empty text, and the empty
    // list is refused.
    const std::string ports = given.substr(open + 1, given.size() - open - 2);
    const Members items = splitList(ports);
    if (given.back() != (withDevices ? ']' : ')') || items.empty() ||
        std::ranges::any_of(items, [](const auto& item) { return portsIn(item).empty(); }))
        return badPorts;
    members.push_back(wwn + '(' + ports + ')');
    // The devices are taken from this switch alone. For another switch, square brackets add no
    // more than the member with the ports.
    if (!withDevices || wwn != textOf(currentSwitch()->wwn))
        return 0;
    for (const Device& device : currentFabric().devices) {
        // "*" needs its own test, as portsIn turns it into -1 and not into a set of real ports.
        const auto isAt = [&](const auto& item) { return item == "*" || portsIn(item).contains(device.port); };
        if (device.port >= 0 && isLoggedIn(device) && std::ranges::any_of(items, isAt))
            members.push_back(textOf(device.portWwn));
    }
    return 0;
}

// Reads a list of members. "*" stands for all switches, or for the devices at this switch, that are there now.
int readMembers(std::string_view policy, const char* text, Members& members)
{
    // A null text counts as an empty list. The split is at ";", so the commas inside a port list
    // stay with their member.
    for (std::string& given : splitList(text ? text : "", ";")) {
        int code = 0;
        if (policy.starts_with(dccStem)) {
            // For a DCC policy "*" is rewritten as all ports of this switch in square brackets, so
            // it goes through the same path as a member that was typed in full.
            code = readDccMember(given == "*" ? textOf(currentSwitch()->wwn) + "[*]" : given, members);
        } else if (listsSwitches(policy) && given == "*") {
            // This switch comes first, then the others in the order of the fabric's container. In
            // an FCS policy that order decides which switch is the primary one.
            members.push_back(textOf(currentSwitch()->wwn));
            for (const auto& [domain, other] : currentFabric().switches)
                members.push_back(textOf(other.wwn));
        } else {
            // Members of the remaining policies are stored as they were given. A member that fails
            // is still appended, which does no harm because callers drop the list when they see
            // the code.
            code = listsSwitches(policy) ? normalise(given) : 0;
            members.push_back(given);
        }
        if (code != 0)
            return code;
    }
    return 0;
}

// ---- Changes

using Database = std::vector<AclPolicy>;

// Makes a change on a copy of the policies, so that a failed change leaves them as they were.
int change(const char* function, auto work)
{
    // The call is announced under the name of the public function, and a failure set for it comes
    // before any check. Then come the lock on changes, the work on the copy, and the size limit.
    // The policies are touched only after all of these have passed.
    const Call call(function);
    if (call.fails)
        return call.code;
    if (const int code = faultOfAclChange())
        return code;
    Database database = policies().defined;
    if (const int code = work(database))
        return code;
    // Measured after the work, since the size of the result counts and not that of the request. A
    // removal is thus held to the same limit as an addition.
    if (recordsOf(database).size() > databaseSize)
        return ACL_DATABASE_FULL;
    policies().defined = std::move(database);
    return 0;
}

// All members are read before the first one is added, so a bad one leaves the policy alone. A null
// policy means that it was not found. Members already there are skipped without an error: adding
// "A;A;C" to a policy with C adds A once.
int addMembers(AclPolicy* policy, const char* text)
{
    Members members;
    if (const int code = policy ? readMembers(policy->name, text, members) : unknown)
        return code;
    std::set present(policy->members.begin(), policy->members.end());
    for (const std::string& member : members)
        if (present.insert(member).second)
            policy->members.push_back(member);
    return 0;
}

int createPolicy(const char* function, const char* name, const char* members)
{
    return change(function, [&](Database& database) -> int {
        if (!isPolicyName(name))
            return badName;
        // If a member is bad, the policy just appended disappears with the copy that change throws
        // away. Null members make a policy without any.
        return findPolicy(database, name) ? exists : addMembers(&database.emplace_back(AclPolicy{name, {}}), members);
    });
}

int addToPolicy(const char* function, const char* name, const char* members)
{
    // A policy that is not found reaches addMembers as null, which answers with the code for an
    // unknown policy.
    return change(function, [&](Database& database) { return addMembers(findPolicy(database, name), members); });
}

// Takes the ports of a member such as "switch(1,2)" away from those of the same switch. False if one is not there.
bool removePorts(Members& members, const std::string& removed)
{
    // The stem keeps the opening bracket, so it matches members with ports of this switch and not
    // the plain WWN of the same switch.
    const std::string stem = removed.substr(0, removed.find('(') + 1);
    const auto itemsOf = [&](const std::string& member) {
        return splitList(std::string_view(member).substr(stem.size(), member.size() - stem.size() - 1));
    };
    // The ports to take away, and those of them that some member really had. A switch may have
    // several members, so what was found is gathered over all of them.
    std::set<int> gone, found;
    for (const std::string& item : itemsOf(removed))
        gone.merge(portsIn(item));
    for (std::string& member : members) {
        if (!member.starts_with(stem))
            continue;
        Members left;
        for (const std::string& item : itemsOf(member)) {
            const std::set<int> ports = portsIn(item);
            // An item that loses nothing stays as it was written; one that does is split into
            // single ports. Taking "w(2)" from "w(1-4,9)" leaves "w(1,3,4,9)". Single ports cannot
            // be taken out of "w(*)", because its only number is -1.
            if (std::ranges::none_of(ports, [&](int port) { return gone.contains(port); })) {
                left.push_back(item);
                continue;
            }
            for (const int port : ports)
                if (gone.contains(port))
                    found.insert(port);
                else
                    left.push_back(std::to_string(port));
        }
        // A member without ports left is marked by an empty text and erased after the loop, since
        // erasing here would disturb the iteration.
        member = left.empty() ? "" : stem + joinList(left) + ')';
    }
    std::erase(members, "");
    // False also when just some of the ports were there. The members have been altered by then, so
    // the caller must give up the copy.
    return found == gone;
}

int removeFromPolicy(const char* function, const char* name, const char* text)
{
    return change(function, [&](Database& database) -> int {
        auto* policy = findPolicy(database, name);
        if (!policy)
            return unknown;
        for (const std::string& given : splitList(text ? text : "", ";")) {
            // Each given member is expanded into a list of its own, so that the front of the list
            // is the member itself and the devices found for it follow. One list for all of them
            // would lose that distinction.
            Members members;
            if (const int code = readMembers(name, given.c_str(), members))
                return code;
            for (const std::string& member : members) {
                const bool isRemoved = member.ends_with(')') ? removePorts(policy->members, member)
                                                             : std::erase(policy->members, member) > 0;
                // Behind a member with ports come the devices that are there now, and may not have been before.
                if (!isRemoved && (listsSwitches(name) || &member == &members.front()))
                    return notMember;
            }
        }
        return 0;
    });
}

int deletePolicy(const char* function, const char* name)
{
    return change(function, [&](Database& database) -> int {
        // Deletes from the defined policies. The active ones keep the policy until the next
        // activation.
        return std::erase_if(database, [&](const AclPolicy& each) { return each.name == name; }) ? 0 : unknown;
    });
}

// Copies the defined policies over the active, saved and kept ones. Changes made by the other
// functions have no effect on the FCS rule until this has run, as that rule reads the active
// policies.
int activate(const char* function)
{
    return change(function, [](const Database& database) {
        policies().active = policies().saved = policies().kept = database;
        return 0;
    });
}

// Positions count from 1, and "to" is the position after the move. With A, B, C a move from 1 to 3
// erases A and inserts it behind C, giving B, C, A. An empty policy has no valid position.
int moveServer(AclPolicy* policy, int from, int to)
{
    if (!policy)
        return unknown;
    Members& members = policy->members;
    if (std::min(from, to) < 1 || std::max(from, to) > int(members.size()))
        return badPosition;
    // A copy, because the erase below destroys the element.
    const std::string moved = members[from - 1];
    members.erase(members.begin() + from - 1);
    members.insert(members.begin() + to - 1, moved);
    return 0;
}

// The domain of the primary FCS switch: the first one of the active policy that is in the fabric.
std::optional<int> primaryDomain()
{
    // The order of the members is their priority, so a later switch becomes primary when the
    // earlier ones cannot be reached. There is no primary without an active FCS policy, or when
    // none of its switches is reachable.
    if (const auto* servers = findPolicy(policies().active, "FCS_POLICY"))
        for (const std::string& member : servers->members)
            if (const auto domain = domainNamed(member); domain && domainReachable(*domain))
                return domain;
    return std::nullopt;
}

int faultOfFcsRule()
{
    // Without an active FCS policy any switch passes. With one whose switches are all out of reach
    // there is no primary, and the rule fails.
    return !findPolicy(policies().active, "FCS_POLICY") || primaryDomain() == currentDomain() ? 0 : ACL_NOT_PRIMARY;
}

// The key of a domain's counters, or a negative code.
int countersOf(const char* text)
{
    // A missing or empty text means this switch. A text that is not a number from 1 to 255 becomes
    // -1, which is no domain.
    const int domain = text && *text ? mox::parseNumber(text, 1, 255).value_or(-1) : currentDomain();
    // The switch's own counters lie under key 0, whatever its domain. On domain 5 both "5" and ""
    // give 0, while "7" gives 7, provided this switch is the primary one and domain 7 is
    // reachable.
    if (domain == currentDomain())
        return 0;
    if (primaryDomain() != currentDomain())
        return ACL_ONLY_OWN_STATISTICS;
    return domainReachable(domain) ? domain : ACL_UNREACHABLE;
}

// ---- The presets

const Listener<SwitchCreated> created([](const SwitchCreated& event) { clearFabricWidePolicy(event.logicalSwitch); });

// Clears the fabric-wide policy of all switches first, because the chassis preset sets it again
// for switch 0 further down. Policies are then given to switch 0 alone.
const PresetShare share(Stage::Late, [](Preset preset) {
    for (auto& [number, one] : model().switches)
        clearFabricWidePolicy(one);
    LogicalSwitch& first = model().switches.at(0);
    AclPolicies& state = first.part<AclPolicies>();
    // In the order of counterNames: 2 for HTTP_POLICY, 1 for DCC_POLICY, 7 for LOGIN and 3 for
    // ILLEGAL_CMD.
    state.violations[0] = {0, 2, 0, 1, 7, 0, 0, 3};
    const Fabric& fabric = first.part<Fabric>();
    if (preset == Preset::Gateway || fabric.devices.empty())
        return;
    const std::string own = textOf(first.wwn);
    // Written in the form that readDccMember stores, a member with ports and then a device, so
    // that the functions for adding and removing find what they expect.
    state.active = {{"DCC_POLICY_hosts", {own + "(0)", textOf(fabric.devices.at(0).portWwn)}}};
    if (preset == Preset::Chassis) {
        // This switch is put first, which places it ahead of the others in the FCS policy.
        Members switches{own};
        for (const auto& [domain, other] : fabric.switches)
            switches.push_back(textOf(other.wwn));
        state.active.push_back({"SCC_POLICY", switches});
        state.active.push_back({"FCS_POLICY", switches});
        storeCommitted(first, fabricWidePolicyKey, "SCC");
    }
    state.defined = state.saved = state.active;
});

// Shared by both sets of rights below. It must stand before them, as the objects of one source
// file are initialised in the order of their definitions.
const std::map<std::string, Access> ofSecurity = {{"switchadmin", Access::Observe},
                                                  {"operator", Access::Observe},
                                                  {"fabricadmin", Access::Observe},
                                                  {"basicswitchadmin", Access::Observe},
                                                  {"securityadmin", Access::Modify}};

const ClassRights switchRights({"Zorvant_ACLPolicy", "Zorvant_ACLConfig", "Zorvant_ACLReject",
                                "Zorvant_SecurityOperation", "Zorvant_IPFilterConfig", "Zorvant_PolicyDistributeConfig",
                                "Zorvant_Distribute", "Zorvant_FabricWidePolicyDistribute", "Zorvant_ChassisDistribute",
                                "Zorvant_securityAuthSecretOperation", "Zorvant_AuthConfig",
                                "Zorvant_ResetSecurityStatistics"},
                               Context::LogicalSwitch, ofSecurity);

const ClassRights chassisRights({"Zorvant_IPFilterPolicyCfg", "Zorvant_IPFilterRuleCfg", "Zorvant_IPFilterPolicy",
                                 "Zorvant_IPFilterRule", "Zorvant_securityIpfilterOperation", "Zorvant_Role",
                                 "Zorvant_RBAC", "Zorvant_securityrbacRoleConfigOperation"},
                                Context::Chassis, ofSecurity);

} // namespace

// Used for the switches of a preset and for those created later, so both start with the same
// committed value.
void tarix::clearFabricWidePolicy(LogicalSwitch& one)
{
    storeCommitted(one, fabricWidePolicyKey, "");
}

int tarix::faultOfAclChange()
{
    // The transaction belongs to the model and not to one switch, so one that is open holds up
    // changes on all of them.
    const Transaction& open = model().part<Transactions>().acl;
    if (!currentSwitch() || policies().busy)
        return ACL_BUSY;
    // An id of 0 means that no transaction is open. One whose owner is 0 does not block changes.
    return open.id != 0 && open.owner != 0 ? ACL_NO_TRANSACTION_FREE : 0;
}

// Text that parses as a WWN is compared with WWNs alone; other text may match a name or a domain
// number. This switch is tried first, so if its name is "7", the text "7" means this switch and
// not domain 7.
std::optional<int> tarix::domainNamed(const std::string& text)
{
    Wwn named{};
    const bool isWwn = wwnscanf(text.c_str(), named.data()) >= 0;
    const auto fits = [&](int domain, const auto& one) {
        return isWwn ? one.wwn == named : one.name == text || mox::parseNumber(text) == domain;
    };
    if (currentSwitch() && fits(currentDomain(), *currentSwitch()))
        return currentDomain();
    for (const auto& [domain, other] : currentFabric().switches)
        if (fits(domain, other))
            return domain;
    return std::nullopt;
}

// Covers the codes defined above and the ACL_ codes. For a code without an entry
// SecErrorToString_r falls back on a general sentence, so a new code needs a line here.
const char* aclMapError(int code)
{
    constexpr mox::Word<> messages[] = {
        {"The value is not valid", ACL_BAD_VALUE},
        {"This switch is not the primary FCS switch", ACL_NOT_PRIMARY},
        {"The policy name is not valid", badName},
        {"The policy already exists", exists},
        {"The policy does not exist", unknown},
        {"The member is not in the policy", notMember},
        {"The position is not in the policy", badPosition},
        {"The port list is not valid", badPorts},
        {"The security database is full", ACL_DATABASE_FULL},
        {"The member is not a WWN or a switch of the fabric", ACL_BAD_WWN},
        {"The destination cannot be reached", ACL_UNREACHABLE},
        {"The WWN must not be zero", ACL_ZERO_WWN},
        {"The fabric does not exist", ACL_NO_SUCH_FABRIC},
        {"The database is not known", ACL_NO_SUCH_DATABASE},
        {"The fabric-wide policy and the distribution settings disagree", ACL_HELD_FABRIC_WIDE},
        {"The fabric-wide policy is not valid", ACL_BAD_FABRIC_WIDE},
        {"No transaction is open", ACL_NO_TRANSACTION},
        {"Another transaction is open", ACL_NO_TRANSACTION_FREE},
        {"The database cannot be distributed to a chassis", ACL_NOT_OF_CHASSIS},
        {"Only the primary FCS switch may distribute", ACL_FCS_FORBIDS},
        {"Only the primary FCS switch has the counters of other domains", ACL_ONLY_OWN_STATISTICS},
        {"A switch does not accept the distribution", ACL_NO_CAPABLE_DOMAIN},
        {"The policy module is busy", ACL_BUSY},
    };
    return mox::wordOfValue(messages, code);
}

char* SecErrorToString_r(int code, char* text, int size)
{
    snprintf(text, size, "%s", aclMapError(code) ? aclMapError(code) : "The security library has failed");
    return text;
}

void sec_dft_init()
{
}
void sec_update_dft_enable(int)
{
}
void sec_dft_uninit()
{
}

// The caller owns the block and releases it with free. The size leaves out the extra NUL at the
// end, so an empty database gives size 0 and still a block. The status may be null. A value other
// than ACL_ACTIVE selects the defined policies.
char* secGetAllPolicyMembers(int database, int32_t* size, int32_t* status)
{
    const Call call(__func__);
    const int code = call.fails ? call.code : policies().busy ? ACL_BUSY : 0;
    if (status)
        *status = code;
    if (code != 0)
        return nullptr;
    const std::string bytes = recordsOf(database == ACL_ACTIVE ? policies().active : policies().defined);
    *size = bytes.size();
    return static_cast<char*>(memcpy(malloc(bytes.size() + 1), bytes.c_str(), bytes.size() + 1));
}

int aclGetPolicySize(int32_t* defined, int32_t* active, int32_t* maximum)
{
    // Uses the same form and the same limit as change, so a caller can work out from the results
    // how much room is left.
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *defined = recordsOf(policies().defined).size();
    *active = recordsOf(policies().active).size();
    *maximum = databaseSize;
    return 0;
}

int aclPolicyCreate(const char* name, const char* members)
{
    // The name of this function is handed down, so that the call is recorded under it and not
    // under that of the shared helper.
    return createPolicy(__func__, name, members);
}

int aclPolicyAdd(const char* name, const char* members)
{
    return addToPolicy(__func__, name, members);
}

int aclPolicyRemove(const char* name, const char* members)
{
    return removeFromPolicy(__func__, name, members);
}

int aclPolicyDelete(const char* name)
{
    return deletePolicy(__func__, name);
}

int aclPolicyActivate()
{
    return activate(__func__);
}

int secPolicyCreate(const char* name, const char* members)
{
    // The sec and acl functions for policies do the same work and differ in the name that reaches
    // Call.
    return createPolicy(__func__, name, members);
}

int secPolicyAdd(const char* name, const char* members)
{
    return addToPolicy(__func__, name, members);
}

int secPolicyRemove(const char* name, const char* members)
{
    return removeFromPolicy(__func__, name, members);
}

int secPolicyDelete(const char* name)
{
    return deletePolicy(__func__, name);
}

int secPolicyActivate()
{
    return activate(__func__);
}

int aclPolicyClear(int transaction)
{
    return change(__func__, [&](Database& database) -> int {
        // Zero is refused separately, since it equals the stored id when no transaction is open.
        if (transaction == 0 || transaction != model().part<Transactions>().acl.id)
            return ACL_NO_TRANSACTION;
        // The copy must be emptied too, because change stores it as the defined policies
        // afterwards.
        policies().active = policies().saved = policies().kept = database = {};
        return 0;
    });
}

int aclPolicyFCSMove(int from, int to)
{
    // Moves within the defined policy. The primary switch can change from this only once the
    // policies are activated.
    return change(__func__, [&](Database& all) { return moveServer(findPolicy(all, "FCS_POLICY"), from, to); });
}

int aclPolicyFCSMoveRest(const char* given, int to)
{
    return change(__func__, [&](Database& database) -> int {
        auto* servers = findPolicy(database, "FCS_POLICY");
        std::string member = given;
        if (const int code = servers ? normalise(member) : unknown)
            return code;
        const auto found = std::ranges::find(servers->members, member);
        // Turns the index, which counts from 0, into the position from 1 that moveServer expects.
        return found == servers->members.end() ? notMember
                                               : moveServer(servers, found - servers->members.begin() + 1, to);
    });
}

int secCheckDupMember(const char* members, const char* member)
{
    // Whole members are compared without regard to case, but not normalised: the name and the WWN
    // of one switch do not count as duplicates.
    return std::ranges::any_of(splitList(members, ";"),
                               [&](const std::string& each) { return strcasecmp(each.c_str(), member) == 0; });
}

// Checks only what looks like a WWN, since not all members are WWNs.
char* secGetInputWwn(const char* given, int32_t* status)
{
    const Call call(__func__);
    // Cuts off a port list in square brackets. More than one colon marks a WWN; other text comes
    // back unchanged with status 0. The result is allocated by strdup, so the caller frees it.
    std::string member(given, strcspn(given, "["));
    *status = call.fails ? call.code : std::ranges::count(member, ':') > 1 ? normalise(member) : 0;
    return *status == 0 ? strdup(member.c_str()) : nullptr;
}

int aclIsFCSPolicyPresent()
{
    const Call call(__func__);
    return call.fails ? call.code : findPolicy(policies().active, "FCS_POLICY") != nullptr;
}

int secIsThisSwitchFCSPrimary(int)
{
    const Call call(__func__);
    return call.fails ? call.code : primaryDomain() == currentDomain();
}

int secIsSwitchPrimary(const uint8_t wwn[8])
{
    const Call call(__func__);
    const auto primary = primaryDomain();
    // The first test is needed because two empty optionals are equal: without it an unknown WWN
    // would count as primary whenever there is no primary switch.
    return call.fails ? call.code : primary && primary == domainNamed(wwnText(wwn));
}

int secValidFCSRule(int)
{
    const Call call(__func__);
    return call.fails ? call.code : faultOfFcsRule();
}

int aclValidFCSRule(int, int)
{
    const Call call(__func__);
    return call.fails ? call.code : faultOfFcsRule();
}

int secStatsShow(int, const char* domain, int32_t counters[SEC_COUNTERS])
{
    const Call call(__func__);
    const int key = countersOf(domain);
    // A failure set for the call wins over a code from the lookup.
    if (call.fails || key < 0)
        return call.fails ? call.code : key;
    // For a phantom domain the call succeeds and leaves the caller's counters untouched. Key 0 is
    // this switch itself and is not asked about.
    if (key == 0 || !essIsFCRPhantomDomain(key, 0))
        std::ranges::copy(policies().violations[key], counters);
    return 0;
}

int secStatsReset(const char* counter, const char* domain)
{
    const Call call(__func__);
    const int key = countersOf(domain);
    if (call.fails || key < 0)
        return call.fails ? call.code : key;
    // "*" resets the whole row. An unknown name resets nothing and still returns 0.
    for (int i = 0; i < SEC_COUNTERS; i++)
        if (counterNames[i] == counter || strcmp(counter, "*") == 0)
            policies().violations[key][i] = 0;
    return 0;
}

void secStatsValIncr(int counter)
{
    const Call call(__func__);
    // Other counters are ignored. The illegal commands are the last number in the row, and are
    // counted under key 0, this switch's own.
    if (counter == SEC_COUNT_ILLEGAL_COMMAND)
        ++policies().violations[0].back();
}
