// Zorvant_TranslateDomainConfig: the translate domains that the router keeps for pairs of fabrics.
#include "providers/fcr/settings/settings.h"

using namespace mox;
using namespace mox::fcr;

namespace {

using DomainGet = GetFrom<IswTranslateDomain>;

constexpr Word<> storeTexts[] = {
    {"Configuration already exists", ISW_BUSY},
    {"Too many translate domain configured, delete some unused first", -28},
};
constexpr Word<> removeTexts[] = {
    {"Translate is in use", ISW_BUSY},
    {"Translate domain does not exist", -17},
    {"No such slot defined", ISW_BAD_ARGUMENT},
};

const char* ownerOf(const IswTranslateDomain& domain)
{
    if (!isPresented(domain))
        return "not-applicable";
    if (!(domain.flags & IswTranslateDomain::REMOTE_OWNER))
        return "local";
    return domain.flags & IswTranslateDomain::REMOTE_FABRIC ? "remote-fabric" : "remote";
}

constexpr FillRule<IswTranslateDomain> rules[] = {
    {TRANSLATEDOMAINCONFIG_IMPORTEDFABRICID, [](DomainGet& get) { get.value(get.from.fabricId); }},
    {TRANSLATEDOMAINCONFIG_EXPORTEDFABRICID, [](DomainGet& get) { get.value(get.from.otherFabricId); }},
    {TRANSLATEDOMAINCONFIG_PREFERREDTRANSLATEDOMAINID,
     [](DomainGet& get) { get.value(get.from.preferredDomain ? get.from.preferredDomain : get.from.domain); }},
    {TRANSLATEDOMAINCONFIG_OWNERFRONTDOMAINID,
     [](DomainGet& get) { isDomain(get.from.ownerDomain) ? get.value(get.from.ownerDomain) : get.unsupported(); }},
    {TRANSLATEDOMAINCONFIG_TRANSLATEWWN,
     [](DomainGet& get) { get.value(isPresented(get.from) ? wwnText(get.from.wwn) : ""); }},
    {TRANSLATEDOMAINCONFIG_FRONTDOMAINOWNER, [](DomainGet& get) { get.value(ownerOf(get.from)); }},
};

// The two fabrics that a request names. It can be called as a test, to find their record.
struct FabricPair {
    explicit FabricPair(const ObjectRequest& request)
        : imported(mox_ValidateAndGetFabricId(request, ZORVANT_TRANSLATEDOMAINCONFIG_IMPORTEDFABRICID_ID)),
          exported(mox_ValidateAndGetFabricId(request, ZORVANT_TRANSLATEDOMAINCONFIG_EXPORTEDFABRICID_ID))
    {
    }

    bool operator()(const IswTranslateDomain& domain) const
    {
        return domain.fabricId == imported && domain.otherFabricId == exported;
    }

    uint16_t imported;
    uint16_t exported;
};

// Stores a translate domain, for both Create and Set.
MOX_Result store(const ObjectRequest& request)
{
    const FabricPair fabrics(request);
    const uint8_t domain =
        mox_ValidateAndGetDomainId(request, ZORVANT_TRANSLATEDOMAINCONFIG_PREFERREDTRANSLATEDOMAINID_ID);
    requireBaseSwitch(request);
    const bool isChange = request.opcode == MOX_OP_SET;
    if (isChange) {
        const auto domains = translateDomains(fabrics.imported, fabrics.exported);
        if (domains.status != 0)
            request.refuse(-1, operationFailed);
        if (!domains.find(fabrics))
            request.refuse(MOX_INVALID_PARAMETER, notConfigured);
    }
    if (const int status = isw_create_xlate_attributes(fabrics.imported, fabrics.exported, domain, isChange))
        request.refuse(routerError(status, wordOfValue(storeTexts, status, unknownReason)));
    return success();
}

} // namespace

MOX_Result mox::mox_GetTranslateDomainConfig(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const FabricPair fabrics(request);
    if (!is_base_switch_on())
        return showNoValues(*instance);
    const auto domains = translateDomains();
    if (domains.status != 0)
        request.refuse(-1, notRetrieved);
    if (domains.empty())
        request.refuse(nothingConfigured, "No entry configured for persistent translate domain id");
    const auto* domain = domains.find(fabrics);
    if (!domain)
        request.refuse(MOX_INVALID_PARAMETER, dataNotFound);
    return fillFrom(session, *instance, *domain, rules);
}

MOX_Result mox::mox_EnumerateTranslateDomainConfigInstances(MOX_Session* session, const MOX_ClassId* id,
                                                            const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return listConfigured(
        session, id, targetWwn, out, [] { return translateDomains(); }, rules);
}

MOX_Result mox::mox_CreateTranslateDomainConfig(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return store({session, *instance, MOX_OP_CREATE});
}

MOX_Result mox::mox_SetTranslateDomainConfig(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return store({session, *instance, MOX_OP_SET});
}

MOX_Result mox::mox_DeleteTranslateDomainConfig(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const FabricPair fabrics(request);
    requireBaseSwitch(request);
    if (const int status = isw_remove_xlate_attributes(fabrics.imported, fabrics.exported))
        request.refuse(routerError(status, wordOfValue(removeTexts, status, unknownReason)));
    return success();
}
