#include "tarix/zone_transaction.h"

#include <unistd.h>

#include "tarix/ad.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

namespace {

constexpr int alreadyOpen = -20;
constexpr int noTransaction = -21;
constexpr int notAbortable = -22;

Fabric& fabric()
{
    return currentSwitch()->part<Fabric>();
}

int end(LogicalSwitch& owner, bool keep)
{
    Zoning& zoning = owner.part<Zoning>();
    auto& open = zoning.transaction;
    if (!open)
        return noTransaction;
    if (keep) {
        zoning.defined = std::move(open->objects);
        zoning.defaultNoAccess = open->defaultNoAccess.value_or(zoning.defaultNoAccess);
        ++zoning.checksum.back();
        owner.part<Fabric>().definedDomains = std::move(open->domains);
    }
    open.reset();
    return 0;
}

} // namespace

int tarix::joinTransaction(int session)
{
    auto& open = currentSwitch()->part<Zoning>().transaction;
    const std::string client = environment().effectiveName + '\n' + environment().role;
    if (open) {
        const bool isSameClient = session != 0 && open->client == client;
        const bool isSameSession = open->session == 0 || open->session == session || isSameClient;
        return open->owner == getpid() && isSameSession ? 0 : alreadyOpen;
    }
    const int code = cfgTransBegin();
    if (code == 0) {
        open->session = session;
        open->client = client;
    }
    return code;
}

int cfgTransBegin()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto& zoning = currentSwitch()->part<Zoning>();
    if (zoning.transaction)
        return alreadyOpen;
    zoning.transaction = {getpid(), true, zoning.defined, fabric().definedDomains};
    return 0;
}

int cfgTransAbort()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& open = currentSwitch()->part<Zoning>().transaction;
    return open && open->owner != getpid() ? notAbortable : end(*currentSwitch(), false);
}

int cfgTransForceAbort()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& open = currentSwitch()->part<Zoning>().transaction;
    return open && !open->abortable ? notAbortable : end(*currentSwitch(), false);
}

int cfgTransCommit()
{
    const Call call(__func__);
    return call.fails ? call.code : end(*currentSwitch(), true);
}

int cfgTransShow(ZoneTransaction* shown, int32_t* isAbortable)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& open = currentSwitch()->part<Zoning>().transaction;
    shown->id = open ? open->owner : 0;
    *isAbortable = open && open->abortable;
    return 0;
}

int adSave()
{
    const Call call(__func__);
    return call.fails ? call.code : end(*currentSwitch(), true);
}

int adApply()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const bool isSaved = !currentSwitch()->part<Zoning>().transaction && adIsDefBufNewer();
    const int code = isSaved ? 0 : end(*currentSwitch(), true);
    if (code == 0)
        fabric().effectiveDomains = fabric().definedDomains;
    return code;
}
