// Zorvant_LAG: the entry points of Create, Set and Delete, and the changes of plain requests.
#include <set>

#include <mox/ethernet.h>

#include "core/kit/as_read.h"
#include "platform/log.h"
#include "providers/ethernet/fcoe/fcoe.h"
#include "providers/ethernet/lag/classes.h"
#include "providers/ethernet/lag/port_channel.h"

namespace mox {

namespace {

constexpr const char* serviceFailed = "ucid_make_vyx_ipc_call is failed";

struct ChannelSet : PropertySet {
    using PropertySet::PropertySet;

    const char* name() const { return change.name.c_str(); }

    ChannelChange change;
    std::vector<RecordWriter> memberChanges;
};
using ChannelRule = PropertyRule<PropertyGet, ChannelSet>;

void reportStatus(const ChannelSet& set, int status)
{
    if (status != 0)
        set.reportOperation(libraryError(status, serviceFailed));
}

// ---- Create

void checkName(const ChannelSet& set)
{
    constexpr struct {
        int verdict;
        int32_t code;
        const char* text;
    } refusals[] = {
        {LACP_NAME_TOO_LONG, -109, "Error: Port-channel name should be max 31 character"},
        {LACP_NAME_START, -110, "Error: Invalid portchannel name.Portchannel name should not be start with -"},
        {LACP_NAME_CHARACTERS, -111,
         "Error: Invalid portchannel name.Characters allowed:alphanumeric with special char _-"},
        {LACP_NAME_OF_VLAN, -111, "Error: Invalid portchannel name. Lag name should not start with vlan"},
    };
    const int verdict = is_valid_agg_name(set.name());
    for (const auto& refusal : refusals) {
        if (refusal.verdict == verdict)
            refuseProperty(set, ZORVANT_LAG_LAGNAME_ID, libraryError(refusal.code, refusal.text));
    }
}

void takeKey(ChannelSet& set)
{
    if (set.integer() > 1000)
        set.refuse(-1, "Invalid -key value, valid key range(1-1000)");
    set.change.key = static_cast<int32_t>(set.integer());
    if (verify_lacp_agg_exists_key(set.change.key) == LACP_EXISTS)
        set.refuse(channelError(format("Please choose other key than %d", set.change.key)));
}

constexpr ChannelRule createRules[] = {
    {LAG_LAGID, nullptr, takeKey},
    {LAG_MODE, nullptr, [](ChannelSet& set) { set.change.isDynamic = set.integer() != 0; }},
};

void createChannel(ChannelSet& set)
{
    checkName(set);
    if (verify_lacp_agg_exists(set.name()) == LACP_EXISTS)
        set.refuse(channelError(format("Portchannel [%s] already exists", set.name())));
    check(setProperties(set, createRules));
    set.change.operations = ChannelChange::CREATE | ChannelChange::ENABLE;
    reportStatus(set, set.change.send());
}

// ---- Set

void setState(ChannelSet& set)
{
    if (set.integer() > 1)
        return set.report(libraryError(-1, " invalid state supplied"));
    set.change.operations |= set.integer() ? ChannelChange::ENABLE : ChannelChange::DISABLE;
}

void setSystemPriority(ChannelSet& set)
{
    if (set.integer() > UINT16_MAX)
        return set.report(libraryError(-1, "Error :: system Priority Value is out of range [0 - 65535]"));
    set.change.operations |= ChannelChange::SYSTEM_PRIORITY;
    set.change.systemPriority = static_cast<uint32_t>(set.integer());
}

// Sets the timeout of a member: "1/5,S" for short, "1/5,L" for long. A Get writes "1/5 ,1" and "1/5 ,0", or for a
// dynamic channel "1/5, 1, 0", with the link's state before the timeout.
void takeMemberTimeout(ChannelSet& set, const MOX_ValueMapEntry& entry)
{
    constexpr Word<> timeouts[] = {{",s", 1}, {",l", 0}, {",1", 1}, {",0", 0}, {", 1", 1}, {", 0", 0}};
    constexpr size_t longestPort = 10;
    constexpr Word<> ids[] = {{"Link timeout", 0}, {"Link Sync timeout", 0}};
    const std::string value(textOfEntry(entry));
    const auto port = value.substr(0, value.find_first_of(" ,"));
    const auto time = value.substr(std::min(value.rfind(','), value.size()));
    MOX_LOG(Info, "port:%s,time:%s", port.c_str(), time.c_str());
    const auto timeout = valueOfWord(timeouts, time, Match::LeadingAnyCase);
    if (!timeout || port.size() > longestPort || !valueOfWord(ids, idOfEntry(entry), Match::LeadingAnyCase))
        return set.report(libraryError(-1, " invalid  request"));
    char channel[channelNameSize]{};
    if (get_lag_name_from_member_port(port.c_str(), channel) == LACP_NO_MEMBER)
        refuseObject(set, LACP_NO_MEMBER, "Port  is not member of any portchannel");
    if (textOfField(channel) != set.change.name)
        refuseObject(set, LACP_NO_MEMBER, "Port is not member of this portchannel");
    set.memberChanges.push_back(memberRequest(set.change.name, port, *timeout));
}

void setMemberTimeouts(ChannelSet& set)
{
    for (const auto& entry : listedEntries(*set.property))
        takeMemberTimeout(set, entry);
}

template <decltype(mox_add_range_ports) change>
void changeRange(ChannelSet& set)
{
    constexpr size_t longestRange = 256;
    if (set.text().empty())
        return;
    char refusal[256] = "The list of ports is too long";
    if (set.text().size() > longestRange || change(set.name(), std::string(set.text()).c_str(), refusal) == -1)
        set.reportOperation(channelError(textOfField(refusal)));
}

void addPorts(ChannelSet& set)
{
    constexpr int32_t withSlots = 3; // a type of objects that are named "slot/port"
    for (const auto& port : portListItems(set.text(), withSlots, false)) {
        if (!isPortHere(port).value_or(true))
            return set.reportOperation(channelError("Invalid Port specified in the input"));
    }
    changeRange<mox_add_range_ports>(set);
}

constexpr ChannelRule setRules[] = {
    {LAG_STATE, nullptr, setState},
    {LAG_SYSTEMPRIORITY, nullptr, setSystemPriority},
    {LAG_MEMBERS, nullptr, setMemberTimeouts},
    {LAG_ADDPORT, nullptr, addPorts},
    {LAG_DELETEPORT, nullptr, changeRange<mox_delete_range_ports>},
};

void setChannel(ChannelSet& set)
{
    if (verify_lacp_agg_exists(set.name()) == LACP_ABSENT)
        refuseProperty(set, ZORVANT_LAG_LAGNAME_ID, channelAbsent(set.change.name));
    requireOwnChannel(set, set.change.name);
    check(setProperties(set, setRules));
    for (const auto& member : set.memberChanges)
        reportStatus(set, askEthernetService(EthernetMessages::channelMember, member).status);
    if (set.change.operations)
        reportStatus(set, set.change.send());
}

// ---- Delete

// The port of an entry. In "3/4 ,1" its state follows it, and a switch without slots also takes "4" for "0/4".
std::string portIn(const MOX_ValueMapEntry& entry)
{
    const std::string port(textOfEntry(entry).substr(0, textOfEntry(entry).find_first_of(" ,")));
    return memberText(port.find('/') == port.npos ? "0/" + port : port);
}

// Whether a property names members to remove: a range of ports, some of the members but not all, or something that is
// no port.
bool namesSomeMembers(const ChannelSet& set, const MOX_Property& given)
{
    const int32_t index = given.id->index;
    if (index == LAG_DELETEPORT)
        return !textOf(given).empty() && textOf(given) != noPorts;
    if ((index != LAG_MEMBERS && index != LAG_GIGELAGMEMBERPORTS) || listedEntries(given).empty())
        return false;
    if (set.isRest())
        return index == LAG_MEMBERS; // the other list has the members that a REST request removes
    std::set<std::string> members, named;
    for (const auto& member : queryChannel(set, set.change.name).members)
        members.insert(memberText(member.port));
    for (const auto& entry : listedEntries(given))
        named.insert(portIn(entry));
    const auto isMember = [&](const auto& port) { return members.contains(port); };
    const auto isPort = [&](const auto& port) { return isMember(port) || isPortHere(port); };
    return !std::ranges::all_of(named, isPort) ||
           (std::ranges::any_of(named, isMember) && !std::ranges::includes(named, members));
}

void requireWholeChannel(const ChannelSet& set)
{
    if (std::ranges::any_of(set.instance.properties, [&](const auto& given) { return namesSomeMembers(set, *given); }))
        set.refuse(MOX_INVALID_PARAMETER, "The specified operation is not supported");
}

void deleteChannel(ChannelSet& set)
{
    if (verify_lacp_agg_exists(set.name()) == LACP_ABSENT)
        set.refuse(channelAbsent(set.change.name));
    requireOwnChannel(set, set.change.name);
    requireWholeChannel(set);
    set.change.operations = ChannelChange::DELETE;
    reportStatus(set, set.change.send());
}

MOX_Result run(MOX_Session* session, MOX_Instance* instance, int32_t opcode, void (*plain)(ChannelSet&))
{
    ChannelSet set(session, *instance, opcode);
    requirePortChannels(set);
    if (set.isRest()) {
        if (opcode == MOX_OP_DELETE)
            requireWholeChannel(set);
        return mox_processRestRequestForAllOperations(session, *instance, opcode);
    }
    set.change.name = requiredKeyText(set, ZORVANT_LAG_LAGNAME_ID, "Missing key property: LAGNAME");
    plain(set);
    return success();
}

FcoeOutcome provisionChannel(const char* name, bool enable, int32_t mode)
{
    const int members = validate_fcoe_provision_on_lag_members(name);
    if (members == FCOE_PROVISIONED)
        return provisionRefusal(FCOE_MEMBERS_CONFLICT);
    if (members != FCOE_NO_MEMBERS && validate_lag_having_ge_port(name) == FCOE_GE_MEMBER)
        return provisionRefusal(FCOE_GE_MEMBER);
    if (enable && is_static_lag(name))
        return provisionRefusal(FCOE_STATIC_CHANNEL);
    return changeProvision(name, FCOE_ON_CHANNEL, enable, mode);
}

} // namespace

MOX_Result mox_CreateLAGInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return run(session, instance, MOX_OP_CREATE, createChannel);
}

MOX_Result mox_SetLAGInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const WithoutValuesAsRead edited({session, *instance, MOX_OP_SET},
                                     {&ZORVANT_LAG_SYSTEMPRIORITY_ID, &ZORVANT_LAG_MEMBERS_ID, &ZORVANT_LAG_ADDPORT_ID,
                                      &ZORVANT_LAG_DELETEPORT_ID, &ZORVANT_LAG_AUTONEG_ID,
                                      &ZORVANT_LAG_GIGELAGMEMBERPORTS_ID});
    return run(session, instance, MOX_OP_SET, setChannel);
}

MOX_Result mox_DeleteLAGInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return run(session, instance, MOX_OP_DELETE, deleteChannel);
}

} // namespace mox

int32_t mox_SetFcoePropertiesOnLAG(const void*, const void*, const void*, const char* name, int32_t operation,
                                   int32_t fcoeMode, int32_t, char* message, int32_t messageSize)
try {
    if (operation != 0 && operation != 1)
        return 0;
    const auto outcome = mox::provisionChannel(name ? name : "", operation == 1, fcoeMode);
    if (outcome.isRefusal && message && messageSize > 0)
        mox::copyText(message, messageSize, outcome.text);
    return outcome.code;
} catch (...) {
    return -1;
}
