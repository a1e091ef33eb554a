// The method SecurityOperation. All its objects name the same action and policy; each adds members, or moves one.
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
        addOperationError(session, object, MOX_OP_SET,
                          libraryError(MOX_INVALID_PARAMETER, textOr(aclMapError(code), "")));
}

// Moves a server within the FCS policy. A failure ends the method.
void moveServer(const ObjectRequest& request, const std::vector<std::string>& members)
{
    const auto position = findInteger(request.instance, ZORVANT_SECURITYOPERATION_FCSPOSITION_ID);
    if (!position)
        refuseObject(request, MOX_FAILED, "Error: Missing input 'fcs-position'");
    if (members.size() != 1)
        refuseObject(request, MOX_INVALID_PARAMETER, "Error: Invalid Members for FCS Move");
    if (secValidFCSRule(FCS_MOVE) != 0)
        refuseObject(request, MOX_INVALID_PARAMETER, "Error: Allowed only on FCS Primary");
    const int moved = aclPolicyFCSMoveRest(members[0].c_str(), *position);
    const int saved = aclPolicySave();
    if (const int code = moved != 0 ? moved : saved) {
        reportFailure(request.session, request.instance, code);
        fail(MOX_SUCCESS);
    }
}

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
        const bool needsChoice =
            isDcc && (action == Action::Create || action == Action::Add || action == Action::Remove);
        if (needsChoice && !withDevices)
            refuseObject(request, MOX_FAILED, "Error: Missing input 'include-device'");
        if (!needsChoice && withDevices)
            refuseObject(request, MOX_INVALID_PARAMETER, "Error: Inappropriate input 'include-device'");
        if (given.empty() && !ports.empty()) // the ports would belong to no member
            refuseObject(request, MOX_INVALID_PARAMETER, notForAction);

        const bool hasPosition = findInteger(request.instance, ZORVANT_SECURITYOPERATION_FCSPOSITION_ID).value_or(0);
        if (action == Action::Move ? !name.starts_with(fcsPolicy) : hasPosition)
            refuseObject(request, MOX_INVALID_PARAMETER, notForAction);
        if (action == Action::Move)
            return moveServer(request, given);
        members.insert(members.end(), given.begin(), given.end());
        if (!given.empty() && !ports.empty())
            members.back() += withDevices.value_or(0) ? '[' + joinList(ports) + ']' : '(' + joinList(ports) + ')';
    }

    // Whether this would delete a whole policy though the request lists only some of its members.
    bool isPartialDelete() const
    {
        if (action != Action::Delete || members.empty())
            return false;
        StoredPolicies policies;
        policies.read(ACL_DEFINED);
        const auto stored = std::ranges::find(policies.all, name, &StoredPolicy::name);
        if (policies.code != 0 || stored == policies.all.end())
            return policies.code != 0;
        return !std::ranges::all_of(stored->members(), [&](const std::string& member) {
            return std::ranges::any_of(members, [&](const auto& each) { return isWhole(each, member); });
        });
    }

    // Returns 0, or the security library's code.
    int apply() const
    {
        if (action == Action::Move) // each object has been moved when it was read
            return 0;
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

private:
    // Whether the text names a stored member by its WWN, with all of its ports or with none.
    static bool isWhole(std::string_view text, std::string_view member)
    {
        const auto wwnOf = [](std::string_view of) { return of.substr(0, of.find_first_of("([")); };
        const auto portsOf = [&](std::string_view of) {
            of.remove_prefix(wwnOf(of).size());
            auto ports = splitList(of.empty() ? "" : of.substr(1, of.size() - 2));
            std::ranges::sort(ports);
            return ports;
        };
        const auto ports = portsOf(text);
        return matchesWord(wwnOf(text), wwnOf(member), Match::AnyCase) && (ports.empty() || ports == portsOf(member));
    }

    void readAction(const ObjectRequest& request)
    {
        const auto* given = find(request.instance, ZORVANT_SECURITYOPERATION_ACTION_ID);
        if (!given)
            refuseObject(request, MOX_FAILED, "Error: The 'action' input value is missing");
        if (textOf(*given).empty())
            refuseObject(request, MOX_FAILED, "Error: An empty 'action' input value was specified.");
        const auto named = valueOfWord(actions, textOf(*given));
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

    // A value with ";" would reach the library as several members.
    std::vector<std::string> listIn(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                    const char* notForActivate) const
    {
        const auto* given = find(request.instance, descriptor);
        if (!given)
            return {};
        if (action == Action::Activate)
            refuseObject(request, MOX_INVALID_PARAMETER, notForActivate);
        auto values = listedTexts(*given);
        if (std::ranges::any_of(values, [](const auto& value) { return contains(value, ";"); }))
            refuseObject(request, MOX_INVALID_PARAMETER, notForAction);
        return values;
    }

    std::optional<Action> action;
    std::string name;
    std::vector<std::string> members;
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
    if (change.isPartialDelete()) {
        addObjectError(session, *last, libraryError(MOX_INVALID_PARAMETER, notForAction));
        return success();
    }
    const int code = change.apply();
    if (last)
        reportFailure(session, *last, code);
    return success();
}
