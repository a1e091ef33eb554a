// Suspends rules for some members of a group type, and lets them work again.
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/ports/port_lists.h"
#include "platform/text/comma_lists.h"
#include "providers/monitoring/policies/classes.h"
#include "providers/monitoring/policies/group.h"
#include "tarix/platform_kinds.h"

namespace mox {
namespace {

// Compared exactly when it stands for the members, but without regard to case when it stands for
// the group type.
constexpr char all[] = "all";
constexpr char unknownType[] = "group-type not found";
constexpr char outOfRange[] = "Members out of range";
constexpr char invalid[] = "Invalid members";

// Checks that the property is there, not what it says. The callers decide whether the text names a
// type.
std::string mox_validateKeyProperty(const ObjectRequest& request)
{
    const auto* key = find(request.instance, ZORVANT_PAUSECONTINUE_GROUPTYPE_ID);
    if (!key)
        refuseObject(request, MOX_MISSING_KEY, "Missing key property: Name");
    return std::string(textOf(*key));
}

// Returns the paused members of a type, or nothing if the type cannot be paused. `unread` becomes the library's code if
// it does not know the members.
std::optional<std::string> pausedMembers(int index, int& unread)
{
    int status = 0;
    auto members = takeText(mdConfigGetGroupPauseList(index, &status));
    // This return comes before the status is looked at, so a type that cannot be paused does not
    // put its code into `unread`.
    if (!isTypeValidForPauseContinue(index))
        return std::nullopt;
    // A null text with a status of zero or more also returns nothing, but leaves `unread` alone.
    // If several types fail, the code of the last one stays.
    if (!members && status < 0)
        unread = status;
    return members;
}

// Writes the key as the REST name of the type, even if the client asked by the other name.
void mox_fillPauseContinueMembers(MOX_Session* session, MOX_Instance& instance, const MdGroupTypeName& type,
                                  const std::string& members)
{
    set(session, instance, ZORVANT_PAUSECONTINUE_GROUPTYPE_ID, textOfField(type.restName));
    PropertyGet get(session, instance);
    // The instance may lack the property. Then the key is the whole answer.
    get.property = find(instance, ZORVANT_PAUSECONTINUE_MEMBERS_ID);
    // "all" is a word and not a list of port indexes, so it must not be converted to slot and
    // port, even for port types.
    if (get.property)
        listMembers(get, members, type.type, "member", hasPortIndexes(type.type) && !members.starts_with(all));
}

// Joins the members into the library's text. On a fixed-port switch, port numbers lose their slot.
std::string memberText(const ObjectRequest& request, std::vector<std::string> members)
{
    // `members` is a copy, so the loop can rewrite its entries in place.
    const bool hasFixedPorts = isItPizzaBox();
    for (auto& member : members) {
        if (member == all) {
            // "all" has to stand alone: {"all"} gives "all", while {"all", "0/3"} is refused.
            if (members.size() > 1)
                refuseObject(request, MOX_INVALID_PARAMETER, invalid);
            return all;
        }
        if (!hasFixedPorts)
            continue;
        // On such a switch slot 0 is the one accepted: "0/5" becomes "5", while "1/5" and text
        // that does not parse are refused.
        const auto port = process_slotport_str(member);
        if (!port || port->slot != 0)
            refuseObject(request, MOX_INVALID_PARAMETER, invalid);
        member = std::to_string(port->port);
    }
    return joinList(members);
}

// Shared by Create and Delete, which differ in the action. The checks run from the key to the
// members, and the library is called once they have passed.
MOX_Result mox_applyPauseContinue(const ObjectRequest& request, QMTPauseRecord::Action action)
{
    const auto record = newRecord<QMTPauseRecord>();
    const auto typeName = mox_validateKeyProperty(request);
    record->action = action;
    // "all" is tested first and gets a type value of its own. Other names go through the REST
    // lookup.
    record->type = matchesWord(typeName, all, Match::AnyCase) ? MD_ALL_TYPES : validateRestGroupType(typeName.c_str());
    if (record->type == MD_NO_TYPE)
        refuseObject(request, MOX_MISSING_KEY, unknownType);

    // An empty list counts as no list from here on, so it is refused for the types that need
    // members and otherwise leaves the member field unfilled.
    const auto* members = find(request.instance, ZORVANT_PAUSECONTINUE_MEMBERS_ID);
    if (members && mapsOf(*members).empty())
        members = nullptr;
    if (!members && isMembersRequired(record->type))
        refuseObject(request, MOX_MISSING_KEY, "Members are not found");
    // A type without paused members reads as one empty member, which would pause the whole type.
    if (members && action == QMTPauseRecord::PAUSE && joinList(listedTexts(*members), "").empty())
        refuseObject(request, MOX_INVALID_PARAMETER, invalid);
    // copyText fails if the joined text does not fit the field. Sending a shortened list would
    // pause or continue the wrong members.
    if (members && !copyText(record->members, memberText(request, listedTexts(*members))))
        refuseObject(request, MOX_INVALID_PARAMETER, outOfRange);

    int status = 0;
    // The result decides here, and the status word is not consulted. Two codes get fixed messages;
    // the others get the library's own text along with the code.
    const int code = md_config_apply(record.get(), &status);
    if (code == MD_MEMBERS_OUT_OF_RANGE)
        refuseObject(request, MOX_INVALID_PARAMETER, outOfRange);
    if (code == MD_BAD_MEMBERS)
        refuseObject(request, MOX_INVALID_PARAMETER, "Invalid members specified");
    if (code != 0) {
        char text[512] = {};
        mapCliErrToStrWrapper(code, text, sizeof text, nullptr);
        request.refuse(monitoringRefusal(textOfField(text), code));
    }
    return success();
}

} // namespace

// Looks for the type under both of its names. `index` serves as position in g_typeKeyMap and as
// argument to the library, so the two must stay in step.
MOX_Result mox_GetPauseContinueInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = mox_validateKeyProperty(request);
    int unread = 0;
    for (int index = 0; index < MD_GROUP_TYPES; ++index) {
        const auto& type = g_typeKeyMap[index];
        if (!matchesWord(name, textOfField(type.name), Match::AnyCase) &&
            !matchesWord(name, textOfField(type.restName), Match::AnyCase))
            continue;
        // A type with nothing paused still succeeds, with an empty text. If there is no value, the
        // search goes on, and the code below picks the refusal.
        if (const auto members = pausedMembers(index, unread)) {
            mox_fillPauseContinueMembers(session, *instance, type, *members);
            return success();
        }
    }
    // A failed read takes precedence, so that a known type is not reported as not found.
    if (unread != 0)
        request.refuse(monitoringError(unread));
    request.refuse(MOX_MISSING_KEY, unknownType);
}

MOX_Result mox_EnumeratePauseContinueInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    int unread = 0;
    // Reads the types before adding instances, because whether one is listed depends on the
    // others. With "", "3,4" and no value for three types, the first two are listed; with ""
    // alone, none is.
    std::optional<std::string> paused[MD_GROUP_TYPES];
    for (int index = 0; index < MD_GROUP_TYPES; ++index)
        paused[index] = pausedMembers(index, unread);
    const bool isAnyPaused =
        std::ranges::any_of(paused, [](const auto& members) { return members && !members->empty(); });
    // A read error counts only if nothing is known to be paused. Otherwise the types that could be
    // read are listed without it.
    if (!isAnyPaused && unread != 0)
        return list.error(monitoringError(unread), MOX_OP_ENUMERATE_INSTANCES);
    for (int index = 0; isAnyPaused && index < MD_GROUP_TYPES; ++index) {
        if (paused[index])
            mox_fillPauseContinueMembers(session, list.add(), g_typeKeyMap[index], *paused[index]);
    }
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox_CreatePauseContinueInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return mox_applyPauseContinue({session, *instance, MOX_OP_CREATE}, QMTPauseRecord::PAUSE);
}

// Deleting means continuing. The refusal of blank members applies to pausing and not here.
MOX_Result mox_DeletePauseContinueInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return mox_applyPauseContinue({session, *instance, MOX_OP_DELETE}, QMTPauseRecord::CONTINUE);
}

} // namespace mox
