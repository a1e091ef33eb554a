// Zorvant_SwitchFCPort: what is at the other end of the link, and the port channel that the link is part of.

#include <mox/port_texts.h>

#include "platform/big_endian.h"
#include "platform/ports/slot_port_text.h"
#include "platform/text/values.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/ag.h"
#include "tarix/fabric.h"
#include "tarix/fclag.h"

namespace mox {

namespace {

using Entries = std::vector<MapEntry>;

// The name starts as zeros and a failed call is let pass, so callers that must tell an unknown
// neighbour look at whether the first byte is 0.
template <int (*ask)(SwitchHandle, int, uint8_t*)>
Wwn otherEnd(const FcPortGet& get)
{
    Wwn wwn{};
    bestEffort(ask(get.handle, get.port, wwn.data()));
    return wwn;
}

// ---- Ports

Entries devicesOfGateway(const FcPortGet& get)
{
    Entries entries;
    // Owns the list until the function returns. The loop tests the pointer too, so no answer gives
    // no entries.
    const Allocated<AgDevices> found(agd_get_fport_wwninfo(get.port));
    for (int32_t i = 0; found && i < found->count; ++i)
        entries.push_back({"wwn", wwnText(found->devices[i].portWwn)});
    return entries;
}

Entries devicesOfNameServer(FcPortGet& get)
{
    // The master of a trunk is looked up by the name that getLgcPWWNforTAEnabledPort returns, or
    // by its own if there is none. Other ports use their own name.
    const bool leadsTrunk = get.isA(PortRecord::F_TRUNK_MEMBER) && get.isA(PortRecord::F_TRUNK_MASTER);
    const Wwn own = leadsTrunk ? getLgcPWWNforTAEnabledPort(get.port).value_or(get.wwn()) : get.wwn();
    uint32_t* ids = nullptr;
    const int count = nsFPnameToIds(own.data(), &ids);
    // Takes over the array only after the call has set the pointer. A null array or a count of 0
    // or less leaves the list empty.
    const Allocated<uint32_t> owner(ids);
    Entries entries;
    for (int i = 0; ids && i < count; ++i) {
        Wwn device{};
        if (nsIdToWwn(ids[i], device.data()) == 0) // fails if the device has logged out meanwhile
            entries.push_back({"wwn", wwnText(device.data())});
    }
    return entries;
}

// The kinds are tried in a fixed order, EX-port first, because its neighbour comes from the router
// configuration and not from the link. What remains at the end are ports with devices, listed by
// the gateway or by the name server.
Entries neighbourPorts(FcPortGet& get)
{
    if (get.isA(PortRecord::EX_PORT)) {
        const uint8_t* wwn = get.exPort().config.neighbourPortWwn;
        if (wwn[0] == 0)
            return {};
        return {{"wwn", wwnText(wwn)}};
    }
    const bool isUplink = get.reading.inAccessGateway && get.settings().has(PortConfig::nport) && get.isOnline();
    if (get.isA(PortRecord::E_PORT) || isUplink) {
        // Within a trunk only the master shows the neighbour; the other members give an empty
        // list.
        if (get.isA(PortRecord::F_TRUNK_MEMBER) && !get.isA(PortRecord::F_TRUNK_MASTER))
            return {};
        const Wwn wwn = otherEnd<fgetNpPortName>(get);
        // An unknown neighbour still gives one entry here, with empty text, while an EX-port
        // without one gives no entry.
        return {{"wwn", wwn[0] != 0 ? wwnText(wwn.data()) : ""}};
    }
    const bool hasDevices = isFPort(get.record) || get.isA(PortRecord::L_PORT);
    if (!hasDevices || get.settings().has(PortConfig::sim))
        return {};
    return get.reading.inAccessGateway ? devicesOfGateway(get) : devicesOfNameServer(get);
}

void getPorts(FcPortGet& get)
{
    get.maps(neighbourPorts(get));
}

void getNode(FcPortGet& get)
{
    if (!get.onlyIf(get.isOnline()))
        return;
    // This has to precede the E-port test, or a port of both kinds would be answered from the link
    // instead of the configuration.
    if (get.isA(PortRecord::EX_PORT))
        return get.value(wwnText(get.exPort().config.neighbourNodeWwn));
    if (get.isA(PortRecord::E_PORT))
        return get.value(wwnText(otherEnd<fgetNpNodeName>(get).data()));
    // The peer's name counts only while its record is flagged as valid; otherwise the value is
    // empty text.
    get.value(get.record.peer.flags & PeerRecord::DATA_VALID ? wwnText(get.record.peer.nodeWwn) : "");
}

// ---- Switches

constexpr uint32_t linkKinds = PortRecord::E_PORT | PortRecord::EX_PORT;

// Shared condition of the getters for the neighbouring switch. The loopback query is made only for
// a port that is online and of the wanted kinds.
bool leadsToSwitch(FcPortGet& get, uint32_t kinds = linkKinds)
{
    return get.onlyIf(get.isOnline() && get.isA(kinds) && !fportLoopback(get.handle, get.port) && !get.isDport());
}

void getSlotPort(FcPortGet& get)
{
    if (!leadsToSwitch(get))
        return;
    // bestEffort lets a failed lookup pass, so these markers must be in place beforehand. If
    // either is left, the value becomes empty text rather than half a position.
    IswSlotPort place{UNKNOWN_SLOT, UNKNOWN_PORT_IN_SLOT};
    if (get.isA(PortRecord::EX_PORT))
        bestEffort(isw_get_nbr_slotport_info(get.port, &place));
    else
        bestEffort(fabGetRemSlotPort(get.port, &place.slot, &place.port));
    const bool isKnown = place.slot != UNKNOWN_SLOT && place.port != UNKNOWN_PORT_IN_SLOT;
    get.value(isKnown ? slotPortText({place.slot, place.port}) : "");
}

void getPortIndex(FcPortGet& get)
{
    if (!leadsToSwitch(get))
        return;
    if (get.isA(PortRecord::EX_PORT))
        return get.value(getPortByPWWN(get.exPort().config.neighbourPortWwn));
    get.value(getPortByPWWN(otherEnd<fgetNpPortName>(get).data()));
}

void getSwitchName(FcPortGet& get)
{
    // The buffer below has one byte more, 32, for the terminating zero.
    constexpr size_t longest = 31;
    if (!leadsToSwitch(get, linkKinds | PortRecord::SEGMENTED))
        return;
    if (get.isA(PortRecord::EX_PORT)) {
        // The last route supplies the name, and back() needs the check for an empty list.
        const auto routes = get.routesFrom(domainInFabric(get.handle));
        return get.value(routes.empty() ? "" : cutText(textOfField(routes.back()->switchName), longest));
    }
    char name[longest + 1] = "";
    // The name takes three steps: the node name at the other end, its domain in the fabric, then
    // the name of that domain. A segmented port that is no E-port skips them and shows empty text.
    if (get.isA(PortRecord::E_PORT))
        bestEffort(fabGetName(ffabGetSwitchID(get.handle, otherEnd<fgetNpNodeName>(get).data()), name, sizeof name));
    get.value(textOfField(name));
}

void getSegmentationReason(FcPortGet& get)
{
    const bool maySegment = get.settings().has(PortConfig::dport) || get.isVePort() ||
                            (get.isA(PortRecord::E_PORT) && !get.isA(PortRecord::EX_PORT));
    if (!get.onlyIf(maySegment && !fportLoopback(get.handle, get.port)))
        return;
    char text[256] = "";
    // A port that is not segmented keeps the empty text and so shows no reason.
    if (get.isA(PortRecord::SEGMENTED))
        segReasonPrt(static_cast<uint32_t>(fportGetSegmentReason(get.handle, get.port)), text, 0, sizeof text);
    const auto inParentheses = textOfField(text);
    // Drops the first and last character: "(abc)" has 5, and substr(1, 3) leaves "abc". Text of up
    // to 2 characters stays whole, since substr(1) would throw on an empty one.
    get.value(inParentheses.size() > 2 ? inParentheses.substr(1, inParentheses.size() - 2) : inParentheses);
}

// ---- Port channel

// Whether the port's link in the port channel is up. A member that the daemon does not list counts as down. Returns
// nothing when the daemon does not answer.
std::optional<bool> isUpIn(const PortChannel& channel)
{
    RecordWriter request(sizeof(int32_t) + FclagShow::nameSize);
    request.i32(FclagShow::oneChannel).text(channel.name, FclagShow::nameSize);
    FclagHeader header{{}, "fclag_util"};
    void* bytes = nullptr;
    int length = 0;
    const int code = fclagd_make_vyx_ipc_call(0, FCLAG_SHOW, request.str().data(), static_cast<int>(request.size()),
                                              &bytes, &length, FCLAG_QUERY, &header);
    // Frees the reply on every way out, also when the call has failed.
    const Allocated<void> owner(bytes);
    // A negative length must not get past this point, as the cast to size_t would make it huge.
    if (code != 0 || length < 0)
        return std::nullopt;
    RecordReader reply(bytes, static_cast<size_t>(length));
    const uint32_t count = reply.at(FclagShow::countAt).u32();
    for (auto member : reply.at(FclagShow::membersAt).records(FclagShow::memberSize, count)) {
        // Both sides must have the same form of slot and port; channel.member is the text that the
        // PortChannel constructor built.
        if (member.text(FclagShow::linkStatusAt) == channel.member)
            return member.i32() != 0;
    }
    return false;
}

void getChannel(FcPortGet& get)
{
    const auto& channel = get.shared<PortChannel>();
    if (get.onlyIf(channel.isMember))
        get.value(channel.name);
}

void getStateInChannel(FcPortGet& get)
{
    const auto& channel = get.shared<PortChannel>();
    // The daemon is asked only about a member. No membership and no answer both end as nullopt, so
    // neither is shown as "down".
    const auto isUp = channel.isMember ? isUpIn(channel) : std::nullopt;
    if (get.onlyIf(isUp.has_value()))
        get.value(*isUp ? "up" : "down");
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_TXLINKROUTECOST, [](FcPortGet& get) { get.value(getLinkCost(get.port)); }},
    {SWITCHFCPORT_NEIGHBOR, restOnly<getPorts>},
    {SWITCHFCPORT_NEIGHBORNODEWWN, restOnly<getNode>},
    {SWITCHFCPORT_NEIGHBORSLOTPORT, restOnly<getSlotPort>},
    {SWITCHFCPORT_NEIGHBORPORTINDEX, restOnly<getPortIndex>},
    {SWITCHFCPORT_NEIGHBORSWITCHNAME, restOnly<getSwitchName>},
    {SWITCHFCPORT_SEGMENTATION_REASON, getSegmentationReason},
    {SWITCHFCPORT_LAGNAME, getChannel},
    {SWITCHFCPORT_LAGMEMBERLINKSTATUS, getStateInChannel},
};

} // namespace

PortChannel::PortChannel(FcPortGet& get)
{
    // The lookup is made for REST requests only; for others the fields keep their initial values.
    if (!get.isRest())
        return;
    member = slotPortText({get.place().slot, get.place().port});
    int found = 0;
    int unused = 0;
    char channel[FclagShow::nameSize] = "";
    // A failure is let pass and leaves found at 0, so the port then counts as no member.
    bestEffort(verify_fclag_mbr_exist(member.c_str(), &found, &unused, channel));
    isMember = found != 0;
    // At most nameSize - 1 characters are kept, so that the name fits the field of nameSize bytes
    // in the request of isUpIn.
    name = textOfField(channel).substr(0, sizeof channel - 1);
}

// Looks up the switch's own name in the fabric. The router's rules also use it as the domain from
// which they read routes.
int32_t domainInFabric(SwitchHandle handle)
{
    return ffabGetSwitchID(handle, switchWwn().data());
}

const FcPortRules fcPortNeighbourRules = rules;

} // namespace mox
