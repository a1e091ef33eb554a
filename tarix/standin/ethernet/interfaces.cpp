// The Ethernet configuration service's answers about one interface.
#include "tarix/standin/ethernet/interfaces.h"

#include <cstdio>

#include "platform/big_endian.h"
#include "platform/text/numbers.h"
#include "tarix/port.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/ethernet/fcoe.h"
#include "tarix/standin/events.h"
#include "tarix/standin/used_memory.h"
#include "tarix/ucid.h"

using namespace tarix;
using mox::RecordReader;
using mox::RecordWriter;

namespace {

using Reply = std::optional<std::string>;

EthernetInterfaces& state()
{
    return model().part<EthernetInterfaces>();
}

int placeOfProfile(const std::string& name)
{
    const auto& profiles = state().lldpProfiles;
    const auto found = std::ranges::find(profiles, name, &LldpProfile::name);
    return found != profiles.end() ? int(found - profiles.begin()) : -1;
}

const UcidAnswer interfaceRecord(UCID_INTERFACES, 103, [](const std::string& bytes) -> Reply {
    RecordReader request(bytes);
    const uint32_t subject = request.u32();
    const auto name = request.text(64);
    const auto* interface = subject == 4 ? findInterface(name) : nullptr;
    if (!interface)
        return {};
    uint32_t vlans[128]{};
    for (const int vlan : interface->vlans)
        vlans[vlan / 32] |= 1u << vlan % 32;
    RecordWriter reply;
    const FabricMap& map = model().part<FcoeService>().maps.at("default");
    reply.at(72).u8(interface->lldpDisabled).at(74).u8(interface->dcbxVersion == 2 ? 1 : 2).u8(!interface->dcbxVersion);
    reply.at(92).padded(interface->lldpProfile, 32).at(134).u8(1 << map.priority).at(138);
    for (const uint32_t word : vlans)
        reply.u32(word);
    return reply.at(654).u32(fcoeProvisionOf(name) > 0 ? map.vlan : 0).str();
});

const UcidAnswer lldpSettings(UCID_INTERFACES, 102, [](const std::string& bytes) -> Reply {
    enum : uint32_t { disable = 0x1, setVersion = 0x2, setProfile = 0x4, enable = 0x40, clearProfile = 0x80 };
    RecordReader request(bytes);
    const uint32_t command = request.at(4).u32();
    auto* interface = findInterface(request.at(92).text(64));
    const auto profile = request.at(164).text(64);
    if (!interface)
        return ucidRefusal(-2, "No such interface");
    if (command == disable || command == enable)
        interface->lldpDisabled = command == disable;
    else if (command == setVersion)
        interface->dcbxVersion = request.at(162).u16();
    else if (command == setProfile && !profile.empty() && placeOfProfile(profile) < 0)
        return ucidRefusal(-119, "No such profile");
    else if (command == setProfile || command == clearProfile)
        interface->lldpProfile = profile;
    else
        return {};
    return "";
});

const UcidAnswer memberTimeout(UCID_LACP, 8, [](const std::string& bytes) -> Reply {
    RecordReader request(bytes);
    if (request.u32() != 0x20)
        return {};
    const auto name = request.at(16).text(48);
    auto* channel = channelOf(name);
    if (!channel || channel->first != request.at(72).text(32))
        return ucidRefusal(-124, "The port is no member of that port channel");
    ChannelMember& member = channel->second.members[name];
    const bool hasPriority = request.at(113).u8() != 0;
    if (const int32_t priority = request.at(4).i32(); hasPriority && priority >= 0)
        member.priority = priority;
    if (const int32_t timeout = request.at(8).i32(); timeout >= 0)
        member.shortTimeout = timeout;
    return "";
});

const Listener<PortMoved> leaveChannel([](const PortMoved& moved) {
    if (!moved.gePort && !(model().records.ports[moved.port].kind & PortRecord::ETHERNET))
        return;
    const auto name =
        moved.gePort ? interfaceOf(model().gePorts.at(moved.port)) : interfaceOf(model().ports.at(moved.port));
    if (auto* channel = channelOf(name); channel && channel->second.logicalSwitch != moved.to)
        channel->second.members.erase(name);
});

const Listener<SwitchDeleted> deleteChannels([](const SwitchDeleted& deleted) {
    std::erase_if(state().channels,
                  [&](const auto& channel) { return channel.second.logicalSwitch == deleted.logicalSwitch.number; });
});

} // namespace

InterfacePlace tarix::placeOf(const std::string& interface)
{
    const size_t slash = interface.find('/');
    const auto slot = mox::parseNumber(interface.substr(0, slash), 0, 255);
    const auto port = slash != interface.npos ? mox::parseNumber(interface.substr(slash + 1), 0, 255) : std::nullopt;
    return slot && port ? InterfacePlace{*slot, *port} : InterfacePlace{};
}

int tarix::interfaceNumber(const std::string& interface)
{
    const auto [slot, port] = placeOf(interface);
    return slot < 0 ? 0 : 0x10000 | slot << 8 | port;
}

int tarix::ethernetPortOf(const std::string& interface)
{
    const auto [slot, portInSlot] = placeOf(interface);
    const int port = fchassisUserPortNumber(slot, 0, portInSlot);
    return port >= 0 && model().records.ports[port].kind & PortRecord::ETHERNET ? port : -1;
}

// Finds an interface. A flex port gets one as soon as it runs as an Ethernet port.
EthernetInterface* tarix::findInterface(const std::string& name)
{
    return state().interfaces.contains(name) || ethernetPortOf(name) >= 0 ? &state().interfaces[name] : nullptr;
}

PortChannel* tarix::findChannel(const std::string& name)
{
    const auto found = state().channels.find(name);
    const bool isHere = found != state().channels.end() && found->second.logicalSwitch == environment().logicalSwitch;
    return isHere ? &found->second : nullptr;
}

std::pair<const std::string, PortChannel>* tarix::channelOf(const std::string& interface)
{
    for (auto& channel : state().channels)
        if (channel.second.members.contains(interface))
            return &channel;
    return nullptr;
}

int get_lacp_port_channel_info_for_the_eth_port(const char* interface, UcidMembership* out)
{
    const Call call(__func__);
    const auto* channel = channelOf(interface);
    if (call.fails || !channel)
        return call.fails ? call.code : 0;
    const ChannelMember& member = channel->second.members.at(interface);
    *out = usedMemory<UcidMembership>();
    out->priority = member.priority;
    out->shortTimeout = member.shortTimeout;
    snprintf(out->interface, sizeof out->interface, "%s", interface);
    snprintf(out->channel, sizeof out->channel, "%s", channel->first.c_str());
    out->hasTimeout = !channel->second.isStatic;
    return ucidIsMember;
}

int verify_lacp_port_available(const char* interface, char channelName[32], int*)
{
    const Call call(__func__);
    const auto* channel = channelOf(interface);
    if (call.fails || !channel)
        return call.fails ? call.code : 0;
    snprintf(channelName, 32, "%s", channel->first.c_str());
    return ucidIsMember;
}

int is_static_lag(const char* channel)
{
    const Call call(__func__);
    const auto* found = findChannel(channel);
    return call.fails ? call.code : found && found->isStatic;
}

int ucid_delete_port_from_lag(int slot, int portInSlot, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto name = std::to_string(slot) + '/' + std::to_string(portInSlot);
    if (auto* channel = channelOf(name))
        channel->second.members.erase(name);
    return 0;
}

int mox_is_lldp_profile_exists(const char* name)
{
    const Call call(__func__);
    return call.fails ? call.code : placeOfProfile(name);
}

int ucid_get_fcoe_provision_for_intf(const char* interface)
{
    const Call call(__func__);
    return call.fails ? call.code : fcoeProvisionOf(interface);
}
