// Zorvant_PhantomSwitch: front and translate domains. In an edge fabric, a front domain represents the router, and a
// translate domain another fabric.
#include <set>

#include <mox/records.h>

#include "platform/ports/ports.h"
#include "platform/text/numbers.h"
#include "providers/fcr/phantoms/phantoms.h"

using namespace mox;
using namespace mox::fcr;

pthread_mutex_t gisw_lock = PTHREAD_MUTEX_INITIALIZER;

namespace {

constexpr const MOX_PropertyDesc& nameKey = ZORVANT_PHANTOMSWITCH_NAME_ID;

struct Phantom {
    enum Type : uint8_t { FRONT = 1, TRANSLATE = 2 };

    explicit Phantom(const ExPortConfig& port) : type(FRONT), domain(port.frontDomain), fabricId(port.edgeFabricId)
    {
        std::ranges::copy(port.frontWwn, wwn.begin());
    }

    explicit Phantom(const IswTranslateDomain& record)
        : type(TRANSLATE), domain(record.domain), fabricId(record.fabricId), otherFabricId(record.otherFabricId)
    {
        std::ranges::copy(record.wwn, wwn.begin());
    }

    Wwn wwn;
    uint8_t type;
    uint8_t domain;
    uint16_t fabricId;
    uint32_t otherFabricId = UINT32_MAX;
};

constexpr FillRule<Phantom> rules[] = {
    {PHANTOMSWITCH_SWITCHID, [](auto& get) { get.value(std::to_string(get.from.domain)); }},
    {PHANTOMSWITCH_NAMEFORMAT, [](auto& get) { get.value("WWN"); }},
    {PHANTOMSWITCH_TYPE, [](auto& get) { get.value(get.from.type); }},
    {PHANTOMSWITCH_EDGEFABRICID, [](auto& get) { get.value(get.from.fabricId); }},
    {PHANTOMSWITCH_OTHERFABRICID, [](auto& get) { get.value(get.from.otherFabricId); }},
};

// ---- Front domains

struct FrontPhantoms {
    int32_t status = 0; // the code for the first port that cannot be read
    std::vector<Phantom> found;
};

// Finds the front domains at the ports, one for each port that presents one.
FrontPhantoms frontPhantomsAt(const std::vector<int32_t>& ports, int (*read)(int port, ExPortConfig*))
{
    constexpr int32_t inUse = 1;
    FrontPhantoms fronts;
    for (const int32_t port : ports) {
        ExPortConfig config{};
        if ((fronts.status = read(port, &config)) != 0)
            break;
        if (config.frontState == inUse && !mox_isWWNZero(config.frontWwn))
            fronts.found.emplace_back(config);
    }
    return fronts;
}

// The settings of all EX-ports. They are read for one request and dropped after it, so that no request sees outdated
// ones.
struct ExPortCache {
    ExPortCache()
    {
        pthread_mutex_lock(&gisw_lock);
        mox_init_cache_isw_port_details();
    }
    ~ExPortCache()
    {
        mox_uninit_isw_port_details();
        pthread_mutex_unlock(&gisw_lock);
    }
    ExPortCache(const ExPortCache&) = delete;
    ExPortCache& operator=(const ExPortCache&) = delete;
};

FrontPhantoms cachedFrontPhantomsAt(const std::vector<int32_t>& ports)
{
    const ExPortCache cache;
    return frontPhantomsAt(ports, mox_get_isw_port_details);
}

// ---- One phantom

Phantom namedPhantom(const ObjectRequest& request, std::string_view name)
{
    const auto wwn = scanWwn(name);
    if (!wwn || mox_isWWNZero(wwn->data()))
        refuseProperty(request, nameKey, libraryError(MOX_INVALID_PARAMETER, "Switch WWN is invalid"));

    const auto fronts = cachedFrontPhantomsAt(activeExPorts());
    if (const auto front = std::ranges::find(fronts.found, *wwn, &Phantom::wwn); front != fronts.found.end())
        return *front;
    if (fronts.status == ISW_NOT_RUNNING)
        request.refuse(MOX_NOT_SUPPORTED, "not supported");
    if (fronts.status < 0)
        request.refuse(routerError(MOX_INVALID_PARAMETER, "Could not get front phantoms"));

    const auto domains = translateDomains();
    if (domains.missing() && domains.failure() < 0)
        request.refuse(routerError(MOX_INVALID_PARAMETER, "Could not get Xlate phantoms"));
    const auto* domain = domains.find([&](const IswTranslateDomain& known) { return sameWwn(known.wwn, wwn->data()); });
    if (!domain)
        refuseProperty(request, nameKey, libraryError(MOX_INVALID_PARAMETER, "Switch WWN could not be found"));
    return Phantom(*domain);
}

void setDomain(const ObjectRequest& request, const Phantom& phantom, const MOX_Property& wanted)
{
    const int32_t domain = parseNumber(textOf(wanted)).value_or(0);
    if (!isDomain(domain))
        refuseProperty(request, *wanted.id, routerError(MOX_INVALID_PARAMETER, invalidDomain));
    const auto store = [&](bool change) {
        return isw_create_xlate_attributes(phantom.fabricId, static_cast<uint16_t>(phantom.otherFabricId),
                                           static_cast<uint8_t>(domain), change);
    };
    int status = store(false);
    if (status == ISW_BUSY)
        status = store(true);
    if (status != 0)
        refuseProperty(request, *wanted.id, routerError(status, "Could not change translate domain id"));
}

// ---- Lists

// Lists the given front domains, then the translate domains that are in use.
MOX_Result finishList(MOX_Session* session, const uint8_t* targetWwn, ListBuilder& list, std::vector<Phantom> phantoms,
                      const Listing<IswTranslateDomain>& domains, Detail detail)
{
    for (const auto& domain : domains)
        if (isPresented(domain))
            phantoms.emplace_back(domain);
    for (const Phantom& phantom : phantoms) {
        auto object = mox_CreatePhantomObjectKeys(session, targetWwn, phantom.wwn.data());
        if (detail == Detail::Whole)
            check(fillAllFrom(session, *object, phantom, rules));
        list.add(std::move(object));
    }
    return list.finish(IfNone::NoEntries);
}

// Lists the phantom domains, with one front domain for each edge fabric.
MOX_Result listPhantoms(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                        Detail detail)
{
    ListBuilder list(session, id, targetWwn, out);
    const bool ofKeys = detail == Detail::Keys;
    const auto domains = translateDomains();
    if (domains.status == ISW_NOT_RUNNING && ofKeys)
        return list.error(libraryError(MOX_NOT_SUPPORTED, "not supported"));
    if (domains.missing())
        return list.error(
            readError(domains.failure(), "Could not get xlate phantoms", "not supported on this platform"),
            opcodeOf(detail));

    auto ports = activeExPorts();
    std::erase_if(ports, [](int32_t port) { return portType(port) == PortMap::F_TRUNK; });
    const auto [status, fronts] = cachedFrontPhantomsAt(ports);
    if (status != 0)
        return list.error(ofKeys ? routerError(status, "Could not get front phantom") : mox_get_fcr_errstr(status),
                          opcodeOf(detail));
    std::vector<Phantom> firsts;
    std::set<uint16_t> fabrics;
    for (const Phantom& front : fronts)
        if (fabrics.insert(front.fabricId).second)
            firsts.push_back(front);
    return finishList(session, targetWwn, list, std::move(firsts), domains, detail);
}

} // namespace

InstancePtr fcr::mox_CreatePhantomObjectKeys(MOX_Session* session, const uint8_t* targetWwn,
                                             const uint8_t phantomWwn[8])
{
    auto phantom = newObject(session, targetWwn, ZORVANT_PHANTOMSWITCH_ID);
    set(session, *phantom, nameKey, wwnText(phantomWwn));
    return phantom;
}

MOX_Result fcr::mox_EnumPhantomSwitchInFabric(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance& fabric,
                                              uint16_t fabricId, Detail detail, MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_PHANTOMSWITCH_ID, targetWwn, out);
    const ObjectRequest request(session, fabric, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    const auto domains = translateDomains(fabricId);
    if (domains.status == ISW_NOT_RUNNING)
        request.refuse(routerError(domains.status, notOnThisPlatform));
    if (domains.missing())
        request.refuse(mox_get_fcr_errstr(domains.failure()));

    const auto ports = activeExPorts();
    auto fronts = detail == Detail::Keys ? frontPhantomsAt(ports, isw_get_ex_cfg) : cachedFrontPhantomsAt(ports);
    if (fronts.status != 0)
        return list.error(mox_get_fcr_errstr(fronts.status), request.opcode);
    std::erase_if(fronts.found, [&](const Phantom& front) { return front.fabricId != fabricId; });
    return finishList(session, targetWwn, list, std::move(fronts.found), domains, detail);
}

MOX_Result mox::mox_GetPhantomSwitchInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    MOX_Property* name = nullptr;
    if (const auto result = MOX_GetProperty(session, instance, &nameKey, &name); failed(result) || !name) {
        addObjectError(session, *instance, libraryError(MOX_MISSING_KEY, "Switch WWN is absent"));
        return result;
    }
    if (!name->value.string)
        refuseProperty(request, nameKey, libraryError(MOX_INVALID_PARAMETER, "Switch WWN value is incorrect "));
    return fillFrom(session, *instance, namedPhantom(request, textOf(*name)), rules);
}

MOX_Result mox::mox_SetPhantomSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    MOX_Property* name = nullptr;
    const auto result = MOX_GetProperty(session, instance, &nameKey, &name);
    if (failed(result) || !name || !name->value.string) {
        request.reportOperation(libraryError(MOX_MISSING_KEY, "Missing key property: Name"));
        return result;
    }
    const Phantom phantom = namedPhantom(request, textOf(*name));
    if (phantom.type == Phantom::FRONT)
        refuseProperty(request, nameKey,
                       libraryError(MOX_INVALID_PARAMETER, "Fabric name specified must be for a translate domain"));
    if (const auto* domain = find(*instance, ZORVANT_PHANTOMSWITCH_SWITCHID_ID))
        setDomain(request, phantom, *domain);
    return success();
}

MOX_Result mox::mox_EnumeratePhantomSwitchInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return listPhantoms(session, id, targetWwn, out, Detail::Keys);
}

MOX_Result mox::mox_EnumeratePhantomSwitchInFabricInstance(MOX_Session* session, const MOX_ClassId* id,
                                                           const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return listPhantoms(session, id, targetWwn, out, Detail::Whole);
}
