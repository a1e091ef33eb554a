// Echoes, path traces and messages to devices, answered from the model of the fabric.
#include "tarix/fabric_probes.h"

#include <algorithm>
#include <cstring>

#include "platform/big_endian.h"
#include "tarix/fdmi.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/switch.h"

using namespace tarix;

namespace {

// The domain is what stands above the lower 16 bits of the address: 0x021500 is in domain 2.
int domainOf(const Device& device)
{
    return int(device.portId >> 16);
}

// Returns the domains on the way from this switch to another, including both, or none if there is no way.
std::vector<int> domainsUpTo(int domain)
{
    // Walks from the target back to this switch and puts each domain in front. If domain 3 is
    // behind 2, and 2 is linked to this switch 1, the result is 1, 2, 3. For its own domain it is
    // just that one.
    std::vector<int> way;
    while (domain != currentDomain()) {
        // One unknown or unreachable domain, or one with neither a switch before it nor ports
        // leading to it, makes the whole way empty.
        const RemoteSwitch* other = findDomain(domain);
        if (!other || !other->reachable || (!other->behind && portsTo(*other).empty()))
            return {};
        way.insert(way.begin(), domain);
        domain = other->behind ? other->behind : currentDomain();
    }
    way.insert(way.begin(), domain);
    return way;
}

// A member is a WWN, which may be that of the port or the node, or else a place such as "2,5",
// compared as text with the device's domain and port index.
bool isAmong(const Device& device, const std::vector<std::string>& members)
{
    const std::string place = std::to_string(domainOf(device)) + ',' + std::to_string(portIndexOf(device));
    return std::ranges::any_of(members, [&](const std::string& member) {
        Wwn wwn{};
        return wwnscanf(member.c_str(), wwn.data()) >= 0 ? wwn == device.portWwn || wwn == device.nodeWwn
                                                         : member == place;
    });
}

// Without an effective configuration, the default access alone decides. Otherwise one zone has to
// hold both devices.
bool areZoned(const Device& a, const Device& b)
{
    const Zoning& zoning = currentSwitch()->part<Zoning>();
    if (zoning.effectiveConfiguration.empty())
        return !zoning.defaultNoAccess;
    return std::ranges::any_of(zoning.effective, [&](const auto& named) {
        const Zoning::Object& zone = named.second;
        // In a zone with a type, one of the two devices must be a principal, so two ordinary
        // members do not reach each other through it. The test below runs in both directions
        // because either device can be the principal.
        const auto& others = zone.zoneType ? zone.principals : zone.members;
        return (isAmong(a, zone.members) && isAmong(b, others)) || (isAmong(b, zone.members) && isAmong(a, others));
    });
}

FcPingStatistics echoesFrom(int domain)
{
    constexpr int frames = 5;
    // Each domain on the way, including this one, adds 400: a neighbouring switch gives 800 at the
    // shortest, 890 at the longest and 830 on average. An empty way gives 0, which means that all
    // frames time out.
    const int time = 400 * int(domainsUpTo(domain).size());
    if (time == 0)
        return {.sent = frames, .timedOut = frames};
    return {.sent = frames, .received = frames, .shortest = time, .longest = time + 90, .average = time + 30};
}

// One switch on a path, with the ports where the path enters and leaves it.
struct Hop {
    int domain;
    int inPort;
    int outPort;
};

constexpr int noPort = -1;
constexpr int hopSize = 60;
constexpr int headerSize = 16;

// Returns the hops of a path. The model does not have the ports of links between other switches, so each gets the
// number of the domain that it leads to.
std::vector<Hop> hopsAlong(const std::vector<int>& domains, const PathInfoRequest& request)
{
    // Needs at least one domain. With domains 1, 2, 3, source port 4, destination port 7, and port
    // 10 linked to port 20 of domain 2, the hops are 1 (4 to 10), 2 (20 to 3) and 3 (2 to 7).
    std::vector<Hop> hops{{domains[0], request.sourcePort, noPort}};
    for (size_t i = 1; i < domains.size(); i++) {
        const int out = i == 1 ? portsTo(*findDomain(domains[1])).front() : domains[i];
        hops.back().outPort = out;
        hops.push_back(
            {domains[i], i == 1 ? portNumberIn(model().ports.at(out).neighbourPort.data()) : domains[i - 1], noPort});
    }
    hops.back().outPort = request.destinationPort;
    // The way back repeats the hops in reverse with their ports swapped. It goes by index because
    // push_back can move the vector's elements, which would invalidate iterators.
    if (request.flags & PathInfoRequest::WAY_BACK)
        for (size_t i = domains.size(); i-- > 0;)
            hops.push_back({hops[i].domain, hops[i].outPort, hops[i].inPort});
    return hops;
}

// An unreachable target is answered with plain text; a path gives a binary record that starts with
// pathReplyMark.
std::string trace(const PathInfoRequest& request)
{
    constexpr int linkCost = 500;
    const auto domains = domainsUpTo(request.domain);
    if (domains.empty() ||
        (request.flags & PathInfoRequest::FABRIC_GIVEN && request.fabricId != currentSwitch()->fabricId))
        return "Destination domain is unreachable";
    const auto hops = hopsAlong(domains, request);
    mox::RecordWriter reply;
    // The length covers the header and all hops: three hops give 16 + 3 * 60 = 196.
    reply.u32(pathReplyMark).at(8).u16(headerSize + hops.size() * hopSize).at(15).u8(headerSize);
    for (const Hop& hop : hops) {
        const RemoteSwitch* other = findDomain(hop.domain);
        const bool leaves = hop.outPort != noPort;
        reply.u16(pathHopRecord).u16(hopSize).i16(hop.domain).i16(hop.inPort).i16(hop.outPort);
        // The comparison of addresses marks every hop but the last, so the loop must take the hops
        // by reference.
        reply.u16(leaves ? model().chassis.speed : 0).u16(&hop != &hops.back()).i16(leaves ? linkCost : 0).skip(8);
        // The eight 2-byte fields and the 8 skipped bytes take 24 bytes, and the name fills the
        // other 36 of the hop.
        reply.text(other ? other->name : currentSwitch()->name, hopSize - 24);
    }
    return reply.str();
}

// Finds the device by its WWN, then the adapter that owns this port. An unknown device matches no
// adapter, so the first return also protects the use of the device below it.
int deliver(uint32_t portId, const uint8_t portWwn[8])
{
    const Device* device = findDevice(portWwn);
    const auto& hbas = currentFabric().hbas;
    const auto hba = std::ranges::find_if(hbas, [&](const Hba& one) {
        return device && std::ranges::count(one.ports, device->portWwn, &Hba::Port::wwn);
    });
    if (hba == hbas.end())
        return FDMI_DEVICE_UNKNOWN;
    if (device->portId != portId)
        return FDMI_DEVICE_MISMATCH;
    return hba->hasAgent ? 0 : FDMI_DEVICE_NOT_MANAGED;
}

} // namespace

int fcPingCommand(const FcPingRequest* request, FcPingReply* reply)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    note(Event::Sent, "fcping " + std::to_string(request->flags));
    // Compares with the whole mask, so a request that has only some bits of TO_SWITCH does not
    // count.
    const bool toSwitch = (request->flags & FcPingRequest::TO_SWITCH) == FcPingRequest::TO_SWITCH;
    const bool hasSource = request->flags & FcPingRequest::BETWEEN_PORTS;
    const Device* source = hasSource ? findDevice(uint32_t(request->sourceId)) : nullptr;
    const Device* destination = toSwitch ? nullptr : findDevice(uint32_t(request->destinationId));
    if (hasSource && !source)
        return FCPING_BAD_SOURCE;
    const int domain = destination ? domainOf(*destination) : request->destinationDomain;
    // A switch has to be this one or a known domain; it need not be reachable. In that case the
    // call succeeds and the statistics show only timeouts.
    if (toSwitch ? domain != currentDomain() && !findDomain(domain) : !destination)
        return FCPING_BAD_DESTINATION;
    if (source && destination && areZoned(*source, *destination))
        reply->zoning = FcPingReply::ZONED;
    // Without this flag, only the zoning is answered.
    if (request->flags & FcPingRequest::SEND_FRAMES) {
        reply->destination = echoesFrom(domain);
        if (source)
            reply->source = echoesFrom(domainOf(*source));
    }
    return 0;
}

int msEstimatePathInfoSize(const PathInfoRequest* request)
{
    const Call call(__func__);
    // Each hop can appear twice, there and back: a limit of 7 gives 16 + 2 * 7 * 60 = 856 bytes.
    return call.fails ? call.code : headerSize + 2 * request->hopLimit * hopSize;
}

int pathinfoCLI(const PathInfoRequest* request, int, void* reply, int* size)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // A reply prepared by a test takes the place of the trace. The size is the room in the buffer
    // on entry and the number of bytes copied on return; a longer reply is cut.
    const auto& prepared = model().part<Diagnostics>().pathReply;
    *size = int((prepared ? *prepared : trace(*request)).copy(static_cast<char*>(reply), *size));
    return 0;
}

int fportGetPeerInfoDirect(int32_t peerHandle, int port)
{
    return ports::configure(__func__, port, [&](const Port&) {
        const bool isKnown = peerHandle == currentSwitch()->instance.peerHandle;
        return isKnown && ports::isOnline(port) ? 0 : ports::notSupported;
    });
}

// A device's agent answers with what it was sent.
int fdmix_sendExternalCmd(uint32_t portId, const uint8_t portWwn[8], const void* request, int length, int* status,
                          void* response, int* responseLength)
{
    const Call call(__func__);
    *status = call.fails ? call.code : deliver(portId, portWwn);
    // The response length holds the room on entry, so it must be compared before it is overwritten
    // with the length of the answer.
    if (*status == 0 && length > *responseLength)
        *status = FDMI_DEVICE_SIZE_ERROR;
    // Every failure returns -1, with the reason in the status and the response left untouched.
    if (*status != 0)
        return -1;
    memcpy(response, request, length);
    *responseLength = length;
    return 0;
}
