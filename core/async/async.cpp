// The exchange with the daemon, the ids of requests, and the names of their states.
#include <arpa/inet.h>
#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <limits>
#include <new>

#include "core/async/async_record.h"
#include "core/async/request_files.h"
#include "core/requests/roles.h"
#include "platform/result.h"
#include "platform/services.h"
#include "platform/system/paths.h"

using namespace mox;

MOX_AsyncHook* local_moxdAsyncRequest = nullptr;

namespace {

constexpr int32_t timeLimit[2] = {15, 0};

using RecordBytes = char[sizeof(MOX_AsyncRecord)];

int32_t sendMessage(const RecordBytes& request, void* reply, int32_t* replyLength)
{
    const auto daemon = serviceAddress(daemonService);
    return ipcSendRcv(&daemon, asyncRecordMessage, request, sizeof request, reply, replyLength, timeLimit);
}

// Calls the daemon's handler directly, in the daemon's own process.
int32_t callHook(const RecordBytes& request, RecordBytes& reply, int32_t* replyLength)
{
    char* text = nullptr;
    int32_t length = 0;
    *replyLength = 0;
    const int32_t status = local_moxdAsyncRequest(request, sizeof request, &text, &length);
    if (status == 0 && text && length > 0) {
        *replyLength = std::min<int32_t>(length, sizeof reply);
        std::copy_n(text, *replyLength, reply);
    }
    free(text);
    return status;
}

int32_t exchange(MOX_Session* session, int32_t command, MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    if (!record)
        return -1;
    record->command = command;
    return mox_notifyAsyncHandler(session, record, reply);
}

// Sends the record with the user, role and logical switch of the calling thread.
int32_t ask(MOX_Session* session, int32_t command, MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    if (record)
        describeAsker(*record);
    return exchange(session, command, record, reply);
}

// Methods of which only one request runs at a time, always under the same id.
struct OwnId {
    int32_t id;
    const char* methodName;
};
constexpr OwnId ownIds[] = {{20000, "firmwaredownload"}, {21000, "configdownload"}};

// Above all process ids, which some transactions have as their ids.
constexpr int32_t lowestId = 4'194'305;
constexpr int32_t highestId = std::numeric_limits<int32_t>::max();

// New ids follow the clock, so that different processes, and one after a restart, rarely choose the same.
int32_t nextId()
{
    using namespace std::chrono;
    static std::atomic<int32_t> last = 0;
    const int64_t now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    const auto timed = static_cast<int32_t>(lowestId + now % (int64_t{highestId} - lowestId));
    int32_t previous = last;
    int32_t next;
    do {
        next = previous == highestId ? lowestId : std::max(previous + 1, timed);
    } while (!last.compare_exchange_weak(previous, next));
    return next;
}

struct StateName {
    const char* name;
    const char* restName;
};
constexpr StateName stateNames[] = {
    {"Queued", "queued"},
    {"Progress", "in-progress"},
    {"Done", "done"},
    {"Delivered", "delivered"},
    {"Error", "error"},
    {"Purge", "purge"},
    {"TopLevelError", "application-error"},
};

} // namespace

int32_t mox_notifyAsyncHandler(MOX_Session*, const MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    if (!record)
        return -1;
    RecordBytes request;
    RecordBytes answer;
    mox_writeAsyncRecord(record, request);
    int32_t length = sizeof answer;
    const int32_t status =
        local_moxdAsyncRequest ? callHook(request, answer, &length) : sendMessage(request, answer, &length);
    if (status == 0 && reply)
        mox_readAsyncRecord(reply, answer, length);
    return status;
}

int32_t mox_scheduleAsyncRequest(MOX_Session* session, MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    return exchange(session, MOX_SCHEDULE_ASYNC, record, reply);
}

int32_t mox_scheduleTxnRequest(MOX_Session* session, MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    return exchange(session, MOX_SCHEDULE_TXN, record, reply);
}

int32_t mox_getAsyncStatus(MOX_Session* session, MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    return ask(session, MOX_GET_STATUS, record, reply);
}

int32_t mox_setAsyncStatus(MOX_Session* session, MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    return exchange(session, MOX_SET_STATUS, record, reply);
}

int32_t mox_abortAsyncOperation(MOX_Session* session, MOX_AsyncRecord* record, MOX_AsyncRecord* reply)
{
    if (!record)
        return -1;
    // The daemon compares the asker's rights with the sender's.
    const MOX_Session asker = session ? *session : MOX_Session{};
    const auto ofSession = rightsOf(asker);
    const auto* rights = RequestRights::ofThread();
    if (!rights && ofSession)
        rights = &*ofSession;
    record->context = {};
    describeCaller(*record, asker, nullptr, rights);
    return exchange(session, MOX_ABORT_ASYNC, record, reply);
}

int32_t mox_getTxnMaxSeqNum(MOX_Session* session, MOX_AsyncRecord* record, int32_t* sequence)
{
    if (!record)
        return -1;
    MOX_AsyncRecord question = *record;
    MOX_AsyncRecord reply{};
    const int32_t status = mox_getAsyncStatus(session, &question, &reply);
    if (status == 0 && reply.replyStatus != MOX_ACCEPTED)
        return -1; // the daemon does not know the transaction
    if (status == 0 && sequence)
        *sequence = reply.sequence;
    return status;
}

int32_t mox_FinishADTxnCommit(MOX_Session* session, MOX_AsyncRecord* record)
{
    if (record)
        record->requestType = MOX_REQUEST_SYNC;
    return exchange(session, MOX_FINISH_AD_COMMIT, record, nullptr);
}

int32_t mox_getTxnIdFromPid(MOX_Session*, MOX_AsyncRecord* record, int32_t* txnId)
{
    if (!record || !txnId)
        return -1;
    record->command = MOX_GET_TXN_OF_PROCESS;
    describeAsker(*record);
    RecordBytes request;
    mox_writeAsyncRecord(record, request);
    uint32_t id = 0;
    int32_t length = sizeof id;
    const int32_t status = sendMessage(request, &id, &length);
    if (status == 0)
        *txnId = static_cast<int32_t>(ntohl(id));
    return status;
}

uint32_t mox_getId(const char* methodName)
{
    if (const int32_t own = mox_get_static_asyncId(methodName))
        return own;
    int32_t id = nextId();
    try {
        while (access(path(requestFile(id)).c_str(), F_OK) == 0)
            id = nextId();
    } catch (const std::bad_alloc&) {
        // The id is not checked then; claimRequestFile() finds out whether it is in use.
    }
    return id;
}

int32_t mox_get_static_asyncId(const char* methodName)
{
    for (const auto& own : ownIds) {
        if (methodName && strcasecmp(methodName, own.methodName) == 0)
            return own.id;
    }
    return 0;
}

int32_t is_mox_static_asyncId(int32_t id, char methodName[41])
{
    for (const auto& own : ownIds) {
        if (own.id == id) {
            if (methodName)
                copyText(methodName, 41, own.methodName);
            return 1;
        }
    }
    return 0;
}

int32_t is_mox_file_async_response(const char* methodName)
{
    return methodName && strcasecmp(methodName, "PortDecommission") == 0;
}

const char* mox_getReqState(int32_t state, uint32_t sessionFlags)
{
    if (state < MOX_QUEUED || state > MOX_APPLICATION_ERROR)
        return nullptr;
    const auto& names = stateNames[state - MOX_QUEUED];
    return sessionFlags ? names.restName : names.name;
}
