// Port channels.
#include "tarix/lacp.h"

#include <cstdio>
#include <cstring>

#include "platform/big_endian.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "tarix/blades.h"
#include "tarix/ethernet_port.h"
#include "tarix/fcoe_config.h"
#include "tarix/port_link.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/ucid.h"

using namespace tarix;
using mox::RecordReader;
using mox::RecordWriter;

namespace {

using Reply = std::optional<std::string>;
using Ports = std::vector<std::string>;

constexpr size_t channelLimit = 96;

std::map<std::string, PortChannel>& channels()
{
    return model().part<EthernetInterfaces>().channels;
}

// ---- Members

EsmPortConfig* gePortAt(InterfacePlace at)
{
    for (EsmPortConfig& config : model().part<Extension>().ports) {
        const auto port = model().gePorts.find(config.port);
        if (port != model().gePorts.end() && port->second.slot == at.slot && port->second.portInSlot == at.port)
            return &config;
    }
    return nullptr;
}

// The speed of a port in Gbit/s. The speed codes of port channels are the same numbers.
int speedOf(const std::string& member)
{
    if (const auto* config = gePortAt(placeOf(member))) {
        constexpr std::pair<int, int> ofGePorts[] = {
            {ESM_SPEED_1G, 1}, {ESM_SPEED_10G, 10}, {ESM_SPEED_25G, 25}, {ESM_SPEED_40G, 40}, {ESM_SPEED_100G, 100}};
        const auto* found = std::ranges::find(ofGePorts, config->speed, &std::pair<int, int>::first);
        return found != std::end(ofGePorts) ? found->second : 0;
    }
    const int port = ethernetPortOf(member);
    const int code = port >= 0 ? EthernetConfig::speed.numberIn(model().ports.at(port).configuration.data()) : 0;
    return code == ETHERNET_40G ? 40 : code == ETHERNET_25G ? 25 : code == ETHERNET_10G ? 10 : 0;
}

bool isInSync(const PortChannel& channel, const std::string& member)
{
    return channel.enabled && isInterfaceOnline(member);
}

bool isUp(const PortChannel& channel)
{
    return std::ranges::any_of(channel.members, [&](const auto& member) { return isInSync(channel, member.first); });
}

std::string firstMember(const PortChannel& channel)
{
    return channel.members.empty() ? "" : channel.members.begin()->first;
}

Ports portsIn(const LacpMember* members, int count)
{
    Ports ports(members, members + count);
    std::erase(ports, "");
    return ports;
}

int membershipVerdict(const Ports& ports, const std::string& channel, bool removes)
{
    for (const auto& port : ports) {
        const auto* present = channelOf(port);
        if (removes && (!present || present->first != channel))
            return LACP_NO_MEMBER;
        if (!removes && present)
            return LACP_IS_MEMBER;
        if (const auto* interface = findInterface(port); !removes && interface && interface->fcoeProvision)
            return FCOE_MEMBERS_CONFLICT;
    }
    return 0;
}

const char* faultOfNewMembers(const Ports& ports, const std::string& name)
{
    const auto* channel = findChannel(name);
    if (ports.size() + (channel ? channel->members.size() : 0) > channelMemberLimit)
        return "A portchannel has at most 16 member ports";
    for (const auto& port : ports) {
        const auto* config = gePortAt(placeOf(port));
        if (config ? !(config->protocol & ESM_ANY_LAN_MODE) : !findInterface(port))
            return "The port is neither an Ethernet port nor in LAN mode";
        if (speedOf(port) != speedOf(channel && !channel->members.empty() ? firstMember(*channel) : ports.front()))
            return "The port has another speed than the portchannel";
    }
    return nullptr;
}

int changeMembers(const Ports& ports, const std::string& name, bool removes)
{
    auto* channel = findChannel(name);
    if (!channel)
        return -1;
    for (const auto& port : ports) {
        if (removes)
            channel->members.erase(port);
        else
            channel->members[port];
    }
    return 0;
}

// Reads a list of ports such as "3/4-7,3/9". Gives no ports for a malformed list.
Ports portsInRange(const std::string& range)
{
    Ports ports;
    for (const auto& item : mox::splitList(range)) {
        const size_t dash = item.find('-');
        const auto first = placeOf(item.substr(0, dash));
        const auto last = dash == item.npos ? first.port : mox::parseNumber(item.substr(dash + 1), 0, 255).value_or(-1);
        if (first.port < 0 || last < first.port)
            return {};
        for (int port = first.port; port <= last; ++port)
            ports.push_back(std::to_string(first.slot) + '/' + std::to_string(port));
    }
    return ports;
}

int changeRange(const char* function, const char* channel, const char* range, bool removes, char refusal[256])
{
    const Call call(function);
    const Ports ports = portsInRange(range);
    const char* fault = call.fails || ports.empty() ? "Invalid port range" : nullptr;
    if (!fault && membershipVerdict(ports, channel, removes) != 0)
        fault = removes ? "The port is no member of the portchannel" : "The port is in use";
    if (!fault && !removes)
        fault = faultOfNewMembers(ports, channel);
    if (!fault)
        return changeMembers(ports, channel, removes);
    snprintf(refusal, 256, "%s", fault);
    return -1;
}

// ---- Messages

RecordWriter recordOf(const std::string& name, const PortChannel& channel)
{
    RecordWriter record(1264);
    record.at(8).u16(channel.key).at(74).u24(0x020a0b).u24(0x000180);
    record.at(86).u16(model().part<EthernetSwitch>().lacpPriority).at(96).u16(uint16_t(channel.members.size()));
    for (const auto& [port, member] : channel.members)
        record.text(port, 64).u16(isInSync(channel, port)).u16(port == firstMember(channel)).u16(member.shortTimeout);
    record.at(1218).text(name, channelNameSize).u8(!channel.isStatic);
    return record.at(1252).u32(0x20000 | channel.key).u16(isUp(channel));
}

Reply listChannels(const std::string& bytes, bool statics, bool dynamics)
{
    enum : uint32_t { all = 2, one = 4 };
    RecordReader request(bytes);
    const uint32_t wanted = request.u32();
    const auto named = request.at(8).text(channelNameSize);
    if (wanted != all && wanted != one)
        return {};
    RecordWriter reply;
    reply.at(16);
    uint32_t count = 0;
    for (const auto& [name, channel] : channels()) {
        if ((channel.isStatic ? statics : dynamics) && findChannel(name) && (wanted == all || name == named)) {
            reply.record(recordOf(name, channel));
            ++count;
        }
    }
    return reply.at(16).u32(count).str();
}

const UcidAnswer dynamicChannels(UCID_LACP, 11, [](const std::string& bytes) {
    return listChannels(bytes, model().part<EthernetSwitch>().listsAllChannels, true);
});

const UcidAnswer staticChannels(UCID_LACP, 12,
                                [](const std::string& bytes) { return listChannels(bytes, true, false); });

bool isKeyInUse(int key)
{
    return std::ranges::any_of(channels(), [&](const auto& channel) { return channel.second.key == key; });
}

const UcidAnswer configuration(UCID_LACP, 7, [](const std::string& bytes) -> Reply {
    enum : uint32_t { create = 0x2, remove = 0x4, enable = 0x8, disable = 0x10, negotiation = 0x80, priority = 0x200 };
    RecordReader request(bytes);
    const uint32_t operations = request.u32();
    const uint32_t systemPriority = request.u32();
    int key = request.i32();
    const auto name = request.text(channelNameSize);
    if (operations == priority)
        return {};
    if (operations & create) {
        if (key <= 0)
            for (key = 1; isKeyInUse(key);)
                ++key;
        const PortChannel created{
            .isStatic = !request.at(48).u8(), .key = key, .logicalSwitch = environment().logicalSwitch};
        if (!channels().emplace(name, created).second)
            return ucidRefusal(LACP_EXISTS, "The port channel exists");
    }
    auto* channel = findChannel(name);
    if (!channel)
        return ucidRefusal(LACP_ABSENT, "No such port channel");
    if (operations & (enable | disable))
        channel->enabled = operations & enable;
    if (operations & priority)
        model().part<EthernetSwitch>().lacpPriority = uint16_t(systemPriority);
    for (const auto& [port, member] : channel->members)
        if (auto* config = gePortAt(placeOf(port)); config && operations & negotiation)
            config->autoNegotiation = request.at(97).u8();
    if (operations & remove)
        channels().erase(name);
    return "";
});

// Runs a function of the switch OS for one port channel.
template <typename Answer>
int about(const char* function, const char* name, Answer answer, int ifAbsent = 0)
{
    const Call call(function);
    auto* channel = findChannel(name);
    return call.fails ? call.code : channel ? int(answer(*channel)) : ifAbsent;
}

int speedOfChannel(const PortChannel& channel)
{
    return speedOf(firstMember(channel));
}

} // namespace

bool tarix::isInterfaceOnline(const std::string& name)
{
    if (const auto* config = gePortAt(placeOf(name)))
        return isGePortOnline(config->port);
    const int port = ethernetPortOf(name);
    return port >= 0 && model().records.ports[port].state == PortRecord::ONLINE;
}

int is_ol2_capable_switch()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<EthernetSwitch>().listsAllChannels;
}

int is_ge_blade(int bladeId)
{
    return bladeId == ChannelModels::pelgrinBlade || esm_is_extn_blade(bladeId);
}

int verify_num_lags_on_system()
{
    const Call call(__func__);
    return call.fails ? call.code : channels().size() < channelLimit ? 0 : -1;
}

int is_valid_agg_name(const char* channel)
{
    const Call call(__func__);
    const std::string_view name = channel;
    if (call.fails)
        return call.code;
    if (name.empty() || name.size() >= channelNameSize)
        return LACP_NAME_TOO_LONG;
    if (name.starts_with('-'))
        return LACP_NAME_START;
    if (!std::ranges::all_of(name, [](uint8_t c) { return isalnum(c) || c == '_' || c == '-'; }))
        return LACP_NAME_CHARACTERS;
    return name.starts_with("vlan") ? LACP_NAME_OF_VLAN : 0;
}

int verify_lacp_agg_exists(const char* channel)
{
    return about(
        __func__, channel, [](const PortChannel&) { return LACP_EXISTS; }, LACP_ABSENT);
}

int verify_lacp_agg_exists_key(int key)
{
    const Call call(__func__);
    return call.fails ? call.code : isKeyInUse(key) ? LACP_EXISTS : LACP_ABSENT;
}

int get_lag_key_from_name(const char* channel)
{
    return about(__func__, channel, [](const PortChannel& found) { return found.key; });
}

int is_fcip_lag(const char* channel)
{
    return about(__func__, channel,
                 [](const PortChannel& found) { return gePortAt(placeOf(firstMember(found))) != nullptr; });
}

int get_lag_admin_state(const char* channel)
{
    return about(__func__, channel, [](const PortChannel& found) { return found.enabled; });
}

int get_lag_oper_status(const char* channel)
{
    return about(__func__, channel, isUp);
}

int check_for_empty_portchannel(const char* channel)
{
    return about(__func__, channel, [](const PortChannel& found) { return found.members.empty() ? LACP_EMPTY : 0; });
}

int getPortchannelSpeed(const char* channel)
{
    return about(__func__, channel, speedOfChannel);
}

int get_lag_speed_and_count(const char* channel, int* dynamics, int* statics)
{
    const std::lock_guard lock(mutex());
    *statics = int(std::ranges::count_if(channels(), [](const auto& one) { return one.second.isStatic; }));
    *dynamics = int(channels().size()) - *statics;
    return about(__func__, channel, speedOfChannel);
}

uint64_t get_portchannel_speed_rest(const char* channel)
{
    return about(__func__, channel, speedOfChannel) * uint64_t{1'000'000'000};
}

const char* get_portchannel_protocol_speed(const char* channel)
{
    constexpr mox::Word<> texts[] = {{"1-ge", 1}, {"10-ge", 10}, {"25-ge", 25}, {"40-ge", 40}, {"100-ge", 100}};
    return mox::wordOfValue(texts, about(__func__, channel, speedOfChannel));
}

int getPortchannelAutonegCfg(const char* channel)
{
    return about(__func__, channel, [](const PortChannel& found) {
        const auto* config = gePortAt(placeOf(firstMember(found)));
        return config ? config->autoNegotiation : 0;
    });
}

int verify_pelgrin_specific_autoneg_check(const char*)
{
    const Call call(__func__);
    return call.code;
}

int get_slot(int* slot, const char** text, int wantsBlade)
{
    *slot = placeOf(*text).slot;
    if (*slot < 0)
        return -1;
    *text = strchr(*text, '/') + 1;
    int blade = 0;
    return wantsBlade && fGetBladeID({}, *slot, &blade) < 0 ? -1 : blade;
}

int get_PortNum(const char* text)
{
    return placeOf(strchr(text, '/') ? text : std::string("0/") + text).port;
}

int validate_fc_port(const char* text)
{
    const Call call(__func__);
    std::string name = text;
    const size_t ge = name.find("ge");
    const bool isThere = ge != name.npos ? gePortAt(placeOf(name.erase(ge, 2))) != nullptr : ethernetPortOf(name) >= 0;
    return call.fails ? call.code : isThere ? 0 : -1;
}

int get_port_speed(int, int slot, int portInSlot)
{
    const Call call(__func__);
    return call.fails ? call.code : speedOf(std::to_string(slot) + '/' + std::to_string(portInSlot));
}

int validate_lan_mode(int slot, int portInSlot, int* autoNegotiation)
{
    const Call call(__func__);
    const auto* config = gePortAt({slot, portInSlot});
    if (call.fails || !config || !(config->protocol & ESM_ANY_LAN_MODE))
        return call.fails ? call.code : -1;
    *autoNegotiation = config->autoNegotiation;
    return 0;
}

int get_lag_name_from_member_port(const char* port, char channel[channelNameSize])
{
    int unused = 0;
    return verify_lacp_port_available(port, channel, &unused) == ucidIsMember ? 0 : LACP_NO_MEMBER;
}

int validate_member_ports(const LacpMember* members, int count, const char* channel, int change, int)
{
    const Call call(__func__);
    return call.fails ? call.code : membershipVerdict(portsIn(members, count), channel, change == LACP_REMOVE);
}

int validate_member_ports_rest(const LacpMember* members, int count, const char* channel, int, int, char refusal[1024])
{
    const Call call(__func__);
    const char* fault = faultOfNewMembers(portsIn(members, count), channel);
    snprintf(refusal, 1024, "%s", fault ? fault : "");
    return call.fails ? call.code : fault ? -1 : 0;
}

int process_member_ports_to_back_end(const LacpMember* members, int count, int change, int, const char* channel, int)
{
    const Call call(__func__);
    return call.fails ? call.code : changeMembers(portsIn(members, count), channel, change == LACP_REMOVE);
}

int mox_add_range_ports(const char* channel, const char* range, char refusal[256])
{
    return changeRange(__func__, channel, range, false, refusal);
}

int mox_delete_range_ports(const char* channel, const char* range, char refusal[256])
{
    return changeRange(__func__, channel, range, true, refusal);
}

void get_fcip_lag_stats(const char* channel, LagCounters* out, int)
{
    const Call call(__func__);
    const auto* found = findChannel(channel);
    if (call.fails || !found)
        return;
    *out = found->counters;
    std::ranges::fill(out->reserved64, 0xa5);
    std::ranges::fill(out->reserved144, 0xa5);
}

int get_fcip_lag_stats_clear(const char channel[channelNameSize], int)
{
    const auto clear = [](PortChannel& found) {
        found.counters = {};
        return 0;
    };
    return about(__func__, channel, clear, LACP_ABSENT);
}
