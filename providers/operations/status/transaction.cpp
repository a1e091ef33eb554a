// Opening, saving, committing and stopping configuration transactions.
#include <algorithm>

#include <mox/async.h>

#include "core/async/async_record.h"
#include "core/kit/provider.h"
#include "providers/operations/status/classes.h"

using namespace mox;

namespace {

// Reports an error of an open transaction. It is in the platform's half of the error record, like errors of the
// switch's own tools.
void reportRefusal(MOX_Session* session, MOX_Instance& instance, int32_t opcode, std::string_view text)
{
    constexpr int32_t refused = -9999;
    addOperationError(session, instance, opcode, platformError(refused, text, MOX_ERROR, MOX_AREA_MOX));
}

void report(MOX_Session* session, MOX_Instance& instance, int32_t opcode, std::string_view text,
            int32_t rc = MOX_MISSING_KEY)
{
    addOperationError(session, instance, opcode, libraryError(rc, text));
}

// Reads the transaction's type. Returns a negative number, with an error on the object, if it is missing or invalid.
int32_t readType(MOX_Session* session, MOX_Instance& instance, int32_t opcode, std::string_view missing)
{
    const auto name = findText(instance, ZORVANT_TXN_TYPE_ID);
    const int32_t type = name ? mox_getTxnType(std::string(*name).c_str()) : -1;
    if (type < 0)
        report(session, instance, opcode, name ? "Invalid Transaction Type" : missing);
    return type;
}

// Reads the transaction's action in the same way.
int32_t readAction(MOX_Session* session, MOX_Instance& instance, int32_t opcode)
{
    const auto name = findText(instance, ZORVANT_TXN_ACTION_ID);
    const int32_t action = name ? mox_getTxnAction(std::string(*name).c_str()) : -1;
    if (action < 0)
        report(session, instance, opcode, name ? "Invalid Action for Transaction" : "Missing Action Property");
    return action;
}

// Passes the action to the daemon, which holds the transaction. Returns false if the daemon has not accepted it.
bool schedule(MOX_Session* session, MOX_Instance& instance, int32_t opcode, MOX_AsyncRecord& request, int32_t action)
{
    request.requestType = MOX_REQUEST_TXN;
    request.txnAction = action;
    set(session, instance, ZORVANT_TXN_OWNED_ID, 1); // before the transaction, since memory may be short
    MOX_AsyncRecord reply{};
    const bool accepted = mox_scheduleTxnRequest(session, &request, &reply) == 0 && reply.replyStatus == MOX_ACCEPTED;
    if (!accepted)
        report(session, instance, opcode, "Unable to schedule transaction request", MOX_FAILED);
    return accepted;
}

// Stops a transaction that the daemon does not hold. Reports an error if the platform refuses.
void stopForeign(MOX_Session* session, MOX_Instance& instance, int32_t type, int32_t id)
{
    char text[1024] = "";
    const int32_t status = mox_stopTxn(type, &id, text, sizeof text);
    switch (status) {
    case 0:
        return;
    case MOX_INVALID_PARAMETER:
        return reportRefusal(session, instance, MOX_OP_SET, "Invalid Action for Transaction (not owned by caller)");
    case -22:
        return reportRefusal(session, instance, MOX_OP_SET, "Transaction not abortable");
    case -21:
        return reportRefusal(session, instance, MOX_OP_SET, "Invalid transaction id");
    default:
        return reportRefusal(session, instance, MOX_OP_SET, format("Internal Error: rc = %d", status));
    }
}

// Returns the id under which the daemon holds the platform's transaction, or 0 if the transaction belongs to another
// tool.
int32_t idInDaemon(MOX_Session* session, const MOX_ActiveTxn& active, int32_t type)
{
    MOX_AsyncRecord question{};
    question.txnType = type;
    question.activeTxnId = active.id;
    int32_t id = 0;
    return mox_getTxnIdFromPid(session, &question, &id) == 0 ? std::max(id, 0) : 0;
}

// Changes a transaction that another tool of the switch has opened. It can only be stopped, and only if the platform
// allows it.
void setForeign(MOX_Session* session, MOX_Instance& instance, int32_t id)
{
    const int32_t type =
        readType(session, instance, MOX_OP_SET, "Missing Transaction Type (Required for txn not owned by caller)");
    if (type < 0)
        return;
    MOX_ActiveTxn active{};
    if (mox_getActiveTxn(type, &active) != 0)
        return report(session, instance, MOX_OP_SET, "Could not obtain active txn status (not owner)");
    const int32_t action = readAction(session, instance, MOX_OP_SET);
    if (action < 0)
        return;
    if (action != MOX_TXN_STOP)
        return reportRefusal(session, instance, MOX_OP_SET, "Invalid Action for Transaction (not owned by caller)");
    if (active.id <= 0 || active.id != id)
        return reportRefusal(session, instance, MOX_OP_SET, "Invalid transaction id");
    if (idInDaemon(session, active, type) > 0) // only its owner can end it, through the daemon
        return reportRefusal(session, instance, MOX_OP_SET, "Invalid Action for Transaction (not owned by caller)");
    if (!active.abortable)
        return reportRefusal(session, instance, MOX_OP_SET, "Transaction not abortable");
    stopForeign(session, instance, type, id);
}

// Returns the result of looking for a property: the usual error if the request lacks it.
MOX_Result lookUp(MOX_Session* session, const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    MOX_Property* property = nullptr;
    return MOX_GetProperty(session, &instance, &descriptor, &property);
}

// Refuses to open a transaction, because one of this type is open. Shows whose it is and whether it can be stopped.
void showActive(MOX_Session* session, MOX_Instance& instance, const MOX_ActiveTxn& active, int32_t type)
{
    const int32_t own = idInDaemon(session, active, type);
    const bool owned = own > 0;
    set(session, instance, ZORVANT_TXN_ID_ID, owned ? own : active.id);
    set(session, instance, ZORVANT_TXN_OWNED_ID, owned);
    set(session, instance, ZORVANT_TXN_ABORTABLE_ID, active.abortable != 0);
    reportRefusal(session, instance, MOX_OP_CREATE,
                  format("Another transaction in progress. It is %sabortable.", active.abortable ? "" : "not "));
}

} // namespace

MOX_Result mox::mox_CreateTxnInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const int32_t type = readType(session, *instance, MOX_OP_CREATE, "Missing Transaction Type");
    if (type < 0)
        return lookUp(session, *instance, ZORVANT_TXN_TYPE_ID);
    MOX_ActiveTxn active{};
    const bool known = mox_getActiveTxn(type, &active) == 0;
    if (known && active.id > 0) {
        showActive(session, *instance, active, type);
        return success();
    }
    const int32_t action = readAction(session, *instance, MOX_OP_CREATE);
    if (action < 0)
        return success();
    if (!known) {
        reportRefusal(session, *instance, MOX_OP_SET, "Invalid Action for Transaction (not owned by caller)");
        return success();
    }
    auto request = recordOf(MOX_REQUEST_TXN, static_cast<int32_t>(mox_getId(nullptr)));
    request.txnType = type;
    describeCaller(request, *session, targetWwn, nullptr);
    copyText(request.appName, session->appName);
    copyText(request.appUser, session->appName);
    if (!schedule(session, *instance, MOX_OP_CREATE, request, action))
        return success();
    try {
        set(session, *instance, ZORVANT_TXN_ID_ID, request.id);
    } catch (...) { // nobody would know the id of the open transaction
        schedule(session, *instance, MOX_OP_CREATE, request, MOX_TXN_STOP);
        throw;
    }
    return success();
}

MOX_Result mox::mox_SetTxnInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const auto id = findInteger(*instance, ZORVANT_TXN_ID_ID);
    if (!id) {
        report(session, *instance, MOX_OP_SET, "Missing Transaction ID");
        return lookUp(session, *instance, ZORVANT_TXN_ID_ID);
    }
    auto question = recordOf(MOX_REQUEST_TXN, static_cast<int32_t>(*id));
    MOX_AsyncRecord transaction{};
    if (mox_getAsyncStatus(session, &question, &transaction) != 0 || transaction.replyStatus != MOX_ACCEPTED) {
        setForeign(session, *instance, question.id);
        return success();
    }
    const int32_t action = readAction(session, *instance, MOX_OP_SET);
    describeAsker(transaction); // the caller of this Set
    if (action >= 0)
        schedule(session, *instance, MOX_OP_SET, transaction, action);
    return success();
}
