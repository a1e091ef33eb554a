#include <mox/plugin_kit/switch.h>

#include <arpa/inet.h>
#include <linux/ethtool.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include "platform/log.h"
#include "platform/switch/management_addresses.h"
#include "platform/system/descriptor.h"
#include "platform/text/addresses.h"
#include "providers/plugin_kit/results.h"
#include "tarix/ham.h"

using namespace mox;
using namespace mox::plugin_kit;

namespace {

// Queries the driver of a management interface.
bool askDriver(int32_t interface, void* question)
{
    const char* const names[] = {"eth0", "eth1", nullptr, "eth3"};
    if (interface < 0 || interface >= static_cast<int32_t>(std::size(names)) || !names[interface])
        return false;
    const Descriptor channel(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    if (channel < 0) {
        MOX_LOG(Failure, "socket() failed %d", errno);
        return false;
    }
    ifreq request{};
    copyText(request.ifr_name, names[interface]);
    request.ifr_data = static_cast<char*>(question);
    const bool answered = ioctl(channel, SIOCETHTOOL, &request) == 0;
    if (!answered)
        MOX_LOG(Failure, "ioctl(ETHTOOL_GSET) failed %d", errno);
    return answered;
}

void joinInto(char* out, uint32_t size, const std::vector<std::string>& items)
{
    std::string list;
    for (const auto& item : items) {
        std::string longer = list.empty() ? item : list + ';' + item;
        if (longer.size() >= size)
            break;
        list = std::move(longer);
    }
    tell(out, size, list);
}

Ipv6Settings switchSettings(const AddressTable& table, bool withAutoconfigured)
{
    return ipv6Settings(table, {}, getThisCPNum(), withAutoconfigured);
}

std::vector<LocalAddress> switchIpv6Addresses()
{
    AddressTable table;
    if (getIPAddresses(table) != 0)
        return {};
    std::erase_if(table.local,
                  [](const LocalAddress& slot) { return !slot.isIpv6InUse() || !slot.belongsTo(IPADM_ETHERNET); });
    return std::move(table.local);
}

} // namespace

int32_t mox_getEthernetPortLinkState(int32_t* state, int32_t interface)
{
    if (!state)
        return -1;
    ethtool_value link{.cmd = ETHTOOL_GLINK, .data = 0};
    const bool known = askDriver(interface, &link);
    *state = known ? static_cast<int32_t>(link.data) : -1;
    return known ? 0 : -1;
}

int32_t mox_getEthernetPortLinkSpeed(int32_t* speed, int32_t interface)
{
    constexpr auto unknown = static_cast<uint16_t>(SPEED_UNKNOWN); // also reported while the link is down
    if (!speed)
        return -1;
    ethtool_cmd settings{};
    settings.cmd = ETHTOOL_GSET;
    const bool known = askDriver(interface, &settings) && settings.speed != unknown;
    *speed = known ? settings.speed : -1;
    return known ? 0 : -1;
}

int32_t getSwitchIpAddressV6(int32_t, char* addresses, uint32_t addressesSize, char* gateways, uint32_t gatewaysSize,
                             int32_t useAuto)
{
    return guardedWith(-1, [&] {
        AddressTable table;
        const int32_t status = getIPAddresses(table);
        if (status == 0) {
            const auto settings = switchSettings(table, useAuto);
            joinInto(addresses, addressesSize, settings.addresses);
            joinInto(gateways, gatewaysSize, settings.gateways);
        }
        return status;
    });
}

int32_t getSwitchIpAddressV6Only(int32_t, char* addresses, uint32_t size)
{
    return guardedWith(-1, [&] {
        AddressTable table;
        const int32_t status = getIPAddresses(table);
        if (status == 0)
            joinInto(addresses, size, switchSettings(table, table.autoconfiguration()).addresses);
        return status;
    });
}

int32_t preferredServerAddress(const char* address)
{
    if (!address || !strchr(address, ':'))
        return address != nullptr;
    return guardedWith(0, [&] {
        in6_addr wanted{};
        const auto isPreferred = [&](const LocalAddress& slot) {
            const auto& own = reinterpret_cast<const sockaddr_in6&>(slot.address).sin6_addr;
            return IN6_ARE_ADDR_EQUAL(&own, &wanted) && slot.state() == "preferred";
        };
        const std::string withoutPrefix(mox_getipv6_address_prefix(address).address);
        return inet_pton(AF_INET6, withoutPrefix.c_str(), &wanted) == 1 &&
               std::ranges::any_of(switchIpv6Addresses(), isPreferred);
    });
}

int32_t getNonDeprecatedIPV6Addrs(char (*addresses)[128])
{
    return guardedWith(0, [&] {
        int32_t count = 0;
        for (const auto& slot : switchIpv6Addresses())
            if (addresses && count < ipAdmLocalLimit && slot.state() != "deprecated")
                copyText(addresses[count++], *getLocalIPAddrStrEx(slot));
        return count;
    });
}
