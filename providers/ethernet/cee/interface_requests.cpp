#include "providers/ethernet/cee/interface_requests.h"

#include "platform/allocated.h"
#include "platform/result.h"
#include "tarix/lacp.h"

namespace mox::inline cee {
namespace {

constexpr size_t nameSize = 64;

enum LldpCommand : uint32_t { DISABLE = 0x1, DCBX_VERSION = 0x2, PROFILE = 0x4, ENABLE = 0x40, NO_PROFILE = 0x80 };

EthernetReply changeLldp(const std::string& interface, LldpCommand command, std::string_view profile = {},
                         uint16_t dcbxVersion = 0)
{
    auto request = EthernetMessages::lldpInterface.record();
    request.at(4).u32(command).at(16).u32(command).at(92).text(interface, nameSize);
    request.at(160).u16(command == DISABLE).u16(dcbxVersion).text(profile, nameSize);
    return askEthernetService(EthernetMessages::lldpInterface, request);
}

} // namespace

EthernetReply queryLldp(LldpQuery query, std::string_view name)
{
    return askEthernetService(EthernetMessages::lldpQuery, lldpRequest(static_cast<int32_t>(query), name));
}

RecordWriter lldpRequest(int32_t subject, std::string_view name)
{
    return EthernetMessages::lldpQuery.record().i32(subject).padded(name, nameSize);
}

EthernetReply enableLldp(const std::string& interface, bool enable)
{
    return changeLldp(interface, enable ? ENABLE : DISABLE);
}

EthernetReply setDcbxVersion(const std::string& interface, uint16_t version)
{
    return changeLldp(interface, DCBX_VERSION, {}, version);
}

// Removes the old profile first, because the service accepts a profile only for an interface without one.
EthernetReply replaceLldpProfile(const std::string& interface, std::string_view profile)
{
    auto reply = queryLldp(LldpQuery::Interface, interface);
    const auto former = reply.reader().at(92).text(32);
    if (reply.status == 0)
        reply = changeLldp(interface, NO_PROFILE);
    if (reply.status != 0)
        return reply;
    reply = changeLldp(interface, PROFILE, profile);
    if (reply.status != 0 && !former.empty())
        changeLldp(interface, PROFILE, former);
    return reply;
}

std::optional<std::string> channelOfInterface(const std::string& interface)
{
    char channel[channelNameSize] = " ";
    int unused = 0;
    if (verify_lacp_port_available(interface.c_str(), channel, &unused) != ucidIsMember)
        return std::nullopt;
    return std::string(textOfField(channel));
}

int changeMembership(const std::string& channel, const std::string& interface, int32_t timeout, int32_t priority)
{
    auto request = memberRequest(channel, interface, timeout);
    request.at(4).i32(priority).at(113).u8(0xff);
    return askEthernetService(EthernetMessages::channelMember, request).status;
}

RecordWriter memberRequest(std::string_view channel, std::string_view interface, int32_t timeout)
{
    constexpr uint32_t changeAttributes = 0x20;
    auto request = EthernetMessages::channelMember.record();
    request.u32(changeAttributes).at(8).i32(timeout).at(16).padded(interface, 48);
    return request.at(72).text(channel, channelNameSize).i32(-1);
}

} // namespace mox::inline cee
