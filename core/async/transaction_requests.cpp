// Handles request documents that belong to a transaction.
#include <algorithm>
#include <cstring>
#include <string_view>

#include "core/async/async_record.h"
#include "core/async/async_reply.h"
#include "core/async/request_files.h"
#include "core/async/transaction_requests.h"
#include "core/objects/instance.h"
#include "core/requests/execute.h"
#include "core/requests/handlers.h"
#include "core/requests/roles.h"
#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "platform/text/beginnings.h"

using namespace mox;

namespace {

bool isAboutStatus(const MOX_RequestAttributes& attributes)
{
    return attributes.className && beginsWith(attributes.className, "Zorvant_TxnResponse");
}

class TransactionDocument {
public:
    MOX_Session* session;
    std::string_view document;
    ReplyOut out;
    const uint8_t* targetWwn;
    const MOX_AuthInfo* caller;
    const MOX_RequestAttributes& attributes;

    // Whether the transaction is the caller's own. The daemon knows them by their role.
    bool isOfCaller()
    {
        MOX_AsyncRecord record;
        return (rankOf(caller->userRole) || rankOf(caller->chassisRole)) && ask(record);
    }

    MOX_Result run()
    {
        if (!isAboutStatus(attributes))
            return addStep();
        switch (attributes.opcode) {
        case MOX_OP_GET:
            return answerStatus();
        case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES:
            return answerSteps();
        default:
            return success();
        }
    }

private:
    int32_t id() const { return static_cast<int32_t>(attributes.txnId); }

    // Gets the daemon's record of the transaction. The id of an async request is refused: a step would overwrite that
    // request's reply.
    bool ask(MOX_AsyncRecord& record)
    {
        auto question = recordOf(MOX_REQUEST_TXN, id());
        return mox_getAsyncStatus(session, &question, &record) == 0 && record.replyStatus == MOX_ACCEPTED &&
               record.requestType != MOX_REQUEST_ASYNC;
    }

    MOX_Result encode(const MOX_AsyncRecord& record)
    {
        MOX_Instance* status = nullptr;
        const auto result = mox_createTxnResponseObject(session, &record, &status);
        const InstancePtr owner(status);
        if (failed(result))
            return result;
        return mox_objectToXml(session, status, out, attributes.opcode, MOX_REST_XML) == 0
                   ? success()
                   : failure(MOX_FAILED, "Unable to generate XML response", record.id);
    }

    MOX_Result answerStatus()
    {
        int32_t sequence = 0;
        const auto result = mox_getSequenceNum(session, document.data(), length(), &sequence);
        if (failed(result))
            return result;
        MOX_AsyncRecord record;
        return ask(record) ? encode(record) : failure(MOX_FAILED, "Unable to retrieve txn request status", id());
    }

    // Answers with the saved reply of one step, or with those of all.
    MOX_Result answerSteps()
    {
        MOX_AsyncRecord record;
        if (!ask(record))
            return answerError(recordOf(MOX_REQUEST_TXN, id()), MOX_FAILED, "Unable to retrive txn request status");
        int32_t sequence = 0;
        const auto asked = mox_getSequenceNum(session, document.data(), length(), &sequence);
        if (failed(asked) && asked.code != MOX_MISSING_KEY)
            return answerError(record, asked.code, asked.text);
        if (record.state == MOX_QUEUED || record.state == MOX_IN_PROGRESS)
            return answerError(record, MOX_INVALID_PARAMETER, "Txn is queued or in progress");
        char* text = nullptr;
        int32_t size = 0;
        MOX_Result gathered{};
        if (sequence <= 0)
            gathered = mox_enumerateTxnResponseObject(session, &record, &text);
        else if (mox_retrieveSequence(id(), sequence, &text, &size) != 0)
            return answerError(record, MOX_FAILED, "Unable to retrieve response");
        Allocated<char> reply(text);
        if (failed(gathered))
            return gathered;
        if (!maySeeReplies(sequence, record))
            return notAuthorized();
        if (reply)
            *out.length = static_cast<int32_t>(strlen(reply.get())) + 1;
        *out.text = reply.release();
        record.state = MOX_DELIVERED;
        mox_setAsyncStatus(session, &record, nullptr);
        return success();
    }

    // Whether the caller may see the reply of this step, or with 0 those of all steps.
    bool maySeeReplies(int32_t sequence, MOX_AsyncRecord& record) const
    {
        int32_t last = sequence;
        if (sequence <= 0 && mox_getTxnMaxSeqNum(session, &record, &last) != 0) // there may be a new step
            return false;
        for (int32_t step = std::max(sequence, 1); step <= last; ++step) {
            const auto bytes = retrieveFrom(asyncFolder, stepRecordName(id(), step));
            MOX_AsyncRecord sender;
            if (!bytes || bytes->size() != sizeof sender)
                return false;
            mox_readAsyncRecord(&sender, bytes->data(), sizeof sender);
            if (!hasRightsOf(session->roleTable, *caller, sender))
                return false;
        }
        return true;
    }

    MOX_Result answerError(const MOX_AsyncRecord& record, int32_t code, std::string_view text)
    {
        return mox_txnErrorResponse(session, record, libraryError(code, text), attributes.opcode, out);
    }

    MOX_Result addStep()
    {
        MOX_AsyncRecord transaction;
        if (!ask(transaction))
            return failure(MOX_FAILED,
                           "Unable to retrieve txn context for this request "
                           "Check if a valid transaction was created.",
                           id());
        auto request = recordOf(MOX_REQUEST_TXN, id());
        request.opcode = attributes.opcode;
        request.txnType = transaction.txnType;
        request.txnAction = MOX_TXN_STEP;
        describeCaller(request, *session, targetWwn, caller);
        MOX_AsyncRecord reply{};
        const auto result = schedule(request, reply);
        return failed(result) ? result : encode(reply);
    }

    MOX_Result schedule(MOX_AsyncRecord& request, MOX_AsyncRecord& reply)
    {
        constexpr char refused[] = "Unable to process async request";
        const RequestFolderLock lock;
        if (mox_save(id(), document.data(), length()) != 0)
            return failure(MOX_FAILED, "Unable to save file, internal error");
        const bool sent = mox_scheduleTxnRequest(session, &request, &reply) == 0;
        if (sent && reply.replyStatus == MOX_ACCEPTED)
            return success();
        mox_remove(id());
        if (!sent)
            return failure(MOX_FAILED, refused);
        return reply.replyStatus == MOX_TOO_MANY_REQUESTS
                   ? failure(MOX_FAILED, "Max async request limit exceeded.", reply.replyStatus)
                   : failure(MOX_FAILED, refused, reply.replyStatus);
    }

    int32_t length() const { return static_cast<int32_t>(document.size()); }
};

} // namespace

MOX_Result mox::handleTransactionRequest(MOX_Session* session, const char* document, char** reply, int32_t* replyLength,
                                         const uint8_t* targetWwn, MOX_AuthInfo* caller,
                                         const MOX_RequestAttributes* attributes)
{
    if (!session || !document || !attributes || !reply || !replyLength)
        return failure(MOX_FAILED, "Unable to process txn request");
    if (attributes->type != MOX_REQUEST_TXN)
        return failure(MOX_FAILED, "Not a txn request");
    *reply = nullptr;
    *replyLength = 0;
    const auto run = [&](const CheckedDocument& checked) {
        const ReplyOut out{reply, replyLength};
        TransactionDocument step{session, checked.text, out, targetWwn, &checked.rights, *attributes};
        return checked.onlyOwn && !step.isOfCaller() ? notAuthorized() : step.run();
    };
    return guarded([&] {
        return passChecked(session, document, targetWwn ? targetWwn : switchWwn().data(), caller, run, MOX_REST_XML,
                           isAboutStatus(*attributes) ? IfNotAllowed::PassForOwn : IfNotAllowed::Refuse);
    });
}

MOX_Result mox_txnHandler(MOX_Session* session, const char* document, int32_t, char** reply, int32_t* replyLength,
                          MOX_RequestAttributes* attributes)
{
    return handleTransactionRequest(session, document, reply, replyLength, nullptr, nullptr, attributes);
}
