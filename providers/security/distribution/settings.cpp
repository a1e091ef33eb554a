// Which databases the switch accepts from others, and the fabric-wide consistency policy.
#include "core/kit/enumeration.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/text/comma_lists.h"
#include "providers/security/distribution/classes.h"
#include "providers/security/distribution/distribution.h"
#include "tarix/config.h"
#include "tarix/roles.h"

using namespace mox;
using namespace mox::policy;

namespace {

// Indexed like the class's properties.
constexpr Word<> databases[] = {{"scc", DIST_SCC},
                                {"dcc", DIST_DCC},
                                {"pwd", DIST_PASSWORDS},
                                {"fcs", DIST_FCS},
                                {"auth", DIST_AUTHENTICATION},
                                {"ipfilter", DIST_IP_FILTERS}};
constexpr Word<> permissions[] = {{"accept", 1}, {"reject", 0}};

std::vector<MapEntry> fabricWidePolicies()
{
    const auto stored = readFabricWidePolicy();
    if (!stored)
        return {{"policy", "Config Get Fails for fabwidecfg..."}};
    std::vector<MapEntry> entries;
    for (const auto& entry : splitList(*stored, ";")) {
        const auto known = std::ranges::find_if(
            fabricWideEntries, [&](const auto& row) { return matchesWord(entry, row.value, Match::AnyCase); });
        if (entries.size() < lastDistributedDatabase)
            entries.push_back({"policy", known != std::end(fabricWideEntries) ? known->word : ""});
    }
    return entries;
}

void mox_getPolicyDistCfg(MOX_Session* session, MOX_Instance& object, bool isGateway)
{
    const DatabaseAccess access(DatabaseAccess::DistributionSettings);
    for (const auto& asked : object.properties) {
        const int32_t index = asked->id->index;
        if (index < 0 || index > POLICYDISTRIBUTECONFIG_FABRICWIDEPOLICIES)
            continue;
        if (isGateway && index != POLICYDISTRIBUTECONFIG_PASSWORDDISTRIBUTEPERMISSION)
            addOperationError(session, object, MOX_OP_SET,
                              libraryError(MOX_INVALID_PARAMETER, "Not supported in AG mode"));
        else if (index == POLICYDISTRIBUTECONFIG_FABRICWIDEPOLICIES)
            setMaps(*asked, fabricWidePolicies());
        else if (const char* permission = wordOfValue(permissions, acceptDist(databases[index].value)))
            setText(*asked, permission);
    }
}

int fabwideDoconfigureDist(const std::vector<const char*>& names, int accept)
{
    const auto hasSetting = [](std::string_view key) { return key != "none"; };
    const auto keys = std::span(aclDBTypeToAccCfgName).subspan(1);
    if (std::ssize(names) > std::ranges::count_if(keys, hasSetting))
        return ACL_BAD_VALUE;
    return withCaller([&] { return fddConfigureDist(names.data(), names.size(), accept); });
}

const char* problemOf(int code)
{
    switch (code) {
    case 0:
    case ACL_UNCHANGED:
        return nullptr;
    case ACL_CONFIGURATION_FAILED:
        return "Set Config Failed.\n";
    case ACL_BAD_VALUE:
        return "Error: Invalid values entered";
    case ACL_DATABASE_FULL:
    case ACL_TOO_MANY_MEMBERS:
        return "The security database is too large to fit in flash or policy member limit for the policy reached.\n";
    case ACL_HELD_FABRIC_WIDE:
        return "Error: A Policy is set in fabwidecfg\nHence cannot set it to REJECT\n";
    default:
        return "Error returned";
    }
}

// ---- The method FabricWidePolicyDistribute

struct RequestedPolicy {
    std::vector<std::string> entries; // as they are stored
    bool isValid = true;
};

RequestedPolicy readPolicy(const ObjectRequest& request, const MOX_Property& given)
{
    // An empty list clears the policy, so an empty list of anything but types is refused.
    const auto firstId = mapsOf(given).empty() ? "" : idOfEntry(mapsOf(given)[0]);
    if (isEmptyList(given) && !firstId.empty() && firstId != "type")
        refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);

    RequestedPolicy requested;
    bool clears = false;
    for (const auto& entry : listedEntries(given)) {
        if (idOfEntry(entry) != "type")
            refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);
        const bool isClear = textOfEntry(entry) == "clear";
        if (clears || (isClear && !requested.entries.empty()))
            request.refuse(MOX_INVALID_PARAMETER, "\"clear\" cannot be combined with policies");
        if (isClear)
            clears = true;
        else if (const auto stored = valueOfWord(fabricWideEntries, textOfEntry(entry)))
            requested.entries.push_back(*stored);
        else
            requested.isValid = false;
    }
    return requested;
}

void setFabricWide(const ObjectRequest& request)
{
    const auto* given = find(request.instance, ZORVANT_FABRICWIDEPOLICYDISTRIBUTE_POLICYTYPE_ID);
    const auto requested = given ? readPolicy(request, *given) : RequestedPolicy{};
    requirePrimaryServer(request);
    if (!requested.isValid)
        refuseSaying(request, MOX_INVALID_PARAMETER,
                     "Invalid input parameters, Enter a valid format [e.g : strict-scc]");
    if (!given)
        refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);

    const auto text = joinListWithin(requested.entries, longestPolicyList - 1, ";");
    const int code =
        text ? withCaller([&] { return fddSetFabwide(withoutSpaces(*text).c_str()); }) : ACL_BAD_FABRIC_WIDE;
    if (code == ACL_BAD_FABRIC_WIDE)
        request.refuse(securityError(
            code, "The Valid Policies are : strict/tolerant-scc/dcc/fcs. Please enter a policy only once. The "
                  "Valid Strict Indicator is 'strict'"));
    if (code != 0 && code != ACL_NOT_PRIMARY)
        refuseSaying(request, securityError(code, textOr(fddMapFabwide(code), "Error returned")), "Error returned");
}

} // namespace

std::optional<std::string> mox::policy::readFabricWidePolicy()
{
    ConfigString stored{};
    if (configGet(fabricWidePolicyKey, CONFIG_STRING, &stored) != 0)
        return std::nullopt;
    const Allocated<char> text(stored.text);
    return std::string(orEmpty(text.get()));
}

MOX_Result mox::mox_GetPolicyDistCfgInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    mox_getPolicyDistCfg(session, *instance, inAccessGatewayMode());
    return success();
}

MOX_Result mox::mox_EnumeratePolicyDistCfgInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                    MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const bool isGateway = inAccessGatewayMode();
    auto& object = isGateway ? list.addBare() : list.add();
    property(session, object, ZORVANT_POLICYDISTRIBUTECONFIG_PASSWORDDISTRIBUTEPERMISSION_ID);
    mox_getPolicyDistCfg(session, object, isGateway);
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_SetPolicyDistCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const ChildSection children;
    if (const int code = withCaller([] { return rbac_init(RBAC_OF_LIBRARY); }))
        refuseSaying(request, securityError(code, "rbac_init failed"), "rbac_init failed.");

    const bool isGateway = inAccessGatewayMode();
    std::vector<const char*> names[2]; // to reject, to accept
    bool isValid = true;
    for (const auto& given : instance->properties) {
        const int32_t index = given->id->index;
        if (index < 0 || index >= std::ssize(databases))
            continue;
        if (isGateway && databases[index].value != DIST_PASSWORDS)
            refuseSaying(request, MOX_INVALID_PARAMETER, "Invalid attribute in the request");
        if (const auto accept = valueOfWord(permissions, textOf(*given)))
            names[*accept].push_back(databases[index].word);
        else
            isValid = false;
    }
    requirePrimaryServer(request);
    if (!isValid)
        refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);

    for (const int accept : {1, 0}) {
        const int code = names[accept].empty() ? 0 : fabwideDoconfigureDist(names[accept], accept);
        if (const char* problem = problemOf(code))
            request.reportOperation(securityError(code, problem));
    }
    return success();
}

MOX_Result mox::mox_FabricWidePolicyDistribute(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    constexpr MethodObjects inputs{.className = "Zorvant_FabricWidePolicyDistribute",
                                   .foreignText = "Not an instance of Zorvant_FabricWidePolicyDistribute class",
                                   .foreignOpcode = MOX_OP_EXTRINSIC,
                                   .ifNull = IfNull::Stop,
                                   .opcode = MOX_OP_SET};
    return serveInputs(session, operation, inputs, setFabricWide).result;
}
