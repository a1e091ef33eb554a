// What a switch accepts from others, and what it sends to them.
#include <cstring>
#include <span>

#include "platform/big_endian.h"
#include "platform/text/comma_lists.h"
#include "tarix/config.h"
#include "tarix/ls.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/call.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/security/policies.h"
#include "tarix/standin/text.h"
#include "tarix/switch.h"

using namespace tarix;
using mox::splitList;

namespace {

// Fills a DistRequest with databases, domains and gateways, checks it against the receiving
// switches and copies the sender's active policies to them. The fddprocess functions build the
// request from semicolon lists, step by step, into the same structure; faultOfReceivers then
// judges it and send delivers it, whether it comes from a direct call or from a daemon message.
// Delivery only writes to the PolicyReceiver entries that the sending switch keeps by domain. The
// accept settings and the fabric-wide policy are kept in the current switch's config, and each is
// checked against the other before it changes.
const LogicalSwitch* switchOrCurrent(int number)
{
    return number < 0 ? currentSwitch() : findSwitch(number);
}

std::span<const int32_t> domainsOf(const DistRequest& request)
{
    // The count comes from the caller or from a message, so it is clamped before it becomes a
    // length: -1 gives an empty span, and a huge count stops at DIST_MOST_DOMAINS.
    return {request.domains, size_t(std::clamp<int>(request.domainCount, 0, DIST_MOST_DOMAINS))};
}

std::span<const int32_t> databasesOf(const DistRequest& request)
{
    return {request.databases, size_t(std::clamp<int>(request.databaseCount, 0, DIST_MOST_DATABASES))};
}

bool isDatabase(int database)
{
    // Index 0 of the name tables is no database. Code that indexes those tables relies on this
    // test having passed, as deliver does on the check in faultOfReceivers.
    return database >= 1 && database <= lastDistributedDatabase;
}

// ---- The fabric-wide policy

// Reads a fabric-wide policy: its databases, and whether each is held strictly. Returns nothing for an invalid text.
std::optional<std::map<int, bool>> parseFabricWide(std::string_view text)
{
    std::map<int, bool> held;
    for (const std::string& entry : splitList(text, ";")) {
        const bool strict = entry.ends_with(":S") || entry.ends_with(":s");
        // strict counts as 0 or 1, so the two characters of the suffix are cut only when present:
        // "SCC:S" is looked up as "SCC" and held strictly, while "SCC" stays whole.
        const int database = fddGetDBType(entry.substr(0, entry.size() - 2 * strict).c_str());
        // Only these three can be held fabric-wide. emplace refuses a database that is already in
        // the map, so "SCC;SCC:S" is invalid as a whole instead of the later entry winning.
        if ((database != DIST_SCC && database != DIST_DCC && database != DIST_FCS) ||
            !held.emplace(database, strict).second)
            return std::nullopt;
    }
    return held;
}

std::map<int, bool> heldFabricWide()
{
    if (!currentSwitch() || !currentSwitch()->config.contains(fabricWidePolicyKey))
        return {};
    // get_if gives null when the setting holds another type than a string. Such a value is read as
    // empty text, and a text that does not parse counts as holding nothing.
    const auto* text = std::get_if<std::string>(&currentSwitch()->config.at(fabricWidePolicyKey));
    return parseFabricWide(text ? *text : "").value_or(std::map<int, bool>{});
}

// ---- Destinations

void addDomain(DistRequest& request, int domain)
{
    // Keeps a domain once, even if it is named twice or both by name and through "*".
    if (!std::ranges::count(domainsOf(request), domain))
        request.domains[request.domainCount++] = domain;
}

int addAllDomains(DistRequest& request, const LogicalSwitch& from)
{
    for (const auto& [domain, other] : from.part<Fabric>().switches)
        if (other.reachable && from.enabled && !other.translates)
            addDomain(request, domain);
    // Judges the whole request, not just this call: domains added by earlier entries also make it
    // succeed.
    return request.domainCount > 0 ? 0 : ACL_NO_CAPABLE_DOMAIN;
}

// Adds the fabric's Access Gateways of that name or WWN to the request. Returns whether there are any.
bool addGateways(DistRequest& request, const std::string& name)
{
    const int before = request.gatewayCount;
    for (const KnownGateway& known : currentSwitch()->part<FabricGateways>().gateways) {
        // The name must match exactly, but the WWN matches in either case.
        const bool isNamed =
            name == "*" || name == known.name || strcasecmp(name.c_str(), wwnText(known.wwn.data()).c_str()) == 0;
        if (known.edge || !isNamed)
            continue;
        // The count is raised inside the size, so the block has room for the new record. realloc
        // needs gateways to be null or a block from malloc's family, and it may move the array, so
        // pointers to earlier records do not outlive this line.
        request.gateways =
            static_cast<DistGateway*>(realloc(request.gateways, ++request.gatewayCount * sizeof(DistGateway)));
        // Clearing the record first leaves the last byte of the name zero, which ends a name that
        // fills the field.
        DistGateway& added = request.gateways[request.gatewayCount - 1] = {};
        known.name.copy(added.name, sizeof added.name - 1);
        std::ranges::copy(known.wwn, added.wwn);
    }
    // Compared with the count at the start, so that gateways found for an earlier name do not hide
    // that this one matched nothing.
    return request.gatewayCount > before;
}

// ---- Sending

void deliver(int database, const AclPolicies& sender, PolicyReceiver& receiver)
{
    receiver.received.insert(database);
    // IP filters belong to the model and not to a logical switch, so the saved list is taken whole
    // instead of being picked from the sender's policies.
    if (database == DIST_IP_FILTERS)
        receiver.filters = model().part<IpFilters>().saved;
    // A policy belongs to the database whose name starts its own: DCC_A goes with DCC, and SCC_A
    // does not.
    const auto belongs = [&](const AclPolicy& each) { return each.name.starts_with(aclDBTypeToString[database]); };
    // The old policies of this database go first. Otherwise a second delivery would double them,
    // and a policy no longer active at the sender would stay with the receiver.
    std::erase_if(receiver.policies, belongs);
    std::ranges::copy_if(sender.active, std::back_inserter(receiver.policies), belongs);
}

int faultOfReceivers(const DistRequest& request, const LogicalSwitch* from)
{
    if (!from)
        return ACL_NO_SUCH_FABRIC;
    if (!std::ranges::all_of(databasesOf(request), isDatabase))
        return ACL_NO_SUCH_DATABASE;
    const auto& others = from->part<Fabric>().switches;
    for (const int domain : domainsOf(request)) {
        // The sender's own domain passes without being looked up among the other switches.
        if (domain == model().records.switches[from->number].domain)
            continue;
        if (!others.contains(domain) || !others.at(domain).reachable || !from->enabled)
            return ACL_UNREACHABLE;
        // Indexing creates a receiver for a domain not seen before. Its rejected set is empty, so
        // it accepts all databases.
        for (const int database : databasesOf(request))
            if (from->part<AclPolicies>().receivers[domain].rejected.contains(database))
                return ACL_NO_CAPABLE_DOMAIN;
    }
    return 0;
}

// Sends the databases to all of the domains, or to none if one of them cannot receive them.
int send(const DistRequest& request, const LogicalSwitch* from)
{
    if (const int code = faultOfReceivers(request, from))
        return code;
    AclPolicies& sender = from->part<AclPolicies>();
    // The sender's own domain passes the check above without having to be in switches, so
    // membership is tested again before delivery.
    for (const int domain : domainsOf(request))
        if (from->part<Fabric>().switches.contains(domain))
            for (const int database : databasesOf(request))
                deliver(database, sender, sender.receivers[domain]);
    return 0;
}

// The fields are read in the order of the message. Both arrays have a fixed size there, so all
// their slots are read whatever the counts say; domainsOf and databasesOf apply the counts later.
const DaemonAnswer answer("secdlr", DIST_MESSAGE, [](const IpcRequest& message) -> std::optional<std::string> {
    mox::RecordReader fields(message.data);
    DistRequest request{};
    request.domainCount = fields.i32();
    for (int32_t& domain : request.domains)
        domain = fields.i32();
    request.databaseCount = fields.i32();
    for (int32_t& database : request.databases)
        database = fields.i32();
    const uint32_t gatewayCount = fields.u32();
    auto gateways = fields.at(DIST_REQUEST_SIZE).records(DIST_GATEWAY_SIZE, gatewayCount);

    const int status = fields.ok() ? send(request, currentSwitch()) : ACL_BAD_VALUE;
    // Gateways are remembered only after a successful send. Status 0 also proves that there is a
    // current switch, because send fails on null.
    if (status == 0)
        for (auto& gateway : gateways)
            currentSwitch()->part<AclPolicies>().gatewaysWithPasswords.insert(gateway.skip(4).text(256));
    return mox::RecordWriter(DIST_REPLY_SIZE).i32(status).str();
});

} // namespace

// The index is the number of the database, here and in the next table, so both must keep the same
// order. An entry "none" there marks a database without an accept setting.
const char* const aclDBTypeToString[] = {"", "SCC", "DCC", "PWD", "FABWIDE", "FCS", "AUTH", "IPFILTER"};
const char* const aclDBTypeToAccCfgName[] = {"none", "fdd.accept.scc", "fdd.accept.dcc",  "fdd.accept.pwd",
                                             "none", "fdd.accept.fcs", "fdd.accept.auth", "fdd.accept.ipfilter"};

int fddGetDBType(const char* name)
{
    const Call call(__func__);
    // The position of the name is the result, in either case: "dcc" gives 2. After a failed call
    // the loop does not start.
    for (int database = 1; !call.fails && isDatabase(database); database++)
        if (strcasecmp(name, aclDBTypeToString[database]) == 0)
            return database;
    return call.fails ? call.code : ACL_NO_SUCH_DATABASE;
}

int acceptDist(int database)
{
    const Call call(__func__);
    if (call.fails || !isDatabase(database))
        return call.fails ? call.code : ACL_NO_SUCH_DATABASE;
    const char* key = aclDBTypeToAccCfgName[database];
    // Accepting is the default: only a stored 0 refuses, while a missing switch or key gives 1.
    // Errors are returned through the same int, so callers must compare with 1 and not test for
    // nonzero.
    return !currentSwitch() || !currentSwitch()->config.contains(key) ||
           currentSwitch()->config.at(key) != ConfigValue(0);
}

int fddConfigureDist(const char* const* names, int count, int accept)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Keys are collected first and set in a second loop, so an invalid name late in the list
    // leaves the configuration untouched.
    std::vector<const char*> keys;
    for (const char* name : std::span(names, count)) {
        const int database = fddGetDBType(name);
        if (!isDatabase(database) || strcmp(aclDBTypeToAccCfgName[database], "none") == 0)
            return ACL_BAD_VALUE;
        // A database held fabric-wide must stay accepted. fddSetFabwide keeps the other half of
        // this rule by refusing to hold one that is not accepted.
        if (!accept && heldFabricWide().contains(database))
            return ACL_HELD_FABRIC_WIDE;
        keys.push_back(aclDBTypeToAccCfgName[database]);
    }
    for (const char* key : keys)
        if (configSet(key, CONFIG_INT32, &accept) != 0)
            return ACL_CONFIGURATION_FAILED;
    return configUpdate() >= 0 ? 0 : ACL_CONFIGURATION_FAILED;
}

// Removes spaces only; tabs and line ends stay. The target needs room for the whole text and its
// terminator, in case there is no space in it.
void fddstripoffspaces(const char* text, char* stripped)
{
    *std::remove_copy(text, text + strlen(text), stripped, ' ') = '\0';
}

int fddSetFabwide(const char* policy)
{
    const Call call(__func__);
    const auto held = parseFabricWide(policy);
    if (call.fails || !held || !currentSwitch())
        return call.fails ? call.code : ACL_BAD_FABRIC_WIDE;
    for (const auto& [database, strict] : *held)
        if (acceptDist(database) != 1)
            return ACL_HELD_FABRIC_WIDE;
    // The text is stored as given, after it has parsed; heldFabricWide parses it again on each
    // use.
    currentSwitch()->config[fabricWidePolicyKey] = std::string(policy);
    return configUpdate() >= 0 ? 0 : ACL_CONFIGURATION_FAILED;
}

int fddFabwideCfgCheck(int database, int32_t* isHeld, int32_t* isStrict)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Without a policy the map is empty, so both results are 0 and the call still succeeds.
    const auto held = heldFabricWide();
    *isHeld = held.contains(database);
    *isStrict = *isHeld && held.at(database);
    return 0;
}

const char* fddMapFabwide(int code)
{
    return aclMapError(code);
}

int fddprocessdistpolicies(const char* names, DistRequest* request, uint8_t)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Names add to what the request already holds. An unknown name stops the loop, but the
    // databases before it stay in the request.
    for (const std::string& name : splitList(names, ";")) {
        const int database = fddGetDBType(name.c_str());
        if (!isDatabase(database))
            return ACL_NO_SUCH_DATABASE;
        if (!std::ranges::count(databasesOf(*request), database))
            request->databases[request->databaseCount++] = database;
    }
    return 0;
}

int fddprocessdistdomains(const char* destinations, DistRequest* request, uint8_t)
{
    const Call call(__func__);
    if (call.fails || !currentSwitch())
        return call.fails ? call.code : ACL_NO_SUCH_FABRIC;
    for (const std::string& name : splitList(destinations, ";")) {
        if (name == "*") {
            // Gateways are collected before the domains, so that "*" still succeeds in a fabric
            // that has gateways but no domain to send to.
            const bool hasGateways = addGateways(*request, name);
            if (const int code = addAllDomains(*request, *currentSwitch()); code != 0 && !hasGateways)
                return code;
        } else if (const auto domain = domainNamed(name); domain && domainReachable(*domain)) {
            // Naming the own domain is no error, but adds nothing.
            if (*domain != currentDomain())
                addDomain(*request, *domain);
        } else if (!addGateways(*request, name)) {
            // A domain that is known but unreachable is also tried as a gateway name before it
            // ends here.
            return ACL_UNREACHABLE;
        }
    }
    return 0;
}

int fddprocessfiddomains(int logicalSwitch, DistRequest* request, uint8_t)
{
    const Call call(__func__);
    const auto* from = findSwitch(logicalSwitch);
    return call.fails ? call.code : from ? addAllDomains(*request, *from) : ACL_NO_SUCH_FABRIC;
}

int fddIsdomCapable(int domain)
{
    const Call call(__func__);
    if (call.fails || !findDomain(domain) || !domainReachable(domain))
        return call.fails ? call.code : ACL_UNREACHABLE;
    // A domain without a receiver yet gets one with the default capabilities, which are not 0, and
    // so counts as capable unless it translates.
    return !findDomain(domain)->translates && currentSwitch()->part<AclPolicies>().receivers[domain].capabilities != 0;
}

int fdddomACLVersion(int domain)
{
    const Call call(__func__);
    if (call.fails || !findDomain(domain))
        return call.code;
    return currentSwitch()->part<AclPolicies>().receivers[domain].aclVersion;
}

int fddPolicyACLVersion(const DistRequest* request)
{
    // One database numbered DIST_FCS or higher raises the version to 2 for the whole request; an
    // empty request needs 1.
    return std::ranges::any_of(databasesOf(*request), [](int database) { return database >= DIST_FCS; }) ? 2 : 1;
}

int aclDistribute(const DistRequest* request)
{
    const Call call(__func__);
    return call.fails ? call.code : send(*request, currentSwitch());
}

int fddprocesschassisAcceptDist(DistRequest* request, int logicalSwitch, uint8_t)
{
    const Call call(__func__);
    // A dry run of chassisDistribute: the same check on the same switch, with nothing delivered. A
    // negative number means the current switch.
    return call.fails ? call.code : faultOfReceivers(*request, switchOrCurrent(logicalSwitch));
}

int fddGetFabInfo(DistChassis** out, int fabricId, const DistRequest* request)
{
    const Call call(__func__);
    const auto* from = fabricId == 0 ? currentSwitch() : findSwitch(ls_mgr_get_ls_id(fabricId));
    // The second test stops a failed call even if its code is 0, because from may be null then.
    if (const int code = call.fails ? call.code : faultOfReceivers(*request, from); code != 0 || call.fails)
        return code;
    // One entry more than there are domains, left zeroed as the end of the list: two domains give
    // three entries. The caller gets the array and must free it.
    auto* entry = *out = static_cast<DistChassis*>(calloc(domainsOf(*request).size() + 1, sizeof(DistChassis)));
    const auto& others = from->part<Fabric>().switches;
    for (const int domain : domainsOf(*request)) {
        *entry = {"", {}, from->fabricId, domain, {0xa5}, 0};
        // The own domain can be absent here; its entry then has no name and no WWN, only the
        // fabric and the domain.
        if (others.contains(domain)) {
            snprintf(entry->name, sizeof entry->name, "%s", others.at(domain).chassisName.c_str());
            std::ranges::copy(others.at(domain).chassisWwn, entry->wwn);
            entry->capabilities = from->part<AclPolicies>().receivers[domain].capabilities;
        }
        ++entry;
    }
    return 0;
}

int chassisDistribute(const DistRequest* request, int logicalSwitch)
{
    const Call call(__func__);
    return call.fails ? call.code : send(*request, switchOrCurrent(logicalSwitch));
}
