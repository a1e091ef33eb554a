// The access control policies and their members, for REST clients.
#include "core/kit/enumeration.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/common/flag_answer.h"
#include "providers/security/acl/classes.h"
#include "providers/security/acl/store.h"
#include "providers/security/fabric_members.h"
#include "providers/security/policy_requests.h"

using namespace mox;
using namespace mox::policy;

namespace {

StoredPolicies mox_GetPolicies(std::initializer_list<AclDatabase> databases)
{
    const DatabaseAccess access(DatabaseAccess::Policies);
    StoredPolicies policies;
    for (const auto database : databases)
        policies.read(database);
    return policies;
}

// Lists the switches of the SCC or FCS policy. Both classes have properties of the same names; only those of the FCS
// policy have the last two.
MOX_Result listSwitches(MOX_Session* session, ListBuilder list, AclDatabase database, const char* name)
{
    const auto policies = mox_GetPolicies({database});
    if (policies.code != 0)
        return list.error(policies.error(), MOX_OP_ENUMERATE_INSTANCES);
    const auto* found = policies.named(name);
    for (const auto& member : found ? found->members() : std::vector<std::string>{}) {
        const Wwn wwn = wwnOfMember(member);
        const int domain = domainOf(wwn);
        auto& row = list.add();
        setIfAsked(row, ZORVANT_SECURITYACTIVEFCS_SWITCHWWN_ID, member);
        setIfAsked(row, ZORVANT_SECURITYACTIVEFCS_DOMAINID_ID, std::max(domain, 0),
                   domain > 0 || isRestSession(session));
        setIfAsked(row, ZORVANT_SECURITYACTIVEFCS_SWITCHNAME_ID, nameOfDomain(domain).value_or("Unknown"));
        PropertyGet get(session, row, MOX_OP_ENUMERATE_INSTANCES);
        if ((get.property = find(row, ZORVANT_SECURITYACTIVEFCS_ISFCSPRIMARY_ID)))
            showFlag(get, secIsSwitchPrimary(wwn.data()), "The primary FCS switch could not be read");
        setIfAsked(row, ZORVANT_SECURITYACTIVEFCS_FCSPOSITION_ID, list.size());
    }
    return list.finish(IfNone::NullList);
}

// The ports in a text such as "1,2,3)", but no more than the switch has. "*", a range or "slot/port" stays a text,
// since as a number it would show another port.
std::vector<MapEntry> portsIn(std::string_view text)
{
    constexpr size_t longestPort = 7;
    const size_t most = switchRecord() ? switchRecord()->userPorts : 0;
    std::vector<MapEntry> ports;
    for (const auto& port : splitList(text.substr(0, text.find(')'))))
        if (ports.size() < most)
            ports.push_back({"port", port.substr(0, longestPort),
                             parseNumber<uint32_t>(port) ? mox_ptype_uint32 : mox_ptype_string});
    return ports;
}

// A member is a WWN. Ports may follow that of a switch, in parentheses.
void fillDccMember(const MOX_Session& session, MOX_Instance& row, const std::string& policyName,
                   std::string_view member)
{
    constexpr size_t longestWwn = 31;
    const size_t open = member.find('(');
    const bool hasPorts = open != member.npos;
    const std::string wwn(member.substr(0, std::min(open, longestWwn)));
    int domain = domainOf(wwnOfMember(wwn));
    auto name = domain > 0 ? nameOfDomain(domain) : std::nullopt;
    if (hasPorts && !name) {
        name = "Unknown";
        domain = isRestSession(session) ? 0 : domain;
    }

    setIfAsked(row, ZORVANT_SECURITYACTIVEDCC_POLICYNAME_ID, policyName);
    setIfAsked(row, ZORVANT_SECURITYACTIVEDCC_WWN_ID, wwn == "EMPTY" ? "" : wwn);
    setIfAsked(row, ZORVANT_SECURITYACTIVEDCC_MEMBERTYPE_ID, name ? "switch" : "device");
    setIfAsked(row, ZORVANT_SECURITYACTIVEDCC_DOMAINID_ID, domain,
               domain > 0 || (domain == 0 && isRestSession(session)));
    setIfAsked(row, ZORVANT_SECURITYACTIVEDCC_SWITCHNAME_ID, name.value_or(""), name && !name->empty());
    if (hasPorts)
        setIfAsked(row, ZORVANT_SECURITYACTIVEDCC_PORTS_ID, portsIn(member.substr(open + 1)));
    else
        leaveOut(row, ZORVANT_SECURITYACTIVEDCC_PORTS_ID);
}

MOX_Result listDccMembers(MOX_Session* session, const MOX_ClassId& id, const uint8_t* targetWwn, MOX_InstanceList* out,
                          AclDatabase database)
{
    ListBuilder none(session, &id, targetWwn, out);
    const auto policies = mox_GetPolicies({database});
    if (policies.code != 0)
        return none.error(policies.error(), MOX_OP_ENUMERATE_INSTANCES);
    RowWriter rows(session, targetWwn, id, out);
    for (const auto& stored : policies.all) {
        if (!contains(stored.name, dccPolicy))
            continue;
        for (const auto& member : stored.members()) {
            fillDccMember(*session, rows.next(), stored.name, member);
            rows.write();
        }
    }
    rows.finish();
    return success();
}

void fillSizes(const ObjectRequest& request)
{
    auto& object = request.instance;
    int32_t defined = 0, active = 0, maximum = 0;
    if (const int code = aclGetPolicySize(&defined, &active, &maximum); code < 0)
        request.refuse(aclError(code, "aclGetPolicySize call failed"));
    setIfAsked(object, ZORVANT_SECURITYPOLICYSIZE_DEFINESIZE_ID, defined);
    setIfAsked(object, ZORVANT_SECURITYPOLICYSIZE_ACTIVESIZE_ID, active);
    setIfAsked(object, ZORVANT_SECURITYPOLICYSIZE_MAXSIZE_ID, maximum);
}

} // namespace

MOX_Result mox::mox_EnumerateSecPolicy(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                       MOX_InstanceList* out)
{
    ListBuilder none(session, id, targetWwn, out);
    const auto policies = mox_GetPolicies({ACL_DEFINED, ACL_ACTIVE});
    if (policies.code != 0)
        return none.error(policies.error(), MOX_OP_ENUMERATE_INSTANCES);
    RowWriter rows(session, targetWwn, ZORVANT_SECURITYPOLICY_ID, out);
    for (const auto& stored : policies.all) {
        auto& row = rows.next();
        setIfAsked(row, ZORVANT_SECURITYPOLICY_POLICYNAME_ID, stored.name);
        setIfAsked(row, ZORVANT_SECURITYPOLICY_POLICYACTIVATED_ID, stored.database == ACL_ACTIVE);
        rows.write();
    }
    rows.finish();
    return success();
}

MOX_Result mox::mox_EnumerateSecDefinedSCC(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    return listSwitches(session, {session, id, targetWwn, out}, ACL_DEFINED, sccPolicy);
}

MOX_Result mox::mox_EnumerateSecActiveSCC(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                          MOX_InstanceList* out)
{
    return listSwitches(session, {session, id, targetWwn, out}, ACL_ACTIVE, sccPolicy);
}

MOX_Result mox::mox_EnumerateSecDefinedFCS(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    return listSwitches(session, {session, id, targetWwn, out}, ACL_DEFINED, fcsPolicy);
}

MOX_Result mox::mox_EnumerateSecActiveFCS(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                          MOX_InstanceList* out)
{
    return listSwitches(session, {session, id, targetWwn, out}, ACL_ACTIVE, fcsPolicy);
}

MOX_Result mox::mox_EnumerateSecDefinedDCC(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    return listDccMembers(session, ZORVANT_SECURITYDEFINEDDCC_ID, targetWwn, out, ACL_DEFINED);
}

MOX_Result mox::mox_EnumerateSecActiveDCC(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                          MOX_InstanceList* out)
{
    return listDccMembers(session, ZORVANT_SECURITYACTIVEDCC_ID, targetWwn, out, ACL_ACTIVE);
}

MOX_Result mox::mox_EnumeratePolicySize(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                        MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        fillSizes({session, object, MOX_OP_ENUMERATE_INSTANCES});
    });
}

MOX_Result mox::mox_GetSecurityPolicySizeInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    fillSizes({session, *instance, MOX_OP_GET});
    return success();
}
