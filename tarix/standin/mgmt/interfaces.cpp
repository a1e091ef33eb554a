// The management Ethernet interfaces: what ethif shows of their addresses, and their LLDP switches.
#include <arpa/inet.h>

#include <optional>
#include <utility>

#include "platform/big_endian.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/files.h"
#include "tarix/standin/mgmt/addresses.h"
#include "tarix/standin/model.h"
#include "tarix/standin/rights.h"
#include "tarix/ucid.h"

namespace tarix {
namespace {

std::string textOf(int family, const void* address)
{
    // INET6_ADDRSTRLEN has room for the longest IPv6 text, and so for IPv4 too.
    char text[INET6_ADDRSTRLEN];
    return inet_ntop(family, address, text, sizeof text);
}

std::string dotted(uint32_t address)
{
    // Callers pass host byte order, which the shifts and masks need, while inet_ntop reads network
    // order.
    address = htonl(address);
    return textOf(AF_INET, &address);
}

std::string addressLine(const ManagementAddresses::Local& local)
{
    if (local.id.family == AF_INET6)
        return "inet6 addr: " + textOf(AF_INET6, &reinterpret_cast<const sockaddr_in6&>(local.address).sin6_addr) +
               '/' + std::to_string(local.prefix) + " Scope:Global";
    const uint32_t address = ntohl(reinterpret_cast<const sockaddr_in&>(local.address).sin_addr.s_addr);
    const uint32_t hosts = local.prefix >= 32 ? 0 : ~0u >> local.prefix;
    return "inet addr:" + dotted(address) + "  Bcast:" + dotted(address | hosts) + "  Mask:" + dotted(~hosts);
}

// The file from which ethif reads the addresses. In a chassis each processor has them on bond0, a fixed-port switch has
// them on eth0.
const ModelFile addresses("addresses", [] {
    const bool chassis = model().chassis.slotBased;
    std::string text;
    const char* place = "this ";
    for (const auto& processor : model().part<HighAvailability>().processors) {
        const int number = processor.status.number;
        const auto name = "cp" + std::to_string(number);
        const auto start = name + (chassis ? " bond0 " : " eth0 ");
        // The exchange yields "this " for the first processor and "peer " from then on, so the
        // order of the processors decides which one counts as this one.
        text += std::exchange(place, "peer ") + name + '\n';
        for (const auto& local : model().part<ManagementAddresses>().local) {
            // A chassis shows each processor the slots with its own number. Otherwise the slots of
            // the switch are shown, the same ones under every processor.
            const bool isOwn = chassis ? local.id.ownerKind == IPADM_CP && local.id.owner == number
                                       : local.id.ownerKind == IPADM_SWITCH;
            // Empty slots stay in the model with IPADM_NO_ADDRESS set, so they must be left out
            // here.
            if (isOwn && local.id.interface == IPADM_ETHERNET && !(local.flags & IPADM_NO_ADDRESS))
                text += start + addressLine(local) + '\n';
        }
        // The last group is the number plus one, so processor 0 ends in 1 and no two numbers share
        // a link-local address.
        text += start + "inet6 addr: fe80::20a:bff:fe00:" + std::to_string(number + 1) + "/64 Scope:Link\n";
    }
    return text;
});

// Reads from a request whether the interface is on the standby processor, and its name. Returns nothing for an unknown
// name.
std::optional<std::pair<bool, std::string>> interfaceAt(const std::string& request, size_t offset)
{
    const auto name = mox::RecordReader(request).at(offset).text(10);
    if (name != "eth0" && name != "eth3")
        return {};
    return std::pair(ucidAskedOnStandby(), name);
}

// Answers only if the first word is 4 and the name at offset 4 is known. The byte at 72 is 1 when
// LLDP is off, not when it is on.
const UcidAnswer lldpState(UCID_INTERFACES, 114, [](const std::string& request) -> std::optional<std::string> {
    const auto interface = interfaceAt(request, 4);
    if (wordOf(request, 0) != 4 || !interface)
        return {};
    return mox::RecordWriter(666)
        .at(72)
        .u8(model().part<ManagementInterfaces>().withoutLldp.contains(*interface))
        .str();
});

const UcidAnswer lldpChange(UCID_INTERFACES, 116, [](const std::string& request) -> std::optional<std::string> {
    const auto interface = interfaceAt(request, 92);
    if (!interface)
        return {};
    // The set holds just the interfaces with LLDP off, so one that was never changed counts as on,
    // and repeating a change does no harm. In the second word, 1 turns LLDP off and 0x40 turns it
    // on; other values get no answer.
    auto& withoutLldp = model().part<ManagementInterfaces>().withoutLldp;
    if (wordOf(request, 1) == 1)
        withoutLldp.insert(*interface);
    else if (wordOf(request, 1) == 0x40)
        withoutLldp.erase(*interface);
    else
        return {};
    return words({0});
});

const ClassRights rights({"Zorvant_ManagementIPInterface", "Zorvant_MgmtEthernetInterface", "Zorvant_MgmtEthifParams",
                          "Zorvant_ManagementPortTrackCfg", "Zorvant_MgmtPortTrackData"},
                         Context::Chassis, {{"operator", Access::Observe}, {"basicswitchadmin", Access::Observe}});

} // namespace
} // namespace tarix
