// Distributing, activating and clearing the policy databases, and aborting their transaction.
#include <unistd.h>

#include "providers/security/acl/classes.h"
#include "providers/security/fabric_members.h"
#include "providers/security/policy_requests.h"
#include "tarix/distribution.h"
#include "tarix/fabric_switches.h"
#include "tarix/security.h"

using namespace mox;
using namespace mox::policy;

namespace {

// Zero is success and reports nothing. Otherwise the code goes to aclError together with the text.
void report(const ObjectRequest& request, int code, const char* otherwise)
{
    if (code != 0)
        request.reportOperation(aclError(code, otherwise));
}

// Distributes the databases, except those for which the fabric-wide consistency policy is strict.
void applyToFabric(const ObjectRequest& request)
{
    DistRequest distribution{};
    // The smaller of the two limits ends the loop, so at most DIST_MOST_DOMAINS entries are
    // written. Domains out of reach are left out.
    for (int domain = 0; domain < std::min<int>(domainLimit(), DIST_MOST_DOMAINS); ++domain)
        if (domainReachable(domain))
            distribution.domains[distribution.domainCount++] = domain;
    for (const int database : {DIST_SCC, DIST_DCC, DIST_PASSWORDS}) {
        int32_t isHeld = 0, isStrict = 0;
        // A failed check refuses the request before anything has been distributed.
        if (const int code = fddFabwideCfgCheck(database, &isHeld, &isStrict))
            request.refuse(aclError(code, "Error in fddFabwideCfgCheck"));
        // A database stays out only if it is both held and strict: held but not strict is still
        // sent. If all three are strict, the call below gets an empty list of databases.
        if (!isHeld || !isStrict)
            distribution.databases[distribution.databaseCount++] = database;
    }
    report(request, aclDistribute(&distribution), "Error in aclDistribute");
}

void activate(const ObjectRequest& request)
{
    report(request, secAmISecure() ? secPolicyActivate() : aclPolicyActivate(), "Error in PolicyActivate");
}

// Clears the policies inside the caller's transaction, or inside a new one if the caller has none.
void expunge(const ObjectRequest& request)
{
    // The answer is 0 if this process has no transaction, ACL_NO_TRANSACTION_FREE if none can be
    // had, and otherwise the id to use.
    const int callers = acltransCheck(getpid());
    const int id = callers == 0 ? acltransBegin() : callers;
    if (callers == ACL_NO_TRANSACTION_FREE || (callers == 0 && id < 0))
        request.refuse(securityError(id, "Cannot start a transaction"));
    report(request, aclPolicyClear(id), "Error in PolicyClear");
    // Only a transaction begun here is ended here. If the caller has 7, the policies are cleared
    // in 7 and it stays open; if acltransBegin gave 3, then 3 is aborted.
    if (callers == 0)
        report(request, acltransAbort(id), "Error in TransAbort");
}

void abortTransaction(const ObjectRequest& request)
{
    // Takes whichever transaction is active, not just one of this process as expunge does. An
    // owner of 0 marks one that cannot be aborted.
    AclTransaction open{};
    if (const int code = aclgetActiveTransaction(&open, &open.owner))
        request.refuse(aclError(code, "Error in getting active transaction"));
    if (open.owner == 0)
        request.refuse(MOX_INVALID_PARAMETER, "This transaction is not abortable");
    report(request, acltransAbort(open.id), "Error in abortingtransaction");
}

constexpr Word<void (*)(const ObjectRequest&)> actions[] = {
    {"apply", applyToFabric}, {"activate", activate}, {"expunge", expunge}, {"aborttransaction", abortTransaction}};

} // namespace

MOX_Result mox::mox_SetACLConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto name = request.requiredText(ZORVANT_ACLCONFIG_ACTION_ID, "Missing required property ACTION");
    // Case does not matter, so "Apply" and "APPLY" choose the same action. An unknown word is
    // refused before any action runs.
    const auto action = valueOfWord(actions, name, Match::AnyCase);
    if (!action)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid input data");
    (*action)(request);
    return success();
}
