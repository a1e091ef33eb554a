// Monitoring policies.
#include "providers/monitoring/policies/classes.h"

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/switch/switch_records.h"
#include "platform/text/comma_lists.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_policies.h"

namespace mox {
namespace {

using Policy = QMTPolicyRecord;
using LibraryCall = int(const Policy*, int* status);

// Also the answer for a hidden policy, so that a client cannot tell it from one that does not
// exist.
constexpr char notPresent[] = "Policy Not Present";

std::string mox_getPolicyNameFromRequest(const ObjectRequest& request)
{
    const auto name = findText(request.instance, ZORVANT_QMTPOLICY_POLICYNAME_ID).value_or("");
    if (name.empty())
        request.refuse(MOX_MISSING_KEY, "Missing key property: Policy Name");
    // The field needs room for the closing null, so a name as long as the field is already too
    // long. Later copies of this name into a record therefore fit.
    if (name.size() >= sizeof(Policy::name))
        request.refuse(monitoringError(MD_POLICY_NAME_TOO_LONG));
    return std::string(name);
}

// REST sessions see this policy. For others, Get reports it as not present and Enumerate leaves it
// out.
bool isHidden(const MOX_Session& session, std::string_view name)
{
    return !isRestSession(session) && name == MD_ALWAYS_ACTIVE_POLICY;
}

// ---- Get

// The active policy, read once for each request.
struct ActivePolicy {
    // Must stay declared before `name`: members are initialized in this order, and the initializer
    // of `name` has the library write here. The other way round, the zero would overwrite the
    // result.
    int word = 0;
    const std::optional<std::string> name = takeText(md_config_get_active_policy(&word));

    // If no active policy is known, `name` is empty and equals no text, so that just the policy
    // that is always active counts.
    bool is(const std::string& policy) const { return policy == name || policy == MD_ALWAYS_ACTIVE_POLICY; }
};

// Keeps a reference to the name, so the caller's string must outlive this object.
struct PolicyGet : PropertyGet {
    PolicyGet(MOX_Session* session, MOX_Instance& instance, const std::string& name, const ActivePolicy& active)
        : PropertyGet(session, instance), name(name), word(active.word), isActive(active.is(name))
    {
        // Compares with the active policy itself and not with `isActive`. Other policies keep
        // `hasLists` true and so show empty lists, not unsupported ones.
        if (name != active.name)
            return;
        const auto lists = newRecord<QMTActiveRuleLists>();
        hasLists = md_policy_get_active_rl(lists.get()) == 0;
        if (hasLists) {
            systemRules = splitList(textOfField(lists->system));
            unmonitoredRules = splitList(textOfField(lists->unmonitored));
        }
    }

    const std::string& name;
    // A copy, because getDeletedRules passes its address to the library. A change there does not
    // reach the ActivePolicy that an enumeration shares among its policies.
    int word;
    const bool isActive;
    std::vector<std::string> systemRules, unmonitoredRules;
    bool hasLists = true; // false if they could not be read
    bool isGone = false;
};

// Doubles as the test of existence: without a text the policy is taken as gone, the remaining work
// is stopped, and mox_fillpolicy_rulelist returns false.
void getRules(PolicyGet& get)
{
    const auto rules = takeText(md_get_policy_rule_list(get.name.c_str(), get.word));
    get.isGone = !rules;
    rules ? get.texts(splitList(*rules)) : get.stop();
}

// One getter for both lists; the template argument picks the member. An empty list is a valid
// answer, unlike one that could not be read.
template <std::vector<std::string> PolicyGet::*rules>
void getActiveRules(PolicyGet& get)
{
    get.hasLists ? get.texts(get.*rules) : get.unsupported();
}

void getDeletedRules(PolicyGet& get)
{
    // Without a text the property is left as it is, and the policy still counts as present.
    if (const auto rules = takeText(md_config_get_deleted_rule_list_per_dflt_policy(get.name.c_str(), &get.word)))
        get.texts(splitList(*rules));
}

// ---- Changes

struct PolicySet : PropertySet {
    // The name is checked before the record is filled, so a bad name refuses the request without a
    // call that changes policies.
    PolicySet(MOX_Session* session, MOX_Instance* instance, int32_t opcode)
        : PropertySet(session, *instance, opcode), name(mox_getPolicyNameFromRequest(*this))
    {
        copyText(record->name, name);
    }

    // Copies the request's rules into the record. Refuses the request if they do not all fit.
    void takeRules()
    {
        const auto* list = find(instance, ZORVANT_QMTPOLICY_RULELIST_ID);
        const auto rules = list ? listedTexts(*list) : std::vector<std::string>();
        // An absent or empty list becomes the library's word for no rules, which
        // mox_CreateQMTPolicyInstance compares with later.
        putField(*this, record->rules, rules.empty() ? MD_NO_RULES : joinList(rules));
    }

    // Returns whether the library reports success. A Set also reports the status word of a successful call.
    bool send(LibraryCall* call)
    {
        int status = 0;
        const int answer = call(record.get(), &status);
        // Set even if the call failed: the failure has its own report, and reportIdleAction must
        // not treat the action as ignored.
        hasSent = true;
        // The status word wins over the result. With answer 0 and status 5, a Set reports 5 and
        // still returns true, while a Create or Delete reports nothing. MD_NOTHING_TO_CHANGE is no
        // error for those two, but returns false.
        const int code = status != 0 ? status : answer;
        if (opcode == MOX_OP_SET && code != 0)
            reportFirst(*this, monitoringErrorOrWarning(code));
        else if (answer != 0 && answer != MD_NOTHING_TO_CHANGE)
            reportFirst(*this, monitoringError(code));
        return answer == 0;
    }

    // Sends the rules that the record holds, so takeRules has to run first.
    bool configure(Policy::Operation operation)
    {
        // setCloneName may have put the clone's name here. Without this copy the change would go
        // to the clone.
        copyText(record->name, name);
        record->operation = operation;
        return send(md_policy_config);
    }

    // The result is dropped because send has already reported a failure.
    void enable()
    {
        copyText(record->name, name);
        send(md_policy_enable);
    }

    const std::string name;
    const Allocated<Policy> record = newRecord<Policy>();
    bool hasSent = false;
    // Carries the action from setAction to setCloneName, which does nothing unless setAction has
    // run before it.
    bool clones = false;
    bool hasCloneName = false; // a name counts only after the action "clone"
};

// "enable" is complete and is sent at once. "clone" is just noted, since its name comes in another
// property. Other words send nothing and are left to reportIdleAction.
void setAction(PolicySet& set)
{
    if (set.text().starts_with("clone"))
        set.clones = true;
    else if (set.text().starts_with("enable"))
        set.enable();
}

void setCloneName(PolicySet& set)
{
    if (!set.clones)
        return;
    // Set before the copy, so that a name that is too long is not also reported as missing.
    set.hasCloneName = true;
    if (!copyText(set.record->name, set.text())) {
        reportFirst(set, monitoringError(MD_POLICY_NAME_TOO_LONG));
        return set.stop();
    }
    // The request's policy is the source and the parameter the new name: a Set on "a" with
    // parameter "b" sends name "b" and source "a".
    copyText(set.record->source, set.name);
    set.send(md_policy_clone);
}

// Zero sends nothing, because a policy stops being active when another one is activated.
void setIsActive(PolicySet& set)
{
    if (set.integer())
        set.enable();
}

// Reports a clone without a name, and an action or parameter that has led to nothing.
void reportIdleAction(const PolicySet& set)
{
    // An empty text counts as not given, as clients may fill in properties that they do not use.
    const auto gives = [&](const MOX_PropertyDesc& text) { return !findText(set.instance, text).value_or("").empty(); };
    if (set.clones && !set.hasCloneName)
        reportFirst(set, libraryError(MOX_MISSING_KEY, "Missing action param property"));
    else if (!set.hasSent && (gives(ZORVANT_QMTPOLICY_ACTION_ID) || gives(ZORVANT_QMTPOLICY_ACTIONPARAM_ID)))
        reportFirst(set, monitoringError(MD_BAD_OPTIONS));
}

// Ties each property to its getter and setter. The action and its parameter have no getter;
// entries without a setter can be read but not changed.
constexpr PropertyRule<PolicyGet, PolicySet> rules[] = {
    {QMTPOLICY_POLICYNAME, [](PolicyGet& get) { get.value(get.name); }},
    {QMTPOLICY_RULELIST, getRules, [](PolicySet& set) { set.configure(Policy::REPLACE_RULES); }},
    {QMTPOLICY_SYSRULELIST, getActiveRules<&PolicyGet::systemRules>},
    {QMTPOLICY_UNMONRULELIST, getActiveRules<&PolicyGet::unmonitoredRules>},
    {QMTPOLICY_DELETEDRULELIST, getDeletedRules},
    {QMTPOLICY_ACTION, nullptr, setAction},
    {QMTPOLICY_ACTIONPARAM, nullptr, setCloneName},
    {QMTPOLICY_ISDEFAULT, [](PolicyGet& get) { valueAsBoolean(get, md_is_dflt_policy(get.name.c_str(), get.word)); }},
    {QMTPOLICY_ISACTIVE, [](PolicyGet& get) { valueAsBoolean(get, get.isActive); }, setIsActive},
};

// Fills in the data of a policy. Returns false if it does not exist.
bool mox_fillpolicy_rulelist(MOX_Session* session, MOX_Instance& instance, const std::string& name,
                             const ActivePolicy& active)
{
    PolicyGet get(session, instance, name, active);
    check(getProperties(get, rules));
    return !get.isGone;
}

} // namespace

MOX_Result mox_GetQMTPolicyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = mox_getPolicyNameFromRequest(request);
    // The hidden name is tested first, which spares the library calls. The empty braces read the
    // active policy anew for this request.
    if (isHidden(*session, name) || !mox_fillpolicy_rulelist(session, *instance, name, {}))
        request.refuse(monitoringRefusal(notPresent));
    return success();
}

MOX_Result mox_EnumerateQMTPolicyInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                           MOX_InstanceList* out)
{
    const auto wwn = switchWwn();
    ListBuilder list(session, id, wwn.data(), out);
    // Read before the loop and shared, so that the policies in one answer are judged against the
    // same active policy.
    const ActivePolicy active;
    const auto names = takeText(md_get_all_policies(0));
    if (!names) // the predefined ones are always there
        return list.error(monitoringRefusal(notPresent), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& name : splitList(*names)) {
        if (isHidden(*session, name))
            continue;
        // Built outside the list and moved in once filled, so a policy that has vanished leaves no
        // half-filled entry.
        auto policy = newObject(session, wwn.data(), ZORVANT_QMTPOLICY_ID);
        check(addClassProperties(session, *policy, false));
        if (mox_fillpolicy_rulelist(session, *policy, name, active)) // false if deleted since the list was read
            list.add(std::move(policy));
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_CreateQMTPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PolicySet set(session, instance, MOX_OP_CREATE);
    set.takeRules();
    // Creating a policy that exists adds the given rules to it. If no rules are given, the request
    // goes on to md_policy_create, as for a new policy.
    if (md_config_is_policy_present(set.name.c_str(), set.record.get()) &&
        textOfField(set.record->rules) != MD_NO_RULES) {
        // The active flag is not among the properties accepted here, since this path does not
        // enable the policy.
        isItValidHttpRequest(set, {QMTPOLICY_POLICYNAME, QMTPOLICY_RULELIST});
        set.configure(Policy::ADD_RULES);
        return success();
    }
    isItValidHttpRequest(set, {QMTPOLICY_POLICYNAME, QMTPOLICY_RULELIST, QMTPOLICY_ISACTIVE});
    // Enables the policy only after a successful creation. A missing flag counts as 0.
    if (set.send(md_policy_create) && findInteger(*instance, ZORVANT_QMTPOLICY_ISACTIVE_ID).value_or(0))
        set.enable();
    return success();
}

MOX_Result mox_SetQMTPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    // The refusal below comes before the setters, so nothing has been sent by then. A missing flag
    // does not equal 0 and passes.
    PolicySet set(session, instance, MOX_OP_SET);
    // In a plain session, the property may only be there because the client adds them all.
    if (set.isRest() && findInteger(*instance, ZORVANT_QMTPOLICY_ISACTIVE_ID) == 0 && ActivePolicy().is(set.name))
        set.refuse(monitoringRefusal("The active policy stays active until another one is activated"));
    // Has to come before setProperties, whose setter for the rule list sends what the record
    // holds. Without the property the record is left alone.
    if (find(*instance, ZORVANT_QMTPOLICY_RULELIST_ID))
        set.takeRules();
    check(setProperties(set, rules));
    // Needs the flags that the setters leave behind, so it comes last.
    reportIdleAction(set);
    return success();
}

MOX_Result mox_DeleteQMTPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PolicySet set(session, instance, MOX_OP_DELETE);
    isItValidHttpRequest(set, {QMTPOLICY_POLICYNAME, QMTPOLICY_RULELIST});
    const auto* list = find(*instance, ZORVANT_QMTPOLICY_RULELIST_ID);
    // No rules, or an empty list, means the whole policy. Otherwise the policy stays and loses the
    // listed rules.
    if (!list || textsOf(*list).empty()) {
        set.send(md_policy_delete);
        return success();
    }
    set.takeRules();
    set.configure(Policy::REMOVE_RULES);
    return success();
}

} // namespace mox
