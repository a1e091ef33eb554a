// Zorvant_AGPortGroup: creates and changes port groups. For REST clients, Create of an existing group adds members to
// it.
#include <cctype>

#include "core/kit/required.h"
#include "core/kit/version_pair.h"
#include "platform/log.h"
#include "platform/text/words.h"
#include "providers/ag_vf/gateway/port_group.h"

namespace mox {
namespace {

const auto& nameId = ZORVANT_AGPORTGROUP_PORTGROUPNAME_ID;
const auto& modesId = ZORVANT_AGPORTGROUP_PORTGROUPMODE_ID;
const auto& nPortsId = ZORVANT_AGPORTGROUP_PORTGROUPNPORTS_ID;
const auto& fPortsId = ZORVANT_AGPORTGROUP_PORTGROUPFPORTS_ID;

// ---- Names

bool mox_ag_isalnum(std::string_view text)
{
    return !text.empty() && std::ranges::all_of(text, [](unsigned char c) { return c < 0x80 && isalnum(c); });
}

void checkNameLength(const ObjectRequest& request, std::string_view name)
{
    if (name.size() >= sizeof AgPortGroup::name)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid port-group name. Maximum length is 63 characters");
}

void checkNameCharacters(const ObjectRequest& request, std::string_view name)
{
    if (!mox_ag_isalnum(name))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid port-group name, must be alphanumeric");
}

// ---- Modes

constexpr size_t modeCount = std::size(groupModes);
using WantedModes = std::array<std::optional<int64_t>, modeCount>; // in the order of groupModes

struct ModeName {
    size_t mode;
    bool isV2;
};

// The "-v2" name of a mode begins with its other name, so it has to be tried first.
std::optional<ModeName> modeNamedBy(const MOX_ValueMapEntry& entry)
{
    for (size_t mode = 0; mode < modeCount; ++mode) {
        if (matchesWord(idOfEntry(entry), groupModes[mode].nameV2, Match::LeadingAnyCase))
            return ModeName{mode, true};
        if (matchesWord(idOfEntry(entry), groupModes[mode].name, Match::LeadingAnyCase))
            return ModeName{mode, false};
    }
    return std::nullopt;
}

std::optional<int32_t> modeValueOf(const MOX_ValueMapEntry& entry, bool takesWords)
{
    static constexpr Word<> values[] = {{"1", 1}, {"0", 0}, {"true", 1}, {"false", 0}};
    return valueOfWord(std::span(values, takesWords ? 4 : 2), textOfEntry(entry), Match::AnyCase);
}

// Create and Set have different error texts for a list of modes.
struct ModeGrammar {
    size_t mostEntries;
    const char* tooMany;
    const char* unexpected; // for an unknown name or a wrong type
    const char* wrongDigit[modeCount];
};

constexpr ModeGrammar createGrammar{
    2,
    "Too many port group modes provided. Supported are Load Balancing Mode  and Mutiple Fabric Name Monitoring Mode.",
    "unexpected mode",
    {"Expected input  0 or 1 for Load-Balancing-Mode-Enabled",
     "Expected input 0 or 1 for Multiple-Fabric-Name-Monitoring-Mode-Enabled"},
};

constexpr ModeGrammar setGrammar{
    4,
    "Too many port group modes provided. Supported are Load Balancing Mode and Multiple Fabric Name Monitoring Mode.",
    "Unexpected mode",
    {"Expected input 0 or 1 for Load-Balancing-Mode-Enabled",
     "Expected input 0 or 1 for multiple-Fabric-Name-Monitoring-Mode-Enabled"},
};

constexpr const char* wrongWord[modeCount] = {
    "Expected input false or true for Load-Balancing-Mode-Enabled-v2",
    "Expected input false or true for Multiple-Fabric-Name-Monitoring-Mode-Enabled-v2",
};

constexpr const char* conflicts[modeCount] = {
    "conflicting the values  are passed in input for Load-Balancing-Mode-Enabled and Load-Balancing-Mode-Enabled-v2",
    "conflicting the values are passed in input for  Multiple-Fabric-Name-Monitoring-Mode-Enabled and "
    "Multiple-Fabric-Name-Monitoring-Mode-Enabled-v2",
};

std::span<const MOX_ValueMapEntry> modeEntriesOf(const MOX_Instance& instance)
{
    const auto* modes = find(instance, modesId);
    return modes ? mapsOf(*modes) : std::span<const MOX_ValueMapEntry>();
}

WantedModes readModes(const ObjectRequest& request, const ModeGrammar& grammar)
{
    const auto entries = modeEntriesOf(request.instance);
    if (entries.size() > grammar.mostEntries)
        request.refuse(MOX_INVALID_PARAMETER, grammar.tooMany);
    VersionPair given[modeCount];
    for (const auto& entry : entries) {
        constexpr mox_ptype modeTypes[] = {mox_ptype_invalid, mox_ptype_uint8, mox_ptype_uint32, mox_ptype_boolean_v2};
        const auto name = modeNamedBy(entry);
        if (!name || !std::ranges::count(modeTypes, entry.type))
            request.refuse(MOX_INVALID_PARAMETER, grammar.unexpected);
        const auto [mode, isV2] = *name;
        const auto value = modeValueOf(entry, isV2);
        if (!value)
            request.refuse(MOX_INVALID_PARAMETER, isV2 ? wrongWord[mode] : grammar.wrongDigit[mode]);
        (isV2 ? given[mode].newer : given[mode].older) = *value;
    }
    WantedModes wanted;
    for (size_t mode = 0; mode < modeCount; ++mode)
        wanted[mode] = given[mode].agreedOrFail(MOX_INVALID_PARAMETER, conflicts[mode]);
    return wanted;
}

// Turns a mode on or off. Returns 0 also when nothing had to change.
int changeMode(int32_t id, AgGroupMode mode, bool on)
{
    const int code = aglib_pgmodes_edit(id, mode, on ? AG_MODE_ON : AG_MODE_OFF, 0);
    return code == (on ? AG_MODE_ALREADY_ON : AG_MODE_ALREADY_OFF) ? 0 : code;
}

// ---- Create

std::string newName(const ObjectRequest& request, bool exists)
{
    const auto name = findText(request.instance, nameId);
    if (!name)
        return {};
    if (exists)
        request.refuse(agError(AG_NAME_OF_EXISTING_GROUP));
    checkNameLength(request, *name);
    checkNameCharacters(request, *name);
    return std::string(*name);
}

// Reads the N-ports of the request. If the group exists, they are added to it.
AgPorts takeNPorts(const ObjectRequest& request, int32_t id, bool exists)
{
    const auto& descriptor = request.isRest() ? nPortsId : ZORVANT_AGPORTGROUP_ADDNPORTMEMBERS_ID;
    const auto* list = find(request.instance, descriptor);
    if (request.isRest() && !list) {
        if (!exists)
            request.refuse(agError(AG_N_PORTS_MISSING));
        return {};
    }
    const auto text = request.isRest()
                          ? portTextIn(request, *list, nPortEntry)
                          : std::string(request.requiredText(descriptor, "Missing key property: AddNPortMembers"));
    if (const int code = validateNPorts(text))
        refuseProperty(request, descriptor, agError(code));
    const auto ports = mox_agParsePortList(text).value_or(AgPorts());
    if (ports.empty())
        request.refuse(agError(AG_INVALID_PORT_LIST));
    if (const auto result = exists ? addNPortsToPG(id, text) : success(); failed(result)) {
        MOX_LOG(Trace, "PORTGROUPNPORTS: addNPortsToPG");
        refuseProperty(request, descriptor, agErrorOf(result));
    }
    return ports;
}

uint32_t newModes(const ObjectRequest& request)
{
    const auto [balancing, monitoring] =
        request.isRest() ? readModes(request, createGrammar)
                         : WantedModes{findInteger(request.instance, ZORVANT_AGPORTGROUP_ISLBENABLED_ID),
                                       findInteger(request.instance, ZORVANT_AGPORTGROUP_ISMFNMENABLED_ID)};
    const char* text = balancing.value_or(0) ? (monitoring.value_or(0) ? "lb,mfnm" : "lb")
                                             : (monitoring.value_or(0) ? "mfnm" : "default");
    uint32_t modes = 0;
    if (const int code = aglib_pgmodes_bm(text, &modes))
        request.refuse(agErrorOf(failure(code, "Error in parsing port group mode")));
    return modes;
}

// ---- Set

enum class DefaultGroupChange { None, NameOrMembers, ModesOrFPortCount, Unclear };

DefaultGroupChange compareModes(const MOX_Instance& instance, const AgPortGroup& group)
{
    const auto entries = modeEntriesOf(instance);
    if (entries.size() > setGrammar.mostEntries)
        return DefaultGroupChange::Unclear;
    for (const auto& entry : entries) {
        const auto name = modeNamedBy(entry);
        if (!name)
            return DefaultGroupChange::Unclear;
        const auto value = modeValueOf(entry, true);
        if (!value)
            return DefaultGroupChange::Unclear;
        if ((*value != 0) != ((group.modes & groupModes[name->mode].bit) != 0))
            return DefaultGroupChange::ModesOrFPortCount;
    }
    return DefaultGroupChange::None;
}

DefaultGroupChange compareMembers(const MOX_Property* list, const char* mapId, const AgPortList& current,
                                  DefaultGroupChange otherCount)
{
    if (!list)
        return DefaultGroupChange::None;
    AgPorts wanted;
    if (failed(mox_ag_get_ports_from_vmap_arr(*list, mapId, wanted)))
        return DefaultGroupChange::Unclear;
    const auto members = portsOf(current);
    if (wanted.size() != members.size())
        return otherCount;
    return std::ranges::is_permutation(wanted, members) ? DefaultGroupChange::None : DefaultGroupChange::NameOrMembers;
}

// The first difference between a request and the default group.
DefaultGroupChange validateportgroup(const MOX_Instance& instance, const AgPortGroup* group)
{
    using enum DefaultGroupChange;
    if (!group)
        return Unclear;
    if (const auto* name = find(instance, nameId); name && textOf(*name) != textOfField(group->name))
        return NameOrMembers;
    auto change = compareModes(instance, *group);
    if (change == None)
        change = compareMembers(find(instance, nPortsId), nPortEntry, group->nPorts, NameOrMembers);
    if (change == None)
        change = compareMembers(find(instance, fPortsId), fPortEntry, group->fPorts, ModesOrFPortCount);
    return change;
}

struct Set : PropertySet {
    using PropertySet::PropertySet;

    [[noreturn]] void refuseHere(int32_t code) const { refuseProperty(*this, descriptor(), agError(code)); }
    void reportFailure(std::string_view text) { report(libraryError(MOX_FAILED, text)); }

    const int32_t id = groupIdIn(*this, "Missing key property:PortGroupID");
    bool keepsName = false;
    WantedModes modes;
};

void setName(Set& set)
{
    if (set.keepsName)
        return;
    checkNameCharacters(set, set.text());
    checkNameLength(set, set.text());
    if (const int code = aglib_pgrename(set.id, std::string(set.text()).c_str()))
        set.refuseHere(code);
}

// An empty list names no port, as in an object that is written back.
template <MOX_Result (*edit)(int32_t, std::string_view)>
void editMembers(Set& set)
{
    if (set.text().empty())
        return;
    if (const auto result = edit(set.id, set.text()); failed(result))
        set.reportFailure(result.text);
}

void setLoadBalancing(Set& set)
{
    if (changeMode(set.id, AG_LOAD_BALANCING, set.integer()) != 0)
        set.reportFailure("LB mode cannot be set when Preferred Mappings are set for N-ports in this PG");
}

void setNameMonitoring(Set& set)
{
    if (changeMode(set.id, AG_FABRIC_NAME_MONITORING, set.integer()) != 0)
        set.reportFailure("Fabric Name monitoring operation failed");
}

void setFailover(Set& set)
{
    if (aglib_set_pgfailover(set.id, set.integer()) != 0)
        set.reportFailure("Failover enable/disable operation failed");
}

void setFailback(Set& set)
{
    if (aglib_set_pgfailback(set.id, set.integer()) != 0)
        set.reportFailure(format("Can't enable failback policy for pg %d since LB mode is enabled.", set.id));
}

void balance(Set& set, bool isValid, int action, int kind)
{
    if (!isValid)
        return set.reportInvalid("Invalid Input Value");
    if (const int code = agd_automapbalance(action, kind, AG_BALANCE_GROUP, set.id))
        set.report(agError(code, AG_ANY_OPERATION));
}

template <AgPortKind kind>
void setBalancing(Set& set)
{
    balance(set, set.integer() == 0 || set.integer() == 1, set.integer() ? AG_BALANCING_ENABLE : AG_BALANCING_DISABLE,
            kind);
}

// This is an action, not a setting: there is nothing that `false` could turn off, so it is refused. Its code 0 is no
// success, since AG_WWN_OK is 1.
void rebalanceWwns(Set& set)
{
    const int code = set.integer() ? aglib_wwn_rebalance_pg(set.id) : 0;
    if (code != AG_WWN_OK)
        set.reportInvalid(wwnCodeText(code) + ": WWN auto rebalance operation failed");
}

void balanceByHand(Set& set)
{
    char* report = nullptr;
    const int code = set.integer() ? aglib_mapreset(set.id, &report) : 0;
    free(report);
    if (code < 0 && code != AG_BALANCED_ALREADY)
        set.reportFailure("Load balancing mode is not enabled for the port group.Please enable lb mode for the port "
                          "group.");
}

void checkGroupOfPort(const Set& set, int group, AgCode inAnother)
{
    if (group != 0 && group != set.id)
        set.refuseHere(group < 0 ? AG_FAILED : inAnother);
}

void replaceNPorts(Set& set)
{
    if (!set.isRest())
        return;
    const auto ports = portsIn(set, *set.property, nPortEntry);
    for (const int32_t port : ports) {
        if (agd_get_port_type(port) != AG_N_PORT)
            set.refuseHere(AG_NOT_AN_N_PORT);
        checkGroupOfPort(set, aglib_is_port_grouped(port), AG_N_PORT_GROUPED);
    }
    const int code = ag_apply_nport_to_pg_config(set.id, bytesOf(ports), ports.size());
    MOX_LOG(Trace, "PORTGROUPNPORTS: ag_apply_nport_to_pg_config rc: %d", code);
    if (code != 0)
        set.report(agError(code));
}

void replaceFPorts(Set& set)
{
    if (!set.isRest())
        return;
    const auto ports = portsIn(set, *set.property, fPortEntry);
    for (const int32_t port : ports) {
        if (agd_get_port_type(port) != AG_F_PORT)
            set.refuseHere(AG_NOT_AN_F_PORT);
        checkGroupOfPort(set, aglib_is_fport_grouped(port, set.id), AG_F_PORT_GROUPED);
    }
    const int code = ag_apply_fport_to_pg_config(set.id, bytesOf(ports), ports.size());
    MOX_LOG(Trace, "PORTGROUPFPORTS: ag_apply_fport_to_pg_config rc: %d", code);
    if (code != 0)
        set.refuseHere(code);
}

void setModes(Set& set)
{
    for (size_t mode = 0; mode < modeCount; ++mode)
        if (const int code = set.modes[mode] ? changeMode(set.id, groupModes[mode].bit, *set.modes[mode]) : 0)
            set.refuseHere(code);
}

constexpr PropertyRule<PropertyGet, Set> rules[] = {
    {AGPORTGROUP_PORTGROUPNAME, nullptr, setName},
    {AGPORTGROUP_ADDNPORTMEMBERS, nullptr, editMembers<addNPortsToPG>},
    {AGPORTGROUP_DELETENPORTMEMBERS, nullptr, editMembers<delNPortsFromPG>},
    {AGPORTGROUP_ADDFPORTMEMBERS, nullptr, editMembers<addFPortsToPG>},
    {AGPORTGROUP_DELETEFPORTMEMBERS, nullptr, editMembers<delFPortsFromPG>},
    {AGPORTGROUP_ISLBENABLED, nullptr, setLoadBalancing},
    {AGPORTGROUP_ISMFNMENABLED, nullptr, setNameMonitoring},
    {AGPORTGROUP_FAILOVER, nullptr, setFailover},
    {AGPORTGROUP_FAILBACK, nullptr, setFailback},
    {AGPORTGROUP_AUTOMAPBALANCEFPORTS, nullptr, setBalancing<AG_F_PORTS>},
    {AGPORTGROUP_AUTOMAPBALANCENPORTS, nullptr, setBalancing<AG_N_PORTS>},
    {AGPORTGROUP_FORCEAUTOMAPBALANCE, nullptr,
     [](Set& set) { balance(set, set.integer() == 1, AG_BALANCING_FORCE, -1); }},
    {AGPORTGROUP_WWNAUTOREBALANCE, nullptr, rebalanceWwns},
    {AGPORTGROUP_ISMANUALBALANCEENABLED, nullptr, balanceByHand},
    {AGPORTGROUP_PORTGROUPNPORTS, nullptr, replaceNPorts},
    {AGPORTGROUP_PORTGROUPFPORTS, nullptr, replaceFPorts},
    {AGPORTGROUP_PORTGROUPMODE, nullptr, setModes},
};

} // namespace
} // namespace mox

MOX_Result mox::mox_CreateAGPortGroupInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    if (const int isGrouping = agd_is_policyenabled(AG_PORT_GROUP_POLICY); isGrouping <= 0)
        request.refuse(agError(isGrouping < 0 ? isGrouping : AG_GROUPING_DISABLED));
    const int32_t id = groupIdIn(request);
    if (id == defaultGroup)
        request.refuse(agError(AG_DEFAULT_GROUP));
    const bool exists = request.isRest() && readGroup(id).code == 0;
    const auto name = newName(request, exists);
    if (exists && find(*instance, modesId))
        request.refuse(agError(AG_MODE_OF_EXISTING_GROUP));
    const auto nPorts = takeNPorts(request, id, exists);
    const uint32_t modes = newModes(request);

    const auto* fPorts = request.isRest() ? find(*instance, fPortsId) : nullptr;
    if (!exists && (fPorts || !findText(*instance, ZORVANT_AGPORTGROUP_ADDFPORTMEMBERS_ID).value_or("").empty()))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid input (fports are not allowed when creating a new PG)");
    if (fPorts) {
        if (const auto result = addFPortsToPG(id, portTextIn(request, *fPorts, fPortEntry)); failed(result))
            refuseProperty(request, fPortsId, agErrorOf(result));
    } else if (!exists) {
        if (const int code = aglib_pgcreate(id, name.c_str(), modes, nPorts.data(), nPorts.size()))
            request.refuse(agError(code));
    } else if (nPorts.empty()) {
        refuseInvalidInput(request);
    }
    return success();
}

MOX_Result mox::mox_SetAGPortGroupInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    const auto group = existingGroup(set, set.id);
    if (set.isRest() && set.id == defaultGroup) {
        const auto change = validateportgroup(*instance, group.get());
        if (change == DefaultGroupChange::None)
            return success();
        if (change == DefaultGroupChange::NameOrMembers)
            refuseProperty(set, ZORVANT_AGPORTGROUP_PORTGROUPID_ID, agError(AG_DEFAULT_GROUP_FIXED));
        set.keepsName = change == DefaultGroupChange::ModesOrFPortCount;
    }
    if (set.isRest())
        set.modes = readModes(set, setGrammar);
    return setProperties(set, rules);
}
