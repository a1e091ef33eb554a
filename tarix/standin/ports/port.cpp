#include "tarix/port.h"

#include <algorithm>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/presets.h"

using namespace tarix;

namespace {

constexpr int none = -1;

template <typename Ports>
auto* findIn(Ports& ports, int number)
{
    const auto found = ports.find(number);
    return found == ports.end() ? nullptr : &found->second;
}

template <typename Location>
int locate(const Location* at, int* slot, int* subslot, int* portInSlot)
{
    if (!at)
        return none;
    *slot = at->slot;
    if (subslot)
        *subslot = 0;
    *portInSlot = at->portInSlot;
    return 0;
}

template <size_t size>
int copyWords(const std::array<uint32_t, size>* from, uint32_t* to, size_t count)
{
    if (!from)
        return none;
    std::copy_n(from->begin(), count, to);
    return 0;
}

// Finds the port that passes a test. The likely one is tried before all others.
template <typename Test>
int portWhere(int likely, Test test)
{
    if (const Port* port = findIn(model().ports, likely); port && test(*port))
        return likely;
    for (const auto& [number, port] : model().ports)
        if (test(port))
            return number;
    return none;
}

bool isListed(int port)
{
    const LogicalSwitch* current = currentSwitch();
    const PortRecord& record = model().records.ports[port];
    return current && current->ports.fc[port] & PortMap::MEMBER && record.flags & PortRecord::VALID &&
           !(record.attributes & PortRecord::HIDDEN);
}

int nextListed(int port)
{
    do
        port++;
    while (port < fcPortLimit && !isListed(port));
    return port;
}

} // namespace

int initPortIterator(PortIterator* iterator, int listing)
{
    const Call call(__func__);
    *iterator = {listing, none, 0};
    return call.code;
}

int hasNext(const PortIterator* iterator)
{
    const Call call(__func__);
    return !call.fails && nextListed(iterator->port) < fcPortLimit;
}

int getNext(PortIterator* iterator)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    iterator->port = nextListed(iterator->port);
    return 0;
}

int getUserPort(const PortIterator* iterator, int* port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *port = iterator->port;
    return 0;
}

void cleanIterator(PortIterator* iterator)
{
    *iterator = {};
}

int fportGetSlot(SwitchHandle, int port, int* slot, int* subslot, int* portInSlot)
{
    const Call call(__func__);
    return call.fails ? call.code : locate(findIn(model().ports, port), slot, subslot, portInSlot);
}

int fchassisUserPortNumber(int slot, int, int portInSlot)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const int64_t likely = int64_t{std::max(slot, 1) - 1} * portsPerSlot + portInSlot;
    return portWhere(int(likely), [&](const Port& port) { return port.slot == slot && port.portInSlot == portInSlot; });
}

int get_max_phy_port()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return model().ports.empty() ? 0 : model().ports.rbegin()->first + 1;
}

int fgetPortName(SwitchHandle, int port, uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Port* named = findIn(model().ports, port);
    if (!named)
        return none;
    memcpy(wwn, named->wwn.data(), named->wwn.size());
    return 0;
}

int getPortByPWWN(const uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The WWN may also be that of the port at the other end of a link, if both ports have the same number.
    const auto isNamed = [&](const Wwn& name) { return std::equal(name.begin(), name.end(), wwn); };
    const int number = portNumberIn(wwn);
    if (const Port* opposite = findIn(model().ports, number);
        opposite && opposite->neighbourPort != Wwn{} && isNamed(opposite->neighbourPort))
        return number;
    return portWhere(number, [&](const Port& port) { return isNamed(port.wwn); });
}

int fportGetCfgBm(SwitchHandle, int port, uint32_t configuration[4])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Port* asked = findIn(model().ports, port);
    return copyWords(asked ? &asked->configuration : nullptr, configuration, 4);
}

int fportGetCapBm(SwitchHandle, int port, uint32_t capabilities[3])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Port* asked = findIn(model().ports, port);
    return copyWords(asked ? &asked->capabilities : nullptr, capabilities, 3);
}

int fportLogicalPort(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return port >= 0 && port < fcPortLimit ? (model().records.ports[port].kind & PortRecord::LOGICAL) != 0 : none;
}

int fportLoopback(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Port* asked = findIn(model().ports, port);
    return asked && asked->loopback;
}

int fgePortGetSlot(SwitchHandle, int gePort, int* slot, int* subslot, int* portInSlot)
{
    const Call call(__func__);
    return call.fails ? call.code : locate(findIn(model().gePorts, gePort), slot, subslot, portInSlot);
}

int fportGetGeCapBm(SwitchHandle, int gePort, uint32_t capabilities[2])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const GePort* asked = findIn(model().gePorts, gePort);
    return copyWords(asked ? &asked->capabilities : nullptr, capabilities, 2);
}
