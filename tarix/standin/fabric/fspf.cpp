#include "tarix/fspf.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

namespace {

constexpr int linkCost = 500;

// The second byte of a port's WWN is its number, with the next bits before it.
int numberOf(const Wwn& port)
{
    return (port[0] & 0xf) << 8 | port[1];
}

// One line a link; a trunk is one link.
std::string topology(int& links)
{
    std::string text;
    links = 0;
    const LogicalSwitch* current = currentSwitch();
    if (!current || !current->enabled)
        return text;
    for (const auto& [number, port] : model().ports) {
        const PortRecord& record = model().records.ports[number];
        const bool isMember = current->ports.fc[number] & PortMap::MEMBER;
        if (!isMember || !(record.kind & PortRecord::E_PORT) || record.state != PortRecord::ONLINE ||
            (port.trunkMaster >= 0 && port.trunkMaster != number))
            continue;
        for (const auto& [domain, other] : current->part<Fabric>().switches) {
            if (!std::equal(other.wwn.begin(), other.wwn.end(), record.peer.nodeWwn))
                continue;
            char line[80];
            snprintf(line, sizeof line, "%d,%d,%d,%d,%d,%d\n", model().records.switches[current->number].domain, domain,
                     number, numberOf(port.neighbourPort), linkCost, port.speed);
            text += line;
            links++;
        }
    }
    return text;
}

} // namespace

int fspfClearDb()
{
    const Call call(__func__);
    if (!call.fails)
        note(Event::Sent, "fspf clear");
    return call.code;
}

int fspfGetTopoSize()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    int links = 0;
    const std::string text = topology(links);
    return text.empty() ? 0 : int(text.size()) + 1;
}

int fspfGetTopology(char* text, int size, int* links)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string lines = topology(*links);
    if (int(lines.size()) >= size)
        return -1;
    strcpy(text, lines.c_str());
    return *links;
}
