// The method ChassisDistribute, which sends the IP filter policies to the other chassis of a fabric.
#include <mox/distributed_chassis.h>

#include "platform/switch/wwn.h"
#include "platform/system/caller.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/security/distribution/classes.h"
#include "providers/security/distribution/distribution.h"
#include "tarix/ipfilter.h"
#include "tarix/ls.h"

using namespace mox;
using namespace mox::policy;

int32_t domain;
int32_t fid;
int32_t supportDist;
const char* chassisname;
char wwn[30];

namespace {

constexpr int highestFabricId = 128;

// The targets: some domains of this fabric, or all domains of the fabric with an id.
struct Destination {
    std::string domains;
    int64_t fabricId = 0;
};

constexpr char otherFailure[] = "chassisdistribute failed";

std::string readDomains(const ObjectRequest& request, const MOX_Property& given)
{
    for (const auto& entry : listedEntries(given)) {
        if (idOfEntry(entry) != "domain-id")
            refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);
        if (textOfEntry(entry) != "*" && !parseNumber(textOfEntry(entry)))
            request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    }
    if (!areDestinations(given))
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    return joinList(listedTexts(given), ";");
}

Destination readDestination(const ObjectRequest& request, bool virtualFabrics)
{
    Destination destination;
    for (const auto& given : request.instance.properties) {
        switch (given->id->index) {
        case CHASSISDISTRIBUTE_POLICYTYPES:
            if (const auto types = mapsOf(*given);
                types.size() != 1 || idOfEntry(types[0]) != "type" || textOfEntry(types[0]) != "ipfilter")
                refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);
            break;
        case CHASSISDISTRIBUTE_DESTINATIONDOMAINS:
            if (virtualFabrics)
                refuseSaying(request, MOX_INVALID_PARAMETER, "domain option is available only in non-VF mode");
            destination.domains = readDomains(request, *given);
            break;
        case CHASSISDISTRIBUTE_VFID:
            if (!virtualFabrics)
                refuseSaying(request, MOX_INVALID_PARAMETER, "fid option is available only in VF mode");
            destination.fabricId = integerOf(*given);
            break;
        }
    }
    if (!find(request.instance, ZORVANT_CHASSISDISTRIBUTE_POLICYTYPES_ID))
        refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);
    return destination;
}

// Adds the domains of the destination. Returns the logical switch in whose fabric they are, or -1 for the current one.
int addDomains(const ObjectRequest& request, const Destination& destination, Distribution& distribution)
{
    constexpr int noSwitch = 255;
    const uint8_t flags = flagByte(*request.session);
    if (destination.fabricId != 0) {
        if (destination.fabricId < 1 || destination.fabricId > highestFabricId)
            request.refuse(securityError(MOX_INVALID_PARAMETER, "Invalid FID"));
        const int logicalSwitch = ls_mgr_get_ls_id(destination.fabricId);
        if (logicalSwitch < 0 || logicalSwitch == noSwitch)
            request.refuse(securityError(ACL_NO_SUCH_FABRIC, "Specified FID doesn't exist"));
        if (const int code = fddprocessfiddomains(logicalSwitch, &distribution, flags))
            request.refuse(aclError(code, otherFailure));
        return logicalSwitch;
    }
    const int code =
        destination.domains.empty() ? 0 : fddprocessdistdomains(destination.domains.c_str(), &distribution, flags);
    if (code == ACL_NO_CAPABLE_DOMAIN)
        request.refuse(securityError(code, "All domains in the fabric do not support policy distribution."));
    if (code == ACL_NO_MEMORY)
        request.refuse(securityError(code, "Internal Error"));
    if (code < 0)
        request.refuse(aclError(code, otherFailure));
    return -1;
}

// The chassis of the fabric. The capabilities of those that cannot take the present policies are set to 0.
std::vector<DistChassis> chassisOf(const ObjectRequest& request, int fabricId, const Distribution& distribution)
{
    DistChassis* entries = nullptr;
    const int code = fddGetFabInfo(&entries, fabricId, &distribution);
    const Allocated<DistChassis> owner(entries);
    if (code != 0 || !entries)
        request.refuse(
            securityError(code != 0 ? code : -1, "Fabric Information is not available right now. Please try later"));
    std::vector<DistChassis> all(entries, entries + distribution.listedDomains().size());

    int state = -1;
    if (ipfRuleForwardCheck(&state, IPF_ALL_POLICIES) == 0 && state == IPF_HAS_FORWARD_RULES)
        for (auto& chassis : all)
            if (!(chassis.capabilities & DistChassis::FORWARD_RULES))
                chassis.capabilities = 0;
    return all;
}

std::vector<DistChassis> distribute(const ObjectRequest& request, bool virtualFabrics)
{
    if (inAccessGatewayMode()) {
        constexpr char notHere[] = "ChassisDistribute Not supported in AG mode";
        refuseSaying(request, MOX_NOT_SUPPORTED, notHere);
    }
    const auto destination = readDestination(request, virtualFabrics);
    if (fddGetDBType("IPFILTER") != DIST_IP_FILTERS)
        request.refuse(aclError(ACL_NOT_OF_CHASSIS, otherFailure));

    Distribution wanted;
    wanted.databases[wanted.databaseCount++] = DIST_IP_FILTERS;
    const int logicalSwitch = addDomains(request, destination, wanted);
    if (const int code = fddprocesschassisAcceptDist(&wanted, logicalSwitch, flagByte(*request.session)))
        request.refuse(aclError(code, otherFailure));
    if (wanted.listedDatabases().empty() || wanted.listedDomains().empty())
        refuseSaying(request, MOX_INVALID_PARAMETER, invalidInput);

    auto all = chassisOf(request, destination.fabricId, wanted);
    DistRequest sent{};
    for (const int32_t database : wanted.listedDatabases())
        sent.databases[sent.databaseCount++] = database;
    for (const auto& chassis : all)
        if (chassis.capabilities != 0)
            sent.domains[sent.domainCount++] = chassis.domain;
    if (const int code = withCaller([&] { return chassisDistribute(&sent, logicalSwitch); }))
        request.refuse(
            securityError(code, format("ChassisDistribute operation failed. %s", textOr(aclMapError(code), ""))));
    return all;
}

void fillStatus(MOX_Instance& status, const DistChassis& chassis, bool virtualFabrics)
{
    static char name[sizeof chassis.name + 1];
    copyText(name, textOfField(chassis.name));
    chassisname = name;
    copyText(wwn, wwnText(chassis.wwn));
    domain = chassis.domain;
    fid = chassis.fabricId;
    supportDist = chassis.capabilities != 0;

    setIfAsked(status, ZORVANT_CHASSISDISTRIBUTESTATUS_CHASSISWWN_ID, wwn);
    setIfAsked(status, ZORVANT_CHASSISDISTRIBUTESTATUS_DOMAINID_ID, domain);
    setIfAsked(status, ZORVANT_CHASSISDISTRIBUTESTATUS_CHASSISNAME_ID, chassisname);
    setIfAsked(status, ZORVANT_CHASSISDISTRIBUTESTATUS_VFID_ID, fid,
               virtualFabrics && fid >= 1 && fid <= highestFabricId);
    setIfAsked(status, ZORVANT_CHASSISDISTRIBUTESTATUS_CHASSISDISTRIBUTESUPPORTED_ID, supportDist);
}

} // namespace

MOX_Result mox::mox_ChassisDistributeSecurityPolicy(MOX_Session* session, const uint8_t* targetWwn,
                                                    MOX_Operation* operation)
{
    constexpr MethodObjects inputs{.className = "Zorvant_ChassisDistribute",
                                   .match = Match::Exact,
                                   .foreignText = "Not an instance of Zorvant_ChassisDistribute class",
                                   .foreignOpcode = MOX_OP_EXTRINSIC,
                                   .ifNull = IfNull::Stop,
                                   .opcode = MOX_OP_SET};
    const bool virtualFabrics = VF_ENABLED();
    InstanceList results;
    const auto [allSent, result] = serveInputs(session, operation, inputs, [&](const ObjectRequest& request) {
        for (const auto& chassis : distribute(request, virtualFabrics)) {
            auto status = newObject(session, targetWwn, ZORVANT_CHASSISDISTRIBUTESTATUS_ID);
            check(MOX_AddAllProperties(session, status.get()));
            fillStatus(*status, chassis, virtualFabrics);
            results.add(std::move(status));
        }
    });
    if (allSent && results.size() > 0)
        addResults(*operation, results.release());
    return result;
}
