// Reading IP filter policies, and transactions that change them.
#include "providers/security/ipfilter/filters.h"

#include <mox/security_policies.h>

#include "platform/guards.h"
#include "providers/security/ipfilter/classes.h"

using namespace mox;
using namespace mox::policy;

namespace {

// The transaction that this thread's request has begun, and which it alone may end.
thread_local std::optional<int> ownTransaction;

// Returns -1 in every case, so a caller can report and return in one statement; without an
// instance, that -1 is the only sign of the error.
int32_t reportTransaction(MOX_Session* session, MOX_Instance* instance, const mox_obj_err_t& error)
{
    if (instance)
        addObjectError(session, *instance, error);
    return -1;
}

int32_t beginTransaction(MOX_Session* session, MOX_Instance* instance)
{
    // A number left by an earlier request on this thread must go first, or endTransaction would
    // end that one after a failed begin.
    ownTransaction.reset();
    // Somebody else's open transaction gives -1 here with no error on the instance, and
    // FilterTransaction takes exactly that as the sign to join it.
    if (ipfilterAbort(session, instance) != 0)
        return -1;
    const int id = ipfTransBegin();
    if (id < 0)
        return reportTransaction(session, instance, libraryError(MOX_NOT_AUTHORIZED, "Unable to start transaction."));
    ownTransaction = id;
    return 0;
}

// Saves while the transaction is still open, then ends it even if the save failed; the save's
// error is reported in preference to the end's.
int32_t endTransaction(MOX_Session* session, MOX_Instance* instance, const char* name, bool save)
{
    const int saved = save ? ipfPolicySave(name) : 0;
    // Read and cleared in one step, so a second call ends nothing. A joined transaction has no
    // number here and stays open.
    const auto own = std::exchange(ownTransaction, std::nullopt);
    const int ended = own ? ipfTransEnd(*own) : 0;
    if (saved < 0)
        return reportTransaction(session, instance, filterError(saved, "ipfPolicySave"));
    return ended < 0 ? reportTransaction(session, instance, filterError(ended, "ipfTransEnd")) : 0;
}

// Makes sure that a text from the library ends with a NUL.
template <size_t size>
void endText(char (&field)[size])
{
    field[size - 1] = '\0';
}

} // namespace

// Aborts nothing: it returns 0 if no transaction is open, and -1 if one is or if asking failed.
// Only the failure leaves an error.
int32_t ipfilterAbort(MOX_Session* session, MOX_Instance* instance)
{
    IpfTransaction transaction{};
    const int open = ipfTransGet(&transaction);
    if (open < 0)
        reportTransaction(session, instance, libraryError(MOX_NOT_AUTHORIZED, "Unable to get transaction ID"));
    return open == 0 ? 0 : -1;
}

// Exceptions become an error and -1. This matters because ~FilterTransaction calls it, and an
// exception leaving a destructor ends the program.
int32_t ipfilterTxn(MOX_Session* session, MOX_Instance* instance, const char* name, int32_t begin, int32_t save)
try {
    const LogicalSwitchGuard guard(0);
    return begin ? beginTransaction(session, instance) : endTransaction(session, instance, name, save);
} catch (...) {
    const auto result = caughtFailure();
    return reportTransaction(session, instance, libraryError(result.code, result.text));
}

namespace mox::policy {

FilterTransaction::FilterTransaction(const ObjectRequest& request) : request(request)
{
    const int32_t begun = ipfilterTxn(request.session, &request.instance, nullptr, true, false);
    if (begun != 0 && holdsError(request.instance.objectError)) // not somebody else's transaction, which is joined
        fail(MOX_SUCCESS);
}

FilterTransaction::~FilterTransaction()
{
    if (!ended)
        ipfilterTxn(request.session, &request.instance, nullptr, false, false);
}

void FilterTransaction::save(const char* name)
{
    // Set before the call, so that the destructor does not end the transaction again after a
    // failed save.
    ended = true;
    ipfilterTxn(request.session, &request.instance, name, false, true);
}

mox_obj_err_t filterError(int code, const char* function)
{
    const char* text = ipfErrorMsg(code);
    return securityError(code, text ? text : format("%s call failed", function));
}

void checkFilter(const ObjectRequest& request, int code, const char* function)
{
    // Any code but 0 refuses, so a caller that accepts another one must test it first, as the
    // clone action does.
    if (code != 0)
        request.refuse(filterError(code, function));
}

std::string filterName(const ObjectRequest& request, std::string_view name)
{
    // The closing NUL needs a place too, so the longest accepted name has IPF_NAME_SIZE - 1
    // characters.
    if (name.size() >= IPF_NAME_SIZE)
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    return std::string(name);
}

std::string mox_getPolicyName(const ObjectRequest& request)
{
    return filterName(request, request.requiredText(ZORVANT_IPFILTERPOLICY_NAME_ID, "Missing key property: Name"));
}

int requestedVersion(const ObjectRequest& request, Match match)
{
    const auto text =
        request.requiredText(ZORVANT_IPFILTERPOLICY_TYPE_ID, "Missing Type property for policy create", MOX_FAILED);
    const auto version = valueOfWord(ipVersions, text, match);
    if (!version)
        request.refuse(MOX_INVALID_PARAMETER, "Type can be either ipv4 or ipv6 only");
    return *version;
}

IpfPolicy readPolicy(const ObjectRequest& request, const std::string& name)
{
    IpfPolicy record{};
    checkFilter(request, ipfPolicyGet(name.c_str(), &record), "ipfPolicyGet");
    endText(record.name);
    return record;
}

int readPolicies(std::vector<IpfPolicy>& records)
{
    int count = IPF_MOST_POLICIES;
    records.assign(count, {});
    const int code = ipfAllPolicyGet(records.data(), &count);
    // The library writes count, so it is clamped to the room it was given: -1 leaves an empty list
    // instead of a huge resize.
    records.resize(std::clamp<int>(count, 0, records.size()));
    for (auto& record : records)
        endText(record.name);
    return code;
}

int readRules(const IpfPolicy& record, std::vector<IpfRule>& rules)
{
    int count = std::max(record.ruleCount, 0);
    rules.assign(count, {});
    // Also covers a negative ruleCount, raised to 0 above: the result is an empty list and
    // success, without a library call.
    if (count == 0)
        return 0;
    const int code = ipfPolicyRuleGet(record.name, rules.data(), &count);
    rules.resize(std::clamp<int>(count, 0, rules.size()));
    for (auto& rule : rules) {
        endText(rule.source);
        endText(rule.destination);
    }
    return code;
}

int addRule(const std::string& name, int number, const IpfRule& rule)
{
    return ipfPolicyRuleAdd(name.c_str(), number, rule.source, rule.firstPort, rule.lastPort, rule.protocol,
                            rule.action, 0, rule.destination[0] ? rule.destination : nullptr);
}

} // namespace mox::policy
