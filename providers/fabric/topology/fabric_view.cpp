// Zorvant_FabricView: the switches of the fabric.
#include <arpa/inet.h>

#include <mutex>

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "platform/text/addresses.h"
#include "providers/fabric/topology/classes.h"
#include "tarix/chassis_services.h"
#include "tarix/em.h"
#include "tarix/fabric.h"
#include "tarix/fabric_switches.h"
#include "tarix/fspf.h"

namespace mox {
namespace {

constexpr size_t nameSize = 32;

struct FabricDomainEntry {
    int32_t domain;
    Wwn wwn{};
    Wwn chassisWwn{};
    std::string name;
    std::string chassisName;
    int32_t elementId = 0; // negative when it is not known
    int model = 0;
    int revision = 0;
    std::string firmware;
    std::string serialNumber;
    SwitchAddresses addresses{};
    uint32_t fcAddress = 0;
    bool isPrincipal = false;
    uint32_t pathCount = 0;
};

// Asks a switch for a text about itself. Domain 0 is this switch.
template <size_t size>
std::string askForItem(int32_t domain, SwitchItem item, const char* ifNotSupported, const char* ifFailed)
{
    constexpr int vendor = 0xe0, command = 0x30;
    return textFrom<size>([&](char* text, int length) {
        if (const int status = essQueryVendUniqCap(domain, vendor, command, item, text, &length, 0); status != 0)
            copyText(text, size, status == ESS_NOT_SUPPORTED ? ifNotSupported : ifFailed);
    });
}

// The firmware version of a switch. Versions like "v41" belong to a single model; such an answer from another model is
// ignored.
std::string firmwareOf(int32_t domain, int model)
{
    constexpr int modelWithVersion41 = 171;
    const auto version = askForItem<64>(domain, ESS_FIRMWARE, "", "v000");
    return model != modelWithVersion41 && version.find("41", 1) == 1 ? "" : version;
}

// Leaves an unknown WWN empty.
void readChassis(FabricDomainEntry& entry, bool isOwn)
{
    if (isOwn) {
        mox_GetChassisWWN(entry.chassisWwn.data());
        if (entry.chassisWwn[0] == 0)
            bestEffort(em_GetSwitchWWN(-1, entry.chassisWwn.data()));
    } else {
        bestEffort(essGetChassisWwn(entry.domain, entry.chassisWwn.data(), 0));
    }
    entry.chassisName = textFrom<nameSize>([&](char* name, int) {
        if ((isOwn ? ipAdmChassisNameGet(name) : essGetChassisName(entry.domain, name, 0)) != 0)
            *name = '\0';
    });
}

FabricDomainEntry readDomain(int32_t domain, const Wwn& wwn, bool isOwn)
{
    FabricDomainEntry entry{domain, wwn};
    const auto* record = switchRecord();
    readChassis(entry, isOwn);
    entry.name = textFrom<nameSize>([&](char* name, int size) {
        if (fabGetName(domain, name, size) != 0)
            copyText(name, size, "unresolved");
    });
    entry.elementId = fabGetElementID(record, domain);
    int flags = 0;
    bestEffort(fabGetModelRevPlusFlags(domain, &entry.model, &entry.revision, &flags)); // on failure the model stays 0
    entry.firmware = firmwareOf(isOwn ? 0 : domain, entry.model);
    if (fabGetIpAddr2(domain, SWITCH_ETHERNET, &entry.addresses) != 0)
        entry.addresses = {};
    if (const uint32_t address = fabGetIpAddr(domain, SWITCH_IP_OVER_FC); address != UINT32_MAX)
        entry.fcAddress = address;
    entry.isPrincipal = record && record->principalDomain == domain;
    if (fspfGetPathCount(domain, &entry.pathCount) != 0)
        entry.pathCount = 0;
    entry.serialNumber = askForItem<21>(isOwn ? 0 : domain, ESS_SERIAL_NUMBER, "N/A", "");
    return entry;
}

// Reads the switches of the fabric, except for those that have just left it. The services allow only one thread at a
// time.
std::vector<FabricDomainEntry> mox_initDomains(const std::vector<uint8_t>& domains)
{
    static std::mutex asking;
    const std::lock_guard lock(asking);
    const int ownDomain = fgetMyDomain(switchHandle());
    std::vector<FabricDomainEntry> entries;
    int failed = 0;
    for (const int32_t domain : domains) {
        Wwn wwn{};
        if (const int status = ffabGetWwn(switchHandle(), domain, wwn.data()); status < 0)
            failed = status;
        else
            entries.push_back(readDomain(domain, wwn, domain == ownDomain));
    }
    if (entries.empty() && failed < 0)
        fail(MOX_NOT_FOUND, "Failure getting switch WWN", failed);
    return entries;
}

using DomainGet = GetFrom<FabricDomainEntry>;

void getChassisWwn(DomainGet& get)
{
    const uint8_t* wwn = get.from.chassisWwn.data();
    get.value(mox_isWWNZero(wwn) ? "" : wwnText(wwn));
}

void getIpv6Address(DomainGet& get)
{
    get.value(textFrom<INET6_ADDRSTRLEN>(
        [&](char* text, int size) { inet_ntop(AF_INET6, get.from.addresses.ipv6, text, size); }));
}

void showElementId(DomainGet& get, auto inForm)
{
    get.from.elementId < 0 ? get.unsupported() : get.value(inForm(get.from.elementId));
}

void getModel(DomainGet& get)
{
    get.value(get.from.model ? format("%d.%d", get.from.model, get.from.revision) : "");
}

constexpr FillRule<FabricDomainEntry> rules[] = {
    {FABRICVIEW_SWITCHWWN, [](auto& get) { get.value(wwnText(get.from.wwn.data())); }},
    {FABRICVIEW_CHASSISWWN, getChassisWwn},
    {FABRICVIEW_DID, showField<&FabricDomainEntry::domain>},
    {FABRICVIEW_FCID, [](auto& get) { showElementId(get, [](int32_t id) { return id; }); }},
    {FABRICVIEW_FCIDHEX, [](auto& get) { showElementId(get, [](int32_t id) { return format("0x%06x", id); }); }},
    {FABRICVIEW_SWITCHNAME, showField<&FabricDomainEntry::name>},
    {FABRICVIEW_CHASSISNAME, showField<&FabricDomainEntry::chassisName>},
    {FABRICVIEW_FIRMWAREVERSION, showField<&FabricDomainEntry::firmware>},
    {FABRICVIEW_ETHERNETIPADDR, [](auto& get) { get.value(getIPAddrFromInt(get.from.addresses.ipv4)); }},
    {FABRICVIEW_FCIPADDR, [](auto& get) { get.value(getIPAddrFromInt(get.from.fcAddress)); }},
    {FABRICVIEW_ETHERNETIPV6ADDR, getIpv6Address},
    {FABRICVIEW_ISPRINCIPALSWITCH, showField<&FabricDomainEntry::isPrincipal>},
    {FABRICVIEW_ISPRINCIPALSWITCHSTR, showField<&FabricDomainEntry::isPrincipal>},
    {FABRICVIEW_PATHCOUNT, showField<&FabricDomainEntry::pathCount>},
    {FABRICVIEW_SWITCHMODEL, getModel},
    {FABRICVIEW_SERIALNUMBER, showField<&FabricDomainEntry::serialNumber>},
};

} // namespace

MOX_Result mox_GetFabricViewInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_NONE);
    const auto key = request.requiredText(ZORVANT_FABRICVIEW_SWITCHWWN_ID, "missing key resource");
    if (key.empty())
        request.refuse(MOX_MISSING_KEY, "key resource is empty");
    const auto wwn = parseWwn(key);
    if (!wwn)
        request.refuse(MOX_INVALID_PARAMETER, "invalid key resource");
    const int domain = ffabGetSwitchID(switchHandle(), wwn->data());
    if (domain <= 0 || !isDomainId(domain))
        request.refuse(MOX_FAILED, "invalid fabric element name");
    if (!domainReachable(domain))
        request.refuse(MOX_FAILED, "remote switch is not reachable");
    return fillFrom(session, *instance, mox_initDomains({static_cast<uint8_t>(domain)})[0], rules);
}

MOX_Result mox_EnumerateFabricViewInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                            MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_FABRICVIEW_ID, out);
    for (const auto& entry : mox_initDomains(fabricDomains()))
        list.add(entry, rules);
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
