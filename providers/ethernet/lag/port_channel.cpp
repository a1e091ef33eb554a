// Zorvant_LAG: lists and reads port channels.
#include "providers/ethernet/lag/port_channel.h"

#include <mox/ethernet.h>

#include "platform/log.h"
#include "platform/ports/ports.h"
#include "platform/switch/switch_records.h"
#include "providers/common/flag_answer.h"
#include "providers/ethernet/lag/classes.h"

#include "tarix/ge_port.h"
#include "tarix/port_link.h"

namespace mox {

namespace {

constexpr const char* notSupported = "portchannel/lacp not supported on this platform";
constexpr const char* notRead = "failed to get portchannel info";
constexpr size_t recordSize = 1264;

ChannelRecord readChannel(RecordReader record)
{
    constexpr size_t memberSize = 70, memberPortSize = 48;
    ChannelRecord channel;
    channel.key = record.at(8).u16();
    for (const char byte : record.at(74).bytes(6))
        channel.systemMac += format(channel.systemMac.empty() ? "%.02x" : ":%.02x", static_cast<uint8_t>(byte));
    channel.systemPriority = record.at(86).u16();
    const size_t members = std::min<size_t>(record.at(96).u16(), channelMemberLimit);
    for (auto member : record.records(memberSize, members))
        channel.members.push_back({member.text(memberPortSize), member.at(64).u16(), member.u16() != 0, member.u16()});
    channel.name = record.at(1218).text(channelNameSize);
    channel.mode = record.u8();
    channel.interfaceIndex = record.at(1252).u32();
    channel.operationalState = record.u16();
    return channel;
}

// Reads the records of a reply. The first word of the first record is their count.
std::optional<std::vector<ChannelRecord>> channelsIn(const EthernetReply& reply)
{
    return recordsIn(reply, 16, 16, recordSize, readChannel);
}

enum class Wanted : int32_t { All = 2, One = 4 };

EthernetReply ask(const EthernetMessage& message, Wanted wanted, int32_t key = 0, std::string_view name = {})
{
    return askEthernetService(message,
                              message.record().i32(static_cast<int32_t>(wanted)).i32(key).text(name, channelNameSize));
}

// The blade id of the first member's slot; -1 when there are no members or the id is not known.
int32_t mox_get_lag_bl_id(const ChannelRecord& channel)
{
    if (channel.members.empty())
        return -1;
    const int32_t slot = process_slot_str(channel.members.front().port).value_or(0);
    int blade = -1;
    return fGetBladeID(switchHandle(), slot, &blade) < 0 ? -1 : blade;
}

// Whether a logical switch with these ports has a member. On extension blades the members are GE ports.
bool hasPort(const PortMap& ports, const SlotPort& at)
{
    const int32_t ge = fswitchGeUserPortNumber(at.slot, 0, at.port);
    if (ge >= 0)
        return ge < gePortLimit && ports.ge[ge] & PortMap::MEMBER;
    const int32_t port = userPortOf(at);
    return port >= 0 && port < fcPortLimit && ports.fc[port] & PortMap::MEMBER;
}

// ---- Properties

using Channel = ChannelRecord;
using ChannelGet = GetFrom<Channel>;

const char* nameOf(const ChannelGet& get)
{
    return get.from.name.c_str();
}

// Shows the answer of a function that returns a negative number on failure.
template <int (*ask)(const char* channel), typename Value>
void getAnswer(ChannelGet& get)
{
    if (const int answer = ask(nameOf(get)); answer < 0)
        showUnread(get, libraryError(answer, notRead));
    else
        get.value(static_cast<Value>(answer));
}
constexpr auto getAdminState = getAnswer<get_lag_admin_state, int>;

void getSystemPriority(ChannelGet& get)
{
    get.value(get.from.mode == Channel::LACP ? get.from.systemPriority : uint16_t{0});
}

void getNoPorts(ChannelGet& get)
{
    get.value(noPorts);
}

// For a static channel, REST replies omit the value, and plain ones have it.
void getSystemMac(ChannelGet& get)
{
    get.value(get.from.systemMac);
    get.property->unsupported = get.from.mode == Channel::STATIC;
}

void getProtocolSpeed(ChannelGet& get)
{
    if (const char* speed = get_portchannel_protocol_speed(nameOf(get)))
        get.value(speed);
}

void getAutoNegotiation(ChannelGet& get)
{
    constexpr uint64_t gigabit = 1'000'000'000;
    if (is_fcip_lag(nameOf(get)) && get_portchannel_speed_rest(nameOf(get)) == gigabit)
        getAnswer<getPortchannelAutonegCfg, bool>(get);
    else
        get.unsupported();
}

void getIsUp(ChannelGet& get)
{
    get.value(std::ranges::count(get.from.members, 1, &Channel::Member::sync) > 0);
}

void getPrimaryMember(ChannelGet& get)
{
    if (get.from.mode == Channel::STATIC)
        return get.unsupported();
    for (const auto& member : get.from.members) {
        if (member.isPrimary)
            get.value(memberText(member.port));
    }
}

void getMemberPorts(ChannelGet& get)
{
    std::vector<MapEntry> entries;
    for (const auto& member : get.from.members)
        entries.push_back({"port", memberText(member.port)});
    if (!entries.empty())
        get.maps(entries);
}

void getMemberStates(ChannelGet& get)
{
    std::vector<MapEntry> entries;
    for (const auto& [port, sync, isPrimary, timeout] : get.from.members) {
        if (get.from.mode == Channel::STATIC)
            entries.push_back({"Link timeout", format("%s ,%d", port.c_str(), timeout)});
        else
            entries.push_back({"Link Sync timeout", format("%s, %d, %d", port.c_str(), sync, timeout)});
    }
    if (!entries.empty())
        get.maps(entries);
}

constexpr FillRule<Channel> rules[] = {
    {LAG_PONAME, showField<&Channel::name>},
    {LAG_LAGNAME, showField<&Channel::name>},
    {LAG_LAGID, showField<&Channel::key>},
    {LAG_IFINDEX, showField<&Channel::interfaceIndex>},
    {LAG_SYSTEMMAC, getSystemMac},
    {LAG_OPERSTATE, showField<&Channel::operationalState>},
    {LAG_STATE, getAdminState},
    {LAG_MODE, showField<&Channel::mode>},
    {LAG_SYSTEMPRIORITY, getSystemPriority},
    {LAG_MEMBERS, getMemberStates},
    {LAG_ADDPORT, getNoPorts},
    {LAG_DELETEPORT, getNoPorts},
    {LAG_LAGTYPE, [](ChannelGet& get) { get.value(get.from.mode == Channel::STATIC ? "static" : "dynamic"); }},
    {LAG_POSPEED, [](ChannelGet& get) { get.value(get_portchannel_speed_rest(nameOf(get))); }},
    {LAG_POPROTOCOLSPEED, getProtocolSpeed},
    {LAG_LAGADMINSTATE, getAnswer<get_lag_admin_state, bool>},
    {LAG_AUTONEG, getAutoNegotiation},
    {LAG_LAGOPERSTATE, getIsUp},
    {LAG_GIGEPRIMARYMEMBER, getPrimaryMember},
    {LAG_GIGELAGMEMBERPORTS, getMemberPorts},
    {LAG_POKEY, showField<&Channel::key>},
};

// What a plain Get shows differently.
constexpr FillRule<Channel> plainRules[] = {
    {LAG_SYSTEMMAC, [](ChannelGet& get) { get.value(get.from.mode == Channel::LACP ? get.from.systemMac : "0"); }},
    {LAG_OPERSTATE, getAnswer<get_lag_oper_status, int>},
};

void requireFcoeState(MOX_Session* session, MOX_Instance& instance, const char* channel)
{
    if (ucid_get_fcoe_provision_for_intf(channel) < 0)
        ObjectRequest(session, instance, MOX_OP_GET).refuse(-1, "failed to get fcoe-enable info");
}

MOX_Result mox_printlag_for_rest(MOX_Session* session, MOX_Instance& instance, const Channel& channel)
{
    if (const char* name = channel.name.c_str(); !is_static_lag(name) && !is_fcip_lag(name))
        requireFcoeState(session, instance, name);
    return fillFrom(session, instance, channel, rules);
}

MOX_Result mox_printlag(MOX_Session* session, MOX_Instance& instance, const Channel& channel)
{
    if (const char* name = channel.name.c_str(); !is_static_lag(name))
        requireFcoeState(session, instance, name);
    check(fillFrom(session, instance, channel, rules));
    return fillFrom(session, instance, channel, plainRules);
}

} // namespace

void requirePortChannels(const ObjectRequest& request)
{
    if (!is_lacp_capable_switch())
        refuseObject(request, -153, notSupported);
}

mox_obj_err_t channelError(std::string_view text)
{
    return serviceError(-1, text, MOX_AREA_APPLICATION);
}

mox_obj_err_t channelAbsent(const std::string& name)
{
    return channelError(format("Error :Portchannel [%s] does not exists", name.c_str()));
}

ChannelRecord queryChannel(const ObjectRequest& request, const std::string& name)
{
    const int key = name.size() < channelNameSize ? get_lag_key_from_name(name.c_str()) : 0;
    if (key <= 0)
        request.refuse(channelAbsent(name));
    const bool isStatic = is_static_lag(name.c_str());
    const auto& message = isStatic && !is_ol2_capable_switch() ? EthernetMessages::staticChannelQuery
                                                               : EthernetMessages::dynamicChannelQuery;
    const auto reply = ask(message, Wanted::One, isStatic ? 0 : key, name);
    if (reply.status != 0)
        request.refuse(reply.status, "ucid_make_vyx_ipc_call is failed");
    auto record = reply.reader().at(16).record(recordSize);
    if (record.size() == 0)
        request.refuse(-1, "Total number of static/dynamic portchannels is = 0");
    return readChannel(record);
}

void requireOwnChannel(const ObjectRequest& request, const std::string& name)
{
    bool isForeign = false;
    for (const auto& member : queryChannel(request, name).members) {
        const auto isHere = isPortHere(member.port);
        if (isHere.value_or(false))
            return;
        isForeign |= isHere.has_value();
    }
    if (isForeign)
        request.refuse(channelAbsent(name));
}

std::optional<bool> isPortHere(const std::string& port)
{
    std::optional<bool> isHere;
    const auto at = process_slotport_str(port);
    for (const auto* one : tarix_fcsw_instances) {
        if (at && one && one->ports && hasPort(*one->ports, *at))
            isHere = isHere.value_or(false) || one->ports == portMap();
    }
    return isHere;
}

bool isShown(const ChannelRecord& channel)
{
    return channel.members.empty() || is_ge_blade(mox_get_lag_bl_id(channel));
}

MOX_Result leaveValuesOut(MOX_Instance& instance)
{
    showOnlyKeys(instance);
    return success();
}

MOX_Result enumerateChannels(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, ChannelFill fill)
{
    constexpr struct {
        const char* kind;
        const EthernetMessage& message;
    } queries[] = {{"static", EthernetMessages::staticChannelQuery},
                   {"dynamic", EthernetMessages::dynamicChannelQuery}};

    ListBuilder list(session, id, out);
    if (!is_lacp_capable_switch())
        return list.error(libraryError(MOX_NOT_FOUND, notSupported));
    std::vector<ChannelRecord> channels;
    for (const auto& [kind, message] : std::span(queries).subspan(is_ol2_capable_switch() ? 1 : 0)) {
        const auto reply = ask(message, Wanted::All);
        if (reply.status != 0)
            return list.error(libraryError(MOX_NOT_FOUND, format("failed to get %s portchannel info", kind)));
        const auto found = channelsIn(reply);
        if (!found)
            return list.error(libraryError(MOX_NOT_FOUND, format("Total number of %s portchannels is = 0", kind)));
        MOX_LOG(Info, "total %s portchannels:%zu", kind, found->size());
        channels.insert(channels.end(), found->begin(), found->end());
    }
    MOX_LOG(Info, "total portchannels:%zu", channels.size());
    for (const auto& channel : channels) {
        if (isShown(channel))
            list.add([&](MOX_Instance& object) { return fill(session, object, channel); });
    }
    return list.finish(isRestSession(session) && channels.empty() ? IfNone::AddEmptyList : IfNone::NoEntries);
}

std::string memberText(const std::string& port)
{
    const size_t slash = port.find('/');
    const auto slot = process_slot_str(port);
    return slot && slash != port.npos ? std::to_string(*slot) + port.substr(slash) : port;
}

int ChannelChange::send() const
{
    auto request = EthernetMessages::portChannel.record();
    request.u32(operations).u32(systemPriority).i32(key).text(name, channelNameSize);
    request.at(48).u8(isDynamic).at(97).u8(negotiates).at(100).i32(-1);
    return askEthernetService(EthernetMessages::portChannel, request).status;
}

MOX_Result mox_GetLAGInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requirePortChannels(request);
    if (!request.isRest()) {
        const std::string name(requiredKeyText(request, ZORVANT_LAG_LAGNAME_ID, "Missing key property: LAGNAME"));
        return mox_printlag(session, *instance, queryChannel(request, name));
    }
    const std::string name(requiredKeyText(request, ZORVANT_LAG_PONAME_ID, "Missing key property: name"));
    const auto channel = queryChannel(request, name);
    return isShown(channel) ? mox_printlag_for_rest(session, *instance, channel) : leaveValuesOut(*instance);
}

MOX_Result mox_EnumerateLAGInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*, MOX_InstanceList* out)
{
    return enumerateChannels(session, id, out, mox_printlag_for_rest);
}

} // namespace mox

int32_t mox_get_fclag_bl_id(const void* records, int32_t index, int32_t* noMember)
try {
    if (!records || index < 0 || !noMember)
        return -1;
    const auto channel =
        mox::readChannel({static_cast<const char*>(records) + index * mox::recordSize, mox::recordSize});
    *noMember = channel.members.empty();
    return mox::mox_get_lag_bl_id(channel);
} catch (...) {
    return -1;
}
