// LLDP: settings, profiles, and the neighbours and counters of interfaces.
#include "tarix/lldp.h"

#include <cstdio>
#include <cstring>
#include <deque>

#include "platform/big_endian.h"
#include "platform/text/words.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/ethernet/fcoe.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/mgmt/isc.h"
#include "tarix/ucid.h"

using namespace tarix;
using mox::RecordReader;
using mox::RecordWriter;

namespace {

using Reply = std::optional<std::string>;
using Links = std::map<std::string, LldpLink*>; // indexed by interface

// In the order of their flags in a request.
constexpr mox::Word<uint32_t> tlvs[] = {
    {"iscsi-app", 0x8000}, {"fcoe-app", 0x800}, {"fcoe-lls", 0x1000}, {"dcbx", 0x400},
    {"dot1", 0x100},       {"dot3", 0x200},     {"mgmt-addr", 0x80},  {"port-desc", 0x8},
    {"sys-cap", 0x40},     {"sys-desc", 0x20},  {"sys-name", 0x10},
};
constexpr uint32_t dcbx = 0x400;
constexpr uint32_t globalEnablesTlvs = 0x400000, globalDisablesTlvs = 0x800000;
constexpr uint32_t profileEnablesTlvs = 0x100000, profileDisablesTlvs = 0x200000;

LldpSwitch& global()
{
    return model().part<LldpSwitch>();
}

std::vector<LldpProfile>& profiles()
{
    return model().part<EthernetInterfaces>().lldpProfiles;
}

// ---- Settings

void changeTlvs(uint32_t& mask, RecordReader flags, bool enable, bool disable)
{
    for (const auto& tlv : tlvs)
        if (flags.u16())
            mask = enable ? mask | tlv.value : disable ? mask & ~tlv.value : mask;
}

const UcidAnswer globalChange(UCID_INTERFACES, 100, [](const std::string& bytes) -> Reply {
    enum : uint32_t { description = 0x1, interval = 0x2, mode = 0x4, multiplier = 0x8 };
    enum : uint32_t { systemName = 0x4000, systemDescription = 0x8000, disable = 0x10000, enable = 0x200000 };
    RecordReader request(bytes);
    const uint32_t changes = request.at(4).u32();
    const auto take = [&](uint32_t change, auto& field, const auto& value) {
        if (changes & change)
            field = value;
    };
    const uint32_t newMode = request.at(92).u32();
    if (changes & mode && newMode != 2 && newMode != 4 && newMode != 8)
        return ucidRefusal(-114, "No such LLDP mode");
    take(description, global().description, request.at(24).text(50));
    take(interval, global().txInterval, request.at(88).u32());
    take(mode, global().mode, newMode);
    take(multiplier, global().multiplier, request.at(96).u32());
    take(systemName, global().systemName, request.at(126).text(64));
    take(systemDescription, global().systemDescription, request.at(260).text(256));
    take(disable | enable, global().disabled, request.at(256).u32() != 0);
    changeTlvs(global().tlvs, request.at(104), changes & globalEnablesTlvs, changes & globalDisablesTlvs);
    return "";
});

const UcidAnswer profileChange(UCID_INTERFACES, 101, [](const std::string& bytes) -> Reply {
    enum : uint32_t { interval = 0x4, multiplier = 0x10, create = 0x40000, remove = 0x80000 };
    RecordReader request(bytes);
    const uint32_t changes = request.at(4).u32();
    const auto name = request.at(24).text(32);
    if (changes & create && std::ranges::count(profiles(), name, &LldpProfile::name) == 0)
        profiles().push_back({name});
    const auto profile = std::ranges::find(profiles(), name, &LldpProfile::name);
    if (profile == profiles().end())
        return ucidRefusal(-119, "No such profile");
    if (changes & interval)
        profile->txInterval = request.at(152).u32();
    if (changes & multiplier)
        profile->multiplier = request.at(160).u32();
    changeTlvs(profile->tlvs, request.at(164), changes & profileEnablesTlvs, changes & profileDisablesTlvs);
    if (changes & remove) {
        profiles().erase(profile);
        for (auto& [port, interface] : model().part<EthernetInterfaces>().interfaces)
            if (interface.lldpProfile == name)
                interface.lldpProfile.clear();
    }
    return "";
});

std::string globalRecord()
{
    const LldpSwitch& settings = global();
    RecordWriter reply;
    reply.at(4).u8(settings.disabled | settings.mode).u8(1 << model().part<FcoeService>().maps.at("default").priority);
    reply.at(8).u32(settings.tlvs).at(16).u32(settings.multiplier).u32(settings.txInterval);
    reply.at(80).text(settings.systemName, 52).text(settings.description, 56);
    return reply.text(settings.systemDescription, 256).str();
}

std::string profileList(const std::optional<std::string>& wanted)
{
    constexpr uint32_t flagOrder[] = {0x100, 0x200, 0x400, 0x800, 0x1000, 0x8000, 0x8, 0x10, 0x40, 0x20, 0x80};
    RecordWriter reply;
    reply.at(16);
    uint32_t count = 0;
    for (const LldpProfile& profile : profiles()) {
        if (wanted && wanted != profile.name)
            continue;
        RecordWriter entry(600);
        entry.text(profile.name, 36).u32(profile.txInterval).u32(profile.multiplier);
        for (const uint32_t tlv : flagOrder)
            entry.u32((profile.tlvs & tlv) != 0);
        reply.record(entry);
        ++count;
    }
    return reply.at(4).u32(count).str();
}

// ---- Neighbours and counters

Links dataLinks()
{
    Links links;
    for (auto& [name, interface] : model().part<EthernetInterfaces>().interfaces)
        links[name] = &interface.lldp;
    return links;
}

Links managementLinks(bool onStandby)
{
    Links links;
    for (auto& [name, link] : global().management[onStandby])
        links[name] = &link;
    return links;
}

// Selects the interfaces with this name or number.
Links named(Links links, const std::string& wanted)
{
    std::erase_if(links, [&](const auto& link) {
        return link.first != wanted && std::to_string(interfaceNumber(link.first)) != wanted;
    });
    return links;
}

// A neighbour is known as long as LLDP runs and the interface is online. Management interfaces always are.
bool hearsNeighbour(const std::string& name)
{
    const auto* interface = findInterface(name);
    return !global().disabled && (!interface || (!interface->lldpDisabled && isInterfaceOnline(name)));
}

std::string neighbourList(const Links& links)
{
    constexpr uint8_t locallyAssigned = 7;
    RecordWriter reply;
    reply.at(13);
    uint32_t count = 0;
    for (const auto& [name, link] : links) {
        if (!link->neighbour || !hearsNeighbour(name))
            continue;
        const auto& neighbour = *link->neighbour;
        RecordWriter record(1077 + 40 * neighbour.furtherTlvs);
        record.text(name, 76).i32(interfaceNumber(name)).at(104);
        for (const auto& id : {neighbour.chassis, neighbour.port})
            record.u8(locallyAssigned).u8(uint8_t(id.size())).padded(id, lldpCompositeSize - 2);
        reply.record(
            record.u16(120).u16(97).at(292).text(neighbour.systemName, 129).at(1065).u32(neighbour.furtherTlvs));
        ++count;
    }
    return reply.at(9).u32(count).str();
}

std::string counterList(const Links& links)
{
    RecordWriter reply;
    reply.at(5).u32(uint32_t(links.size()));
    for (const auto& [name, link] : links) {
        reply.text(name, 68).i32(interfaceNumber(name));
        for (const uint32_t counter : link->counters)
            reply.u32(counter);
        reply.skip(8);
    }
    return reply.str();
}

Reply answerQuery(RecordReader request, Links (*links)())
{
    const uint32_t query = request.u32();
    const auto name = request.text(64);
    switch (query) {
    case 1:
        return globalRecord();
    case 2:
        return profileList(name);
    case 3:
        return profileList({});
    case 6:
        return neighbourList(links());
    case 8:
        return neighbourList(named(links(), name));
    case 12:
        return counterList(links());
    case 13:
        return counterList(named(links(), name));
    default:
        return {};
    }
}

Reply clear(RecordReader request, const Links& links)
{
    constexpr uint32_t neighbour = 16;
    const uint32_t what = request.u32();
    const auto link = links.find(request.text(64));
    if (link == links.end())
        return ucidRefusal(-2, "No such interface");
    if (what == neighbour)
        link->second->neighbour.reset();
    else
        link->second->counters = {};
    return "";
}

Links linksOfAskedCp()
{
    return managementLinks(ucidAskedOnStandby());
}

const UcidAnswer dataQuery(UCID_INTERFACES, 103,
                           [](const std::string& bytes) { return answerQuery(RecordReader(bytes), dataLinks); });
const UcidAnswer dataClear(UCID_INTERFACES, 105,
                           [](const std::string& bytes) { return clear(RecordReader(bytes), dataLinks()); });
const UcidAnswer managementQuery(UCID_INTERFACES, 114, [](const std::string& bytes) {
    return answerQuery(RecordReader(bytes), linksOfAskedCp);
});
const UcidAnswer managementClear(UCID_INTERFACES, 115,
                                 [](const std::string& bytes) { return clear(RecordReader(bytes), linksOfAskedCp()); });

int answerOnStandby(const IscRequest& request, std::string& reply)
{
    const auto answer = answerQuery(RecordReader(request.data, request.length), [] { return managementLinks(true); });
    reply = answer.value_or("");
    return answer ? 0 : -1;
}

// On the standby control processor, each logical switch has its own service.
const std::deque<IscAnswer> standbyServices = [] {
    constexpr int firstService = 300, switches = 16;
    std::deque<IscAnswer> services;
    for (int number = 0; number < switches; ++number)
        services.emplace_back(firstService + number, answerOnStandby);
    return services;
}();

int alreadyIsSo(uint32_t enabled, bool enables, const char* name)
{
    const auto tlv = mox::valueOfWord(tlvs, name);
    return tlv && ((enabled & *tlv) != 0) == enables;
}

} // namespace

int verify_lldp_input_string(const char* text)
{
    return !std::ranges::all_of(std::string_view(text), [](uint8_t c) { return isalnum(c) || c == '_'; });
}

int get_number_of_configured_lldp_profiles()
{
    const Call call(__func__);
    return call.fails ? call.code : int(profiles().size());
}

int is_dcbx_tlv_exist(int index, int ofProfile)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return ofProfile ? size_t(index) < profiles().size() && profiles()[index].tlvs & dcbx : (global().tlvs & dcbx) != 0;
}

int verify_lldp_global_tlv(uint32_t changes, const char* tlv)
{
    const Call call(__func__);
    return call.fails ? call.code : alreadyIsSo(global().tlvs, changes & globalEnablesTlvs, tlv);
}

int verify_lldp_profile_tlv(const char* name, uint32_t changes, const char* tlv)
{
    const Call call(__func__);
    const auto profile = std::ranges::find(profiles(), name, &LldpProfile::name);
    return call.fails ? call.code
                      : profile != profiles().end() && alreadyIsSo(profile->tlvs, changes & profileEnablesTlvs, tlv);
}

int mox_validate_lldp_parameters(uint32_t changes, const LldpParameters* values, char text[2048])
{
    constexpr uint32_t globalInterval = 0x2, globalMultiplier = 0x8; // these must not be 0, unlike those of a profile
    const Call call(__func__);
    const char* fault = nullptr;
    if ((values->txInterval || changes & globalInterval) && (values->txInterval < 4 || values->txInterval > 180))
        fault = "the interval must be in the range 4-180";
    else if ((values->multiplier || changes & globalMultiplier) && (values->multiplier < 2 || values->multiplier > 10))
        fault = "the multiplier must be in the range 2-10";
    else if (verify_lldp_input_string(values->profileName) || verify_lldp_input_string(values->systemName))
        fault = "a name has letters, digits and underscores only";
    if (fault)
        snprintf(text + strlen(text), 2048 - strlen(text), "%s", fault);
    return call.fails ? call.code : fault ? -1 : 0;
}

void get_lldp_composite_type_str(const void* composite, char text[132])
{
    RecordReader id(composite, lldpCompositeSize);
    snprintf(text, 132, "%s", id.text(id.at(1).u8()).c_str());
}
