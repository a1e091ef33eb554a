// The platform's transactions of configuration changes, one routine for each kind and step.
#include <unistd.h>

#include <string_view>

#include <mox/async.h>

#include "platform/events.h"
#include "platform/guards.h"
#include "platform/result.h"
#include "platform/text/words.h"
#include "platform/text/zoning_errors.h"
#include "tarix/acl.h"
#include "tarix/ad.h"
#include "tarix/fcoe.h"
#include "tarix/ipfilter.h"
#include "tarix/security.h"
#include "tarix/zone_transaction.h"

using namespace mox;

namespace {

// The caller's buffer, which gets the text of a failure.
struct ErrorText {
    char* text;
    int32_t length;

    void set(std::string_view reason) const
    {
        if (text && length > 0)
            copyText(text, length, reason);
    }
    // Returns the status of a zoning call. If it is a failure, its text goes into the buffer.
    int32_t ofZoning(int32_t status) const
    {
        if (status < 0)
            set(zn_error_wrapper(status));
        return status;
    }
};

// The functions for one kind of transaction. Ids above 0 belong to open transactions.
struct Kind {
    int32_t type;
    int32_t (*start)(int32_t& id, const ErrorText&); // negative on failure
    int32_t (*stop)(int32_t id, const ErrorText&);
    int32_t (*commit)(int32_t id, const ErrorText&);
    int32_t (*save)(int32_t id, const ErrorText&);
    int32_t (*active)(MOX_ActiveTxn&);
};

// ---- Zoning and Admin Domains

int32_t startZoning(int32_t& id, const ErrorText& error)
{
    const int32_t status = error.ofZoning(cfgTransBegin());
    if (status == 0)
        id = getpid();
    return status;
}

int32_t stopZoning(int32_t id, const ErrorText& error)
{
    return error.ofZoning(id > 0 ? cfgTransForceAbort() : cfgTransAbort());
}

int32_t commitZoning(int32_t, const ErrorText& error)
{
    return error.ofZoning(cfgTransCommit());
}

int32_t activeZoning(MOX_ActiveTxn& active)
{
    ZoneTransaction open{};
    const int32_t status = cfgTransShow(&open, &open.isAbortable);
    active.id = open.id;
    active.abortable = open.isAbortable;
    return status;
}

int32_t stopDomains(int32_t id, const ErrorText& error)
{
    return error.ofZoning(id > 0 ? cfgTransAbort() : cfgTransForceAbort());
}

int32_t commitDomains(int32_t, const ErrorText& error)
{
    return error.ofZoning(adApply());
}

int32_t saveDomains(int32_t, const ErrorText& error)
{
    return error.ofZoning(adSave());
}

// ---- Security policies

int32_t startPolicies(int32_t& id, const ErrorText&)
{
    if (secAmISecure()) {
        const int32_t status = secTransBegin();
        if (status == 0)
            id = getpid();
        return status;
    }
    const int32_t started = acltransBegin();
    if (started > 0)
        id = started;
    return started;
}

int32_t stopPolicies(int32_t id, const ErrorText&)
{
    const int32_t status = secAmISecure() ? secTransEnd() : acltransAbort(id);
    if (status == 0)
        raiseEvent(0x5600d4, "securityTransactionAbort",
                   "Aborted all unsaved security transactions to defined database");
    return status;
}

int32_t savePolicies(int32_t, const ErrorText&)
{
    return secAmISecure() ? secPolicySave() : aclPolicySave();
}

int32_t activePolicies(MOX_ActiveTxn& active)
{
    constexpr int32_t noneOpen = -115;
    if (secAmISecure())
        return 0; // the platform does not say it in secure mode
    AclTransaction open{};
    const int32_t status = aclgetActiveTransaction(&open, &open.owner);
    active = status == 0 ? MOX_ActiveTxn{open.id, open.owner != 0} : MOX_ActiveTxn{};
    return status == noneOpen ? 0 : status;
}

// ---- Fibre Channel over Ethernet

int32_t startFcoe(int32_t& id, const ErrorText&)
{
    const int32_t started = fcoe_transbegin_front_end(1);
    if (started > 0)
        id = started;
    return started;
}

int32_t stopFcoe(int32_t id, const ErrorText&)
{
    return id > 0 ? fcoe_transabort_front_end(1) : -1;
}

int32_t commitFcoe(int32_t id, const ErrorText&)
{
    return id > 0 ? fcoe_lcfg_commit_front_end(1) : -1;
}

int32_t activeFcoe(MOX_ActiveTxn& active)
{
    FcoeTransaction transaction{};
    const int32_t id = fcoe_transshow_front_end(&transaction);
    active = {id, transaction.abortable};
    return id < 0 ? id : 0;
}

// ---- IP filters, which belong to logical switch 0

// Any code but 0 is a failure of these calls. Callers of the transactions only take negative ones for failures.
int32_t asFailure(int32_t status)
{
    return status > 0 ? -1 : status;
}

int32_t startFilters(int32_t& id, const ErrorText&)
{
    const LogicalSwitchGuard guard(0);
    const int32_t started = ipfTransBegin();
    if (started <= 0)
        return -1;
    id = started;
    return 0;
}

int32_t stopFilters(int32_t id, const ErrorText&)
{
    const LogicalSwitchGuard guard(0);
    return id > 0 ? ipfTransAbort(id) : -1;
}

int32_t commitFilters(int32_t id, const ErrorText& error)
{
    if (id <= 0)
        return -1;
    const LogicalSwitchGuard guard(0);
    if (const int32_t status = ipfPolicySave(nullptr, error.text, error.length)) {
        error.set("Policy Save failed during commit");
        return asFailure(status);
    }
    const int32_t status = ipfTransEnd(id);
    if (status != 0)
        error.set("IPFilter transaction commit failed");
    return asFailure(status);
}

int32_t activeFilters(MOX_ActiveTxn& active)
{
    const LogicalSwitchGuard guard(0);
    IpfTransaction open{};
    const int32_t id = ipfTransGet(&open);
    active = {id, open.abortable};
    return id < 0 ? -1 : 0;
}

constexpr Kind kinds[] = {
    {MOX_ZONE_TXN, startZoning, stopZoning, commitZoning, commitZoning, activeZoning},
    {MOX_AD_TXN, startZoning, stopDomains, commitDomains, saveDomains, activeZoning},
    {MOX_ACL_TXN, startPolicies, stopPolicies, savePolicies, savePolicies, activePolicies},
    {MOX_FCOE_TXN, startFcoe, stopFcoe, commitFcoe, commitFcoe, activeFcoe},
    {MOX_IPF_TXN, startFilters, stopFilters, commitFilters, commitFilters, activeFilters},
};

const Kind* kindOf(int32_t type)
{
    for (const auto& kind : kinds) {
        if (kind.type == type)
            return &kind;
    }
    return nullptr;
}

// Runs the body of an exported function and lets no exception out, not even when a logical switch cannot be selected.
template <typename Step>
int32_t statusOf(int32_t type, Step step) noexcept
try {
    const auto* kind = kindOf(type);
    return kind ? step(*kind) : -1;
} catch (...) {
    return -1;
}

int32_t end(int32_t (*Kind::*step)(int32_t, const ErrorText&), int32_t type, const int32_t* id, char* errorText,
            int32_t length)
{
    return statusOf(type, [&](const Kind& kind) { return (kind.*step)(id ? *id : 0, {errorText, length}); });
}

constexpr Word<> types[] = {
    {"ACL_TXN", MOX_ACL_TXN},   {"AD_TXN", MOX_AD_TXN},   {"ISCSI_TXN", MOX_ISCSI_TXN},
    {"ZONE_TXN", MOX_ZONE_TXN}, {"IPF_TXN", MOX_IPF_TXN}, {"FCOE_TXN", MOX_FCOE_TXN},
};
constexpr Word<> actions[] = {
    {"START", MOX_TXN_START}, {"STOP", MOX_TXN_STOP}, {"SAVE", MOX_TXN_SAVE}, {"COMMIT", MOX_TXN_COMMIT}};
constexpr Word<> sources[] = {{"Effective", 1}, {"Defined", 2}, {"Transaction", 3}};

// Returns the code of the word that the text begins with, or -1.
template <size_t count>
int32_t codeOf(const Word<> (&table)[count], const char* text)
{
    return valueOfWord(table, text ? text : "", Match::LeadingAnyCase).value_or(-1);
}

} // namespace

int32_t mox_startTxn(int32_t type, int32_t* id, char* errorText, int32_t length)
{
    return statusOf(type, [&](const Kind& kind) { return id && kind.start(*id, {errorText, length}) >= 0 ? 0 : -1; });
}

int32_t mox_stopTxn(int32_t type, int32_t* id, char* errorText, int32_t length)
{
    return end(&Kind::stop, type, id, errorText, length);
}

int32_t mox_commitTxn(int32_t type, int32_t* id, char* errorText, int32_t length)
{
    return end(&Kind::commit, type, id, errorText, length);
}

int32_t mox_saveTxn(int32_t type, int32_t* id, char* errorText, int32_t length)
{
    return end(&Kind::save, type, id, errorText, length);
}

int32_t mox_getActiveTxn(int32_t type, MOX_ActiveTxn* active)
{
    if (!active)
        return -1;
    *active = {};
    return statusOf(type, [&](const Kind& kind) { return kind.active(*active); });
}

int32_t mox_commitCompleteTxn(int32_t value)
{
    return value == 1 ? 0 : -1;
}

int32_t mox_getTxnType(const char* name)
{
    return codeOf(types, name);
}

int32_t mox_getTxnAction(const char* name)
{
    return codeOf(actions, name);
}

int32_t mox_getTxnSource(const char* name)
{
    return codeOf(sources, name);
}
