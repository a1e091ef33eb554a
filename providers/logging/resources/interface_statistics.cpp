// Zorvant_Netstat_Interface_Info: the network interfaces of the control processor.
#include <arpa/inet.h>
#include <net/if.h>
#include <sys/ioctl.h>

#include <map>

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/system/descriptor.h"
#include "providers/logging/resources/classes.h"
#include "tarix/resources.h"

namespace mox {

namespace {

using Statistics = ipAdmInterfaceStats;
using Traffic = Statistics::Traffic;

constexpr std::pair<uint32_t, char> flagLetters[] = {
    {IFF_ALLMULTI, 'A'}, {IFF_BROADCAST, 'B'},  {IFF_DEBUG, 'D'}, {IFF_LOOPBACK, 'L'},    {IFF_MULTICAST, 'M'},
    {IFF_PROMISC, 'P'},  {IFF_NOTRAILERS, 'N'}, {IFF_NOARP, 'O'}, {IFF_POINTOPOINT, 'P'}, {IFF_SLAVE, 's'},
    {IFF_MASTER, 'm'},   {IFF_RUNNING, 'R'},    {IFF_UP, 'U'},
};

std::string netstat_getMgmtIfName()
{
    Statistics statistics{};
    return std::string(ipAdmGetManagementStats(&statistics) == 0 ? textOfField(statistics.name) : "");
}

// Returns the first IPv4 address of each interface, by the interface's name.
std::map<std::string, std::string> netstat_getIpAddr()
{
    const Descriptor asker(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    if (asker < 0) {
        MOX_LOG(Trace, "netstat - Cannot open socket");
        return {};
    }
    ifreq requests[ipAdmInterfaceLimit] = {}; // the system returns as many as fit
    ifconf list{};
    list.ifc_len = sizeof requests;
    list.ifc_req = requests;
    if (ioctl(asker, SIOCGIFCONF, &list) < 0) {
        MOX_LOG(Failure, "ioctl SIOCFIFCONF: %s", strerror(errno));
        return {};
    }
    std::map<std::string, std::string> addresses;
    for (auto& request : std::span(requests, std::min(list.ifc_len / sizeof(ifreq), std::size(requests)))) {
        sockaddr_in address{};
        memcpy(&address, &request.ifr_addr, sizeof address);
        char text[INET_ADDRSTRLEN];
        if (ioctl(asker, SIOCGIFFLAGS, &request) == 0 && inet_ntop(AF_INET, &address.sin_addr, text, sizeof text))
            addresses.emplace(textOfField(request.ifr_name), text);
    }
    return addresses;
}

// What an enumeration asks the system only once, for all interfaces.
struct Interfaces {
    Interfaces()
    {
        int count = 0;
        mapStatus = ipAdmGetInterfaceMapTab(map.data(), &count);
        map.resize(mapStatus == 0 ? std::clamp(count, 0, ipAdmInterfaceLimit) : 0);
    }

    int mapStatus;
    std::vector<ipAdmInterfaceMapEntry> map{size_t{ipAdmInterfaceLimit}};
    const std::string management = netstat_getMgmtIfName();
    const std::map<std::string, std::string> addresses = netstat_getIpAddr();
};

std::optional<Statistics> statisticsOf(std::string_view name)
{
    Statistics statistics{};
    if (!copyText(statistics.name, name) || ipAdmGetInterfaceStats(&statistics) != 0)
        return std::nullopt;
    return statistics;
}

struct InterfaceGet : PropertyGet {
    InterfaceGet(MOX_Session* session, MOX_Instance& instance, const Interfaces& all, const Statistics& statistics)
        : PropertyGet(session, instance), all(all), statistics(statistics), name(textOfField(statistics.name))
    {
    }
    const Interfaces& all;
    const Statistics& statistics;
    const std::string name;
};

void getType(InterfaceGet& get)
{
    for (const auto& entry : get.all.map) {
        if (textOfField(entry.name) == get.name)
            return get.value(entry.type);
    }
}

void getAddress(InterfaceGet& get)
{
    if (const auto found = get.all.addresses.find(get.name); found != get.all.addresses.end())
        get.value(found->second);
}

template <Traffic Statistics::*direction, uint32_t Traffic::*counter>
void getCounter(InterfaceGet& get)
{
    get.value(get.statistics.*direction.*counter);
}

void getFlags(InterfaceGet& get)
{
    std::string letters;
    for (const auto& [flag, letter] : flagLetters) {
        if (get.statistics.flags & flag)
            letters += letter;
    }
    get.value(letters);
}

constexpr PropertyRule<InterfaceGet> rules[] = {
    {NETSTAT_INTERFACE_INFO_INTERFACENAME, [](InterfaceGet& get) { get.value(get.name); }},
    {NETSTAT_INTERFACE_INFO_INTERFACETYPE, getType},
    {NETSTAT_INTERFACE_INFO_ISMANAGEMENT, [](InterfaceGet& get) { get.value(get.name == get.all.management); }},
    {NETSTAT_INTERFACE_INFO_IPADDRESS, getAddress},
    {NETSTAT_INTERFACE_INFO_MTU, [](InterfaceGet& get) { get.value(get.statistics.mtu); }},
    {NETSTAT_INTERFACE_INFO_ROUTINGMETRIC, [](InterfaceGet& get) { get.value(get.statistics.metric); }},
    {NETSTAT_INTERFACE_INFO_NUMINPUTPACKETS, getCounter<&Statistics::received, &Traffic::packets>},
    {NETSTAT_INTERFACE_INFO_NUMDROPPEDINPUTPACKETS, getCounter<&Statistics::received, &Traffic::dropped>},
    {NETSTAT_INTERFACE_INFO_NUMINPUTPACKETERRORS, getCounter<&Statistics::received, &Traffic::errors>},
    {NETSTAT_INTERFACE_INFO_NUMINPUTOVERRUNS, getCounter<&Statistics::received, &Traffic::overruns>},
    {NETSTAT_INTERFACE_INFO_NUMOUTPUTPACKETS, getCounter<&Statistics::sent, &Traffic::packets>},
    {NETSTAT_INTERFACE_INFO_NUMDROPPEDOUTPUTPACKETS, getCounter<&Statistics::sent, &Traffic::dropped>},
    {NETSTAT_INTERFACE_INFO_NUMOUTPUTPACKETERRORS, getCounter<&Statistics::sent, &Traffic::errors>},
    {NETSTAT_INTERFACE_INFO_NUMOUTPUTOVERRUNS, getCounter<&Statistics::sent, &Traffic::overruns>},
    {NETSTAT_INTERFACE_INFO_FLAG, getFlags},
};

MOX_Result netstat_fillProperties(MOX_Session* session, MOX_Instance& object, const Interfaces& all,
                                  const Statistics& statistics)
{
    InterfaceGet get(session, object, all, statistics);
    return getProperties(get, rules);
}

} // namespace

} // namespace mox

MOX_Result mox::mox_GetNetstatInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance,
                                MOX_OP_NONE); // errors are put on the object
    const auto statistics = statisticsOf(
        request.requiredText(ZORVANT_NETSTAT_INTERFACE_INFO_INTERFACENAME_ID, "missing INTERFACENAME property"));
    if (!statistics)
        request.refuse(MOX_OBJECT_NOT_FOUND, "cant find INTERFACENAME");
    return netstat_fillProperties(session, *instance, Interfaces(), *statistics);
}

MOX_Result mox::mox_EnumerateNetstatInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const Interfaces all;
    if (all.mapStatus != 0) {
        auto error = libraryError(MOX_NOT_FOUND, "cannot get interface map tab");
        error.library.index = all.mapStatus;
        return list.error(error);
    }
    for (const auto& entry : all.map) {
        if (const auto statistics = statisticsOf(textOfField(entry.name)))
            check(netstat_fillProperties(session, list.add(), all, *statistics));
    }
    return list.finish(IfNone::NoEntries);
}
