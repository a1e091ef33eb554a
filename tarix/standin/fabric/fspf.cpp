#include "tarix/fspf.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

constexpr int linkCost = 500;

// The topology with one line for each link. A trunk counts as one link.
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
            snprintf(line, sizeof line, "%d,%d,%d,%d,%d,%d\n", currentDomain(), domain, number,
                     portNumberIn(port.neighbourPort.data()), linkCost, port.speed);
            text += line;
            links++;
        }
    }
    return text;
}

void setBit(uint32_t* bitmap, int element)
{
    bitmap[element / 32] |= 1u << element % 32;
}

// The path to another switch. A trunk counts as one path.
struct Way {
    int hops = 1;
    std::vector<int> outPorts;
};

Way wayTo(const RemoteSwitch& target)
{
    Way way;
    const RemoteSwitch* next = &target;
    for (; next && next->reachable && next->behind; way.hops++)
        next = findDomain(next->behind);
    if (!next || !next->reachable)
        return way;
    for (const int port : portsTo(*next))
        if (const int master = model().ports.at(port).trunkMaster; master < 0 || master == port)
            way.outPorts.push_back(port);
    return way;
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

int getLogicalDomainBitmap(DomainBitmap bitmap)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    memset(bitmap, 0, sizeof(DomainBitmap));
    for (const auto& [domain, other] : currentFabric().switches)
        if (other.translates)
            setBit(bitmap, domain);
    return 0;
}

int fspfGetPathCount(int domain, uint32_t* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const RemoteSwitch* other = findDomain(domain);
    if (!other)
        return domain == currentDomain() ? FSPF_OWN_DOMAIN : FSPF_BAD_DOMAIN;
    *count = wayTo(*other).outPorts.size();
    return 0;
}

int fspfGetTopoDomainsInfo(int wanted, FspfDomain** out)
{
    const Call call(__func__);
    *out = nullptr;
    if (call.fails)
        return call.code;
    if (wanted != FSPF_ALL_DOMAINS && !findDomain(wanted))
        return wanted == currentDomain() ? FSPF_OWN_DOMAIN : FSPF_BAD_DOMAIN;
    const auto& switches = currentFabric().switches;
    auto* records = *out = static_cast<FspfDomain*>(calloc(switches.size() + 1, sizeof(FspfDomain)));
    for (const auto& [domain, other] : switches) {
        const Way way = wayTo(other);
        if ((wanted != FSPF_ALL_DOMAINS && wanted != domain) || way.outPorts.empty())
            continue;
        FspfDomain& record = records[records->records++];
        record.domain = domain;
        record.pathCount = way.outPorts.size();
        record.outPortCount = std::min(way.outPorts.size(), std::size(record.outPorts));
        record.metric = way.hops * linkCost;
        std::copy_n(way.outPorts.begin(), record.outPortCount, record.outPorts);
    }
    return wanted != FSPF_ALL_DOMAINS && records->records == 0 ? FSPF_UNREACHABLE : 0;
}

int fspfGetTopoDomRoutes(int domain, FspfRoutes* out, void** workArea)
{
    const Call call(__func__);
    *workArea = nullptr;
    if (call.fails)
        return call.code;
    const RemoteSwitch* other = findDomain(domain);
    if (!other)
        return domain == currentDomain() ? FSPF_NO_ROUTES : FSPF_BAD_DOMAIN;
    const Way way = wayTo(*other);
    if (way.outPorts.empty())
        return FSPF_NO_ROUTES;
    *out = {uint32_t(domain), uint32_t(way.hops), uint32_t(std::min(way.outPorts.size(), std::size(out->routes))), {}};
    for (size_t i = 0; i < out->count; i++)
        out->routes[i].outPort = way.outPorts[i];
    // The ports of the devices are distributed over the paths.
    for (const Device& device : currentFabric().devices)
        if (device.port >= 0 && isLoggedIn(device))
            setBit(out->routes[device.port % out->count].inPorts, device.port);
    return 0;
}

int fspfGetTopologyErrors(FspfErrors* errors)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *errors = usedMemory<FspfErrors>();
    errors->hasReport = errors->domainsLeft = 0;
    for (auto* bitmap : {errors->unreachable, errors->nonRouting, errors->logicalIslRestricted})
        std::fill_n(bitmap, std::size(errors->unreachable), 0);
    const auto report = [&](uint32_t* bitmap, int domain) {
        errors->hasReport = 1;
        setBit(bitmap, domain);
    };
    for (const auto& [domain, other] : currentFabric().switches)
        if (!other.reachable)
            report(errors->unreachable, domain);
    for (const int domain : currentFabric().nonRoutingDomains)
        report(errors->nonRouting, domain);
    for (const int domain : currentFabric().logicalIslRestrictedDomains)
        report(errors->logicalIslRestricted, domain);
    return 0;
}
