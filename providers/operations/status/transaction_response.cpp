// The outcomes of a transaction's steps, and their replies.
#include <cstring>
#include <string>

#include <mox/async.h>

#include "core/async/async_record.h"
#include "core/kit/fill_from.h"
#include "core/kit/provider.h"
#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "providers/operations/status/classes.h"

using namespace mox;

namespace {

using StepsGet = GetFrom<MOX_AsyncRecord>;

void getStatus(StepsGet& get)
{
    const char* state = mox_getReqState(get.from.state, get.session->flags);
    get.value(state ? state : "Unknown");
}

void getTransactionStatus(StepsGet& get)
{
    const int32_t status = get.from.txnStatus;
    get.value(status == MOX_TXN_OPEN ? "Open" : status == MOX_TXN_CLOSED ? "Closed" : "Unknown");
}

constexpr FillRule<MOX_AsyncRecord> rules[] = {
    {TXNRESPONSE_CREATIONCLASSNAME, [](auto& get) { get.value(ZORVANT_TXNRESPONSE_ID.name); }},
    {TXNRESPONSE_ID, showField<&MOX_AsyncRecord::id>},
    {TXNRESPONSE_SEQUENCENUM, showField<&MOX_AsyncRecord::sequence>},
    {TXNRESPONSE_STATUS, getStatus},
    {TXNRESPONSE_TXNSTATUS, getTransactionStatus},
    {TXNRESPONSE_STATUSMESSAGE, showField<&MOX_AsyncRecord::message>},
};

// Returns the reply of a step, or nothing if it has no file.
std::optional<std::string> replyOfStep(int32_t id, int32_t sequence)
{
    char* text = nullptr;
    int32_t length = 0;
    if (mox_retrieveSequence(id, sequence, &text, &length) != 0)
        return std::nullopt;
    const Allocated<char> owner(text);
    return text ? std::string(text, length) : std::string();
}

MOX_Result gatherReplies(MOX_Session* session, MOX_AsyncRecord& record, char** out)
{
    int32_t last = 0;
    if (mox_getTxnMaxSeqNum(session, &record, &last) != 0)
        return failure(MOX_NOT_FOUND, "Could not retrieve transaction data, possibly invalid txnId");
    MOX_Result result{};
    std::string gathered;
    for (int32_t sequence = 1; sequence <= last; ++sequence) {
        const auto reply = replyOfStep(record.id, sequence);
        if (!reply)
            return failure(MOX_NOT_FOUND, "Unable to retrieve data file");
        if (reply->empty()) {
            result = failure(MOX_NOT_FOUND, "Unable to retrieve data file");
            break;
        }
        gathered += *reply;
    }
    if (gathered.empty())
        return result;
    *out = strndup(gathered.data(), gathered.size());
    return *out ? result : failure(MOX_NO_RESOURCES, "Insufficient Memory");
}

} // namespace

MOX_Result mox::mox_GetTxnResponseInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    MOX_Property* property = nullptr;
    const auto found = MOX_GetProperty(session, instance, &ZORVANT_TXNRESPONSE_ID_ID, &property);
    const int32_t id = failed(found) ? 0 : static_cast<int32_t>(property->value.uint32);
    if (id < 1) {
        addOperationError(session, *instance, MOX_OP_GET,
                          failed(found) ? libraryError(MOX_MISSING_KEY, "Missing ID Property")
                                        : libraryError(MOX_FAILED, "Invalid ID Property"));
        return found;
    }
    auto question = recordOf(MOX_REQUEST_TXN, id);
    MOX_AsyncRecord record{};
    if (mox_getAsyncStatus(session, &question, &record) != 0 || record.replyStatus != MOX_ACCEPTED) {
        addOperationError(session, *instance, MOX_OP_GET,
                          libraryError(MOX_FAILED, "Cannot retrieve txn status, id may be invalid"));
        return success();
    }
    return fillFrom(session, *instance, record, rules);
}

MOX_Result mox_createTxnResponseObject(MOX_Session* session, const MOX_AsyncRecord* record, MOX_Instance** out)
{
    if (!session || !record || !out)
        return failure(MOX_INVALID_PARAMETER, "Input NULL");
    *out = nullptr;
    return guarded([&] {
        auto object = newObject(session, switchWwn().data(), ZORVANT_TXNRESPONSE_ID);
        check(MOX_AddAllProperties(session, object.get()));
        check(fillFrom(session, *object, *record, rules));
        *out = object.release();
        return success();
    });
}

MOX_Result mox_getTxnResponse(MOX_Session* session, const MOX_AsyncRecord* record, char** text, int32_t* length)
{
    if (!session || !record || !text || !length)
        return failure(MOX_INVALID_PARAMETER, "Input NULL");
    return mox_retrieveSequence(record->id, record->sequence, text, length) == 0
               ? success()
               : failure(MOX_NOT_FOUND, "Could not retrieve transaction data,possibly invalid txnId or Seq Num");
}

MOX_Result mox_enumerateTxnResponseObject(MOX_Session* session, MOX_AsyncRecord* record, char** text)
{
    if (!session || !record || !text)
        return failure(MOX_INVALID_PARAMETER, "Input NULL");
    return guarded([&] { return gatherReplies(session, *record, text); });
}
