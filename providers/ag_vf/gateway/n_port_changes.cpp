// The changes that REST clients make to the F-ports of an N-port: Set replaces a list, Create adds to it, Delete
// removes from it. Each stops at its first failure, and keeps the changes made before it.
#include "core/kit/required.h"
#include "core/kit/version_pair.h"
#include "providers/ag_vf/gateway/n_port.h"

namespace mox {
namespace {

// Turns a request about one N-port into calls of the F-port writers and of the service. The entry
// points at the end build a Set, a Create or a plain Change, which takes the port from the key
// while it is constructed, and check that this port is an N-port. Then walk runs a table of rules
// over the properties. The rules of Set and Delete write at once, property by property, while
// those of Create collect lists, which are compared with each other before addLists writes them. A
// Delete that matches no rule and names no F-ports goes on to clearMappings.
const auto& failoverId = ZORVANT_AGNPORT_NPORTMAPFAILOVER_ID;
const auto& failoverV2Id = ZORVANT_AGNPORT_NPORTMAPFAILOVERV2_ID;
const auto& failbackId = ZORVANT_AGNPORT_NPORTMAPFAILBACK_ID;
const auto& failbackV2Id = ZORVANT_AGNPORT_NPORTMAPFAILBACKV2_ID;

// The port is read during construction, so derived types can use it in their own initialisers. The
// conversion methods work on `property`, the one whose rule is running, and therefore belong
// inside rules.
struct Change : PropertySet {
    using PropertySet::PropertySet;

    [[noreturn]] void refuseHere(const mox_obj_err_t& error) const { refuseProperty(*this, descriptor(), error); }

    // A list that cannot be converted is reported on the operation, and also fails the call.
    void checkConversion(const MOX_Result& conversion) const
    {
        if (failed(conversion))
            reportOperation(libraryErrorOf(conversion));
        check(conversion);
    }

    std::string portText(const char* mapId) const
    {
        std::string text;
        checkConversion(mox_ag_get_portstr_from_vmap_arr(*property, mapId, text));
        return text;
    }

    AgPorts portBytes() const
    {
        AgPorts ports;
        checkConversion(mox_ag_get_ports_from_vmap_arr(*property, fPortEntry, ports));
        return ports;
    }

    // Hands back the bare code, 0 for success, because the callers report a failure differently:
    // replaceStatic has a text of its own for a trunked N-port, addLists refuses the object, and
    // removeStatic refuses the property.
    int changeStatic(const AgPorts& fPorts, AgStaticChange how) const
    {
        return ag_apply_static_fport_to_nport_config(port, bytesOf(fPorts), fPorts.size(), how);
    }

    const int32_t port = nPortIn(*this);
};

// Applies the rules to the properties of a REST request. Returns whether any property had a rule.
template <typename Turn, size_t count>
bool walk(Turn& turn, const PropertyRule<PropertyGet, Turn> (&rules)[count])
{
    // Other sessions get false without any rule having run. Set and Create then refuse the
    // request, while Delete goes on to its check for named F-ports.
    if (!turn.isRest())
        return false;
    // The rules run before the search for a match, so a failing rule ends the request with its own
    // error and not with the general one for invalid input.
    check(setProperties(turn, rules));
    return std::ranges::any_of(turn.instance.properties,
                               [&](const auto& property) { return findRule(rules, property->id->index); });
}

void refuseStaticallyMapped(const ObjectRequest& request, const AgPorts& preferred)
{
    // Stops at the first port that is statically mapped or whose state cannot be read. A negative
    // answer is a failure code and must not pass for "not static"; 0 lets the port through.
    for (const int32_t fPort : preferred) {
        const int isStatic = agd_get_staticfport_config(fPort);
        if (isStatic < 0)
            refuseObject(request, agError(isStatic));
        if (isStatic == 1)
            refuseObject(request, MOX_FAILED, "Preferred N-port cannot be set to a statically mapped F-port");
    }
}

// ---- Set

struct Set : Change {
    using Change::Change;

    // Both states are read once, before any rule runs, and keep these values for the whole
    // request. They rely on `port`, which the base class has initialised by then.
    const int failover = agd_get_nport_failover(port);
    const int failback = agd_get_nport_failback(port);
};

// Ties a state read at construction to the function that changes it, so that failover and failback
// share one rule.
template <const int Set::*current, int (*change)(int, int)>
void setSwitch(Set& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        refuseInvalidInput(set);
    // An unchanged value gives code 0 without a call to the service. With failover at 1, a request
    // for 1 does nothing, and a request for 0 calls `change` with the port and 0.
    if (const int code = set.integer() == set.*current ? 0 : change(set.port, set.integer()))
        set.refuseHere(agError(code));
}

void replaceConfigured(Set& set)
{
    // An empty list is meaningful here: with Mapping::Replace, withFPorts passes it on to the
    // write, which leaves the N-port without configured F-ports.
    if (const auto result = addFPortsToMapping(set.port, set.portText(fPortEntry), Mapping::Replace); failed(result))
        set.refuseHere(ownOrAgError(result));
}

void replaceStatic(Set& set)
{
    const int code = set.changeStatic(portsIn(set, *set.property, fPortEntry), AG_STATIC_REPLACE);
    // This code has to be tested before the general check below, which would also catch it but
    // give the text that belongs to the code.
    if (code == AG_N_PORT_TRUNKED)
        set.refuseHere(agErrorOf(failure(code, "F-Port cannot be statically mapped to the N-Port which is trunked")));
    if (code != 0)
        set.refuseHere(agError(code));
}

// Takes `some` by value, since it erases from it. For {1, 2, 3} and {2, 4} the result is {1, 3};
// the order of the remaining ports is kept.
AgPorts onlyIn(AgPorts some, const AgPorts& others)
{
    std::erase_if(some, [&](int32_t port) { return std::ranges::count(others, port) > 0; });
    return some;
}

// Replaces the preferred F-ports. The new ones are added before the old ones are removed, so that a refusal leaves the
// old ones in place.
void replacePreferred(Set& set)
{
    // Everything up to the reading of the old list only checks, so a refusal there has changed
    // nothing.
    const auto text = portTextIn(set, *set.property, preferredEntry);
    const auto wanted = mox_agParsePortList(text);
    if (!wanted)
        set.refuseHere(libraryError(AG_FAILED, invalidFPortList));
    refuseStaticallyMapped(set, *wanted);
    if (const auto result = checkFPorts(set.port, *wanted); failed(result))
        set.refuseHere(ownOrAgError(result));

    constexpr char notUpdated[] = "Unable to update the preferred N_Port for F_Port[s]";
    const auto old = preferredFPortsOf(set.port);
    if (!old)
        refuseObject(set, MOX_FAILED, notUpdated);
    // With old ports {1, 2} and wanted ports {2, 3}, `added` is {3} and `removed` is {1}. Port 2
    // must stay out of `added`, because addPreferredFPorts refuses a port that is already
    // preferred. As it also counts the old ports, the old and new ones together have to fit its
    // limit for a moment.
    const auto added = onlyIn(*wanted, *old), removed = onlyIn(*old, *wanted);
    // The list travels as text and is parsed again by addPreferredFPorts. SIZE_MAX as the limit
    // keeps a long list from being cut on the way.
    if (!added.empty())
        if (const auto result = addPreferredFPorts(set, set.port, mox_agFormatPortList(added, SIZE_MAX));
            failed(result))
            set.refuseHere(ownOrAgError(result));
    // If the removal fails, the ports added above are taken out again. The result of that second
    // call does not matter to the client, who gets the error of the removal in either case.
    if (!removed.empty() && aglib_delprefnport(set.port, removed.data(), removed.size()) != 0) {
        if (!added.empty())
            bestEffort(aglib_delprefnport(set.port, added.data(), added.size()));
        refuseObject(set, MOX_FAILED, notUpdated);
    }
}

// Both versions of a switch lead to the same rule. The null entries are the places of reading
// functions, which walk has no use for.
constexpr PropertyRule<PropertyGet, Set> setRules[] = {
    {AGNPORT_NPORTMAPFAILOVER, nullptr, setSwitch<&Set::failover, agd_portcfgnportfailover>},
    {AGNPORT_NPORTMAPFAILOVERV2, nullptr, setSwitch<&Set::failover, agd_portcfgnportfailover>},
    {AGNPORT_NPORTMAPFAILBACK, nullptr, setSwitch<&Set::failback, agd_portcfgnportfailback>},
    {AGNPORT_NPORTMAPFAILBACKV2, nullptr, setSwitch<&Set::failback, agd_portcfgnportfailback>},
    {AGNPORT_NPORTMAPMAPPEDFPORTS, nullptr, replaceConfigured},
    {AGNPORT_NPORTMAPSTATICFPORTS, nullptr, replaceStatic},
    {AGNPORT_NPORTMAPPREFERREDFPORTS, nullptr, replacePreferred},
};

// ---- Create and Delete

void checkRequest(const Change& edit)
{
    // Comes first, so that a port of the wrong kind is reported before any setting in the request.
    requireNPort(edit, edit.port);
    // Create and Delete accept neither failover nor failback. If a request has several of them,
    // the order of this table decides which text the client gets.
    const std::pair<const MOX_PropertyDesc&, const char*> settings[] = {
        {failbackId, "Invalid input(s)"},
        {failbackV2Id, "Invalid input for Failback-Enabled-v2"},
        {failoverId, "Invalid input(s)"},
        {failoverV2Id, "Invalid input for Failover-Enabled-v2"},
    };
    for (const auto& [descriptor, text] : settings)
        if (edit.isRest() && find(edit.instance, descriptor))
            edit.refuse(MOX_INVALID_PARAMETER, text);
}

// Refuses a list without entries before `take` sees it. A Create or Delete with an empty list is
// thus an error, whereas Set can use an empty configured list to clear.
template <typename Edit, void (*take)(Edit&)>
void withEntries(Edit& edit)
{
    if (edit.maps().empty())
        refuseInvalidInput(edit);
    take(edit);
}

// Holds the lists until the whole request has been read, since they can be compared with each
// other only then. Configured and preferred ports stay text, the form their writers take; static
// ones are numbers, as changeStatic needs them.
struct Create : Change {
    using Change::Change;

    std::string configured;
    AgPorts statics;
    std::string preferred;
};

void collectConfigured(Create& create)
{
    create.configured = create.portText(fPortEntry);
}

void collectStatic(Create& create)
{
    create.statics = create.portBytes();
}

void collectPreferred(Create& create)
{
    create.preferred = create.portText(preferredEntry);
    // A text that cannot be parsed counts as empty here and is left to checkLists, which refuses
    // it before anything is written.
    refuseStaticallyMapped(create, mox_agParsePortList(create.preferred).value_or(AgPorts()));
}

constexpr PropertyRule<PropertyGet, Create> createRules[] = {
    {AGNPORT_NPORTMAPMAPPEDFPORTS, nullptr, withEntries<Create, collectConfigured>},
    {AGNPORT_NPORTMAPSTATICFPORTS, nullptr, withEntries<Create, collectStatic>},
    {AGNPORT_NPORTMAPPREFERREDFPORTS, nullptr, withEntries<Create, collectPreferred>},
};

void checkLists(const Create& create)
{
    // The static ports need no parsing, as portBytes has converted them already.
    const auto configured = mox_agParsePortList(create.configured);
    const auto preferred = mox_agParsePortList(create.preferred);
    if (!configured || !preferred)
        refuseObject(create, agErrorOf(failure(AG_FAILED, invalidFPortList)));
    // An F-port may stand in one of the three lists only. Configured ports 1 and 2 with static
    // port 2 are refused; a list that the request leaves out is empty and collides with nothing.
    if (checkForSameMapping(*configured, create.statics))
        refuseObject(create, MOX_FAILED, "Invalid input : Same F-Port present in Configured and Static Mappings");
    if (checkForSameMapping(*configured, *preferred))
        refuseObject(create, MOX_FAILED, "Invalid input : Same F-Port present in Configured and Preferred Mappings");
    if (checkForSameMapping(create.statics, *preferred))
        refuseObject(create, MOX_FAILED, "Invalid input : Same F-Port present in Static and Preferred Mappings");
}

void addLists(const Create& create)
{
    const auto require = [&](const MOX_Result& result) {
        if (failed(result))
            refuseObject(create, agErrorOf(result));
    };
    // The emptiness tests skip lists that the request did not have, so the service is not called
    // for them.
    if (!create.configured.empty())
        require(addFPortsToMapping(create.port, create.configured, Mapping::Add));
    if (const int code = create.statics.empty() ? 0 : create.changeStatic(create.statics, AG_STATIC_ADD))
        require(agFailure(code));
    if (!create.preferred.empty())
        require(addPreferredFPorts(create, create.port, create.preferred));
}

void checkRemoval(const Change& removal, int code)
{
    // The error is built from the code alone. A text that delMappedFPorts or delPreferredFPorts
    // put into its result does not reach the client.
    if (code != 0)
        removal.refuseHere(agError(code));
}

void removeConfigured(Change& removal)
{
    checkRemoval(removal, delMappedFPorts(removal.port, removal.portText(fPortEntry)).code);
}

void removeStatic(Change& removal)
{
    checkRemoval(removal, removal.changeStatic(removal.portBytes(), AG_STATIC_REMOVE));
}

void removePreferred(Change& removal)
{
    checkRemoval(removal, delPreferredFPorts(removal.port, removal.portText(preferredEntry)).code);
}

constexpr PropertyRule<PropertyGet, Change> deleteRules[] = {
    {AGNPORT_NPORTMAPMAPPEDFPORTS, nullptr, withEntries<Change, removeConfigured>},
    {AGNPORT_NPORTMAPSTATICFPORTS, nullptr, withEntries<Change, removeStatic>},
    {AGNPORT_NPORTMAPPREFERREDFPORTS, nullptr, withEntries<Change, removePreferred>},
};

bool namesFPorts(const MOX_Instance& instance)
{
    // This has more properties than deleteRules, on purpose of the check in Delete: a request
    // with, say, AGNPORT_DELETEMAPPEDFPORTS matches no rule, and without its entry here it would
    // go on to clearMappings. A new list property belongs here even if it gets a rule, since walk
    // runs no rules for sessions other than REST.
    constexpr int32_t lists[] = {
        AGNPORT_MAPPEDFPORTS,
        AGNPORT_STATICFPORTS,
        AGNPORT_PREFERREDFPORTS,
        AGNPORT_CURRENTFPORTS,
        AGNPORT_ADDMAPPEDFPORTS,
        AGNPORT_ADDSTATICFPORTS,
        AGNPORT_ADDPREFERREDFPORTS,
        AGNPORT_DELETEMAPPEDFPORTS,
        AGNPORT_DELETESTATICFPORTS,
        AGNPORT_DELETEPREFERREDFPORTS,
        AGNPORT_NPORTMAPMAPPEDFPORTS,
        AGNPORT_NPORTMAPSTATICFPORTS,
        AGNPORT_NPORTMAPPREFERREDFPORTS,
    };
    return std::ranges::any_of(instance.properties,
                               [&](const auto& property) { return std::ranges::count(lists, property->id->index); });
}

// Removes the static F-ports of an N-port, and its configured ones if it has no preferred F-ports. Preferred F-ports
// always stay.
void clearMappings(const Change& removal)
{
    const auto require = [&](int code) {
        if (code != 0)
            removal.refuse(agError(code));
    };
    // nPortInfo refuses the request when the record cannot be read, so `info` can be used without
    // a test.
    const auto info = nPortInfo(removal, removal.port);
    const bool hasConfigured = info->configuredFPortCount > 0;
    const bool hasStatic = info->staticFPortCount > 0;
    const auto preferred = preferredFPortsOf(removal.port);
    if (!preferred)
        refuseObject(removal, MOX_FAILED, noPreferredFPorts);
    const bool hasPreferred = !preferred->empty();
    if (!hasConfigured && !hasStatic && !hasPreferred)
        require(AG_NOTHING_MAPPED);
    // Configured ports do not help here: with configured and preferred ports but no static ones,
    // nothing may be cleared, and the client is told so instead of getting a success.
    if (!hasStatic && hasPreferred)
        removal.refuse(MOX_FAILED, "Nothing was cleared, since the N-port has preferred F-ports");
    // Clearing means writing an empty list. With configured, static and preferred ports present,
    // this step is skipped and only the static ports go.
    if (hasConfigured && !hasPreferred)
        require(agd_portcfgnporttopo(removal.port, bytesOf({}), 0));
    if (hasStatic)
        require(agd_staticportcfgnporttopo(removal.port, bytesOf({}), 0, AG_STATIC_REMOVE));
}

} // namespace
} // namespace mox

MOX_Result mox::mox_SetAGNportmapNPortObject(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    requireNPort(set, set.port);
    // setSwitch handles each version as a property of its own. Two versions that disagree would
    // both be written, one after the other, so they are refused before walk starts.
    if (set.isRest()) {
        versionPair(*instance, failoverId, failoverV2Id)
            .agreedOrFail(MOX_INVALID_PARAMETER,
                          "conflicting the values  are passed in input for Failover-Enabled and Failover-Enabled-v2");
        versionPair(*instance, failbackId, failbackV2Id)
            .agreedOrFail(MOX_INVALID_PARAMETER,
                          "conflicting the values are passed in input for Failback-Enabled and Failback-Enabled-v2");
    }
    // False means that the session is not REST or that no property has a rule, so nothing was
    // changed.
    if (!walk(set, setRules))
        refuseInvalidInput(set);
    return success();
}

MOX_Result mox::mox_CreateAGNportmapNPortInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Create create(session, *instance, MOX_OP_CREATE);
    checkRequest(create);
    if (!walk(create, createRules))
        refuseInvalidInput(create);
    // Must come before addLists, which does not take back the lists it has already added when a
    // later one fails.
    checkLists(create);
    addLists(create);
    return success();
}

MOX_Result mox::mox_DeleteAGNportmapNPortInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Change removal(session, *instance, MOX_OP_DELETE);
    checkRequest(removal);
    // True means that the listed F-ports have been removed; the rest of the N-port's mappings must
    // then stay, so the call ends here.
    if (walk(removal, deleteRules))
        return success();
    // A request for some F-ports must never remove all of them.
    if (namesFPorts(*instance))
        refuseInvalidInput(removal);
    clearMappings(removal);
    return success();
}
