// The distribution of one database, for clients that do not use REST: the IP filters, unless the request names another.
#include "providers/security/distribution/classes.h"
#include "providers/security/distribution/distribution.h"
#include "providers/security/fabric_members.h"

using namespace mox;
using namespace mox::policy;

namespace {

using Entries = std::span<const MOX_ValueMapEntry>;

struct Database {
    explicit Database(const MOX_Instance& object)
        : name(findText(object, ZORVANT_IPFILTERCONFIG_POLICYNAME_ID).value_or("").substr(0, 255))
    {
        if (name.empty())
            name = "IPFILTER";
        type = fddGetDBType(name.c_str());
    }

    std::string name;
    int type;
};

std::string actionOf(const ObjectRequest& request)
{
    return std::string(request.requiredText(ZORVANT_IPFILTERCONFIG_ACTION_ID, "Missing action property"));
}

// The entries of the property, or nothing if the request lacks it. An empty list arrives as one entry without id and
// value.
std::optional<Entries> parametersOf(const MOX_Instance& object)
{
    const auto* given = find(object, ZORVANT_IPFILTERCONFIG_ACTIONPARAM_ID);
    if (!given)
        return std::nullopt;
    const Entries entries = mapsOf(*given);
    return entries.size() == 1 && idOfEntry(entries[0]).empty() ? listedEntries(*given) : entries;
}

Entries requiredParameters(const ObjectRequest& request)
{
    const auto entries = parametersOf(request.instance);
    if (!entries)
        request.refuse(MOX_INVALID_PARAMETER, "Missing actionparam property");
    return *entries;
}

void setPermission(const ObjectRequest& request, const Database& database)
{
    constexpr Word<> permissions[] = {{"accept", 1}, {"reject", 0}};
    const Entries entries = requiredParameters(request);
    if (entries.size() != 1)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid no. of valumap elements present");
    if (!beginsWith(idOfEntry(entries[0]), "permission"))
        request.refuse(MOX_FAILED, "Invalid mapid in ActionParam for fddcfg operation");
    const auto accept = valueOfWord(permissions, textOfEntry(entries[0]), Match::LeadingAnyCase);
    if (!accept)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid value for permission. Should be reject or accept");
    constexpr size_t longestName = 32;
    const char* name = database.name.c_str();
    const int code = database.name.size() <= longestName ? fddConfigureDist(&name, 1, *accept) : ACL_BAD_VALUE;
    if (code < 0)
        request.refuse(securityError(code, "fddConfigureDist failed"));
}

void setFabricWide(const ObjectRequest& request)
{
    const Entries entries = requiredParameters(request);
    if (entries.size() > 1)
        request.refuse(MOX_INVALID_PARAMETER, "Only one mapid is expected");
    if (!entries.empty() && !beginsWith(idOfEntry(entries[0]), "fabwidepolicy"))
        request.refuse(MOX_FAILED, "Invalid mapid in ActionParam for fddcfgfabwide operation");
    constexpr size_t longestPolicy = 255;
    const char* policy = entries.empty() ? "" : textOr(entries[0].value, "");
    if (const int code = strlen(policy) <= longestPolicy ? fddSetFabwide(policy) : ACL_BAD_FABRIC_WIDE)
        request.refuse(securityError(code, textOr(fddMapFabwide(code), "fddSetFabwide failed")));
}

// Collects the domains that a database is sent to, and an error for each domain that it cannot be sent to.
class Targets {
public:
    Targets(const ObjectRequest& request, const Database& database) : request(request), database(database)
    {
        distribution.databases[distribution.databaseCount++] = database.type;
        if (domains.empty())
            request.refuse(securityError(-1, "Get domains in fabric failed"));
    }

    void addAllCapable()
    {
        constexpr int online = 1;
        const int state = switchRecord() ? switchRecord()->fabricState : 0;
        const bool isSettled = (state >= 5 && state <= 8) || (state >= 10 && state <= 12);
        if (!isSettled && fswitchStateGet(switchHandle()) == online)
            request.refuse(
                securityError(ACL_FABRIC_NOT_READY, "Fabric is not ready for data distribution. Please try later"));
        for (const int domain : domains) {
            const int capable = domain == own ? 1 : fddIsdomCapable(domain);
            if (capable == 1)
                distribution.domains[distribution.domainCount++] = domain;
            else if (capable != 0)
                note(format("Switch (%d) - Unable to determine fabric capability", domain));
        }
        if (!problems.empty())
            request.refuse(MOX_FAILED, problems);
    }

    void addNamed(Entries entries)
    {
        for (const auto& entry : entries) {
            const char* value = textOr(entry.value, "");
            if (beginsWith(idOfEntry(entry), "domainId"))
                addByDomain(value);
            else if (beginsWith(idOfEntry(entry), "wwn"))
                addByWwn(value);
            else
                request.refuse(MOX_FAILED, "Invalid mapid in ActionParam for distribute operation");
        }
        if (problems.empty())
            return;
        problems.pop_back();
        set(request.session, request.instance, ZORVANT_IPFILTERCONFIG_ACTIONERROR_ID, problems);
        request.refuse(securityError(MOX_FAILED, format("Error in the input or some of thedomains does not support "
                                                        "%s.Please see the ActionErrorProperty for more details",
                                                        database.name.c_str())));
    }

    DistRequest distribution{};

private:
    void note(const std::string& problem)
    {
        constexpr size_t longestText = 65280;
        if (problems.size() + problem.size() <= longestText)
            problems += problem;
    }

    // The number may be decimal, octal or hexadecimal. Any other text counts as domain 0, which no fabric has.
    void addByDomain(const char* text)
    {
        char* end = nullptr;
        const long long number = strtoll(text, &end, 0);
        const long long domain = *end ? 0 : number;
        if (domain > UINT8_MAX)
            note(format("Domain (%lld) - Should be between 0 and 255;", domain));
        else if (!std::ranges::count(domains, domain))
            note(format("Domain (%lld) - Not present in the fabric;", domain));
        else
            add(domain, std::to_string(domain).c_str());
    }

    void addByWwn(const char* text)
    {
        const Wwn wwn = wwnOfMember(text);
        if (wwn == Wwn{})
            note(format("Switch (%.255s) - WWN parse failed;", text));
        else if (const int domain = domainOf(wwn); domain <= 0)
            note(format("Switch(%s)  - Unreachable;", text));
        else
            add(domain, text);
    }

    void add(int domain, const char* shown)
    {
        if (domain == own)
            return;
        if (fddPolicyACLVersion(&distribution) > fdddomACLVersion(domain))
            return note(format("Switch(%s) - Doesn't support %s;", shown, database.name.c_str()));
        if (distribution.domainCount >= std::min<int>(domainLimit(), DIST_MOST_DOMAINS))
            request.refuse(MOX_FAILED, "Only 255 domain can be specified");
        distribution.domains[distribution.domainCount++] = domain;
    }

    const ObjectRequest& request;
    const Database& database;
    const int own = fgetMyDomain(switchHandle());
    const std::vector<uint8_t> domains = fabricDomains(); // none if they cannot be read
    std::string problems;
};

void distribute(const ObjectRequest& request, const Database& database)
{
    const char* name = database.name.c_str();
    const int accepts = acceptDist(database.type);
    if (accepts == 0)
        request.refuse(securityError(-1, format("%s policy not set to accept distribution", name)));
    if (accepts < 0)
        request.refuse(aclError(accepts, "acceptDist call failed"));
    int32_t isHeld = 0, isStrict = 0;
    if (const int code = fddFabwideCfgCheck(database.type, &isHeld, &isStrict))
        request.refuse(aclError(code, "fddFabwideCfgCheck call failed"));
    if (isHeld && isStrict)
        request.refuse(
            securityError(-1, format("%s policy cannot be distributed when configured as strict fabric wide", name)));

    Targets targets(request, database);
    if (const auto entries = parametersOf(request.instance))
        targets.addNamed(*entries);
    else
        targets.addAllCapable();
    if (const int code = targets.distribution.domainCount > 0 ? aclDistribute(&targets.distribution) : 0)
        request.refuse(
            securityError(code, textOr(fddMapFabwide(code), format("%s\tDistribution failed", name).c_str())));
}

} // namespace

MOX_Result mox::mox_GetIPFilterConfigInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto action = actionOf(request);
    const Database database(*instance);
    MapEntry entry;
    if (beginsWith(action, "fddcfglocal")) {
        const int accepts = database.type == ACL_NO_SUCH_DATABASE ? -1 : acceptDist(database.type);
        if (accepts != 0 && accepts != 1)
            request.refuse(securityError(-1, "acceptDist call failed"));
        entry = {"permission", accepts ? "Accept" : "Reject"};
    } else if (beginsWith(action, "fddcfgfabwide")) {
        const auto stored = readFabricWidePolicy();
        if (!stored)
            request.refuse(securityError(-1, "Config Get Failed"));
        entry = {"fabwidepolicy", *stored};
    }
    setMaps(property(session, *instance, ZORVANT_IPFILTERCONFIG_ACTIONPARAM_ID), {&entry, 1});
    return success();
}

MOX_Result mox::mox_SetIPFilterConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    requireControl(request, targetWwn);
    const auto action = actionOf(request);
    const Database database(*instance);
    if (beginsWith(action, "distribute"))
        distribute(request, database);
    else if (beginsWith(action, "fddcfglocal"))
        setPermission(request, database);
    else if (beginsWith(action, "fddcfgfabwide"))
        setFabricWide(request);
    else
        request.refuse(MOX_FAILED, "Invalid value for action property");
    return success();
}
