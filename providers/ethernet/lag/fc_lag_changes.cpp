// Zorvant_FCLAG: Create, Set and Delete. Each member is changed by a separate message. After a failure, earlier changes
// stay.
#include "platform/ports/ports.h"
#include "platform/switch/configuration.h"
#include "providers/ethernet/lag/classes.h"
#include "providers/ethernet/lag/fc_lag.h"
#include "providers/ethernet/lag/port_channel.h"
#include "tarix/lacp.h"

namespace mox {

namespace {

using Members = std::vector<std::string>;

bool has(const Members& members, const std::string& member)
{
    return std::ranges::find(members, member) != members.end();
}

// What is wrong with a name; no value for a valid one.
std::optional<FcLagFault> is_valid_fclag_name(std::string_view name)
{
    constexpr std::string_view allowed = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-";
    if (name.size() >= FclagShow::nameSize)
        return FcLagFault::NameTooLong;
    if (name.empty())
        return FcLagFault::NameEmpty;
    if (name.find_first_not_of(allowed) != name.npos)
        return FcLagFault::NameCharacters;
    return std::nullopt;
}

struct LagRequest : PropertySet {
    LagRequest(MOX_Session* session, MOX_Instance* instance, int32_t opcode)
        : PropertySet(session, *instance, opcode),
          name(requiredKeyText(*this, ZORVANT_FCLAG_PONAME_ID, "Missing key property: PONAME"))
    {
        if (const auto fault = is_valid_fclag_name(name))
            refuseFcLag(*this, *fault);
    }

    void refuseIf(bool condition, FcLagFault fault) const
    {
        if (condition)
            refuseFcLag(*this, fault);
    }

    // Refuses the request unless the status is 0. `step` tells clients what failed.
    void require(int status, std::string_view step) const
    {
        refuseIf(opcode == MOX_OP_CREATE && status == FCLAG_CONFIG_FAILED, FcLagFault::ConfigFailed);
        if (status != 0)
            refuse(status, "fclagd_make_vyx_ipc_call: " + std::string(step));
    }

    const std::string name;
    std::optional<bool> enable;
    Members members;
};

void takeState(LagRequest& request)
{
    if (request.opcode == MOX_OP_DELETE)
        return;
    if (request.integer() != 0 && request.integer() != 1) {
        request.report(libraryError(-1, " invalid state supplied"));
        refuseFcLag(request, FcLagFault::InvalidInput);
    }
    request.enable = request.integer() == 1;
}

std::string checkedMember(const LagRequest& request, const std::string& text)
{
    request.refuseIf(text.find('/') == text.npos, FcLagFault::InvalidPort);
    SlotPort at{-1, fclag_get_PortNum(text.c_str())};
    const char* cursor = text.c_str();
    request.refuseIf(get_slot(&at.slot, &cursor, 0) == -1 || at.slot == -1 || at.port == -1, FcLagFault::InvalidPort);
    const auto member = slotPortText(at);
    const int kind = fclag_validate_fc_port(member.c_str());
    request.refuseIf(kind != FCLAG_FC_PORT, kind == FCLAG_ICL_PORT ? FcLagFault::IclPort : FcLagFault::NotFcPort);
    request.refuseIf(!isUserPort(userPortOf(at)), FcLagFault::InvalidPort); // a port of another logical switch
    return member;
}

void takeMembers(LagRequest& request)
{
    const bool deletes = request.opcode == MOX_OP_DELETE;
    const auto entries = listedEntries(*request.property);
    request.refuseIf(entries.empty() && !deletes, FcLagFault::NoPortsGiven);
    request.refuseIf(entries.size() > fclagMemberLimit, FcLagFault::TooManyGiven);
    for (const auto& entry : entries) {
        if (!idOfEntry(entry).starts_with("port"))
            continue;
        if (const auto member = checkedMember(request, std::string(textOfEntry(entry))); !has(request.members, member))
            request.members.push_back(member);
    }
    // Without a port, the request would count as done, and a Delete would delete the whole FC LAG.
    request.refuseIf(request.members.empty(), FcLagFault::InvalidInput);
}

constexpr PropertyRule<PropertyGet, LagRequest> rules[] = {
    {FCLAG_STATUS, nullptr, takeState},
    {FCLAG_FCLAGMEMBERPORTS, nullptr, takeMembers},
};

// The FC LAG that a port belongs to, if any. When the check fails, the port counts as free, and the daemon decides.
std::optional<std::string> lagOf(const std::string& member)
{
    int isMember = 0, unused = 0;
    char name[FclagShow::nameSize]{};
    bestEffort(verify_fclag_mbr_exist(member.c_str(), &isMember, &unused, name));
    return isMember ? std::optional<std::string>(textOfField(name)) : std::nullopt;
}

void requireNewMembers(const LagRequest& request)
{
    int present = 0;
    bestEffort(verify_fclag_mbr_count(request.name.c_str(), &present));
    request.refuseIf(present >= fclagMemberLimit, FcLagFault::Full);
    for (const auto& member : request.members)
        request.refuseIf(lagOf(member).has_value(), FcLagFault::AlreadyMember);
    request.refuseIf(present + std::ssize(request.members) > fclagMemberLimit, FcLagFault::Full);
}

void requireOwnMembers(const LagRequest& request)
{
    for (const auto& member : request.members) {
        int exists = 0, isMember = 0, unused = 0;
        bestEffort(verify_fclag_and_fclag_mbr_exist(request.name.c_str(), member.c_str(), &exists, &isMember, &unused));
        request.refuseIf(exists && !isMember, FcLagFault::NoMember);
    }
}

void createLag(const LagRequest& request)
{
    const int status = changeFcLag(FCLAG_CREATE, request.name);
    request.refuseIf(status == FCLAG_TOO_MANY, FcLagFault::TooManyLags);
    request.refuseIf(status == FCLAG_NOT_ADDED, FcLagFault::NotAdded);
    request.refuseIf(status == FCLAG_NO_VIRTUAL_PORT, FcLagFault::NoVirtualPort);
    request.require(status, "create");
    const int enabling = changeFcLag(request.enable.value_or(true) ? FCLAG_ENABLE : FCLAG_DISABLE, request.name);
    if (enabling != 0) // a repeated request would otherwise leave the FC LAG disabled
        bestEffort(changeFcLag(FCLAG_DELETE, request.name));
    request.require(enabling, "admin");
}

// The number under which the configuration database has an FC LAG.
std::optional<int> configuredIndex(const std::string& name)
{
    uint32_t configured[fclagLimit / 32]{};
    if (fclag_configGet_bm("fclagd.numberof.fclag.configured", configured, fclagLimit) != 0)
        return std::nullopt;
    for (int index = 0; index < fclagLimit; ++index) {
        if (configured[index / 32] >> index % 32 & 1 &&
            configText(format("fclagd.fclag.name.%d", index).c_str()) == name)
            return index;
    }
    return std::nullopt;
}

void removeMember(const LagRequest& request, const std::string& member)
{
    request.require(changeFcLag(FCLAG_REMOVE_MEMBER, request.name, member), "del member fail");
}

// Removes the configured members that the request does not list, and returns them. A member's key holds its position as
// a bit mask, not as a number.
Members delete_fclag_existing_members(const LagRequest& request)
{
    Members removed;
    const auto index = configuredIndex(request.name);
    if (!index)
        return removed;
    const int32_t places = configInteger(format("fclagd.numberof.port.configured.infclag.%d", *index).c_str());
    for (int bit = 1; bit < 1 << fclagMemberLimit; bit <<= 1) {
        const auto member = places & bit ? configText(format("fclagd.fclag.port.name.%d.%d", *index, bit).c_str()) : "";
        if (!member.empty() && !has(request.members, member)) {
            removeMember(request, member);
            removed.push_back(memberText(member));
        }
    }
    return removed;
}

void replaceMembers(const LagRequest& request, const Members& present)
{
    Members added;
    for (const auto& member : request.members) {
        const auto lag = lagOf(member);
        request.refuseIf(lag && lag != request.name, FcLagFault::AlreadyMember);
        if (!lag)
            added.push_back(member);
    }
    const auto removed = delete_fclag_existing_members(request);
    for (const auto& member : present) { // removes members whose keys could not be read
        if (!has(request.members, member) && !has(removed, member))
            removeMember(request, member);
    }
    for (const auto& member : added)
        request.require(changeFcLag(FCLAG_ADD_MEMBER, request.name, member), "add member");
}

} // namespace

// If the FC LAG exists, members are added to it.
MOX_Result mox_CreateFCLAGInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    LagRequest request(session, instance, MOX_OP_CREATE);
    check(setProperties(request, rules));
    const bool exists = fcLagExists(request.name);
    request.refuseIf(exists && request.members.empty(), FcLagFault::Present);
    requireNewMembers(request);
    if (!exists)
        createLag(request);
    for (const auto& member : request.members)
        request.require(changeFcLag(FCLAG_ADD_MEMBER, request.name, member), "add member fail");
    return success();
}

MOX_Result mox_SetFCLAGInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    LagRequest request(session, instance, MOX_OP_SET);
    const auto lag = queryFcLag(request, request.name);
    check(setProperties(request, rules));
    if (!request.members.empty())
        replaceMembers(request, lag.members);
    if (request.enable.value_or(lag.isEnabled) != lag.isEnabled)
        request.require(changeFcLag(lag.isEnabled ? FCLAG_DISABLE : FCLAG_ENABLE, request.name),
                        "enable/disable ports");
    return success();
}

MOX_Result mox_DeleteFCLAGInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    LagRequest request(session, instance, MOX_OP_DELETE);
    check(setProperties(request, rules));
    validate_fclag_name(request, request.name);
    requireOwnMembers(request);
    for (const auto& member : request.members)
        removeMember(request, member);
    if (request.members.empty())
        request.require(changeFcLag(FCLAG_DELETE, request.name), "Delete failed");
    return success();
}

} // namespace mox
