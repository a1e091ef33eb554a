#include <mox/plugin_kit/ports.h>

#include <cstdio>
#include <numeric>
#include <optional>

#include "platform/ports/ports.h"
#include "providers/plugin_kit/results.h"
#include "tarix/ag.h"
#include "tarix/fspf.h"
#include "tarix/trunk.h"

using namespace mox;
using namespace mox::plugin_kit;

namespace {

struct SpeedAbility {
    int32_t gigabits;
    int word;
    int bit;
};
// In the order in which they are tried as a port's highest speed. 40 Gbit/s comes last, because such ports have no
// other speed.
constexpr SpeedAbility speedAbilities[] = {
    {64, 1, 29}, {50, 1, 30}, {32, 2, 10}, {16, 1, 15}, {10, 0, 7},
    {8, 0, 12},  {4, 0, 6},   {2, 0, 4},   {1, 0, 3},   {40, 1, 24},
};

struct SpeedName {
    int bit;
    const char* name;
};
constexpr SpeedName speedNames[] = {
    {0, "1,"}, {1, "2,"}, {3, "4,"}, {4, "8,"}, {2, "10,"}, {5, "16,"}, {6, "32,"}, {7, "20,"}, {8, "40,"}, {15, "n/a"},
};

// The topology as a text with one line for each link.
struct Topology {
    std::string text;
    int links = 0;
};

std::optional<Topology> readTopology()
{
    const int size = fspfGetTopoSize();
    if (size < 1)
        return Topology();
    Topology topology{std::string(size, '\0')};
    if (fspfGetTopology(topology.text.data(), size, &topology.links) <= 0)
        return std::nullopt;
    topology.links = std::clamp(topology.links, 0, size);
    return topology;
}

} // namespace

int32_t mox_GetPortList(const MOX_Session* session, uint8_t (**wwns)[8], int32_t* count)
{
    if (!wwns || !count)
        return -1;
    return guardedWith(-1, [&] {
        const auto list = mox_GetFilteredPortList(session, PORTS_USER);
        *wwns = reinterpret_cast<uint8_t(*)[8]>(handOut<Wwn>(list).release());
        *count = static_cast<int32_t>(list.size());
        return 0;
    });
}

int32_t getMasterPortNum(int32_t port, int32_t* master)
{
    const auto* record = usablePort(port);
    if (!master || !record || !(record->flags & PortRecord::ACTIVE))
        return -1;
    int found = -1;
    if (record->kind & (PortRecord::E_PORT | PortRecord::EX_PORT))
        found = fportGetTMaster(switchHandle(), port);
    else if (record->kind & PortRecord::F_TRUNK_MEMBER)
        found = fportGetTFMaster(switchHandle(), port);
    if (found < 0)
        return -1;
    *master = found;
    return 0;
}

int32_t getPortSpeedFromCap(const uint32_t capabilities[3])
{
    if (capabilities)
        for (const auto& [gigabits, word, bit] : speedAbilities)
            if (capabilities[word] >> bit & 1)
                return gigabits;
    return -1;
}

void portsupspeed(uint32_t speeds, char* text, uint32_t size)
{
    if (!text || size == 0)
        return;
    const auto add = [&](const char* piece) {
        const size_t length = strnlen(text, size - 1);
        copyText(text + length, size - length, piece);
    };
    for (const auto& [bit, name] : speedNames)
        if (speeds >> bit & 1)
            add(name);
    if (*text)
        add("Gb/s");
}

int32_t isValidEE(const int32_t monitor[5])
{
    return monitor && monitor[4] == 1 && monitor[1] == 0 && monitor[3] != 0 ? 0 : -1;
}

int32_t clearNFMapping(int32_t port, char* message, uint32_t size)
{
    constexpr uint32_t nPort = PORT_G_LOCKED | PORT_E_DISABLED;
    constexpr uint8_t none[1]{};
    uint32_t configuration[4]{};
    if (fportGetCfgBm(switchHandle(), port, configuration) < 0)
        tell(message, size, "Unable to get Nport configuration");
    else if ((configuration[0] & nPort) != nPort)
        tell(message, size, "Port[s] not configured as N Port");
    else if (agd_portcfgnporttopo(port, none, 0) != 0)
        tell(message, size, "Failed to clear N-F Map");
    else
        return 0;
    return -1;
}

int32_t mox_GetISLList(int32_t** list, int32_t* count, char** topology)
{
    if (!list || !count || !topology)
        return -1;
    *list = nullptr;
    *count = 0;
    *topology = nullptr;
    return guardedWith(-1, [&] {
        const auto found = readTopology();
        if (!found || found->links == 0)
            return found ? 0 : -1;
        std::vector<int32_t> numbers(found->links);
        std::iota(numbers.begin(), numbers.end(), 0);
        auto text = handOut(found->text);
        *list = handOut<int32_t>(numbers).release();
        *count = found->links;
        *topology = text.release();
        return 0;
    });
}

int32_t mox_GetISLValues(const char* topology, int32_t isl, int32_t* cost, int32_t* speed, int32_t* domain,
                         int32_t* neighbourDomain, int32_t* port, int32_t* neighbourPort)
{
    constexpr char lineEnds[] = " \t\r\n";
    if (!topology || isl < 0 || !cost || !speed || !domain || !neighbourDomain || !port || !neighbourPort)
        return 0;
    for (; isl > 0 && *topology; --isl) {
        topology += strcspn(topology, lineEnds);
        topology += strspn(topology, lineEnds);
    }
    return std::max(sscanf(topology, "%d,%d,%d,%d,%d,%d", domain, neighbourDomain, port, neighbourPort, cost, speed),
                    0);
}

int32_t mox_GetISLAttribs(int32_t isl, int32_t* cost, int32_t* speed, int32_t* domain, int32_t* neighbourDomain,
                          int32_t* port, int32_t* neighbourPort)
{
    if (!cost || !speed || !domain || !neighbourDomain || !port || !neighbourPort)
        return -1;
    *cost = *speed = *domain = *neighbourDomain = 0;
    *port = *neighbourPort = -1;
    return guardedWith(-1, [&] {
        const auto topology = readTopology();
        if (!topology)
            return -1;
        mox_GetISLValues(topology->text.c_str(), isl, cost, speed, domain, neighbourDomain, port, neighbourPort);
        return 0;
    });
}
