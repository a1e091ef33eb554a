// Zorvant_StaleTranslateDomain: translate domains that are no longer in use but still exist in an edge fabric.
#include "providers/fcr/settings/settings.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr uint16_t everyFabric = 0;
constexpr char noStaleDomains[] = "No Stale translate domains in any of the edge fabrics connected to this FCR";

struct StaleDomain : IswStaleDomain {
    int32_t fabricId;
};

const char* ownerOf(const StaleDomain& domain)
{
    if (!(domain.flags & IswStaleDomain::REMOTE_OWNER))
        return "local";
    return domain.flags & IswStaleDomain::DUAL_BACKBONE ? "remote-fabric" : "remote";
}

constexpr FillRule<StaleDomain> rules[] = {
    {STALETRANSLATEDOMAIN_IMPORTEDFABRICID, [](auto& get) { get.value(get.from.fabricId); }},
    {STALETRANSLATEDOMAIN_STALETRANSLATEDOMAINID, [](auto& get) { get.value(get.from.domain); }},
    {STALETRANSLATEDOMAIN_OWNERFRONTDOMAINID, [](auto& get) { get.value(get.from.ownerDomain); }},
    {STALETRANSLATEDOMAIN_FRONTDOMAINOWNER, [](auto& get) { get.value(ownerOf(get.from)); }},
    {STALETRANSLATEDOMAIN_DUALBACKBONE,
     [](auto& get) { get.value((get.from.flags & IswStaleDomain::DUAL_BACKBONE) != 0); }},
};

std::vector<StaleDomain> domainsIn(const Listing<IswStaleDomains>& fabrics)
{
    std::vector<StaleDomain> domains;
    const auto* fabric = fabrics.begin();
    for (size_t i = 0; i < fabrics.size(); ++i) {
        for (int32_t domain = 0; domain < fabric->count; ++domain)
            domains.push_back({fabric->domains[domain], fabric->fabricId});
        fabric = reinterpret_cast<const IswStaleDomains*>(fabric->domains + std::max(fabric->count, 1));
    }
    return domains;
}

// The error texts that reading and deleting have in common.
std::string commonText(int status, int32_t fabricId, const char* otherwise)
{
    switch (status) {
    case ISW_NO_MEMORY:
        return "Memory allocation failed";
    case ISW_BUSY:
        return format("Edge fabric %d is not stable now. Please retry later.", fabricId);
    case ISW_NOT_CONNECTED:
        return format("Edge fabric %d is not connected to this FCR", fabricId);
    default:
        return otherwise;
    }
}

std::string readText(int status, int32_t fabricId)
{
    switch (status) {
    case ISW_NO_EDGE_FABRICS:
        return "This FCR is not connected to any edge fabrics";
    case ISW_NO_STALE_DOMAINS:
        return noStaleDomains;
    case ISW_NOT_IN_FABRIC:
        return format("No Stale translate domains in edge fabric %d", fabricId);
    default:
        return commonText(status, fabricId, "Error in retrieving Stale translate domains");
    }
}

std::string deleteText(int status, int32_t fabricId, int32_t domain, int32_t owner)
{
    switch (status) {
    case ISW_NO_EDGE_FABRICS:
        return format("Domain %d is not an translate domain", domain);
    case ISW_OTHER_OWNER:
        return format("Translate domain %d is owned by front domain %d. Please execute this command in other FCR "
                      "that has front domain %d connected to edge fabric %d",
                      domain, owner, owner, fabricId);
    case ISW_NOT_IN_FABRIC:
        return format("Domain %d does not exist in this edge fabric", domain);
    case ISW_DOMAIN_IN_USE:
        return format("Translate domain %d is in use and hence deletion is not allowed", domain);
    default:
        return commonText(status, fabricId, "Translate domain deletion failed");
    }
}

struct Keys {
    explicit Keys(const ObjectRequest& request)
        : fabricId(mox_ValidateAndGetFabricId(request, ZORVANT_STALETRANSLATEDOMAIN_IMPORTEDFABRICID_ID)),
          domain(mox_ValidateAndGetDomainId(request, ZORVANT_STALETRANSLATEDOMAIN_STALETRANSLATEDOMAINID_ID))
    {
    }

    uint16_t fabricId;
    uint16_t domain;
};

} // namespace

MOX_Result mox::mox_GetStaleTranslateDomainConfig(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const Keys keys(request);
    if (!is_base_switch_on())
        return showNoValues(*instance);
    const Listing<IswStaleDomains> fabrics(isw_get_stalexds, keys.fabricId);
    if (fabrics.status != 0)
        request.refuse(routerError(fabrics.status, readText(fabrics.status, keys.fabricId)));
    if (fabrics.empty())
        request.refuse(nothingConfigured, noStaleDomains);
    for (const auto& stale : domainsIn(fabrics))
        if (stale.fabricId == keys.fabricId && stale.domain == keys.domain)
            return fillFrom(session, *instance, stale, rules);
    request.refuse(MOX_INVALID_PARAMETER, dataNotFound);
}

MOX_Result mox::mox_EnumerateStaleTranslateDomainConfigInstances(MOX_Session* session, const MOX_ClassId* id,
                                                                 const uint8_t* targetWwn, MOX_InstanceList* out)
{
    constexpr int32_t notFailures[] = {0, ISW_NOT_IN_FABRIC, ISW_NOT_CONNECTED, ISW_NO_STALE_DOMAINS,
                                       ISW_NO_EDGE_FABRICS};
    ListBuilder list(session, id, targetWwn, out);
    if (!is_base_switch_on())
        return list.finish(IfNone::AddEmptyList);
    const Listing<IswStaleDomains> fabrics(isw_get_stalexds, everyFabric);
    if (std::ranges::count(notFailures, fabrics.status) == 0)
        return list.error(routerError(fabrics.status, readText(fabrics.status, everyFabric)),
                          MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& stale : domainsIn(fabrics))
        list.add(stale, rules);
    return list.finish(fabrics.empty() ? IfNone::AddEmptyList : IfNone::NoEntries);
}

MOX_Result mox::mox_DeleteStaleTranslateDomainConfig(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const Keys keys(request);
    requireBaseSwitch(request);
    IswStaleOwner* found = nullptr;
    const int status = isw_del_stalexd(keys.fabricId, keys.domain, &found);
    const Allocated<IswStaleOwner> owner(found);
    if (status != 0)
        request.refuse(routerError(status, deleteText(status, keys.fabricId, keys.domain, owner ? owner->domain : 0)));
    return success();
}
