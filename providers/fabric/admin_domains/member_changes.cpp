// Creates Admin Domains, and adds, replaces and removes their members, through the association "Members".
#include "core/kit/list_values.h"
#include "platform/text/beginnings.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/fabric/admin_domains/admin_domains.h"
#include "providers/fabric/admin_domains/classes.h"

namespace mox {
namespace {

// The members of a change, in the two lists that the platform takes.
struct MemberSet {
    std::vector<std::string> portsAndDevices;
    std::vector<std::string> switches;

    bool empty() const { return portsAndDevices.empty() && switches.empty(); }
};

bool mox_isWwnText(std::string_view text)
{
    return parseWwn(text).has_value();
}

bool isDomainText(std::string_view text)
{
    return isDomainId(parseNumber(text).value_or(-1));
}

// The ways to write a member. Each check covers the whole value, because the platform would read a ";" in it as the
// start of another member.
struct Spelling {
    const char* type;
    const char* mapId;
    bool (*isValid)(std::string_view);
    const char* invalid;
    std::vector<std::string> MemberSet::*list;
};
constexpr Spelling spellings[] = {
    {"switch", "DomainID", isDomainText, "Invalid DomainID value", &MemberSet::switches},
    {"switch", "wwn", mox_isWwnText, "Invalid wwn value", &MemberSet::switches},
    {"port", "DomainPort", mox_isDomainPortPair, "Invalid DomainPort value", &MemberSet::portsAndDevices},
    {"device", "wwn", mox_isWwnText, "Invalid wwn value", &MemberSet::portsAndDevices},
};

// Adds a member to the accepted ones. Returns the reason when it is invalid, else NULL. Other types of members are
// ignored.
const char* take(MemberSet& accepted, const MOX_Instance& member)
{
    const auto type = findText(member, ZORVANT_ADMEMBER_TYPE_ID);
    if (!type)
        return "AD member type missing";
    const auto* value = find(member, ZORVANT_ADMEMBER_MEMBER_ID);
    if (!value || mapsOf(*value).empty())
        return "AD member value missing";
    const auto& entry = mapsOf(*value)[0];
    const char* fault = nullptr;
    for (const auto& spelling : spellings) {
        if (!beginsWith(*type, spelling.type))
            continue;
        fault = "Invalid mapId for ADMember";
        if (!beginsWith(idOfEntry(entry), spelling.mapId))
            continue;
        if (!spelling.isValid(textOfEntry(entry)))
            return spelling.invalid;
        (accepted.*spelling.list).emplace_back(textOfEntry(entry));
        return nullptr;
    }
    return fault;
}

// Reports invalid members on the operation and leaves them out.
MemberSet mox_extractAdMembers(const ObjectRequest& request, MOX_InstanceList members)
{
    MemberSet accepted;
    for (; *members; ++members)
        if (const char* fault = take(accepted, **members))
            request.reportOperation(libraryError(MOX_FAILED, fault));
    return accepted;
}

class MemberChange : public ObjectRequest {
public:
    MemberChange(MOX_Session* session, MOX_Instance& instance, int32_t opcode, const MOX_ClassId& associated,
                 MOX_InstanceList members)
        : ObjectRequest(session, instance, opcode)
    {
        if (!beginsWith(associated.name, "Members"))
            refuse(MOX_NOT_SUPPORTED, "Operation not supported");
        if (!members)
            fail(MOX_INVALID_PARAMETER, "Null input params");
        requirePhysicalFabric(*this);
        name = mox_getADNameFromRequest(*this);
        accepted = mox_extractAdMembers(*this, members);
    }

    int call(int (*change)(const AdRequest*), const MemberSet& members = {}) const
    {
        const auto others = joinList(members.portsAndDevices, ";");
        const auto switches = joinList(members.switches, ";");
        const AdRequest request{.name = name.c_str(),
                                .portsAndDevices = others.empty() ? nullptr : others.c_str(),
                                .switches = switches.empty() ? nullptr : switches.c_str()};
        return change(&request);
    }

    // The platform might take an empty list for all members, so a change needs at least one.
    void requireMembers() const
    {
        if (!accepted.empty())
            return;
        if (holdsError(instance.operationError))
            refuse(mox_obj_err_t(instance.operationError));
        refuse(MOX_FAILED, "AD member value missing");
    }

    void require(int status, const char* failureText) const
    {
        if (status != 0)
            refuse(mox_getADError(status, failureText));
    }

    std::string name;
    MemberSet accepted;
};

MemberSet currentMembers(const MemberChange& change, int32_t number)
{
    auto stored = readMembers(number, AD_TRANSACTION);
    if (stored.status != 0 || !stored.lists || stored.lists->empty())
        stored = readMembers(number, AD_DEFINED);
    change.require(std::min(stored.status, 0), "Unable to retrieve AD members");
    auto lists = stored.lists.value_or(MemberLists{});
    lists.ports.insert(lists.ports.end(), lists.devices.begin(), lists.devices.end());
    return {std::move(lists.ports), std::move(lists.switches)};
}

bool takeOut(MemberSet& members, const Wwn& device)
{
    return std::erase_if(members.portsAndDevices, [&](const auto& item) { return parseWwn(item) == device; }) > 0;
}

// Replaces all members. An Admin Domain must never be empty, so it holds a temporary member in between. After a failure
// it has its old members again.
void mox_adUpdate(const MemberChange& change)
{
    change.requireMembers();
    uint8_t number = 0;
    if (adGetNumFromName(change.name.c_str(), AD_TRANSACTION, &number) != 0)
        change.require(adGetNumFromName(change.name.c_str(), AD_DEFINED, &number),
                       "Unable to retrieve AD id from name");

    Wwn temporaryWwn; // made of the domain's number; may also be an old or a new member
    temporaryWwn.fill(number);
    const MemberSet temporary{{wwnText(temporaryWwn.data())}};
    auto old = currentMembers(change, number);
    auto wanted = change.accepted;
    const bool wasMember = takeOut(old, temporaryWwn);
    const bool staysMember = takeOut(wanted, temporaryWwn);

    const MemberSet none;
    const struct {
        int (*change)(const AdRequest*);
        int (*undo)(const AdRequest*);
        const MemberSet& members;
        const char* failureText;
    } steps[] = {
        {adAdd, adRemove, wasMember ? none : temporary, "Unable to add a temp member to AD"},
        {adRemove, adAdd, old, "Unable to remove existing members from AD"},
        {adAdd, adRemove, wanted, "Unable to add new members to AD"},
        {adRemove, adAdd, staysMember ? none : temporary, "Unable to remove temp member from AD"},
    };
    for (size_t done = 0; done < std::size(steps); ++done) {
        const auto& step = steps[done];
        const int status = step.members.empty() ? 0 : change.call(step.change, step.members);
        for (size_t back = done; status != 0 && back-- > 0;)
            if (!steps[back].members.empty())
                change.call(steps[back].undo, steps[back].members);
        change.require(status, step.failureText);
    }
}

// A new Admin Domain with an id is called after it, such as "AD33". If the request has a name, too, it gets that one.
void create(const MemberChange& change)
{
    const std::string name(findText(change.instance, ZORVANT_AD_NAME_ID).value_or(""));
    const bool isRenamed = !name.empty() && name != change.name && name != "AD" + change.name;
    if (isRenamed)
        requireNewName(change, name);
    change.require(change.call(adCreate, change.accepted), "AD creation error");
    if (!isRenamed)
        return;
    const AdRequest request{.name = change.name.c_str(), .newName = name.c_str()};
    const int status = adRename(&request);
    if (status < 0)
        change.call(adDelete);
    change.require(std::min(status, 0), "Unable to rename AD");
}

} // namespace

MOX_Result mox_CreateAssociatedADMemberInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance,
                                                 const MOX_ClassId* associated, MOX_InstanceList members)
{
    const MemberChange change(session, *instance, MOX_OP_CREATE_ASSOCIATED_INSTANCES, *associated, members);
    const auto action = findText(*instance, ZORVANT_AD_ACTION_ID).value_or("");
    auto active = findInteger(*instance, ZORVANT_AD_ACTIVE_ID);
    if (beginsWith(action, "update")) {
        mox_adUpdate(change);
    } else if (beginsWith(action, "append") || isADZero(change.name)) {
        if (const int status = change.call(adAdd, change.accepted); status != 0)
            change.reportOperation(mox_getADError(status, "AD add error"));
    } else {
        create(change);
        active = active.value_or(false);
    }
    if (active && !isADZero(change.name) && !isADPhysical(change.name))
        change.require(std::min(change.call(*active ? adActivate : adDeactivate), 0),
                       "Unable to activate/deactivate AD");
    return success();
}

MOX_Result mox_DeleteAssociatedADMemberInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance,
                                                 const MOX_ClassId* associated, MOX_InstanceList members)
{
    const MemberChange change(session, *instance, MOX_OP_DELETE_ASSOCIATED_INSTANCES, *associated, members);
    change.requireMembers();
    change.require(change.call(adRemove, change.accepted), "AD remove error");
    return success();
}

} // namespace mox
