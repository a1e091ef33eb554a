// The transactions of the policies and of FCoE. One of each kind can be open at a time.
#include <unistd.h>

#include "tarix/acl.h"
#include "tarix/standin/call.h"
#include "tarix/standin/security/policies.h"
#include "tarix/standin/security/transactions.h"
#include "tarix/standin/used_memory.h"
#include "tarix/fcoe.h"
#include "tarix/ipfilter.h"

using namespace tarix;

namespace {

// Opens, ends and reports transactions, with the kind given as a pointer to a member of
// Transactions. begin copies the defined policies to kept, and end copies them back, so edits that
// were not saved are dropped. savePolicies instead stores the defined policies and closes the
// transaction without restoring anything. The public functions choose the kind and adapt the
// result.
constexpr int alreadyOpen = -20;
constexpr int wrongId = -21;
constexpr int notAbortable = -22;
constexpr int noTransaction = -115;

// Calls a function with the policies that the open transaction of a kind changes, if they are policies.
void withPolicies(Transaction Transactions::*kind, auto work)
{
    // The switch is the one on which the transaction began, which need not be the current one. If
    // it no longer exists, nothing is copied; IP filters need no switch.
    const int logicalSwitch = (model().part<Transactions>().*kind).logicalSwitch;
    if (kind == &Transactions::ipFilter)
        work(model().part<IpFilters>());
    else if (const auto* owner = findSwitch(logicalSwitch); owner && kind != &Transactions::fcoe)
        work(owner->part<AclPolicies>());
}

int begin(const char* function, Transaction Transactions::*kind)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    Transaction& transaction = model().part<Transactions>().*kind;
    if (transaction.id != 0)
        return alreadyOpen;
    // Must come before withPolicies, which reads the logical switch from it. The counter is shared
    // by all kinds: an ACL transaction may get 1 and the next one, of IP filters, 2.
    transaction = {.id = ++model().part<Transactions>().lastId, .logicalSwitch = environment().logicalSwitch};
    withPolicies(kind, [](auto& policies) { policies.kept = policies.defined; });
    return transaction.id;
}

int end(const char* function, Transaction Transactions::*kind)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    Transaction& transaction = model().part<Transactions>().*kind;
    if (transaction.id == 0)
        return noTransaction;
    // Restored before the transaction is cleared, since clearing resets the logical switch that
    // withPolicies needs.
    withPolicies(kind, [](auto& policies) { policies.defined = policies.kept; });
    transaction = {};
    return 0;
}

// Saving ends the transaction of the switch, if it has one.
int savePolicies(const char* function, Transaction Transactions::*kind)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    if (const int code = faultOfAclChange())
        return code;
    AclPolicies& policies = currentSwitch()->part<AclPolicies>();
    policies.saved = policies.defined;
    Transaction& transaction = model().part<Transactions>().*kind;
    // A transaction of another switch stays open. When none is open the number may match as well,
    // and the reset then changes nothing.
    if (transaction.logicalSwitch == environment().logicalSwitch)
        transaction = {};
    return 0;
}

int end(const char* function, Transaction Transactions::*kind, int id)
{
    // Held over both the comparison and the end, so the id that was checked is the one that is
    // ended.
    const std::lock_guard lock(mutex());
    const int open = (model().part<Transactions>().*kind).id;
    // With nothing open, any id goes on to the other end, which answers noTransaction instead of
    // wrongId.
    return open != 0 && open != id ? wrongId : end(function, kind);
}

int abort(const char* function, Transaction Transactions::*kind, int id)
{
    const std::lock_guard lock(mutex());
    // A cleared transaction counts as abortable, so aborting when none is open also gives
    // noTransaction.
    return (model().part<Transactions>().*kind).abortable ? end(function, kind, id) : notAbortable;
}

int show(const char* function, Transaction Transactions::*kind, int32_t* abortable)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    const Transaction& transaction = model().part<Transactions>().*kind;
    *abortable = transaction.id != 0 && transaction.abortable;
    return transaction.id;
}

} // namespace

int secTransBegin()
{
    const int id = begin(__func__, &Transactions::secure);
    // Callers get 0 and not the id, which secTransEnd does not ask for; error codes pass
    // unchanged.
    return id > 0 ? 0 : id;
}

int secTransEnd()
{
    return end(__func__, &Transactions::secure);
}

int secPolicySave()
{
    return savePolicies(__func__, &Transactions::secure);
}

int acltransBegin()
{
    return begin(__func__, &Transactions::acl);
}

int acltransAbort(int id)
{
    return abort(__func__, &Transactions::acl, id);
}

int aclPolicySave()
{
    return savePolicies(__func__, &Transactions::acl);
}

int acltransCheck(int process)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Transaction& open = model().part<Transactions>().acl;
    // An owner of 0 stands for this process. The result is 0 if none is open, the id if the given
    // process owns the open one, and an error if another does.
    return open.id == 0 || (open.owner ? open.owner : getpid()) == process ? open.id : ACL_NO_TRANSACTION_FREE;
}

int aclgetActiveTransaction(AclTransaction* out, int32_t* owner)
{
    *out = usedMemory<AclTransaction>();
    int32_t abortable = 0;
    const int id = show(__func__, &Transactions::acl, &abortable);
    // An id of 0 from show means that none is open, which is an error here; negative codes pass
    // through.
    if (id <= 0)
        return id == 0 ? noTransaction : id;
    // The caller is told the real process id in place of 0, but gets 0 for a transaction that
    // cannot be aborted.
    const int ownerOfOpen = model().part<Transactions>().acl.owner;
    out->id = id;
    *owner = !abortable ? 0 : ownerOfOpen ? ownerOfOpen : getpid();
    return 0;
}

int fcoe_transbegin_front_end(int)
{
    return begin(__func__, &Transactions::fcoe);
}

int fcoe_transabort_front_end(int)
{
    return end(__func__, &Transactions::fcoe);
}

int fcoe_lcfg_commit_front_end(int)
{
    // Same as the abort: withPolicies has no lists for FCoE, so there is nothing to restore and
    // only the transaction is cleared.
    return end(__func__, &Transactions::fcoe);
}

int fcoe_transshow_front_end(FcoeTransaction* out)
{
    *out = usedMemory<FcoeTransaction>();
    return show(__func__, &Transactions::fcoe, &out->abortable);
}

int ipfTransBegin()
{
    // The IP filters are shared by the whole model, so their transaction can be opened only from
    // logical switch 0.
    return environment().logicalSwitch == 0 ? begin(__func__, &Transactions::ipFilter) : -1;
}

int ipfTransAbort(int id)
{
    return abort(__func__, &Transactions::ipFilter, id);
}

int ipfTransEnd(int id)
{
    // Restores the kept policies just as an abort does, but without asking whether it is
    // abortable. Saved changes survive, because saving also writes them to kept.
    return end(__func__, &Transactions::ipFilter, id);
}

int ipfTransGet(IpfTransaction* out)
{
    *out = usedMemory<IpfTransaction>();
    return show(__func__, &Transactions::ipFilter, &out->abortable);
}
