// The IP filter policies.
#include <arpa/inet.h>

#include <cstring>

#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "tarix/standin/call.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/security/policies.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

// Keeps the IP filter policies in three lists: defined is the one being edited, saved holds what
// takes effect, and kept is what defined returns to when a transaction ends. Most functions run
// through withPolicy, which looks a policy up in defined and hands it to a lambda that checks and
// then changes it. Rule edits touch only defined until ipfPolicySave or ipfPolicyActivate copies
// them to the other two. Failures are the negative codes below, which ipfErrorMsg turns into text.
enum Code : int {
    unknown = -2,
    exists = -3,
    badName = -4,
    tooMany = -5,
    readOnly = -6,
    isActive = -7,
    badNumber = -8,
    badAddress = -9,
    badPorts = -10,
    badRule = -11,
};

IpFilters& filters()
{
    return model().part<IpFilters>();
}

IpfRule ruleOf(int action, int protocol, const char* source, int firstPort, int lastPort, const char* destination)
{
    auto rule = usedMemory<IpfRule>();
    rule.action = action;
    rule.protocol = protocol;
    rule.firstPort = firstPort;
    rule.lastPort = lastPort;
    rule.reserved58[1] = 0;
    snprintf(rule.source, sizeof rule.source, "%s", source);
    // A missing destination is stored as "any", the word by which ipfRuleForwardCheck tells
    // ordinary rules from those for forwarded traffic. Longer texts are cut to the field.
    snprintf(rule.destination, sizeof rule.destination, "%s", destination ? destination : "any");
    return rule;
}

void restoreDefaults()
{
    // The port is both ends of the range, so each rule opens a single port.
    const auto permit = [](int protocol, int port) { return ruleOf(IPF_PERMIT, protocol, "any", port, port, "any"); };
    const std::vector rules{permit(IPF_TCP, 22),  permit(IPF_TCP, 23),  permit(IPF_TCP, 80),
                            permit(IPF_TCP, 443), permit(IPF_UDP, 161), permit(IPF_UDP, 123)};
    filters().saved = {{"default_ipv4", IPF_IPV4, IPF_ACTIVE | IPF_DEFAULT, rules},
                       {"default_ipv6", IPF_IPV6, IPF_ACTIVE | IPF_DEFAULT, rules}};
    // All three lists become equal, so ending a transaction that is still open brings back the
    // defaults and not the policies from before.
    filters().defined = filters().kept = filters().saved;
}

// The preset is ignored: the defaults are the same whichever is chosen.
const PresetShare share(Stage::Settings, [](Preset) { restoreDefaults(); });

IpfPolicy recordOf(const FilterPolicy& policy)
{
    auto record = usedMemory<IpfPolicy>();
    record.version = policy.version;
    record.state = policy.state;
    // The record carries only the number of rules; the rules themselves come from
    // ipfPolicyRuleGet.
    record.ruleCount = policy.rules.size();
    snprintf(record.name, sizeof record.name, "%s", policy.name.c_str());
    return record;
}

// Whether the text is "any", an address, or an address with the length of its prefix.
bool isAddress(const std::string& text, int version)
{
    const size_t slash = text.find('/');
    // The prefix may be as long as the address: "/33" is refused for IPv4 and accepted for IPv6.
    if (slash != text.npos && !mox::parseNumber(text.substr(slash + 1), 0, version == IPF_IPV4 ? 32 : 128))
        return false;
    // Large enough for an address of either version. Only the success of the conversion matters;
    // the bytes are dropped.
    in6_addr address;
    return text == "any" ||
           inet_pton(version == IPF_IPV4 ? AF_INET : AF_INET6, text.substr(0, slash).c_str(), &address) == 1;
}

// Takes the policy by value, because ipfPolicyClone builds it from an element of defined, and
// push_back may move that list.
int add(FilterPolicy policy)
{
    // The parameter is unsigned because isalnum is undefined for negative characters.
    const auto isAllowed = [](unsigned char c) { return isalnum(c) || c == '_'; };
    // The length must stay below IPF_NAME_SIZE to leave room for a terminator.
    if (policy.name.empty() || policy.name.size() >= IPF_NAME_SIZE || !std::ranges::all_of(policy.name, isAllowed))
        return badName;
    // Names are unique across both versions: an IPv6 policy cannot take the name of an IPv4 one.
    if (findPolicy(filters().defined, policy.name))
        return exists;
    if (filters().defined.size() >= IPF_MOST_POLICIES)
        return tooMany;
    filters().defined.push_back(std::move(policy));
    return 0;
}

void save(const FilterPolicy& policy)
{
    // kept is updated together with saved. Otherwise ending the open transaction would put the
    // older version back into defined and undo the save there.
    for (auto* copies : {&filters().saved, &filters().kept})
        if (auto* before = findPolicy(*copies, policy.name))
            *before = policy;
        else
            copies->push_back(policy);
}

// Runs the body of a function that works on one policy.
int withPolicy(const char* function, const char* name, auto work)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    auto* policy = findPolicy(filters().defined, name);
    // The work gets a reference into defined, which is valid only until that list grows or
    // shrinks.
    return policy ? work(*policy) : unknown;
}

} // namespace

const char* const ipfStateName[IPF_STATES] = {"defined", "active", "defined", "active"};

const char* ipfErrorMsg(int code)
{
    constexpr mox::Word<> messages[] = {
        {"The IP filter policy does not exist", unknown},
        {"The IP filter policy already exists", exists},
        {"A policy name consists of letters, digits and underscores", badName},
        {"No more policies or rules can be defined", tooMany},
        {"A default policy cannot be changed", readOnly},
        {"An active policy cannot be deleted", isActive},
        {"The rule number is not valid", badNumber},
        {"The address is not valid for this policy", badAddress},
        {"The ports are not valid", badPorts},
        {"The protocol or the action is not valid", badRule},
        {"The policy is its own copy", IPF_NOTHING_TO_CLONE},
    };
    return mox::wordOfValue(messages, code);
}

int ipfAllPolicyGet(IpfPolicy* records, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *count = std::min<int>(*count, filters().defined.size());
    // The count is the room in records on entry and the number written on return: room for 8 with
    // two policies gives 2. Policies that do not fit are left out without an error.
    std::transform(filters().defined.begin(), filters().defined.begin() + *count, records, recordOf);
    return 0;
}

int ipfPolicyGet(const char* name, IpfPolicy* record)
{
    return withPolicy(__func__, name, [&](const FilterPolicy& policy) {
        *record = recordOf(policy);
        return 0;
    });
}

int ipfPolicyRuleGet(const char* name, IpfRule* rules, int* count)
{
    return withPolicy(__func__, name, [&](const FilterPolicy& policy) {
        *count = std::min<int>(*count, policy.rules.size());
        // The count works as in ipfAllPolicyGet: room on entry, rules written on return.
        std::copy_n(policy.rules.begin(), *count, rules);
        return 0;
    });
}

int ipfPolicyCreate(const char* name, int version)
{
    const Call call(__func__);
    return call.fails ? call.code : add({name, version, 0, {}});
}

int ipfPolicyClone(const char* name, const char* source)
{
    return withPolicy(__func__, source, [&](const FilterPolicy& policy) -> int {
        // The copy starts with state 0, so a clone of a default policy is neither active nor
        // read-only, and its rules can be changed.
        return policy.name == name ? IPF_NOTHING_TO_CLONE : add({name, policy.version, 0, policy.rules});
    });
}

int ipfPolicyDelete(const char* name)
{
    return withPolicy(__func__, name, [&](const FilterPolicy& policy) -> int {
        // The default flag decides first, so an active default policy is reported as read-only and
        // not as active.
        if (policy.state != 0)
            return policy.state & IPF_DEFAULT ? readOnly : isActive;
        // Compares with the caller's name and not with policy.name, since policy refers into the
        // list whose elements are being moved. The saved and kept copies remain until all policies
        // are saved.
        std::erase_if(filters().defined, [&](const FilterPolicy& each) { return each.name == name; });
        return 0;
    });
}

int ipfPolicyActivate(const char* name)
{
    return withPolicy(__func__, name, [](FilterPolicy& policy) {
        // At most one policy of each version is active. The flag is cleared in all three lists,
        // for this policy too, before it is set again; policies of the other version keep theirs.
        for (auto* copies : {&filters().defined, &filters().saved, &filters().kept})
            for (FilterPolicy& other : *copies)
                if (other.version == policy.version)
                    other.state &= ~IPF_ACTIVE;
        policy.state |= IPF_ACTIVE;
        // Saved after the flag is set, so that the copies carry it. This also saves rule changes
        // that were still only in defined.
        save(policy);
        return 0;
    });
}

int ipfPolicySave(const char* name, char*, int)
{
    if (name)
        return withPolicy(__func__, name, [](const FilterPolicy& policy) { return save(policy), 0; });
    const Call call(__func__);
    // Without a name the whole list replaces the others, so policies deleted from defined
    // disappear from them as well.
    if (!call.fails)
        filters().saved = filters().kept = filters().defined;
    return call.code;
}

int ipfPolicyRuleAdd(const char* name, int number, const char* source, int firstPort, int lastPort, int protocol,
                     int action, int, const char* destination)
{
    return withPolicy(__func__, name, [&](FilterPolicy& policy) -> int {
        if (policy.state & IPF_DEFAULT)
            return readOnly;
        if (policy.rules.size() >= IPF_MOST_RULES)
            return tooMany;
        // The number is the position that the new rule takes, counted from 1. With three rules, 2
        // pushes the old second rule to third place, 4 appends, and 5 is refused.
        if (number < 1 || number > int(policy.rules.size()) + 1)
            return badNumber;
        if (!isAddress(source, policy.version) || (destination && !isAddress(destination, policy.version)))
            return badAddress;
        // Together these keep 1 <= firstPort <= lastPort <= 65535.
        if (firstPort < 1 || lastPort < firstPort || lastPort > UINT16_MAX)
            return badPorts;
        if ((protocol != IPF_TCP && protocol != IPF_UDP) || (action != IPF_PERMIT && action != IPF_DENY))
            return badRule;
        policy.rules.insert(policy.rules.begin() + number - 1,
                            ruleOf(action, protocol, source, firstPort, lastPort, destination));
        return 0;
    });
}

int ipfPolicyRuleDelete(const char* name, int number)
{
    return withPolicy(__func__, name, [&](FilterPolicy& policy) -> int {
        if (policy.state & IPF_DEFAULT)
            return readOnly;
        // Unlike when adding, the number must be that of an existing rule. The rules after it each
        // move up one place, so their numbers change.
        if (number < 1 || number > int(policy.rules.size()))
            return badNumber;
        policy.rules.erase(policy.rules.begin() + number - 1);
        return 0;
    });
}

int ipfDefault()
{
    const Call call(__func__);
    if (!call.fails)
        restoreDefaults();
    return call.code;
}

// Rules with a destination address are those for forwarded traffic.
int ipfRuleForwardCheck(int* state, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *state = 0;
    // Looks at the saved policies, active or not; a forwarding rule that is only in defined does
    // not count yet.
    for (const FilterPolicy& policy : filters().saved)
        for (const IpfRule& rule : policy.rules)
            if (strcmp(rule.destination, "any") != 0)
                *state = IPF_HAS_FORWARD_RULES;
    return 0;
}
