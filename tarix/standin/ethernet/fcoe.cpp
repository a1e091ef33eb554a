// The FCoE service.
#include "tarix/standin/ethernet/fcoe.h"

#include <cstdio>
#include <cstring>

#include "platform/big_endian.h"
#include "platform/text/numbers.h"
#include "tarix/fcoe_config.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/presets.h"
#include "tarix/switch.h"
#include "tarix/ucid.h"

using namespace tarix;
using mox::RecordReader;
using mox::RecordWriter;

namespace {

using Reply = std::optional<std::string>;
using Config = FcoeFabricMapConfig;

// Implements the FCoE service: handlers that list and change fabric maps, logins, provisioning and
// counters, and the checks that validate such changes. A request starts with a word that selects
// the query or the kind of change, and the fields after it sit at fixed offsets. Handlers and
// checks share the data in the model, where findCarrier lets interfaces and port channels be
// treated alike. Handlers refuse with an error number and a text, while most checks return a code
// and some append a message to the caller's text.
constexpr int noSuchInterface = -2;

FcoeService& service()
{
    return model().part<FcoeService>();
}

// Allocated once and never freed, so the pointers that fcoed_err_msg returns stay valid until the
// process ends.
const auto& errorTexts = *new std::map<int, std::string>{
    {noSuchInterface, "No such interface"},
    {FCOE_PROVISIONED, "FCoE is already provisioned"},
    {FCOE_MEMBERS_CONFLICT, "A member port is provisioned for FCoE"},
    {FCOE_CHANNEL_PROVISIONED, "The port is a member of a port channel that is provisioned for FCoE"},
    {FCOE_GE_MEMBER, "GE ports do not carry FCoE"},
    {FCOE_STATIC_CHANNEL, "Static port channels do not carry FCoE"},
};

// Copies the texts to the switch, where ucid_lib_map_errnum_to_string looks them up. insert keeps
// a text that is already there for a number.
const PresetShare texts(Stage::Hardware, [](Preset) {
    model().part<EthernetSwitch>().errorTexts.insert(errorTexts.begin(), errorTexts.end());
});

// The code must have an entry in errorTexts, since at throws for others.
Reply refusal(int code)
{
    return ucidRefusal(code, errorTexts.at(code));
}

// What interfaces and port channels have in common.
struct Carrier {
    // Both members refer into the model, so a write through a Carrier changes the interface or
    // port channel itself.
    int& provision;
    FipCounters& counters;
};

// Port channels are searched first, so a channel wins if an interface has the same name.
std::optional<Carrier> findCarrier(const std::string& name)
{
    if (auto* channel = findChannel(name))
        return Carrier{channel->fcoeProvision, channel->fip};
    if (auto* interface = findInterface(name))
        return Carrier{interface->fcoeProvision, interface->fip};
    return {};
}

// ---- Queries

std::string counted(const std::vector<RecordWriter>& records, size_t firstAt)
{
    RecordWriter reply;
    // The count goes to byte 8. Where the records begin differs between queries: byte 12 for maps
    // and logins, byte 16 for interfaces.
    reply.at(8).u32(uint32_t(records.size())).at(firstAt);
    for (const auto& record : records)
        reply.record(record);
    return reply.str();
}

std::string macText(const void* bytes)
{
    const auto* mac = static_cast<const uint8_t*>(bytes);
    // Six pairs of digits and five colons take 17 characters, plus the terminator.
    char text[18];
    snprintf(text, sizeof text, "%02x:%02x:%02x:%02x:%02x:%02x", mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]);
    return text;
}

// The logins at this interface or with this session address, or all logins.
std::string logins(const std::optional<std::string>& wanted)
{
    std::vector<RecordWriter> records;
    for (const FcoeLink& link : service().links) {
        // Leaves out ports of other logical switches, ports that aren't online, and interfaces
        // that are unknown (-1) or not provisioned (0).
        if (ownerOf(link.port) != environment().logicalSwitch || fcoeProvisionOf(link.interface) <= 0 ||
            model().records.ports[link.port].state != PortRecord::ONLINE)
            continue;
        for (const Device& device : currentSwitch()->part<Fabric>().devices) {
            // The session address is the FC-MAP of the default map followed by the port ID. With
            // 0x0efc00 and ID 0x010203 it is 0e:fc:00:01:02:03.
            const auto session =
                macText(RecordWriter().u24(service().maps.at("default").fcMap).u24(device.portId).str().data());
            // One filter serves both kinds of query, as the wanted text may equal the interface
            // name or the session address.
            if (device.port != link.port || (wanted && wanted != link.interface && wanted != session))
                continue;
            char wwn[24];
            wwnfmt_r(device.portWwn.data(), wwn, sizeof wwn);
            // The fields fill the record exactly: 10 + 80 + 24 + 20 + 54 = 188 bytes.
            auto& record = records.emplace_back(188).i32(link.port).at(10).text(link.interface, 80);
            record.text(wwn, sizeof wwn).text(link.deviceMac, 20).text(session, 54);
        }
    }
    return counted(records, 12);
}

RecordWriter interfaceRecord(const std::string& name, int port = 0)
{
    RecordWriter record(324);
    // The counters start at byte 260, which leaves 64 bytes of the 324, room for sixteen of them.
    // They are left unwritten if the name is unknown.
    record.i32(port).at(60).text(name, 128).at(260);
    if (const auto carrier = findCarrier(name))
        for (const uint32_t counter : carrier->counters)
            record.u32(counter);
    return record;
}

std::string counters(const std::optional<std::string>& wanted)
{
    std::vector<RecordWriter> records;
    // Without a wanted name, value_or compares each name with itself, so every provisioned entry
    // is added.
    const auto add = [&](const auto& all) {
        for (const auto& [name, one] : all)
            if (one.fcoeProvision && wanted.value_or(name) == name)
                records.push_back(interfaceRecord(name));
    };
    add(model().part<EthernetInterfaces>().interfaces);
    add(model().part<EthernetInterfaces>().channels);
    return counted(records, 16);
}

const UcidAnswer query(UCID_FCOE, 9, [](const std::string& bytes) -> Reply {
    RecordReader request(bytes);
    std::vector<RecordWriter> records;
    switch (request.u32()) {
    case 1:
        for (const auto& [name, map] : service().maps) {
            auto& record = records.emplace_back(64).text(name, 32).u32(map.vlan).u32(map.fabricId).u32(map.fcMap);
            record.u32(map.priority).u32(map.keepAliveInterval).u32(map.keepAliveTimeout);
        }
        return counted(records, 12);
    case 4:
        return logins({});
    case 5:
        return logins(request.at(20).text(48));
    case 25:
        // The request holds six raw bytes here. They become text in the same format as the session
        // addresses that logins compares.
        return logins(macText(request.at(68).bytes(6).data()));
    case 9:
        // Lists every link with its port, whether or not its interface is provisioned, unlike the
        // counter queries below.
        for (const FcoeLink& link : service().links)
            records.push_back(interfaceRecord(link.interface, link.port));
        return counted(records, 16);
    case 16:
        return counters({});
    case 17:
        return counters(request.at(16).text(48));
    case 27:
        return RecordWriter().at(40).u32(1).at(104).text("02:0a:0b:00:01:fc", 20).str();
    default:
        // Passes unknown codes on, such as 20, which the forwarder handler in ethernet_service.cpp
        // answers.
        return {};
    }
});

// ---- Changes

const UcidAnswer mapChange(UCID_FCOE, 1, [](const std::string& bytes) -> Reply {
    RecordReader request(bytes);
    uint32_t changes = request.u32();
    const auto name = request.text(32);
    if (changes == Config::CREATE) {
        // The subscript creates the map with the defaults of FabricMap, or finds an existing one.
        service().maps[name];
        // A new map takes just these three values from the request. The others keep their
        // defaults, such as fabric ID 128 and an interval of 8000 ms.
        changes = Config::VLAN | Config::FC_MAP | Config::PRIORITY;
    }
    if (!service().maps.contains(name))
        return ucidRefusal(-30, "No such fabric map");
    FabricMap& map = service().maps.at(name);
    const auto take = [&](Config::Change change, auto& field) {
        // The value is read even when its bit is not set, since otherwise the next fields would be
        // read from the wrong place. For the same reason the calls below must keep the order of
        // the request.
        if (const uint32_t value = request.u32(); changes & change)
            field = value;
    };
    take(Config::VLAN, map.vlan);
    take(Config::FABRIC_ID, map.fabricId);
    take(Config::FC_MAP, map.fcMap);
    take(Config::PRIORITY, map.priority);
    take(Config::KEEP_ALIVE_INTERVAL, map.keepAliveInterval);
    take(Config::KEEP_ALIVE_TIMEOUT, map.keepAliveTimeout);
    // Deletion comes last because the reference map is invalid once the entry is erased.
    if (changes == Config::DELETE)
        service().maps.erase(name);
    // An empty string is a successful reply without data. An empty optional would pass the message
    // on and could make the call fail.
    return "";
});

const UcidAnswer provision(UCID_FCOE, 5, [](const std::string& bytes) -> Reply {
    constexpr uint32_t adding = 2 | 16;
    RecordReader request(bytes);
    // Either bit of the mask is enough to add. Any other request removes the provisioning.
    const bool adds = request.u32() & adding;
    const auto carrier = findCarrier(request.text(48));
    if (!carrier)
        return refusal(noSuchInterface);
    // The word at byte 296 matters only when adding, where nonzero selects the UCS mode.
    carrier->provision = !adds ? 0 : request.at(296).u32() ? FCOE_UCS_MODE : FCOE_DEFAULT_MODE;
    return "";
});

const UcidAnswer counterReset(UCID_FCOE, 6, [](const std::string& bytes) -> Reply {
    const auto carrier = findCarrier(RecordReader(bytes).at(16).text(48));
    if (!carrier)
        return refusal(noSuchInterface);
    carrier->counters = {};
    return "";
});

// ---- Checks

// Returns the result of a check. A fault is copied to the text.
int verdict(const char* function, const char* fault, char* text, size_t size)
{
    const Call call(function);
    if (!call.fails && !fault)
        return 0;
    // The message is appended, so the text must be terminated on entry and shorter than size. A
    // text that isn't empty gets a space before the message.
    const size_t used = strlen(text);
    snprintf(text + used, size - used, "%s%s", used ? " " : "", fault ? fault : "The FCoE service is busy");
    return call.fails ? call.code : -1;
}

// Returns the first fault found as a string literal, or null if there is none.
const char* faultOfMap(uint32_t changes, const Config& map)
{
    const std::lock_guard lock(mutex());
    // One comparison covers both faults: creating a map that exists, and any other change to one
    // that doesn't. It must see the original changes, which are replaced below for a creation.
    if (service().maps.contains(map.name) == (changes == Config::CREATE))
        return changes == Config::CREATE ? "The fabric map already exists" : "The fabric map does not exist";
    // A VLAN of 0 counts as not given when creating, so its range isn't checked. When changing a
    // map, 0 with the VLAN bit is refused.
    if (changes == Config::CREATE)
        changes = (map.vlan ? uint32_t{Config::VLAN} : 0) | Config::FC_MAP | Config::PRIORITY;
    if (changes & Config::VLAN && (map.vlan < 2 || map.vlan > 4090))
        return "The VLAN must be in the range 2-4090";
    if (changes & Config::PRIORITY && map.priority > 6)
        return "The priority must be in the range 0-6";
    // The shift drops the last byte, which is free: 0x0efc42 gives 0x0efc and passes, 0x0efd00
    // gives 0x0efd and fails.
    if (changes & Config::FC_MAP && map.fcMap >> 8 != 0x0efc)
        return "The FC-MAP must be in the range 0x0efc00-0x0efcff";
    if (changes & Config::KEEP_ALIVE_INTERVAL && (map.keepAliveInterval < 250 || map.keepAliveInterval > 90000))
        return "The keep-alive interval must be in the range 250-90000";
    return nullptr;
}

// The test receives the name of each member. An unknown channel gives false, like one without
// members.
template <typename Test>
bool anyMember(const char* channel, Test test)
{
    const auto* found = findChannel(channel);
    return found && std::ranges::any_of(found->members, [&](const auto& member) { return test(member.first); });
}

} // namespace

int tarix::fcoeProvisionOf(const std::string& name)
{
    // A provisioned channel overrides the member's own setting. If the channel has 0, the member's
    // setting counts.
    if (const auto* channel = channelOf(name); channel && channel->second.fcoeProvision)
        return channel->second.fcoeProvision;
    const auto carrier = findCarrier(name);
    return carrier ? carrier->provision : -1;
}

const char* fcoed_err_msg(int code)
{
    return errorTexts.contains(code) ? errorTexts.at(code).c_str() : "Unknown FCoE error";
}

// Looks at the carrier's own setting, not at that of a channel it belongs to. An unknown name
// gives 0.
int validate_fcoe_provision(const char* name, int)
{
    const Call call(__func__);
    const auto carrier = findCarrier(name);
    return call.fails ? call.code : carrier && carrier->provision ? FCOE_PROVISIONED : 0;
}

int validate_fcoe_provision_on_lag_members(const char* channel)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Each member must name an existing interface, since the result of findInterface is used
    // without a test.
    if (anyMember(channel, [](const std::string& port) { return findInterface(port)->fcoeProvision != 0; }))
        return FCOE_PROVISIONED;
    // The test that accepts everything just asks whether there is a member. An unknown channel
    // also gives FCOE_NO_MEMBERS.
    return anyMember(channel, [](const std::string&) { return true; }) ? 0 : FCOE_NO_MEMBERS;
}

int validate_lag_having_ge_port(const char* channel)
{
    const Call call(__func__);
    return call.fails ? call.code : is_fcip_lag(channel) ? FCOE_GE_MEMBER : 0;
}

int mox_validate_fcoe_mode(const char* name, int, int mode, char* text, int size)
{
    const std::lock_guard lock(mutex());
    // Mode -1 means that none was requested. An interface in a provisioned channel is compared
    // with the channel's mode.
    const bool differs = mode != -1 && mode != fcoeProvisionOf(name);
    return verdict(__func__, differs ? "Disable FCoE before changing its mode" : nullptr, text, size);
}

int mox_validate_fcoe_provision_parameters(int enable, int mode, int, char* text, int size)
{
    return verdict(__func__, enable == 0 && mode != -1 ? "A mode needs FCoE to be enabled" : nullptr, text, size);
}

int mox_validate_slot_port_param(const char* interface, char text[256])
{
    const std::lock_guard lock(mutex());
    return verdict(__func__, ethernetPortOf(interface) < 0 ? "Invalid slot/port of an Ethernet port" : nullptr, text,
                   256);
}

int validate_and_convert_mac(const char* text, uint8_t address[fcoeMacSize])
{
    const std::string_view all = text;
    for (size_t i = 0; i < 6; ++i) {
        // The length is tested first, which keeps the index and substr within the text. For i = 2
        // the colon is at 5 and the digits are at 6 and 7.
        const bool isShaped = all.size() == 17 && (i == 0 || all[3 * i - 1] == ':');
        const auto byte = isShaped ? mox::parseNumber<uint8_t>(all.substr(3 * i, 2), 0, 255, 16) : std::nullopt;
        // Bytes converted before the fault stay in the caller's address, so it is complete only
        // when the result is 0.
        if (!byte)
            return -1;
        address[i] = *byte;
    }
    return 0;
}

int validate_fab_map_name(const char* text)
{
    const std::string_view name = text;
    // The array also holds the terminator, so the longest name is one character shorter than its
    // size.
    if (name.size() >= sizeof(Config::name))
        return FCOE_NAME_TOO_LONG;
    // Taking the character as uint8_t keeps the argument of isalnum from being negative. An empty
    // name passes.
    return std::ranges::all_of(name, [](uint8_t c) { return isalnum(c) || c == '_'; }) ? 0 : FCOE_NAME_CHARACTERS;
}

// The result is always 0. The answer, or the code of a failed call, arrives in *exists.
int verify_fab_map_exists(const char* name, int* exists, int*)
{
    const Call call(__func__);
    *exists = call.fails ? call.code : service().maps.contains(name);
    return 0;
}

int convert_fcmap_to_int(const char* text)
{
    // The prefix may be left out, so "0x0efc00" and "0efc00" give the same number. Text that can't
    // be parsed gives 0, just like "0".
    return int(mox::parseHex(text, mox::HexPrefix::Optional, 0xffffff).value_or(0));
}

// This check and the two below differ only in the function name they pass to verdict. Whether a
// map must exist depends on changes, not on which of them is called.
int mox_validate_Fabricmap_Parameters(uint32_t changes, const Config* map, char text[256])
{
    return verdict(__func__, faultOfMap(changes, *map), text, 256);
}

int mox_validate_Fabricmap_Create_Parameters(uint32_t changes, const Config* map, char text[256])
{
    return verdict(__func__, faultOfMap(changes, *map), text, 256);
}

int mox_validate_Fabricmap_Delete_Parameters(uint32_t changes, const Config* map, char text[256])
{
    return verdict(__func__, faultOfMap(changes, *map), text, 256);
}
