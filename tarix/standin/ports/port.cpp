/*
 * Answers questions about ports from the model in memory and lets a caller walk through the listed
 * ports of the current switch. Apart from cleanIterator, the functions open a Call under their own
 * name first, and a failed Call ends them before they use the model. Lookups by number go through
 * findIn, whose null result becomes -1, 0 or untouched outputs, depending on the function. A walk
 * needs initPortIterator first, then hasNext, getNext and getUserPort in turn, and cleanIterator
 * to release it.
 */
#include "tarix/port.h"

#include <algorithm>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

// Serves both as the "not found" result and as the start of a walk, where the first step up from
// -1 lands on port 0.
constexpr int none = -1;

template <typename Ports>
auto* findIn(Ports& ports, int number)
{
    const auto found = ports.find(number);
    return found == ports.end() ? nullptr : &found->second;
}

// The subslot pointer may be null, but slot and portInSlot may not. If there is no such port, the
// outputs keep what the caller had in them.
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

// The caller chooses count, which must not exceed the size of the array. A null source writes
// nothing.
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
    // A wrong guess costs just the scan below, since the likely port has to pass the same test as
    // the others.
    if (const Port* port = findIn(model().ports, likely); port && test(*port))
        return likely;
    for (const auto& [number, port] : model().ports)
        if (test(port))
            return number;
    return none;
}

// The number indexes the tables directly, so it must lie from 0 to below fcPortLimit. nextListed
// checks the limit before it calls this.
bool isListed(int port)
{
    const LogicalSwitch* current = currentSwitch();
    const PortRecord& record = model().records.ports[port];
    return current && current->ports.fc[port] & PortMap::MEMBER && record.flags & PortRecord::VALID &&
           !(record.attributes & PortRecord::HIDDEN);
}

// What the walk of an iterator has reached. The state is the part of it that callers know.
struct Walk {
    // This has to stay the first member. Callers hold a pointer to it, and walkOf turns that
    // pointer back into the whole Walk.
    PortIterator::State state = usedMemory<PortIterator::State>();
    int port = none;
};

Walk* walkOf(const PortIterator* iterator)
{
    return reinterpret_cast<Walk*>(iterator->state);
}

// Starts behind the given port and gives fcPortLimit or more when no listed port is left. The
// limit is tested before isListed, which would otherwise read past the tables.
int nextListed(int port)
{
    do
        port++;
    while (port < fcPortLimit && !isListed(port));
    return port;
}

} // namespace

void initPortIterator(PortIterator* iterator, int)
{
    const Call call(__func__);
    if (call.fails)
        return;
    *iterator = usedMemory<PortIterator>();
    // The pointer is set after the fill above, which would overwrite it. The Walk belongs to the
    // iterator until cleanIterator deletes it.
    iterator->state = &(new Walk)->state;
}

int hasNext(const PortIterator* iterator)
{
    const Call call(__func__);
    // Looks ahead without moving the walk, so it can be asked repeatedly before one getNext.
    return !call.fails && nextListed(walkOf(iterator)->port) < fcPortLimit;
}

void getNext(PortIterator* iterator)
{
    const Call call(__func__);
    if (!call.fails)
        walkOf(iterator)->port = nextListed(walkOf(iterator)->port);
}

int getUserPort(const PortIterator* iterator, int* port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *port = walkOf(iterator)->port;
    // Gives 0 for a real port and -1 before the first getNext: port 5 becomes 0, while none stays
    // -1.
    return std::min(*port, 0);
}

void cleanIterator(PortIterator* iterator)
{
    // Deletes the Walk that was allocated, not just the state inside it. With the pointer cleared
    // afterwards, a second call deletes null, which does nothing.
    delete walkOf(iterator);
    iterator->state = nullptr;
}

void fportGetSlot(SwitchHandle, int port, int* slot, int* subslot, int* portInSlot)
{
    const Call call(__func__);
    if (!call.fails)
        locate(findIn(model().ports, port), slot, subslot, portInSlot);
}

int fchassisUserPortNumber(int slot, int, int portInSlot)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Slots count from 1 here, and slot 0 gives the same guess as slot 1. Slot 2 with port 3 gives
    // portsPerSlot + 3. The product is taken in 64 bits so that a huge slot number cannot overflow
    // it.
    const int64_t likely = int64_t{std::max(slot, 1) - 1} * portsPerSlot + portInSlot;
    return portWhere(int(likely), [&](const Port& port) { return port.slot == slot && port.portInSlot == portInSlot; });
}

int get_max_phy_port()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // This is one more than the highest number, not a count: ports 0, 1 and 8 give 9. It relies on
    // the map being sorted by number.
    return model().ports.empty() ? 0 : model().ports.rbegin()->first + 1;
}

void fgetPortName(SwitchHandle, int port, uint8_t wwn[8])
{
    const Call call(__func__);
    // A failed call or an unknown port leaves the caller's bytes as they were.
    if (const Port* named = findIn(model().ports, port); named && !call.fails)
        memcpy(wwn, named->wwn.data(), named->wwn.size());
}

int getPortByPWWN(const uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The WWN may also be that of the port at the other end of a link, if both ports have the same number.
    const auto isNamed = [&](const Wwn& name) { return std::equal(name.begin(), name.end(), wwn); };
    const int number = portNumberIn(wwn);
    // Only the port with the number taken from the WWN is tried as the opposite end. A neighbour
    // name equal to Wwn{} is passed over, so a port without one cannot match.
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
    // The range test protects the index into the records. The answer comes from the record and not
    // from the map of ports, and is 1, 0 or -1.
    return port >= 0 && port < fcPortLimit ? (model().records.ports[port].kind & PortRecord::LOGICAL) != 0 : none;
}

int fportLoopback(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Port* asked = findIn(model().ports, port);
    // An unknown port counts as not looped back and gives 0, not -1.
    return asked && asked->loopback;
}

int fgePortGetSlot(SwitchHandle, int gePort, int* slot, int* subslot, int* portInSlot)
{
    const Call call(__func__);
    // GE ports have a map of their own, so the same number can stand for a different port than in
    // fportGetSlot.
    return call.fails ? call.code : locate(findIn(model().gePorts, gePort), slot, subslot, portInSlot);
}

int fportGetGeCapBm(SwitchHandle, int gePort, uint32_t capabilities[geCapabilityWords])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const GePort* asked = findIn(model().gePorts, gePort);
    // Fills the whole array first, because the copy below sets just two words. An unknown port
    // therefore also leaves filled words behind.
    std::fill_n(capabilities, geCapabilityWords, usedMemory<uint32_t>());
    return copyWords(asked ? &asked->capabilities : nullptr, capabilities, 2);
}
