// The numbers that the SNMP agent gives to the switch's interfaces.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <new>
#include <tuple>
#include <vector>

#include <mox/agents.h>

#include "platform/switch/switch_records.h"
#include "platform/system/files.h"
#include "tarix/port.h"

namespace mox {
namespace {

enum InterfaceType : int32_t {
    FC_PORT = 1,
    MANAGEMENT = 2, // this and LOOPBACK are the interfaces that are not ports
    INTERNAL_PORT = 4,
    LOOPBACK = 5,
};

struct Interface {
    int32_t relative; // running number within the type
    int32_t type;
    int32_t ifIndex;
};
constexpr Interface otherInterfaces[] = {{1, MANAGEMENT, 251}, {1, LOOPBACK, 252}, {2, MANAGEMENT, 253}};

struct InterfaceMap {
    std::vector<Interface> interfaces; // sorted by relative number, then by type
    int32_t fcPorts = 0;
    int32_t internalPorts = 0;
};

// Readers keep the map that they have got while a new one is built.
std::mutex mapMutex;
auto& builtMap = *new std::shared_ptr<const InterfaceMap>; // never destroyed: threads may outlive static objects

std::shared_ptr<const InterfaceMap> currentMap()
{
    const std::lock_guard lock(mapMutex);
    return builtMap;
}

bool isInternal(int32_t port)
{
    constexpr uint32_t internalPort = 0x20;
    uint32_t capabilities[3]{};
    return fportGetCapBm(switchHandle(), port, capabilities) == 0 && capabilities[1] & internalPort;
}

bool sortPortBitMap(const Interface& a, const Interface& b)
{
    return std::tie(a.relative, a.type) < std::tie(b.relative, b.type);
}

std::shared_ptr<const InterfaceMap> buildMap()
{
    auto map = std::make_shared<InterfaceMap>();
    const int32_t ports = get_max_phy_port();
    for (int32_t port = 0; port < ports; ++port) {
        if (isInternal(port))
            map->interfaces.push_back({++map->internalPorts, INTERNAL_PORT, port + 1});
        else
            map->interfaces.push_back({++map->fcPorts, FC_PORT, port + 1});
    }
    map->interfaces.insert(map->interfaces.end(), std::begin(otherInterfaces), std::end(otherInterfaces));
    std::sort(map->interfaces.begin(), map->interfaces.end(), sortPortBitMap);
    return map;
}

// Finds the first interface that passes the test. Also returns the numbers of internal and FC ports.
template <typename Test>
const Interface* look(const InterfaceMap* map, int32_t* count4, int32_t* count1, Test test)
{
    if (!map)
        return nullptr;
    if (count4)
        *count4 = map->internalPorts;
    if (count1)
        *count1 = map->fcPorts;
    const auto found = std::find_if(map->interfaces.begin(), map->interfaces.end(), test);
    return found == map->interfaces.end() ? nullptr : &*found;
}

// Converts the type that a walk names to that of the map.
int32_t typeOfWalk(int32_t type)
{
    return type <= 2 ? FC_PORT : type <= 4 ? MANAGEMENT : type == 5 ? INTERNAL_PORT : LOOPBACK;
}

} // namespace
} // namespace mox

using namespace mox;

int32_t getPortDynamicmapping()
{
    try {
        auto map = buildMap();
        const std::lock_guard lock(mapMutex);
        builtMap = std::move(map);
        return 0;
    } catch (const std::bad_alloc&) {
        return -1;
    }
}

int32_t getSnmpPort(int32_t relative, int32_t type, int32_t* count4, int32_t* count1)
{
    const auto map = currentMap();
    const auto* found = look(map.get(), count4, count1,
                             [&](const Interface& one) { return one.relative == relative && one.type == type; });
    return found ? found->ifIndex : -1;
}

int32_t getRelativePort(int32_t ifIndex, int32_t* count4, int32_t* count1)
{
    const auto map = currentMap();
    const auto* found = look(map.get(), count4, count1, [&](const Interface& one) { return one.ifIndex == ifIndex; });
    return found ? found->relative : -1;
}

int32_t getNextRelativePort(int32_t* relative, int32_t* type, int32_t* ifIndex)
{
    const auto map = currentMap();
    if (!relative || !type || !ifIndex || !map)
        return -1;
    auto next = map->interfaces.begin();
    if (*type != 0) {
        next = std::find_if(next, map->interfaces.end(), [&](const Interface& one) {
            return one.relative == *relative && one.type == typeOfWalk(*type);
        });
        if (next != map->interfaces.end())
            ++next;
    }
    if (next == map->interfaces.end())
        return -1;
    *relative = next->relative;
    *type = next->type;
    *ifIndex = next->ifIndex;
    return 0;
}

int32_t snmp_getFwdlStatus()
try {
    constexpr int32_t noDownload = -2;
    const auto progress = readFile("/tmp/fwdl_prog.txt");
    if (!progress)
        return noDownload;
    const auto line = progress->substr(0, progress->find('\n'));
    const auto bracket = line.find('(');
    return bracket == std::string::npos ? 0 : atoi(line.substr(bracket + 1, 3).c_str());
} catch (const std::bad_alloc&) {
    return 0;
}
