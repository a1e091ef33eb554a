#include "platform/ports/gige_ports.h"

#include <linux/ethtool.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>

#include "platform/log.h"
#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "platform/system/descriptor.h"
#include "tarix/em.h"
#include "tarix/esm.h"
#include "tarix/port.h"

namespace mox {

namespace {

int32_t portLimit()
{
    const auto* current = switchRecord();
    return current ? std::min(current->gePorts, gePortLimit) : 0;
}

bool isMember(int32_t port)
{
    return portMap() && portMap()->ge[port] & PortMap::MEMBER;
}

// Puts a question to the driver of a management interface.
bool askDriver(int32_t interface, void* question)
{
    const char* const names[] = {"eth0", "eth1", nullptr, "eth3"};
    if (interface < 0 || interface >= static_cast<int32_t>(std::size(names)) || !names[interface])
        return false;
    const Descriptor channel(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    if (channel < 0) {
        MOX_LOG(3, "socket() failed %d\n", errno);
        return false;
    }
    ifreq request{};
    copyText(request.ifr_name, names[interface]);
    request.ifr_data = static_cast<char*>(question);
    const bool answered = ioctl(channel, SIOCETHTOOL, &request) == 0;
    if (!answered)
        MOX_LOG(3, "ioctl(ETHTOOL_GSET) failed %d\n", errno);
    return answered;
}

} // namespace

std::vector<GigePort> gigePorts()
{
    std::vector<GigePort> ports;
    for (int32_t index = 0; index < portLimit(); ++index) {
        GigePort port{index, -1, -1};
        if (isMember(index) && chassisRecords()->gePorts[index].flags & GePortRecord::VALID &&
            fgePortGetSlot(switchHandle(), index, &port.slot, nullptr, &port.port) != -1)
            ports.push_back(port);
    }
    return ports;
}

GigeWalk for_each_GigE_port(const std::function<MOX_Result(const GigePort&)>& visitor)
{
    GigeWalk walk{};
    if (!visitor)
        return walk;
    for (const GigePort& port : gigePorts()) {
        walk.result = visitor(port);
        if (failed(walk.result))
            break;
        ++walk.visited;
    }
    return walk;
}

int32_t getNextGigePort(int32_t previous)
{
    for (int32_t port = std::max(previous, -1) + 1; port < portLimit(); ++port) {
        uint32_t capabilities[2]{};
        if (isMember(port) && fportGetGeCapBm(switchHandle(), port, capabilities) >= 0 &&
            capabilities[0] & GE_EXTENSION)
            return port;
    }
    return -1;
}

std::string getGigePortname(int32_t slot, int32_t port, const uint32_t* capabilities)
{
    constexpr int32_t bladeWithTwoNumberings = 75;
    EmInventory blade{};
    if (capabilities && capabilities[0] & GE_10G && em_GetOneInventory(1, slot, &blade) == 0 &&
        getBladeId(blade.bladeType) == bladeWithTwoNumberings)
        return format("xge%d", port % 10);
    return format("ge%d", port);
}

int32_t get_esm_port_type_from_slot_port(int32_t slot, int32_t port)
{
    for (const int32_t kind : {ESM_LAN_PORT, ESM_XGE_PORT}) {
        const int first = esm_get_min_port(slot, -1, -1, kind);
        if (first >= 0 && port >= first && port <= esm_get_max_port(slot, -1, -1, kind))
            return kind;
    }
    return ESM_GE_PORT;
}

std::optional<uint32_t> mox_getEthernetPortLinkState(int32_t interface)
{
    ethtool_value link{.cmd = ETHTOOL_GLINK, .data = 0};
    return askDriver(interface, &link) ? std::optional(link.data) : std::nullopt;
}

std::optional<uint32_t> mox_getEthernetPortLinkSpeed(int32_t interface)
{
    constexpr auto unknown = static_cast<uint16_t>(SPEED_UNKNOWN); // also while the link is down
    ethtool_cmd settings{};
    settings.cmd = ETHTOOL_GSET;
    if (!askDriver(interface, &settings) || settings.speed == unknown)
        return std::nullopt;
    return settings.speed;
}

} // namespace mox
