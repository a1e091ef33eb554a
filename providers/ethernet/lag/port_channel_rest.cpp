// Zorvant_LAG: Create, Set and Delete of REST requests. Everything is checked before the first change is sent.
#include "providers/ethernet/fcoe/fcoe.h"
#include "providers/ethernet/lag/classes.h"
#include "providers/ethernet/lag/port_channel.h"
#include "tarix/chassis.h"
#include "tarix/switch.h"

namespace mox {

namespace {

struct Refusal {
    int32_t code;
    const char* text;
};
constexpr Refusal alreadyPresent{LACP_EXISTS, "Portchannel is already present"};
constexpr Refusal invalidPort{-118, "Invalid Port specified in the input"};
constexpr Refusal tooManyChannels{-122, "Maximum System portchannel count reached"};
constexpr Refusal notSupported{-136, "The specified operation is not supported"};

// The properties that all members must have in common.
struct MemberKind {
    int blade = -1;
    int speed = 0;
    int negotiates = 0;
};

struct ChannelRequest : PropertySet {
    using PropertySet::PropertySet;

    void refuseIf(bool condition, const Refusal& refusal) const
    {
        if (condition)
            mox_err_vyx_print(*this, MOX_AREA_PORTCHANNEL, refusal.text, refusal.code);
    }
    const char* name() const { return change.name.c_str(); }
    bool creates() const { return opcode == MOX_OP_CREATE; }
    bool deletes() const { return opcode == MOX_OP_DELETE; }

    const int model = sysconModel();
    ChannelChange change{.name = {}, .key = -1};
    bool exists = false;
    bool hasType = false;

    // The listed members. An entry that is not a port leaves an unused element.
    LacpMember members[channelMemberLimit]{};
    int memberCount = 0;
    std::optional<MemberKind> firstMember;

    int speed = 0; // the current speed of the channel
    int dynamicChannels = 0;
    int staticChannels = 0;
};

// ---- The properties

void takeName(ChannelRequest& request)
{
    request.change.name = requiredKeyText(request, ZORVANT_LAG_PONAME_ID, "Missing key property: name");
    const int verdict = is_valid_agg_name(request.name());
    request.refuseIf(verdict == LACP_NAME_TOO_LONG, {-109, "Portchannel name should be max 31 character"});
    request.refuseIf(verdict == LACP_NAME_START, {-110, "Portchannel name should not start with - character"});
    request.refuseIf(verdict == LACP_NAME_CHARACTERS,
                     {-111, "Invalid LAG name. Supported characters are alpha numeric with _- special characters"});
    request.refuseIf(verdict == LACP_NAME_OF_VLAN, {-111, "Invalid LAG name. lag name cannot start with string vlan"});

    const int presence = verify_lacp_agg_exists(request.name());
    request.exists = presence == LACP_EXISTS;
    request.refuseIf(!request.creates() && presence == LACP_ABSENT,
                     {-1, "Portchannel does not exist to perform operation"});
    if (request.exists || !request.creates())
        requireOwnChannel(request, request.change.name);
}

void takeKey(ChannelRequest& request)
{
    const int64_t key = request.integer();
    request.refuseIf(request.deletes(), notSupported);
    if (!request.creates())
        return request.refuseIf(request.exists && key != get_lag_key_from_name(request.name()),
                                {LACP_EXISTS, "Cannot modify key once LAG is created"});
    request.refuseIf(request.exists, {LACP_EXISTS, "LAG already present cannot modify key"});
    request.refuseIf(key < 1 || key > 1000, {-129, "Portchannel key is Invalid. Key must be in range of 1 to 1000"});
    request.change.key = static_cast<int32_t>(key);
    request.refuseIf(verify_lacp_agg_exists_key(request.change.key) == LACP_EXISTS,
                     {-128, "Portchannel key is already in use"});
}

void takeType(ChannelRequest& request)
{
    const bool isDynamic = request.text() == "dynamic";
    request.refuseIf(!isDynamic && request.text() != "static",
                     {-132, "Invalid Type of a Portchannel. Type must dynamic or static"});
    request.refuseIf(request.deletes(), notSupported);
    request.refuseIf(request.exists && (request.creates() || isDynamic != !is_static_lag(request.name())),
                     {LACP_EXISTS, "LAG already present cannot modify portchannel-type"});
    request.change.isDynamic = isDynamic;
    request.hasType = true;
}

void takeAdminState(ChannelRequest& request)
{
    const int64_t state = request.integer();
    request.refuseIf(state != 0 && state != 1,
                     {-131, "Invalid Admin State of a Portchannel. Admin State must be 0 or 1"});
    request.refuseIf(request.deletes(), notSupported);
    request.change.operations |= state ? ChannelChange::ENABLE : ChannelChange::DISABLE;
}

void takeAutoNegotiation(ChannelRequest& request)
{
    const int64_t state = request.integer();
    request.refuseIf(std::ranges::count(ChannelModels::withFixedAutoNegotiation, request.model) > 0,
                     {-156, "Autoneg change not supported on this platform"});
    request.refuseIf(state == 0 && request.model == ChannelModels::pelgrin &&
                         verify_pelgrin_specific_autoneg_check(request.name()),
                     {-144, "Autoneg cannot be changed on this ports on Pelgrin platform"});
    request.refuseIf(state != 0 && state != 1, {-131, "Invalid Autoneg of a Portchannel. Autoneg must be 0 or 1"});
    request.refuseIf(request.opcode != MOX_OP_SET, notSupported);
    request.change.operations |= ChannelChange::AUTO_NEGOTIATION;
    request.change.negotiates = state == 1;
}

// Checks a member, and returns its name as the service writes it.
std::string checkMember(ChannelRequest& request, const std::string& text)
{
    SlotPort at{0, get_PortNum(text.c_str())};
    MemberKind kind;
    if (const char* cursor = text.c_str(); text.find('/') != text.npos)
        kind.blade = get_slot(&at.slot, &cursor, 1);
    else if (request.model == ChannelModels::pelgrin)
        kind.blade = ChannelModels::pelgrinBlade;
    request.refuseIf(kind.blade == -1 || at.slot == -1 || at.port == -1 || !is_ge_blade(kind.blade) ||
                         (!request.deletes() && !isGePortHere(at)) ||
                         validate_fc_port(format("%d/ge%d", at.slot, at.port).c_str()) < 0,
                     invalidPort);

    const auto& first = request.firstMember;
    kind.speed = request.deletes() ? 0 : get_port_speed(kind.blade, at.slot, at.port);
    request.refuseIf(first && kind.speed != first->speed, {-114, "Speed mismatch between portchannel member ports"});
    request.refuseIf(first && kind.blade != first->blade,
                     {-147, "Cannot add member ports from different type of blade"});
    request.refuseIf(validate_lan_mode(at.slot, at.port, &kind.negotiates) != 0,
                     {-149, "Cannot add ports other than LAN mode"});
    request.refuseIf(first && kind.negotiates != first->negotiates,
                     {-148, "Cannot add member ports with different auto-negotiation"});
    request.firstMember = kind;
    return slotPortText(at);
}

// The listed members. A Set may list all that the channel has beside new ones: then only the new ones are returned.
std::vector<MOX_ValueMapEntry> membersToChange(const ChannelRequest& request)
{
    const auto listed = listedEntries(*request.property);
    std::vector added(listed.begin(), listed.end());
    const auto takeOut = [&](const auto& member) {
        return std::erase_if(added, [&](const auto& entry) { return textOfEntry(entry) == memberText(member.port); });
    };
    if (request.opcode == MOX_OP_SET &&
        std::ranges::all_of(queryChannel(request, request.change.name).members, takeOut) && !added.empty())
        return added;
    return {listed.begin(), listed.end()};
}

void takeMembers(ChannelRequest& request)
{
    const auto entries = membersToChange(request);
    request.refuseIf(entries.empty() && request.creates() && request.exists, alreadyPresent);
    request.refuseIf(entries.size() > channelMemberLimit, {-117, "Exceeding maximum supported ports per portchannel"});
    for (const auto& entry : entries) {
        auto& member = request.members[request.memberCount++];
        if (idOfEntry(entry).starts_with("port"))
            copyText(member, checkMember(request, std::string(textOfEntry(entry))));
    }
    // Without a port, the request would count as done, and a Delete would delete the whole channel.
    request.refuseIf((request.deletes() || !entries.empty()) && !request.firstMember, invalidPort);
}

constexpr PropertyRule<PropertyGet, ChannelRequest> rules[] = {
    {LAG_LAGTYPE, nullptr, takeType},
    {LAG_LAGADMINSTATE, nullptr, takeAdminState},
    {LAG_AUTONEG, nullptr, takeAutoNegotiation},
    {LAG_GIGELAGMEMBERPORTS, nullptr, takeMembers},
    {LAG_POKEY, nullptr, takeKey},
};

// ---- The changes

void checkRoomForAnother(const ChannelRequest& request)
{
    constexpr int dynamicLimit = 64, staticLimit = 32;
    if (getMySwitch() != 0) {
        request.refuseIf(!request.change.isDynamic, {-138, "Static LAG is not supported in non-def-vf"});
        request.refuseIf(request.model == ChannelModels::quorbel,
                         {-142, "Dynamic LAG is not supported in non default switch in quorbel"});
        request.refuseIf(request.dynamicChannels >= dynamicLimit, {-121, "Maximum Dynamic portchannel count reached"});
    } else {
        request.refuseIf(request.staticChannels >= staticLimit, {-137, "Maximum static portchannel count reached"});
        request.refuseIf(request.staticChannels + request.dynamicChannels >= staticLimit + dynamicLimit,
                         tooManyChannels);
    }
    request.refuseIf(verify_num_lags_on_system() < 0, tooManyChannels);
}

void checkNewMembers(const ChannelRequest& request, LacpMemberChange change)
{
    const int verdict = validate_member_ports(request.members, request.memberCount, request.name(), change, -1);
    request.refuseIf(verdict == LACP_IS_MEMBER, {-119, "Port is already member of a portchannel"});
    if (verdict == FCOE_MEMBERS_CONFLICT)
        mox_err_vyx_print(request, MOX_AREA_PORTCHANNEL, provisionRefusal(FCOE_MEMBERS_CONFLICT).text, verdict);
    char text[1024]{};
    const int code = validate_member_ports_rest(request.members, request.memberCount, request.name(), change,
                                                request.firstMember->blade, text);
    if (code < 0)
        mox_err_vyx_print(request, MOX_AREA_PORTCHANNEL, textOfField(text), code);
}

void sendConfiguration(const ChannelRequest& request)
{
    request.refuseIf(request.change.operations != 0 && request.change.send() != 0,
                     {-120, "IPC call to backend failed"});
}

void sendMembers(const ChannelRequest& request, LacpMemberChange change, const MemberKind& kind)
{
    const int code = process_member_ports_to_back_end(request.members, request.memberCount, change, kind.speed,
                                                      request.name(), kind.negotiates);
    request.refuseIf(code < 0, {-127, "Failed while performing portchnnel member port operation "});
}

// Creates a port channel. If it exists, members are added to it.
void create(ChannelRequest& request)
{
    const auto& member = request.firstMember;
    if (request.exists) {
        request.refuseIf(!member, alreadyPresent);
    } else {
        checkRoomForAnother(request);
        request.refuseIf(!request.hasType, {-154, "Portchannel Type is not specified in the request"});
        auto& operations = request.change.operations;
        operations = (operations ? operations : ChannelChange::ENABLE) | ChannelChange::CREATE;
    }
    requireFcoeParameters(request, MOX_AREA_PORTCHANNEL);
    if (member) {
        request.refuseIf(request.speed != 0 && request.speed != member->speed,
                         {-112, "Speed mismatch between portchannel and member ports"});
        checkNewMembers(request, LACP_ADD_AT_CREATION);
        request.refuseIf(request.exists && check_for_empty_portchannel(request.name()) != LACP_EMPTY &&
                             getPortchannelAutonegCfg(request.name()) != member->negotiates,
                         {-150, "LAG & LAG member auto-negotiation mismatch"});
    }
    sendConfiguration(request);
    if (member)
        sendMembers(request, LACP_ADD_AT_CREATION, *member);
}

void change(const ChannelRequest& request)
{
    requireFcoeParameters(request, MOX_AREA_PORTCHANNEL);
    if (request.change.operations & ChannelChange::AUTO_NEGOTIATION) {
        request.refuseIf(check_for_empty_portchannel(request.name()) == LACP_EMPTY,
                         {-143, "Autoneg not supported in empty LAG"});
        request.refuseIf(request.speed != 0 && getPortchannelSpeed(request.name()) > fastestNegotiatingSpeed,
                         {-141, "Autonegotiation not valid for this type of port-channel"});
    }
    if (request.firstMember)
        checkNewMembers(request, LACP_ADD);
    sendConfiguration(request);
    if (request.firstMember)
        sendMembers(request, LACP_ADD, *request.firstMember);
}

void remove(ChannelRequest& request)
{
    if (!request.firstMember) {
        request.change.operations = ChannelChange::DELETE;
        return sendConfiguration(request);
    }
    const int verdict = validate_member_ports(request.members, request.memberCount, request.name(), LACP_REMOVE, -1);
    request.refuseIf(verdict == LACP_NO_MEMBER, {-124, "Port is not member of a portchannel"});
    sendMembers(request, LACP_REMOVE, {});
}

} // namespace

MOX_Result mox_processRestRequestForAllOperations(MOX_Session* session, MOX_Instance& instance, int32_t opcode)
{
    ChannelRequest request(session, instance, opcode);
    takeName(request);
    check(setProperties(request, rules));
    request.speed = get_lag_speed_and_count(request.name(), &request.dynamicChannels, &request.staticChannels);
    if (request.creates())
        create(request);
    else if (request.deletes())
        remove(request);
    else
        change(request);
    return success();
}

} // namespace mox
