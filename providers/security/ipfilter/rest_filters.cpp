// IP filter policies and rules for REST clients: each change is a transaction of its own.
#include <mutex>
#include <shared_mutex>

#include <mox/security_policies.h>

#include "core/kit/enumeration.h"
#include "providers/security/ipfilter/classes.h"
#include "providers/security/ipfilter/filters.h"

using namespace mox;
using namespace mox::policy;

namespace {

constexpr Word<> permissions[] = {{"permit", IPF_PERMIT}, {"deny", IPF_DENY}};

// Reading policies takes it shared, so reads can run side by side; setting, creating and deleting
// a policy take it exclusively.
std::shared_mutex ipfpcfg_rwlock; // may be locked under the global lock, since its holder never waits for that

void mox_fillIPFilterPolicyInstance(MOX_Instance& object, const IpfPolicy& record)
{
    setIfAsked(object, ZORVANT_IPFILTERPOLICYCFG_NAME_ID, record.name);
    // Action and its parameter are instructions in a Set request, so there is no stored value to
    // report for them.
    leaveOut(object, ZORVANT_IPFILTERPOLICYCFG_ACTION_ID);
    leaveOut(object, ZORVANT_IPFILTERPOLICYCFG_ACTIONPARAM_ID);
    // A version that is not in ipVersions has no word, and Type is then not set.
    if (const char* version = wordOfValue(ipVersions, record.version))
        setIfAsked(object, ZORVANT_IPFILTERPOLICYCFG_TYPE_ID, version);
    // Each flag is masked out before the test for the other, so a policy whose state is
    // IPF_DEFAULT together with IPF_ACTIVE is reported as both active and read-only. Any further
    // bit in the state makes both comparisons false.
    setIfAsked(object, ZORVANT_IPFILTERPOLICYCFG_STATUS_ID, (record.state & ~IPF_DEFAULT) == IPF_ACTIVE);
    setIfAsked(object, ZORVANT_IPFILTERPOLICYCFG_ISREADONLY_ID, (record.state & ~IPF_ACTIVE) == IPF_DEFAULT);
}

// ---- Rules

void mox_GetIPFilterRules(MOX_Instance& object, const char* name, const IpfRule& rule, size_t position)
{
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_NAME_ID, name);
    // Positions count from 0 and rule numbers from 1, so the first rule in the list is number 1.
    // The Get function does the reverse when it looks up a rule.
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_RULENUMBER_ID, position + 1);
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_SOURCEIP_ID, rule.source);
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_DESTSTARTPORT_ID, rule.firstPort);
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_DESTENDPORT_ID, rule.lastPort);
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_PROTOCOL_ID, protocolOf(rule));
    const char* permission = wordOfValue(permissions, rule.action);
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_PERMISSION_ID, permission, permission);
    setIfAsked(object, ZORVANT_IPFILTERRULECFG_DESTINATIONIP_ID, rule.destination);
}

// Checks only that a number was given, not its range: Get compares it with the rules it has read,
// while Create and Delete leave the judgement to the library.
int mox_getRuleNo(const ObjectRequest& request)
{
    const auto number = findInteger(request.instance, ZORVANT_IPFILTERRULECFG_RULENUMBER_ID);
    if (!number)
        request.refuse(MOX_MISSING_KEY, "Missing Rule Index key property");
    return *number;
}

uint16_t portOf(const ObjectRequest& request, const MOX_Property& given)
{
    // Kept in 64 bits until the range is checked, since narrowing first would turn 65537 into port
    // 1. Refusing 0 also lets requestedRule use 0 for a port that was not given.
    const int64_t port = integerOf(given);
    if (port < 1 || port > UINT16_MAX)
        request.refuse(MOX_FAILED, "Invalid Destination port. Please use a port from range(1-65535)");
    return port;
}

// Builds the rule in two passes: the loop converts whatever properties are present, in whatever
// order they come, and the checks that need several of them, or need to know that one is absent,
// follow after it.
IpfRule requestedRule(const ObjectRequest& request)
{
    constexpr char noSource[] = "Invalid arguments to function";
    constexpr char noPermission[] = "Invalid Permission Value. It should be permit or deny";
    constexpr char tooLong[] = "Ipaddress string exceeds the maximum length";

    // These defaults stand for optional properties, except that Permission must still be given.
    // Fields not listed start as zero, which leaves both ports at 0 and the source empty.
    IpfRule rule{.action = IPF_DENY, .protocol = IPF_UDP, .destination = "any"};
    for (const auto& given : request.instance.properties) {
        switch (given->id->index) {
        case IPFILTERRULECFG_SOURCEIP:
            // Refused here because the presence check after the loop would accept a property that
            // has no text.
            if (!given->value.string)
                request.refuse(securityError(-1, noSource));
            copyAddress(request, rule.source, *given, tooLong);
            break;
        case IPFILTERRULECFG_DESTSTARTPORT:
            rule.firstPort = portOf(request, *given);
            break;
        case IPFILTERRULECFG_DESTENDPORT:
            rule.lastPort = portOf(request, *given);
            break;
        case IPFILTERRULECFG_PROTOCOL:
            rule.protocol = wordOf(request, ipProtocols, *given, Match::AnyCase, "Invalid protocol type");
            break;
        case IPFILTERRULECFG_PERMISSION:
            rule.action = wordOf(request, permissions, *given, Match::AnyCase, noPermission);
            break;
        case IPFILTERRULECFG_DESTINATIONIP:
            // A destination without text is ignored, which leaves "any" in place.
            if (given->value.string)
                copyAddress(request, rule.destination, *given, tooLong);
            break;
        }
    }
    // Can only mean that the start port is absent, because portOf has refused a given 0.
    if (rule.firstPort == 0)
        request.refuse(securityError(-1, "Missing start port number"));
    // A start port alone means a range of one port: 80 becomes 80 to 80. This must come before the
    // order check, which would otherwise refuse 80 to 0.
    if (rule.lastPort == 0)
        rule.lastPort = rule.firstPort;
    if (rule.lastPort < rule.firstPort)
        request.refuse(securityError(-1, "Invalid port number(range) for IP filter policy rule"));
    if (!find(request.instance, ZORVANT_IPFILTERRULECFG_SOURCEIP_ID))
        request.refuse(securityError(-1, noSource));
    // Looks for the property itself, since rule.action is IPF_DENY both by default and when the
    // client asked for "deny".
    if (!find(request.instance, ZORVANT_IPFILTERRULECFG_PERMISSION_ID))
        request.refuse(MOX_FAILED, noPermission);
    return rule;
}

// Activates the changed rules if the policy is the active one, else saves them.
void keepRules(const ObjectRequest& request, FilterTransaction& transaction, const IpfPolicy& record)
{
    // The comparison with IPF_STATES comes first because the state is used as an index into
    // ipfStateName. The record was read before the change, so this is the policy's state from
    // before the transaction.
    if (record.state < IPF_STATES && std::string_view(ipfStateName[record.state]) == "active")
        checkFilter(request, ipfPolicyActivate(record.name), "ipfPolicyActivate");
    else
        transaction.save(record.name);
}

} // namespace

int32_t initIPFilterPolicyCfg()
{
    return 0;
}

MOX_Result mox::mox_GetIPFilterPolicyCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const std::shared_lock lock(ipfpcfg_rwlock);
    mox_fillIPFilterPolicyInstance(*instance, readPolicy(request, mox_getPolicyName(request)));
    return success();
}

MOX_Result mox::mox_EnumerateIPFilterPolicyCfgInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                        MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const std::shared_lock lock(ipfpcfg_rwlock);
    std::vector<IpfPolicy> records;
    // The code is tested before any entry is added, as the records may be incomplete after a
    // failure.
    if (const int code = readPolicies(records))
        return list.error(filterError(code, "ipfAllPolicyGet"), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& record : records)
        mox_fillIPFilterPolicyInstance(list.add(), record);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_SetIPFilterPolicyCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    // Declared before the transaction, so it is released after it: the transaction has been saved
    // or dropped by the time another request gets the lock.
    const std::lock_guard lock(ipfpcfg_rwlock);
    requireControl(request, targetWwn);
    refuseOtherProperties(request, {IPFILTERPOLICYCFG_NAME, IPFILTERPOLICYCFG_ACTION, IPFILTERPOLICYCFG_ACTIONPARAM});
    const auto name = mox_getPolicyName(request);
    const auto action = request.requiredText(ZORVANT_IPFILTERPOLICYCFG_ACTION_ID, "Missing action property");

    // Begun only after the checks common to both actions, so that a request refused by them opens
    // no transaction.
    FilterTransaction transaction(request);
    if (matchesWord(action, "clone", Match::AnyCase)) {
        // Name is the policy to copy and ActionParam the name of the copy. A refusal here happens
        // inside the transaction, which the destructor then ends unsaved.
        const auto copy = filterName(
            request, request.requiredText(ZORVANT_IPFILTERPOLICYCFG_ACTIONPARAM_ID, "Missing destination name."));
        const int code = ipfPolicyClone(copy.c_str(), name.c_str());
        // Must precede checkFilter, which would refuse this code. Nothing has changed, so the
        // transaction is left to the destructor without a save.
        if (code == IPF_NOTHING_TO_CLONE)
            return success();
        checkFilter(request, code, "ipfPolicyClone");
        // The copy is what changed, so its name is saved and not that of the source.
        transaction.save(copy.c_str());
    } else if (matchesWord(action, "activate", Match::AnyCase) &&
               !find(*instance, ZORVANT_IPFILTERPOLICYCFG_ACTIONPARAM_ID)) {
        checkFilter(request, ipfPolicyActivate(name.c_str()), "ipfPolicyActivate");
        transaction.save(nullptr);
    } else {
        // Reached by an unknown action, and also by "activate" with an ActionParam, which that
        // action does not take.
        request.refuse(MOX_FAILED, "Invalid or extra input property");
    }
    return success();
}

MOX_Result mox::mox_CreateIPFilterPolicyCfgInstance(MOX_Session* session, MOX_Instance* instance,
                                                    const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const std::lock_guard lock(ipfpcfg_rwlock);
    requireControl(request, targetWwn);
    refuseOtherProperties(request, {IPFILTERPOLICYCFG_NAME, IPFILTERPOLICYCFG_TYPE});
    const auto name = mox_getPolicyName(request);
    // Read before the transaction begins; the case of the letters does not matter, so "ipv4" is
    // accepted for "IPv4".
    const int version = requestedVersion(request, Match::AnyCase);

    FilterTransaction transaction(request);
    checkFilter(request, ipfPolicyCreate(name.c_str(), version), "ipfPolicyCreate");
    transaction.save(name.c_str());
    return success();
}

MOX_Result mox::mox_DeleteIPFilterPolicyCfgInstance(MOX_Session* session, MOX_Instance* instance,
                                                    const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const std::lock_guard lock(ipfpcfg_rwlock);
    requireControl(request, targetWwn);
    refuseOtherProperties(request, {IPFILTERPOLICYCFG_NAME});
    const auto name = mox_getPolicyName(request);

    FilterTransaction transaction(request);
    checkFilter(request, ipfPolicyDelete(name.c_str()), "ipfPolicyDelete");
    // The policy is gone by now, so there is no name to save under.
    transaction.save(nullptr);
    return success();
}

MOX_Result mox::mox_GetIPFilterRuleCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = mox_getPolicyName(request);
    const int number = mox_getRuleNo(request);
    const IpfPolicy record = readPolicy(request, name);
    std::vector<IpfRule> rules;
    // Skips the library call for a number that cannot exist. With 3 rules, number 4 leaves the
    // list empty, and the next check refuses it.
    if (number >= 1 && number <= record.ruleCount)
        checkFilter(request, readRules(record, rules), "ipfPolicyRuleGet");
    // Compares with the rules actually received, because readRules can return fewer than
    // ruleCount; without this the index below could pass the end.
    if (number < 1 || number > std::ssize(rules))
        request.refuse(securityError(-1, "Incorrect rule number specified"));
    mox_GetIPFilterRules(*instance, name.c_str(), rules[number - 1], number - 1);
    return success();
}

MOX_Result mox::mox_EnumerateIPFilterRuleCfgInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                      MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    std::vector<IpfPolicy> records;
    if (const int code = readPolicies(records))
        return list.error(filterError(code, "ipfAllPolicyGet"), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& record : records) {
        std::vector<IpfRule> rules;
        // One policy whose rules cannot be read fails the whole enumeration, including the rules
        // already added for earlier policies.
        if (const int code = record.ruleCount > 0 ? readRules(record, rules) : 0)
            return list.error(filterError(code, "ipfPolicyRuleGet"), MOX_OP_ENUMERATE_INSTANCES);
        // Starts again at 0 for each policy, so rule numbers are unique only together with the
        // policy's name.
        for (size_t position = 0; position < rules.size(); ++position)
            mox_GetIPFilterRules(list.add(), record.name, rules[position], position);
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_CreateIPFilterRuleCfgInstance(MOX_Session* session, MOX_Instance* instance,
                                                  const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    requireControl(request, targetWwn);
    // Read before the change because keepRules needs the state, and because a policy that cannot
    // be read is refused before a transaction begins.
    const IpfPolicy record = readPolicy(request, mox_getPolicyName(request));
    const int number = mox_getRuleNo(request);
    const IpfRule rule = requestedRule(request);

    FilterTransaction transaction(request);
    checkFilter(request, addRule(record.name, number, rule), "ipfPolicyRuleAdd");
    keepRules(request, transaction, record);
    return success();
}

MOX_Result mox::mox_DeleteIPFilterRuleCfgInstance(MOX_Session* session, MOX_Instance* instance,
                                                  const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    requireControl(request, targetWwn);
    refuseOtherProperties(request, {IPFILTERRULECFG_NAME, IPFILTERRULECFG_RULENUMBER});
    const IpfPolicy record = readPolicy(request, mox_getPolicyName(request));
    const int number = mox_getRuleNo(request);

    FilterTransaction transaction(request);
    // The number goes to the library unchecked, and a code other than 0 refuses the request, so
    // the destructor ends the transaction without saving.
    checkFilter(request, ipfPolicyRuleDelete(record.name, number), "ipfPolicyRuleDelete");
    keepRules(request, transaction, record);
    return success();
}
