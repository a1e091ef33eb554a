// IP filter policies and rules for clients that do not use REST. Changes stay pending until the client saves or commits
// them.
#include <netdb.h>
#include <netinet/in.h>

#include <mox/async.h>
#include <mox/classes/operations_status.h>

#include "core/kit/enumeration.h"
#include "platform/switch/switch_records.h"
#include "platform/text/numbers.h"
#include "providers/security/ipfilter/classes.h"
#include "providers/security/ipfilter/filters.h"

using namespace mox;
using namespace mox::policy;

namespace {

// ---- Policies

void mox_fillIpfPolicyInstance(MOX_Instance& object, const IpfPolicy& record)
{
    constexpr Word<> states[] = {{"Defined", 0}, {"Active", IPF_ACTIVE}};
    setIfAsked(object, ZORVANT_IPFILTERPOLICY_NAME_ID, record.name);
    if (const char* version = wordOfValue(ipVersions, record.version))
        setIfAsked(object, ZORVANT_IPFILTERPOLICY_TYPE_ID, version);
    setIfAsked(object, ZORVANT_IPFILTERPOLICY_STATUS_ID, wordOfValue(states, record.state & ~IPF_DEFAULT, "Unknown"));
    setIfAsked(object, ZORVANT_IPFILTERPOLICY_ISREADONLY_ID, (record.state & ~IPF_ACTIVE) == IPF_DEFAULT);
}

MOX_Result mox_EnumerateIPFilterPolicies(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out,
                                         bool keysOnly)
{
    ListBuilder list(session, id, out);
    std::vector<IpfPolicy> records;
    if (const int code = readPolicies(records))
        return list.error(filterError(code, "ipfAllPolicyGet"), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& record : records) {
        if (keysOnly)
            set(session, list.addBare(), ZORVANT_IPFILTERPOLICY_NAME_ID, record.name);
        else
            mox_fillIpfPolicyInstance(list.add(), record);
    }
    return list.finish(IfNone::NoEntries);
}

void mox_cloneIPFilterPolicy(const ObjectRequest& request, const std::string& source)
{
    const auto* parameters = find(request.instance, ZORVANT_IPFILTERPOLICY_ACTIONPARAM_ID);
    if (!parameters || mapsOf(*parameters).size() != 1)
        request.refuse(MOX_FAILED, "Invalid number of valuemap elements or actionparam missing");
    const auto& entry = mapsOf(*parameters)[0];
    if (!beginsWith(idOfEntry(entry), "polName"))
        request.refuse(MOX_FAILED, "Invalid mapid in ActionParam for clone operation");
    const auto copy = filterName(request, textOfEntry(entry));
    checkFilter(request, ipfPolicyClone(copy.c_str(), source.c_str()), "ipfPolicyClone");
}

// Commits the IP filter transaction that the daemon holds for the caller.
MOX_Result mox_CommitTxn(MOX_Session* session)
{
    const Wwn own = switchWwn();
    const auto transaction = newObject(session, own.data(), ZORVANT_TXN_ID);
    MOX_ActiveTxn active{};
    MOX_AsyncRecord question{};
    int32_t id = 0;
    if (mox_getActiveTxn(MOX_IPF_TXN, &active) != 0)
        return failure(MOX_OBJECT_NOT_FOUND, "Txn Id not found");
    question.txnType = MOX_IPF_TXN;
    question.activeTxnId = active.id;
    if (mox_getTxnIdFromPid(session, &question, &id) < 0 || id <= 0)
        return failure(MOX_OBJECT_NOT_FOUND, "Txn Id not found");

    set(session, *transaction, ZORVANT_TXN_ID_ID, id);
    set(session, *transaction, ZORVANT_TXN_ACTION_ID, "COMMIT");
    const auto result = MOX_SetInstance(session, transaction.get(), own.data());
    for (const auto* half : {&transaction->operationError->library, &transaction->operationError->platform})
        if (half->rc != 0)
            return failure(half->rc, half->desc);
    return result;
}

// ---- Rules

void requireRules(const ObjectRequest& request, const MOX_ClassId& association)
{
    if (!beginsWith(association.name, "RulesInPolicy"))
        request.refuse(MOX_NOT_SUPPORTED, "Operation not supported");
}

std::string serviceAt(uint16_t port, const char* protocol)
{
    constexpr size_t longestName = 32;
    servent entry;
    servent* found = nullptr;
    char texts[1024];
    getservbyport_r(htons(port), protocol, &entry, texts, sizeof texts, &found);
    return found ? std::string(found->s_name).substr(0, longestName) : "";
}

std::optional<uint16_t> portOfService(const std::string& name)
{
    // Numbers are not left to the resolver, which would cut them to 16 bits.
    if (std::ranges::none_of(name, [](unsigned char c) { return isalpha(c); }))
        return parseNumber<uint16_t>(name);
    addrinfo wanted{};
    wanted.ai_flags = AI_PASSIVE;
    wanted.ai_family = AF_UNSPEC;
    addrinfo* found = nullptr;
    if (getaddrinfo(nullptr, name.c_str(), &wanted, &found) != 0)
        return std::nullopt;
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> owner(found, freeaddrinfo);
    if (found->ai_family == AF_INET)
        return ntohs(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_port);
    if (found->ai_family == AF_INET6)
        return ntohs(reinterpret_cast<const sockaddr_in6*>(found->ai_addr)->sin6_port);
    return std::nullopt;
}

void mox_CreateFillIPFilterRuleObject(MOX_Instance& object, const IpfRule& rule, size_t position)
{
    constexpr Word<> permissions[] = {{"Accept", IPF_PERMIT}, {"Drop", IPF_DENY}, {"Reject", IPF_REJECT}};
    const bool isRange = rule.firstPort != rule.lastPort;
    std::vector<MapEntry> ports{{"port", std::to_string(rule.firstPort)}};
    if (isRange)
        ports.push_back({"port", std::to_string(rule.lastPort)});

    setIfAsked(object, ZORVANT_IPFILTERRULE_RULENUMBER_ID, position + 1);
    setIfAsked(object, ZORVANT_IPFILTERRULE_SOURCEIP_ID, rule.source);
    setIfAsked(object, ZORVANT_IPFILTERRULE_DESTPORT_ID, ports);
    if (auto* service = find(object, ZORVANT_IPFILTERRULE_DESTSERVICE_ID))
        setMap(*service, {"service", isRange ? "" : serviceAt(rule.firstPort, protocolOf(rule))});
    setIfAsked(object, ZORVANT_IPFILTERRULE_PROTOCOL_ID, protocolOf(rule));
    setIfAsked(object, ZORVANT_IPFILTERRULE_PERMISSION_ID, wordOfValue(permissions, rule.action, "Log"));
    setIfAsked(object, ZORVANT_IPFILTERRULE_DESTINATIONIP_ID, rule.destination);
}

void readPorts(const ObjectRequest& request, std::span<const MOX_ValueMapEntry> entries, IpfRule& rule)
{
    const auto valid = [&](std::optional<uint16_t> port, const char* otherwise) {
        if (!port)
            request.refuse(MOX_FAILED, otherwise);
        return *port;
    };
    if (entries.empty() || entries.size() > 2)
        request.refuse(MOX_FAILED, "Invalid number of valuemap elements");
    if (entries.size() == 1 && beginsWith(idOfEntry(entries[0]), "service")) {
        rule.firstPort = rule.lastPort =
            valid(portOfService(std::string(textOfEntry(entries[0]))), "Failed to convert service name");
        return;
    }
    if (!beginsWith(idOfEntry(entries.back()), "port"))
        request.refuse(MOX_FAILED, "Invalid mapid for DestPort");
    constexpr char noPort[] = "Invalid Destination port. Please use a port from range(1-65535)";
    rule.firstPort = valid(parseNumber<uint16_t>(textOfEntry(entries.front())), noPort);
    rule.lastPort = valid(parseNumber<uint16_t>(textOfEntry(entries.back())), noPort);
}

// Reads a rule from a request. `number` changes only if the rule has a number.
IpfRule mox_ValidateIPFilterRuleInstance(const ObjectRequest& request, int& number)
{
    constexpr Word<> permissions[] = {{"accept", IPF_PERMIT}, {"drop", IPF_DENY}};
    constexpr char noPermission[] = "Invalid Permission Value. It should be Accept or Drop";
    constexpr char tooLong[] = "IP Address string exceeds the maximum length";

    IpfRule rule{};
    std::optional<int> action;
    for (const auto& given : request.instance.properties) {
        switch (given->id->index) {
        case IPFILTERRULE_RULENUMBER:
            if (integerOf(*given) < 1 || integerOf(*given) > IPF_MOST_RULES)
                request.refuse(MOX_FAILED, "Rule Number should lie beween 1 and 256.");
            number = integerOf(*given);
            break;
        case IPFILTERRULE_SOURCEIP:
            if (!given->value.string)
                request.refuse(MOX_FAILED, "The source IP should be present for the input type");
            copyAddress(request, rule.source, *given, tooLong);
            break;
        case IPFILTERRULE_DESTPORT:
            readPorts(request, mapsOf(*given), rule);
            break;
        case IPFILTERRULE_PROTOCOL:
            rule.protocol = wordOf(request, ipProtocols, *given, Match::LeadingAnyCase, "Invalid Protocol Value");
            break;
        case IPFILTERRULE_PERMISSION:
            action = wordOf(request, permissions, *given, Match::LeadingAnyCase, noPermission);
            break;
        case IPFILTERRULE_DESTINATIONIP:
            copyAddress(request, rule.destination, *given, tooLong);
            break;
        }
    }
    if (!action)
        request.refuse(MOX_FAILED, noPermission);
    rule.action = *action;
    return rule;
}

// The name of the policy whose rules are to change.
std::string policyToChange(const ObjectRequest& request, const uint8_t* targetWwn, const MOX_ClassId* association)
{
    requireControl(request, targetWwn);
    requireRules(request, *association);
    return readPolicy(request, mox_getPolicyName(request)).name;
}

} // namespace

MOX_Result mox::mox_GetIPFilterPolicyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    mox_fillIpfPolicyInstance(*instance, readPolicy(request, mox_getPolicyName(request)));
    return success();
}

MOX_Result mox::mox_EnumerateIPFilterPolicyInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                     MOX_InstanceList* out)
{
    return mox_EnumerateIPFilterPolicies(session, id, out, false);
}

MOX_Result mox::mox_EnumerateIPFilterPolicyInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                        MOX_InstanceList* out)
{
    return mox_EnumerateIPFilterPolicies(session, id, out, true);
}

MOX_Result mox::mox_CreateIPFilterPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    requireControl(request, targetWwn);
    const auto name = mox_getPolicyName(request);
    const int version = requestedVersion(request, Match::LeadingAnyCase);
    checkFilter(request, ipfPolicyCreate(name.c_str(), version), "ipfPolicyCreate");
    return success();
}

MOX_Result mox::mox_DeleteIPFilterPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    requireControl(request, targetWwn);
    checkFilter(request, ipfPolicyDelete(mox_getPolicyName(request).c_str()), "ipfPolicyDelete");
    return success();
}

MOX_Result mox::mox_SetIPFilterPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    requireControl(request, targetWwn);
    const auto name = mox_getPolicyName(request);
    const auto action = request.requiredText(ZORVANT_IPFILTERPOLICY_ACTION_ID, "Missing action property");

    if (beginsWith(action, "clone")) {
        mox_cloneIPFilterPolicy(request, name);
    } else if (beginsWith(action, "activate")) {
        checkFilter(request, ipfPolicyActivate(name.c_str()), "ipfPolicyActivate");
    } else if (beginsWith(action, "save")) {
        checkFilter(request, ipfPolicySave(beginsWith(action, "saveall") ? nullptr : name.c_str()), "ipfPolicySave");
    } else if (beginsWith(action, "commitAfterActivate")) {
        checkFilter(request, ipfPolicyActivate(name.c_str()), "ipfPolicyActivate");
        if (const auto result = mox_CommitTxn(session); failed(result))
            request.refuse(result.code, result.text);
    } else {
        request.refuse(MOX_FAILED, "Invalid value for action property");
    }
    return success();
}

MOX_Result mox::mox_EnumerateIPFilterPolicyAssociatedInstances(MOX_Session* session, const uint8_t*,
                                                               const MOX_ClassId* associated, MOX_Instance* instance,
                                                               MOX_InstanceList* out)
{
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES);
    ListBuilder list(session, &ZORVANT_IPFILTERRULE_ID, out);
    requireRules(request, *associated);
    std::vector<IpfRule> rules;
    checkFilter(request, readRules(readPolicy(request, mox_getPolicyName(request)), rules), "ipfPolicyRuleGet");
    for (size_t position = 0; position < rules.size(); ++position)
        mox_CreateFillIPFilterRuleObject(list.add(), rules[position], position);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_CreateIPFilterPolicyAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                            MOX_Instance* instance, const MOX_ClassId* associated,
                                                            MOX_InstanceList rules)
{
    constexpr int32_t opcode = MOX_OP_CREATE_ASSOCIATED_INSTANCES;
    const auto name = policyToChange({session, *instance, opcode}, targetWwn, associated);
    for (int number = 0; rules && *rules; ++rules) {
        const ObjectRequest request(session, **rules, opcode);
        const IpfRule rule = mox_ValidateIPFilterRuleInstance(request, number);
        checkFilter(request, addRule(name, number, rule), "ipfPolicyRuleAdd");
    }
    return success();
}

MOX_Result mox::mox_DeleteIPFilterPolicyAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                            MOX_Instance* instance, const MOX_ClassId* associated,
                                                            MOX_InstanceList rules)
{
    constexpr int32_t opcode = MOX_OP_DELETE_ASSOCIATED_INSTANCES;
    const auto name = policyToChange({session, *instance, opcode}, targetWwn, associated);
    std::vector<std::pair<int64_t, MOX_Instance*>> asked;
    for (; rules && *rules; ++rules) {
        const auto number = findInteger(**rules, ZORVANT_IPFILTERRULE_RULENUMBER_ID);
        if (!number)
            ObjectRequest(session, **rules, opcode).refuse(MOX_FAILED, "Missing RuleNumber property");
        asked.push_back({*number, *rules});
    }

    // Rules behind a deleted one move up, so the highest number is deleted first. A request that has a number twice
    // relies on that move, and keeps its order.
    auto downwards = asked;
    std::ranges::sort(downwards, std::greater{}, &std::pair<int64_t, MOX_Instance*>::first);
    const auto sameNumber = [](const auto& one, const auto& other) { return one.first == other.first; };
    if (std::ranges::adjacent_find(downwards, sameNumber) == downwards.end())
        asked = downwards;
    for (const auto& [number, rule] : asked)
        checkFilter({session, *rule, opcode}, ipfPolicyRuleDelete(name.c_str(), number), "ipfPolicyRuleDelete");
    return success();
}
