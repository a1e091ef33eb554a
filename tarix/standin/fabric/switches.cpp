// What the switches of the fabric report about themselves and their ports.
#include "tarix/fabric_switches.h"

#include <netinet/in.h>

#include <cstdio>
#include <cstring>

#include "platform/big_endian.h"
#include "tarix/em_units.h"
#include "tarix/fabric.h"
#include "tarix/fup.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/mgmt/addresses.h"
#include "tarix/standin/ports/settings.h"

using namespace tarix;
using mox::RecordReader;
using mox::RecordWriter;

namespace {

constexpr int unreachable = -1000;

// Answers for this switch through the same functions that report its firmware and serial number
// elsewhere. Other items, and calls that fail, give no value.
std::optional<std::string> ownItem(int item)
{
    FupRecord firmware{};
    if (item == ESS_FIRMWARE && fup_retrieve(0, &firmware, 0) == 0)
        return firmware.applications[0].primaryVersion;
    char serialNumber[21]{};
    if (item == ESS_SERIAL_NUMBER && em_GetOnePNSN(-1, 1, serialNumber, sizeof serialNumber) == 0)
        return serialNumber;
    return {};
}

// The first IPv4 and IPv6 addresses that are set. The switch's own come before those of its control processors.
SwitchAddresses ownAddresses(int interface)
{
    // Later finds overwrite earlier ones, so the search runs backwards: control processors before
    // the switch, and the list from its end. With the entries A and B of the switch and C of a
    // processor, the order is C, B, A, and A remains. A family without an address stays 0.
    SwitchAddresses found{};
    const auto& all = model().part<ManagementAddresses>().local;
    for (const int owner : {IPADM_CP, IPADM_SWITCH})
        for (auto one = all.rbegin(); one != all.rend(); ++one) {
            // Addresses for IP over FC belong to one logical switch, so those of the others are
            // skipped. For other interfaces the logical switch does not matter.
            const bool isOthers = interface == SWITCH_IP_OVER_FC && one->id.logicalSwitch != getMySwitch();
            if (one->id.interface != interface || one->id.ownerKind != owner || one->flags & IPADM_NO_ADDRESS ||
                isOthers)
                continue;
            // IPv4 is kept as a number in host order, IPv6 as bytes in network order.
            if (one->id.family == AF_INET)
                found.ipv4 = ntohl(reinterpret_cast<const sockaddr_in&>(one->address).sin_addr.s_addr);
            else
                memcpy(found.ipv6, &reinterpret_cast<const sockaddr_in6&>(one->address).sin6_addr, sizeof found.ipv6);
        }
    return found;
}

// ---- The fabric configuration server of each switch

enum PortType : uint8_t { unidentified = 0, nPort = 1, fPort = 0x81, ePort = 0x84 };

// A port and what is at the other end of its cable. The number is that of the other port on a
// link, and 0 for a device.
struct ListedPort {
    struct Attached {
        Wwn node;
        Wwn port;
        int number;
        PortType type;
    };
    Wwn wwn;
    PortType type;
    std::vector<Attached> attached;
};

// Lists the member ports of the current switch. Those that are not online stay unidentified and
// have nothing attached.
std::vector<ListedPort> ownPorts()
{
    std::vector<ListedPort> ports;
    for (const auto& [number, port] : model().ports) {
        if (!(currentSwitch()->ports.fc[number] & PortMap::MEMBER))
            continue;
        const PortRecord& record = model().records.ports[number];
        ListedPort& listed = ports.emplace_back(ListedPort{port.wwn, unidentified});
        if (record.state != PortRecord::ONLINE)
            continue;
        // The kind is a set of flags, so a trunked port also counts as a link.
        const bool isLink = record.kind & PortRecord::E_PORT;
        listed.type = isLink ? ePort : fPort;
        listed.attached = {{std::to_array(record.peer.nodeWwn), std::to_array(record.peer.portWwn),
                            isLink ? portNumberIn(port.neighbourPort.data()) : 0, isLink ? ePort : nPort}};
    }
    return ports;
}

// The ports of a switch. For other switches these are only the ends of this switch's links and the ports with devices.
std::vector<ListedPort> portsOf(int domain)
{
    if (domain == currentDomain())
        return ownPorts();
    std::vector<ListedPort> ports;
    // The domain must be known, as the pointer is used without a test; sapi_TxHandler() makes sure
    // with domainReachable().
    for (const int number : portsTo(*findDomain(domain))) {
        const Port& port = model().ports.at(number);
        // Seen from the other switch: its end of the link is the listed port, and the port here is
        // what is attached.
        ports.push_back({port.neighbourPort, ePort, {{currentSwitch()->wwn, port.wwn, number, ePort}}});
    }
    for (const Device& device : currentFabric().devices)
        if (device.remote && int(device.portId >> 16) == domain)
            ports.push_back({device.fabricPortWwn, fPort, {{device.nodeWwn, device.portWwn, 0, nPort}}});
    return ports;
}

// Writes a WWN in XDR, where every byte takes a word.
void writeXdr(RecordWriter& reply, const Wwn& wwn)
{
    for (const uint8_t byte : wwn)
        reply.u32(byte);
}

// Takes 32 bytes and keeps the low byte of each word. The reader moves on, so calls in a row read
// successive WWNs.
Wwn readXdrWwn(RecordReader& query)
{
    Wwn wwn;
    for (uint8_t& byte : wwn)
        byte = query.u32();
    return wwn;
}

// Answers a query about ports. The reply is empty when there are none.
std::string answerQuery(const std::vector<ListedPort>& ports, RecordReader query)
{
    constexpr uint32_t portList = 643, attachedPorts = 1606;
    constexpr uint32_t sfp = 6, shortWave = 3;
    // The kind is at offset 8, a WWN that is not used at 12, and the WWN of the port asked for at
    // 44.
    const uint32_t kind = query.at(8).u32();
    readXdrWwn(query);
    RecordWriter reply;
    // Tested before the second WWN is read, since a query for the list does not need one. A port
    // takes 12 words, so two ports make 8 + 2 * 48 = 104 bytes.
    if (kind == portList && query.ok()) {
        reply.u32(kind).u32(ports.size());
        for (const ListedPort& port : ports) {
            writeXdr(reply, port.wwn);
            reply.u32(0).u32(sfp).u32(shortWave).u32(port.type);
        }
    }
    const auto port = std::ranges::find(ports, readXdrWwn(query), &ListedPort::wwn);
    // A port that is unknown or has nothing attached leaves the reply empty. An attached port
    // takes 18 words, or 72 bytes.
    if (kind == attachedPorts && port != ports.end() && !port->attached.empty()) {
        reply.u32(kind).u32(port->attached.size());
        for (const auto& attached : port->attached) {
            writeXdr(reply, attached.node);
            writeXdr(reply, attached.port);
            reply.i32(attached.number).u32(attached.type);
        }
    }
    return reply.str();
}

// Here a WWN takes 8 bytes, not 32. A port has 16 bytes and 24 more for what is attached, so one
// port with one device makes 8 + 16 + 24 = 48. Ports with nothing attached are listed with a count
// of 0, and the reply is never empty.
std::string allAttachedPorts(const std::vector<ListedPort>& ports)
{
    RecordWriter reply;
    reply.u32(0).u32(ports.size());
    for (const ListedPort& port : ports) {
        reply.wwn(port.wwn).u32(0).u32(port.attached.size());
        for (const auto& attached : port.attached)
            reply.wwn(attached.node).wwn(attached.port).i32(attached.number).u32(attached.type);
    }
    return reply.str();
}

} // namespace

int domainReachable(int domain)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const RemoteSwitch* other = findDomain(domain);
    // The switch reaches itself even when it is disabled, but other switches only while it is
    // enabled.
    return domain == currentDomain() || (other && other->reachable && currentSwitch()->enabled);
}

int essQueryVendUniqCap(int domain, int, int, int item, void* value, int* length, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const RemoteSwitch* other = findDomain(domain);
    // Domain 0 stands for this switch and is answered by ownItem().
    if (domain != 0 && (!other || !other->reachable))
        return unreachable;
    std::optional<std::string> answer;
    if (!other)
        answer = ownItem(item);
    else if (other->capabilities.contains(item))
        answer = other->capabilities.at(item);
    // The length is the size of the buffer before the call and the number of copied bytes after
    // it. Longer values are cut, and no NUL is added.
    if (!answer)
        return ESS_NOT_SUPPORTED;
    *length = int(answer->copy(static_cast<char*>(value), *length));
    return 0;
}

int essGetChassisWwn(int domain, uint8_t wwn[8], int)
{
    const Call call(__func__);
    const RemoteSwitch* other = findDomain(domain);
    if (call.fails || !other)
        return call.fails ? call.code : -1;
    std::ranges::copy(other->chassisWwn, wwn);
    return 0;
}

int essGetChassisName(int domain, char name[32], int)
{
    const Call call(__func__);
    const RemoteSwitch* other = findDomain(domain);
    if (call.fails || !other)
        return call.fails ? call.code : -1;
    // Keeps at most 31 characters and the NUL.
    snprintf(name, 32, "%s", other->chassisName.c_str());
    return 0;
}

int fabGetModelRevPlusFlags(int domain, int* switchModel, int* revision, int* flags)
{
    const Call call(__func__);
    const RemoteSwitch* other = findDomain(domain);
    // The current switch has no entry among the others, so its own domain is accepted apart. It
    // reports the model of the chassis and revision 0.
    if (call.fails || (!other && domain != currentDomain()))
        return call.fails ? call.code : -1;
    *switchModel = other ? other->model : model().chassis.model;
    *revision = other ? other->revision : 0;
    *flags = 0;
    return 0;
}

int fabGetIpAddr2(int domain, int interface, SwitchAddresses* addresses)
{
    const Call call(__func__);
    const RemoteSwitch* other = findDomain(domain);
    // For another switch, interfaces other than SWITCH_ETHERNET succeed with addresses that are
    // all 0.
    if (call.fails || (!other && domain != currentDomain()))
        return call.fails ? call.code : -1;
    *addresses = !other ? ownAddresses(interface) : interface == SWITCH_ETHERNET ? other->addresses : SwitchAddresses{};
    return 0;
}

// The result has no room for an error code, so UINT32_MAX reports a failure, while 0 means that no
// IPv4 address is set. The inner function makes a Call of its own, and either one can fail.
uint32_t fabGetIpAddr(int domain, int interface)
{
    const Call call(__func__);
    SwitchAddresses addresses;
    return call.fails || fabGetIpAddr2(domain, interface, &addresses) != 0 ? UINT32_MAX : addresses.ipv4;
}

int sapi_TxHandler(int, int destination, int command, const void* request, int length, int, int, char** reply,
                   int* replyLength, int, int, int, const char*)
{
    const Call call(__func__);
    *reply = nullptr;
    *replyLength = 0;
    if (call.fails)
        return call.code;
    // The domain is the low byte of the destination: 0xfffc02 asks domain 2.
    const int domain = destination & 0xff;
    // Noted before the test below, so requests to switches that do not answer are recorded too.
    note(Event::Sent,
         "domain " + std::to_string(domain) + ' ' + std::to_string(command) + ", " + std::to_string(length) + " bytes");
    if (!domainReachable(domain))
        return SAPI_NO_ANSWER;

    // A reply stored for the other switch goes before the computed ones, whatever the command.
    // Otherwise SAPI_XDR_QUERY has its request read, and other commands get the full list without
    // a look at theirs.
    const RemoteSwitch* other = findDomain(domain);
    const std::string answer = other && other->portReply   ? *other->portReply
                               : command == SAPI_XDR_QUERY ? answerQuery(portsOf(domain), RecordReader(request, length))
                                                           : allAttachedPorts(portsOf(domain));
    // An empty answer leaves the pointer null and the length 0, and the call still succeeds.
    // Otherwise the caller owns the copy.
    if (!answer.empty())
        *reply = static_cast<char*>(memcpy(malloc(answer.size()), answer.data(), answer.size()));
    *replyLength = int(answer.size());
    return 0;
}
