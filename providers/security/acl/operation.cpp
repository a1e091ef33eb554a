// The method SecurityOperation. All its objects name the same action and policy; each adds members, or moves one.
#include "core/kit/required.h"
#include "platform/text/comma_lists.h"
#include "providers/security/acl/classes.h"
#include "providers/security/acl/store.h"
#include "providers/security/policy_requests.h"

using namespace mox;
using namespace mox::policy;

namespace {

enum class Action { Create, Add, Remove, Delete, Activate, Move };

constexpr Word<Action> actions[] = {{"create", Action::Create},     {"add", Action::Add},
                                    {"remove", Action::Remove},     {"delete", Action::Delete},
                                    {"activate", Action::Activate}, {"fcs-move", Action::Move}};

constexpr char notForAction[] = "Error: Invalid input for the specified action";

void reportFailure(MOX_Session* session, MOX_Instance& object, int code)
{
    if (code != 0)
        addOperationError(session, object, MOX_OP_SET, libraryError(MOX_INVALID_PARAMETER, orEmpty(aclMapError(code))));
}

// A server of the FCS policy and its new position.
struct Move {
    MOX_Instance* object;
    std::string member;
    int position;
};

class PolicyChange {
public:
    // Adds an object of the request to the change, or refuses it.
    void read(const ObjectRequest& request)
    {
        readAction(request);
        readName(request);
        const auto given = listIn(request, ZORVANT_SECURITYOPERATION_MEMBERS_ID, notForAction);
        const bool isDcc = contains(name, dccPolicy);
        if (isDcc && given.size() > 1)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Only one member is allowed per DCC policy object");
        const auto ports =
            listIn(request, ZORVANT_SECURITYOPERATION_SWITCHPORTS_ID, "Error: Invalid input for activate");

        const auto withDevices = findInteger(request.instance, ZORVANT_SECURITYOPERATION_INCLUDEDEVICE_ID);
        const bool usesMembers = action == Action::Create || action == Action::Add || action == Action::Remove;
        if (isDcc && usesMembers && !withDevices)
            refuseObject(request, MOX_FAILED, "Error: Missing input 'include-device'");
        if (!(isDcc && usesMembers) && withDevices)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Inappropriate input 'include-device'");
        if (action == Action::Move)
            readMove(request, given);
        if (usesMembers)
            readMembers(request, given, ports, withDevices.value_or(0) ? "[]" : "()");
    }

    // Makes the change. An error belongs to the object that moves a server, else to the last one.
    void apply(MOX_Session* session, MOX_Instance* last) const
    {
        for (const auto& move : moves) {
            const int moved = aclPolicyFCSMoveRest(move.member.c_str(), move.position);
            const int saved = aclPolicySave();
            if (const int code = moved != 0 ? moved : saved)
                return reportFailure(session, *move.object, code);
        }
        if (!moves.empty())
            return;
        const int code = applyAction();
        if (last)
            reportFailure(session, *last, code);
    }

private:
    // Returns 0, or the security library's code.
    int applyAction() const
    {
        if (action == Action::Activate)
            return aclPolicyActivate();
        const auto joined = joinList(members, ";");
        const char* text = members.empty() ? nullptr : joined.c_str();
        const int code = action == Action::Create   ? aclPolicyCreate(name.c_str(), text)
                         : action == Action::Add    ? aclPolicyAdd(name.c_str(), text)
                         : action == Action::Remove ? aclPolicyRemove(name.c_str(), text)
                         : action == Action::Delete ? aclPolicyDelete(name.c_str())
                                                    : 0;
        return code != 0 ? code : aclPolicySave();
    }

    void readMove(const ObjectRequest& request, const std::vector<std::string>& given)
    {
        if (!name.starts_with(fcsPolicy))
            refuseObject(request, MOX_INVALID_PARAMETER, notForAction);
        const auto position = findInteger(request.instance, ZORVANT_SECURITYOPERATION_FCSPOSITION_ID);
        if (!position)
            refuseObject(request, MOX_FAILED, "Error: Missing input 'fcs-position'");
        if (given.size() != 1)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Invalid Members for FCS Move");
        if (secValidFCSRule(FCS_MOVE) != 0)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Allowed only on FCS Primary");
        moves.push_back({&request.instance, given[0], int(*position)});
    }

    // The ports follow the member in these brackets. A value with ";" would reach the library as several members.
    void readMembers(const ObjectRequest& request, const std::vector<std::string>& given,
                     const std::vector<std::string>& ports, const char* brackets)
    {
        const auto isSeveral = [](const auto& value) { return contains(value, ";"); };
        if (std::ranges::any_of(given, isSeveral) || std::ranges::any_of(ports, isSeveral) ||
            (given.empty() && !ports.empty()))
            refuseObject(request, MOX_INVALID_PARAMETER, notForAction);
        members.insert(members.end(), given.begin(), given.end());
        if (!ports.empty())
            members.back() += brackets[0] + joinList(ports) + brackets[1];
    }

    void readAction(const ObjectRequest& request)
    {
        const auto named = valueOfWord(actions, requiredInput(request, ZORVANT_SECURITYOPERATION_ACTION_ID));
        if (!named)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Invalid 'action' input has been specified");
        if (action && action != named)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Mismatching action as input");
        action = named;
    }

    void readName(const ObjectRequest& request)
    {
        constexpr size_t longestName = 29;
        const auto* given = find(request.instance, ZORVANT_SECURITYOPERATION_POLICYNAME_ID);
        if (!given && action == Action::Activate)
            return;
        if (!given)
            refuseObject(request, MOX_FAILED, "Error: The 'policy-name' input value is missing");
        const auto text = textOf(*given);
        if (text.empty() || text.size() > longestName ||
            !(matchesWord(text, sccPolicy, Match::Abbreviated) || matchesWord(text, fcsPolicy, Match::Abbreviated) ||
              contains(text, dccPolicy)))
            refuseObject(request, MOX_FAILED, "Error: Invalid 'policy-name' input value was specified.");
        if (action == Action::Activate)
            refuseObject(request, MOX_INVALID_PARAMETER, notForAction);
        if (!name.empty() && name != text)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Mismatching policy-name as input");
        name = text;
    }

    std::vector<std::string> listIn(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                    const char* notForActivate) const
    {
        const auto* given = find(request.instance, descriptor);
        if (!given)
            return {};
        if (action == Action::Activate)
            refuseObject(request, MOX_INVALID_PARAMETER, notForActivate);
        return listedTexts(*given);
    }

    std::optional<Action> action;
    std::string name;
    std::vector<std::string> members;
    std::vector<Move> moves;
};

} // namespace

MOX_Result mox::mox_SecurityOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    constexpr MethodObjects inputs{.className = "Zorvant_SecurityOperation",
                                   .foreignText = "Not an instance of Zorvant_SECURITYOperation class",
                                   .ifNull = IfNull::Stop};
    PolicyChange change;
    MOX_Instance* last = nullptr;
    const auto read = [&](const ObjectRequest& request) {
        last = &request.instance;
        change.read(request);
    };
    if (!forEachInput(session, operation, inputs, read))
        return success();
    change.apply(session, last);
    return success();
}
