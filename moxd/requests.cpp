#include "moxd/requests.h"

#include <signal.h>
#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <new>
#include <optional>
#include <string>
#include <utility>

#include <mox/maintenance.h>

#include "core/requests/opcodes.h"
#include "moxd/owners.h"
#include "moxd/runner.h"
#include "platform/allocated.h"
#include "platform/result.h"
#include "tarix/ad.h"

namespace moxd {
namespace {

constexpr int32_t refused = -1;
constexpr char interrupted[] = "The request was interrupted by a restart of the daemon";
constexpr char transactionLost[] = "The transaction was aborted by a restart of the daemon";
constexpr char transactionLeft[] = "The switch could not be asked to abort the transaction";
constexpr char transactionClosed[] = "The transaction was closed before this step";
constexpr char transactionEnded[] = "A step has already ended the transaction";
constexpr char transactionGone[] = "The switch has ended the transaction";
constexpr char transactionUnknown[] = "The switch could not be asked for its open transaction";
constexpr char transactionOfOthers[] = "A step has ended the transaction, and another one is open";
constexpr char storeFull[] = "Max request limit exceeded: too many replies have not been fetched";
constexpr char notRecorded[] = "The start of the request could not be recorded";

constexpr size_t recordBytes = 8 << 10; // added for each request, so that their number is limited too
constexpr time_t handingOver = 60;      // seconds that a client may take to hand over a document

// MOX_AsyncRecord::activeTxnId when a step has ended the platform's transaction. Enabling a zone configuration and
// applying Admin Domains do so.
constexpr int32_t endedByStep = -1;
constexpr int32_t lostInStep = -2; // likewise, but the step has failed

thread_local int32_t runningId = 0; // id of the request that this thread is running

bool isWaitingOrRunning(const MOX_AsyncRecord& record)
{
    return record.state == MOX_QUEUED || record.state == MOX_IN_PROGRESS;
}

bool isFetched(const MOX_AsyncRecord& record)
{
    return record.state == MOX_DELIVERED || record.state == MOX_PURGED;
}

bool isOpenTransaction(const MOX_AsyncRecord& record)
{
    return record.requestType == MOX_REQUEST_TXN && record.txnStatus == MOX_TXN_OPEN;
}

bool isCommand(const MOX_AsyncRecord& record)
{
    return strcasecmp(record.methodName, "CLICommand") == 0;
}

bool isReadingStep(const MOX_AsyncRecord& request)
{
    return request.txnAction == MOX_TXN_STEP && mox::isRead(request.opcode);
}

std::optional<std::string> savedDocument(int32_t id)
{
    char* text = nullptr;
    int32_t length = 0;
    if (mox_retrieve(id, &text, &length) != 0 || !text)
        return std::nullopt;
    const mox::Allocated<char> owner(text);
    return std::string(text, length);
}

std::string reasonOf(const MOX_Result& result)
{
    char text[64];
    snprintf(text, sizeof text, "The request failed with code %#x", result.code);
    return result.text[0] ? result.text : text;
}

// ---- Running a task. Each function returns the request's new record.

void fail(MOX_AsyncRecord& record, int32_t state, std::string_view reason)
{
    record.state = state;
    mox::copyText(record.message, reason);
}

// Tells those who poll for a download that it has failed. Call this before the request's file is removed or replaced,
// since the request counts as running until then.
void reportLost(const MOX_AsyncRecord& record, const char* reason)
{
    mox_reportLostDownload(record.id, reason);
}

// Whether the request was a command that has already written its output to the reply's file.
bool keepsOutput(const MOX_AsyncRecord& request)
{
    return isCommand(request) && savedDocument(request.id);
}

MOX_AsyncRecord runAsync(const Task& task)
{
    MOX_AsyncRecord record = task.request;
    const auto [result, reply, leftStatus, errorInReply] = runSaved(task.request, task.document);
    if (!leftStatus)
        reportLost(record, result.text);
    record.state = MOX_DONE;
    if (result.code != MOX_SUCCESS)
        fail(record, MOX_APPLICATION_ERROR, reasonOf(result));
    else if (!keepsOutput(record) && mox_save(record.id, reply.data(), static_cast<int32_t>(reply.size())) != 0)
        fail(record, MOX_APPLICATION_ERROR, "The reply could not be saved");
    if (record.state != MOX_DONE)
        mox_remove(record.id);
    else if (mox::failed(errorInReply))
        fail(record, MOX_ASYNC_ERROR, reasonOf(errorInReply));
    return record;
}

// Lets the thread work for the sender of a request, on their logical switch, and then returns to the previous one.
class SwitchOf {
public:
    explicit SwitchOf(const MOX_AsyncRecord& record) : exists(actFor(record)) {}
    ~SwitchOf() { actFor(saved); }
    SwitchOf(const SwitchOf&) = delete;
    SwitchOf& operator=(const SwitchOf&) = delete;

private:
    const MOX_AsyncRecord saved = currentSender();

public:
    const bool exists;
};

// Zoning and Admin Domains share one transaction.
bool isOfZoning(const MOX_AsyncRecord& record)
{
    return record.txnType == MOX_ZONE_TXN || record.txnType == MOX_AD_TXN;
}

// The platform's id of the open transaction of zoning and Admin Domains, or 0 if there is none. Negative if that is not
// known, or if the step cannot change it.
int32_t openZoning(const MOX_AsyncRecord& step)
{
    MOX_ActiveTxn active{};
    return isOfZoning(step) && !isReadingStep(step) && mox_getActiveTxn(step.txnType, &active) == 0 ? active.id : -1;
}

// Every step leaves a reply, even when it fails.
MOX_AsyncRecord runStep(const Task& task)
{
    MOX_AsyncRecord record = task.request;
    const SwitchOf selected(record);
    const int32_t before = openZoning(record);
    // The platform only tells processes apart, so it would let this step change or store what belongs to others.
    const bool isOfOthers = record.activeTxnId < 0 && before == getpid();
    auto [result, reply, leftStatus, errorInReply] =
        isOfOthers ? Outcome{mox::failure(MOX_FAILED, transactionOfOthers), {}} : runSaved(task.request, task.document);
    const int32_t after = openZoning(record);
    if (after == getpid() && after != before)
        record.activeTxnId = after; // a change after the end begins another transaction
    else if (after == 0 && before > 0 && before == record.activeTxnId)
        record.activeTxnId = mox::failed(result) || mox::failed(errorInReply) ? lostInStep : endedByStep;
    record.state = MOX_DONE;
    if (result.code != MOX_SUCCESS)
        fail(record, MOX_ASYNC_ERROR, reasonOf(result));
    if (reply.empty())
        reply = statusReply(record);
    if (mox_saveSequence(record.id, record.sequence, reply.data(), static_cast<int32_t>(reply.size())) != 0)
        fail(record, MOX_ASYNC_ERROR, "The reply could not be saved");
    return record;
}

// Whether the platform has no such transaction any more.
bool abortOnPlatform(const MOX_AsyncRecord& record)
{
    const SwitchOf selected(record);
    if (!selected.exists)
        return true;
    MOX_ActiveTxn active{};
    if (mox_getActiveTxn(record.txnType, &active) != 0)
        return false;
    if (active.id <= 0 || active.id != record.activeTxnId)
        return true;
    char text[1024];
    int32_t id = record.txnType == MOX_AD_TXN ? 0 : active.id; // so that it ends any process's transaction
    return mox_stopTxn(record.txnType, &id, text, sizeof text) == 0;
}

MOX_AsyncRecord endTransaction(const Task& task)
{
    MOX_AsyncRecord record = task.request;
    const SwitchOf selected(record);
    const auto isToApply = [&] { // Admin Domains that a step has only saved
        return record.txnType == MOX_AD_TXN && record.txnAction == MOX_TXN_COMMIT && adIsDefBufNewer() != 0;
    };
    if (record.activeTxnId == endedByStep && !isToApply()) {
        record.txnStatus = MOX_TXN_CLOSED;
        record.state = MOX_DONE;
        if (record.txnAction == MOX_TXN_STOP)
            fail(record, MOX_ASYNC_ERROR, transactionEnded);
        return record;
    }
    const auto end = record.txnAction == MOX_TXN_STOP   ? mox_stopTxn
                     : record.txnAction == MOX_TXN_SAVE ? mox_saveTxn
                                                        : mox_commitTxn;
    // Otherwise this would end the open transaction of others.
    if (const int32_t open = record.activeTxnId < 0 ? openZoning(record) : 0) {
        fail(record, MOX_ASYNC_ERROR, open > 0 ? transactionOfOthers : transactionUnknown);
        return record;
    }
    char text[1024] = "";
    const int32_t status = selected.exists ? end(record.txnType, &record.activeTxnId, text, sizeof text) : refused;
    record.state = MOX_DONE;
    if (status < 0)
        fail(record, MOX_ASYNC_ERROR, text[0] ? text : "The platform refused it with code " + std::to_string(status));
    else
        record.txnStatus = MOX_TXN_CLOSED;
    return record;
}

// Saves the record's status as the reply of a step that has no other.
void saveStatus(const MOX_AsyncRecord& record) noexcept
try {
    const auto reply = statusReply(record);
    mox_saveSequence(record.id, record.sequence, reply.data(), static_cast<int32_t>(reply.size()));
} catch (const std::bad_alloc&) {
    mox_saveSequence(record.id, record.sequence, record.message, static_cast<int32_t>(strlen(record.message)));
}

MOX_AsyncRecord refuse(const Task& task, const char* reason) noexcept
{
    MOX_AsyncRecord record = task.request;
    const bool isTransaction = record.requestType == MOX_REQUEST_TXN;
    fail(record, isTransaction ? MOX_ASYNC_ERROR : MOX_APPLICATION_ERROR, reason);
    if (!isTransaction) {
        reportLost(record, reason);
        mox_remove(record.id);
    }
    if (isTransaction && record.txnAction == MOX_TXN_STEP)
        saveStatus(record);
    return record;
}

// Runs a task. Whatever happens, the daemon goes on.
MOX_AsyncRecord run(const Task& task) noexcept
try {
    if (task.request.requestType != MOX_REQUEST_TXN)
        return runAsync(task);
    return task.request.txnAction == MOX_TXN_STEP ? runStep(task) : endTransaction(task);
} catch (const std::bad_alloc&) {
    return refuse(task, "not enough system resources");
}

// Kills a command with its process group after a while. What an ended command has left behind goes on.
void killLater(std::stop_token stop, pid_t command, std::chrono::milliseconds patience)
{
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, patience, [] { return false; });
    if (!stop.stop_requested() && kill(command, 0) == 0)
        kill(-command, SIGKILL);
}

} // namespace

Requests::Requests(const Limits& limits) : limits(limits)
{
    recover();
}

void Requests::start()
{
    for (auto* worker : workers) {
        worker->running.reserve(threadsOf(*worker));
        while (worker->threads.size() < threadsOf(*worker))
            worker->threads.emplace_back([this, worker] { work(*worker); });
    }
}

Requests::Worker& Requests::workerFor(const MOX_AsyncRecord& request)
{
    if (request.requestType == MOX_REQUEST_TXN)
        return transactionWorker;
    if (isCommand(request))
        return commandWorker;
    return strcasecmp(request.methodName, "AbortOperation") == 0 ? abortWorker : asyncWorker;
}

Requests::~Requests()
{
    {
        const std::lock_guard lock(mutex);
        stopping = true;
    }
    for (auto* worker : workers) {
        worker->changed.notify_all();
        for (auto& thread : worker->threads)
            thread.join();
    }
    for (auto& [id, record] : records) {
        if (isOpenTransaction(record))
            close(record);
    }
}

MOX_AsyncRecord Requests::answer(const MOX_AsyncRecord& question, bool isOwnProcess)
{
    const std::lock_guard lock(mutex);
    const auto ownRecord = [&]() -> const MOX_AsyncRecord* {
        const auto* record = find(question.id);
        const bool isOfPlatform = question.command == MOX_FINISH_AD_COMMIT;
        const auto mayReach = question.command == MOX_ABORT_ASYNC ? mayAbort : belongsTo;
        return record && (isOfPlatform || question.id == runningId || mayReach(*record, question)) ? record : nullptr;
    };
    const bool isNew = question.command == MOX_SCHEDULE_ASYNC ||
                       (question.command == MOX_SCHEDULE_TXN && question.txnAction == MOX_TXN_START);
    const int32_t status = isNew || ownRecord() ? obey(question, isOwnProcess) : MOX_UNKNOWN_REQUEST;
    const auto* record = ownRecord();
    MOX_AsyncRecord reply = record ? *record : question;
    if (!record)
        reply.state = 0;
    else if (isWaitingOrRunning(*record))
        reply.changedAt = static_cast<uint32_t>(time(nullptr));
    reply.replyStatus = status;
    return reply;
}

int32_t Requests::transactionOf(const MOX_AsyncRecord& question)
{
    const std::lock_guard lock(mutex);
    const auto* record = openedAs(question);
    return record ? record->id : 0;
}

// The open transaction that has this type, platform id and logical switch, or NULL.
MOX_AsyncRecord* Requests::openedAs(const MOX_AsyncRecord& question)
{
    for (auto& [id, record] : records) {
        const bool isOfSameKind = record.txnType == question.txnType || (isOfZoning(record) && isOfZoning(question));
        if (isOpenTransaction(record) && isOfSameKind && record.activeTxnId == question.activeTxnId &&
            record.context.logicalSwitch == question.context.logicalSwitch)
            return &record;
    }
    return nullptr;
}

MOX_AsyncRecord* Requests::find(int32_t id)
{
    const auto found = records.find(id);
    return found == records.end() ? nullptr : &found->second;
}

void Requests::change(MOX_AsyncRecord& record, int32_t state, std::string_view message) noexcept
{
    record.state = state;
    record.changedAt = static_cast<uint32_t>(time(nullptr));
    record.pid = 0;
    mox::copyText(record.message, message);
    store.keep(record);
}

void Requests::forgetFiles(const MOX_AsyncRecord& record)
{
    store.forget(record);
    replyBytes.erase(record.id);
}

// Whether the store has room for another request of this sender. If necessary, removes requests whose reply was fetched
// and requests that have failed.
bool Requests::makeRoomFor(const MOX_AsyncRecord& sender, Counted counted)
{
    size_t own = 0;
    size_t total = 0;
    const auto bytesOf = [&](const MOX_AsyncRecord& record) {
        const auto reply = replyBytes.find(record.id);
        return recordBytes + (reply == replyBytes.end() ? 0 : reply->second);
    };
    const auto count = [&](const MOX_AsyncRecord& record, size_t bytes) {
        total += bytes;
        own += isSameSender(record, sender) ? bytes : 0;
    };
    for (const auto& [id, record] : records)
        count(record, bytesOf(record));
    for (const auto* worker : workers) {
        for (const auto& task : worker->waiting)
            count(task.request, counted == Counted::Everything ? task.document.size() : 0);
    }
    const auto isFull = [&] { return total > limits.totalBytes && !isAdministrator(sender); };
    for (auto it = records.begin(); it != records.end() && (own > limits.senderBytes || isFull());) {
        const auto& record = it->second;
        const bool isOwn = isSameSender(record, sender);
        const bool isSpare = (isFetched(record) || record.state == MOX_APPLICATION_ERROR) && !isOpenTransaction(record);
        if (!isSpare || !(isOwn || isFull())) {
            ++it;
            continue;
        }
        total -= bytesOf(record);
        own -= isOwn ? bytesOf(record) : 0;
        forgetFiles(record);
        it = records.erase(it);
    }
    return own <= limits.senderBytes && !isFull();
}

// ---- Commands

int32_t Requests::obey(const MOX_AsyncRecord& question, bool isOwnProcess)
{
    switch (question.command) {
    case MOX_GET_STATUS:
        return MOX_ACCEPTED;
    case MOX_SCHEDULE_ASYNC:
        return schedule(question);
    case MOX_SET_STATUS:
        return setStatus(question, isOwnProcess);
    case MOX_SCHEDULE_TXN:
        return scheduleTransaction(question);
    case MOX_FINISH_AD_COMMIT:
        return finishDomainCommit(question);
    case MOX_ABORT_ASYNC:
        return abort(question);
    default:
        return refused;
    }
}

// Adds a task to a worker's queue. The task and its record are in files before the client is told.
int32_t Requests::promise(Worker& worker, const MOX_AsyncRecord& record, Task task)
{
    const size_t own = std::ranges::count_if(
        worker.waiting, [&](const Task& other) { return isSameSender(other.request, task.request); });
    if (own >= limits.waiting || (worker.waiting.size() >= limits.waitingInAll && !isAdministrator(task.request)))
        return MOX_TOO_MANY_REQUESTS;
    worker.waiting.push_back(std::move(task));
    auto& promised = worker.waiting.back();
    const bool isNew = !records.contains(record.id);
    bool isKept = false;
    try {
        auto& known = records[record.id];
        isKept = store.keep(promised) && store.keep(record);
        if (isKept)
            known = record;
    } catch (const std::bad_alloc&) {
        // The task is refused below.
    }
    if (isKept) {
        worker.changed.notify_one();
        return MOX_ACCEPTED;
    }
    store.forget(promised);
    worker.waiting.pop_back();
    if (isNew)
        records.erase(record.id);
    return refused;
}

int32_t Requests::schedule(const MOX_AsyncRecord& request)
{
    const auto* known = find(request.id);
    if (known && (isWaitingOrRunning(*known) || !is_mox_static_asyncId(request.id, nullptr)))
        return MOX_ALREADY_RUNNING;
    const auto document = savedDocument(request.id);
    if (request.id <= 0 || !document)
        return refused;
    if (!makeRoomFor(request))
        return MOX_TOO_MANY_REQUESTS;
    MOX_AsyncRecord record = request;
    record.requestType = MOX_REQUEST_ASYNC;
    record.state = MOX_QUEUED;
    record.sequence = 0;
    record.message[0] = '\0';
    record.startedAt = record.changedAt = static_cast<uint32_t>(time(nullptr));
    const int32_t status = promise(workerFor(record), record, {record, *document});
    if (status == MOX_ACCEPTED) {
        store.emptyDocument(request.id); // the document is in the task's file now
        replyBytes.erase(request.id);
    }
    return status;
}

int32_t Requests::scheduleTransaction(const MOX_AsyncRecord& request)
{
    auto* record = find(request.id);
    if (request.txnAction == MOX_TXN_START)
        return record || request.id <= 0 ? MOX_ALREADY_RUNNING : open(request);
    if (!record || !isOpenTransaction(*record))
        return record ? refused : MOX_UNKNOWN_REQUEST;
    return append(*record, request);
}

// Opens the transaction at once, so that the client hears whether that was possible.
int32_t Requests::open(MOX_AsyncRecord record)
{
    if (!makeRoomFor(record))
        return MOX_TOO_MANY_REQUESTS;
    auto& known = records[record.id]; // allocated before the transaction is opened
    const int32_t status = startTransaction(record);
    if (status != MOX_ACCEPTED) {
        records.erase(record.id);
        return status;
    }
    // Only one can be open, so the switch has ended an earlier one with the same number.
    if (auto* earlier = openedAs(record); earlier && !isWaitingOrRunning(*earlier)) {
        earlier->txnStatus = MOX_TXN_CLOSED;
        change(*earlier, MOX_ASYNC_ERROR, transactionGone);
    }
    known = record;
    return status;
}

int32_t Requests::startTransaction(MOX_AsyncRecord& record) const
{
    const SwitchOf selected(record);
    char text[1024] = "";
    if (!selected.exists || mox_startTxn(record.txnType, &record.activeTxnId, text, sizeof text) != 0)
        return refused;
    record.requestType = MOX_REQUEST_TXN;
    record.txnStatus = MOX_TXN_OPEN;
    record.sequence = 0;
    record.startedAt = record.changedAt = static_cast<uint32_t>(time(nullptr));
    record.state = MOX_DONE;
    if (!store.keep(record)) { // after a restart the daemon would not know of the transaction
        mox_stopTxn(record.txnType, &record.activeTxnId, text, sizeof text);
        return refused;
    }
    return MOX_ACCEPTED;
}

int32_t Requests::append(MOX_AsyncRecord& record, const MOX_AsyncRecord& request)
{
    Task task{request, {}};
    MOX_AsyncRecord next = record;
    next.state = MOX_QUEUED;
    next.txnAction = request.txnAction;
    if (request.txnAction == MOX_TXN_STEP) {
        const auto document = savedDocument(request.id);
        if (!document)
            return refused;
        if (!makeRoomFor(record))
            return MOX_TOO_MANY_REQUESTS;
        task.document = *document;
        ++next.sequence;
    } else if (request.txnAction < MOX_TXN_STOP || request.txnAction > MOX_TXN_COMMIT) {
        return refused;
    }
    task.request.requestType = MOX_REQUEST_TXN;
    task.request.sequence = next.sequence;
    task.request.txnType = record.txnType;
    task.request.txnStatus = record.txnStatus;
    task.request.message[0] = '\0';
    const bool isStep = request.txnAction == MOX_TXN_STEP;
    if (isStep && !store.keepSender(task.request))
        return refused;
    const int32_t status = promise(transactionWorker, next, std::move(task));
    if (isStep && status == MOX_ACCEPTED)
        mox_remove(request.id); // the document is in the task's file now, and the next step's comes in the same file
    else if (isStep)
        store.forgetSender(next.id, next.sequence);
    return status;
}

int32_t Requests::setStatus(const MOX_AsyncRecord& request, bool isOwnProcess)
{
    auto* record = find(request.id);
    if (request.state == MOX_DELIVERED && !isWaitingOrRunning(*record) && record->state != MOX_APPLICATION_ERROR) {
        change(*record, MOX_DELIVERED, MOX_AsyncRecord(*record).message);
    } else if (isOwnProcess && record->state == MOX_IN_PROGRESS) {
        killers.erase(record->id); // an earlier command has ended
        record->pid = request.pid;
    }
    return MOX_ACCEPTED;
}

int32_t Requests::abort(const MOX_AsyncRecord& request)
{
    auto* record = find(request.id);
    if (record->requestType == MOX_REQUEST_TXN)
        return stopCommand(*record);
    auto& waiting = workerFor(*record).waiting;
    const auto task =
        std::find_if(waiting.begin(), waiting.end(), [&](const Task& task) { return task.request.id == request.id; });
    if (task != waiting.end()) {
        change(*record, MOX_APPLICATION_ERROR, "Operation aborted");
        store.forget(*task);
        reportLost(*record, record->message);
        mox_remove(request.id);
        waiting.erase(task);
        return MOX_ACCEPTED;
    }
    return stopCommand(*record);
}

// Ends the command that a request is running. It leads a process group of its own, and is killed if it does not end in
// time.
int32_t Requests::stopCommand(const MOX_AsyncRecord& record)
{
    const pid_t command = record.pid;
    if (record.state != MOX_IN_PROGRESS || command <= 0 || kill(-command, SIGTERM) != 0)
        return MOX_NOT_ABORTABLE;
    try {
        if (auto& killer = killers[record.id]; !killer.joinable())
            killer = std::jthread(killLater, command, limits.patience);
    } catch (const std::exception&) {
        // There is no thread to wait in. The next abort tries again.
    }
    return MOX_ACCEPTED;
}

// Closes the record of a transaction that the platform itself has ended.
int32_t Requests::finishDomainCommit(const MOX_AsyncRecord& request)
{
    auto* record = find(request.id);
    if (!record || record->txnType != MOX_AD_TXN || !isOpenTransaction(*record))
        return MOX_UNKNOWN_REQUEST;
    if (mox_commitCompleteTxn(request.requestType) != 0)
        return refused;
    record->txnStatus = MOX_TXN_CLOSED;
    change(*record, MOX_DONE);
    return MOX_ACCEPTED;
}

// ---- The workers

void Requests::work(Worker& worker)
{
    std::unique_lock lock(mutex);
    while (true) {
        worker.changed.wait(lock, [&] { return stopping || nextTask(worker) != worker.waiting.end(); });
        if (stopping)
            return;
        const auto next = nextTask(worker);
        Task task = std::move(*next);
        worker.waiting.erase(next);
        worker.running.push_back(&task);
        auto& record = records[task.request.id];
        task.request.activeTxnId = record.activeTxnId;
        const char* refusal = begin(task, record);
        lock.unlock();
        runningId = task.request.id;
        const auto outcome = refusal ? refuse(task, refusal) : run(task);
        runningId = 0;
        lock.lock();
        finish(task, outcome);
        std::erase(worker.running, &task);
        worker.changed.notify_all(); // several tasks may be able to run now
    }
}

// The oldest task whose sender uses fewer threads than are free. This keeps one sender from using all threads.
std::deque<Task>::iterator Requests::nextTask(Worker& worker) const
{
    const size_t freeThreads = threadsOf(worker) - worker.running.size();
    return std::ranges::find_if(worker.waiting, [&](const Task& task) {
        const size_t own = std::ranges::count_if(
            worker.running, [&](const Task* other) { return isSameSender(other->request, task.request); });
        return own < freeThreads;
    });
}

// Marks the task as started, so that no other daemon will run it. Returns NULL, or the reason why it must not run.
const char* Requests::begin(const Task& task, MOX_AsyncRecord& record) noexcept
{
    const bool isSpent = store.spend(task);
    change(record, MOX_IN_PROGRESS);
    if (!isSpent)
        return notRecorded;
    const bool isTransaction = record.requestType == MOX_REQUEST_TXN;
    if (isTransaction && record.txnStatus == MOX_TXN_CLOSED)
        return transactionClosed;
    if (isTransaction && !isReadingStep(task.request)) // an accepted change must not be missing from its transaction
        return nullptr;
    return makeRoomFor(record, Counted::Replies) ? nullptr : storeFull; // earlier requests may have filled the store
}

void Requests::finish(const Task& task, const MOX_AsyncRecord& outcome) noexcept
{
    auto& record = records[task.request.id];
    const auto& waiting = transactionWorker.waiting;
    const bool goesOn = std::any_of(waiting.begin(), waiting.end(),
                                    [&](const Task& next) { return next.request.id == task.request.id; });
    if (outcome.txnStatus == MOX_TXN_CLOSED)
        record.txnStatus = MOX_TXN_CLOSED;
    record.activeTxnId = outcome.activeTxnId;
    killers.erase(record.id);
    change(record, goesOn ? int32_t{MOX_QUEUED} : outcome.state, outcome.message);
    store.forget(task);
    if (task.request.requestType == MOX_REQUEST_TXN && task.request.txnAction != MOX_TXN_STEP)
        return;
    try {
        replyBytes[record.id] += store.sizeOfReply(record.id, task.request.sequence);
    } catch (const std::bad_alloc&) {
        // This reply is not counted.
    }
}

// ---- The end, and the start after it

// Aborts an open transaction and answers its remaining steps. If the platform does not abort it, it stays open: its
// client can end it, and the next daemon tries again.
void Requests::close(MOX_AsyncRecord& record)
{
    const bool isAborted = abortOnPlatform(record);
    const char* reason = isAborted ? transactionLost : transactionLeft;
    auto& waiting = transactionWorker.waiting;
    for (const auto& task : waiting) {
        if (task.request.id != record.id)
            continue;
        refuse(task, reason);
        store.forget(task);
    }
    std::erase_if(waiting, [&](const Task& task) { return task.request.id == record.id; });
    if (isAborted)
        record.txnStatus = MOX_TXN_CLOSED;
    change(record, MOX_ASYNC_ERROR, reason);
}

void Requests::recover()
{
    for (const auto& record : store.records()) {
        records[record.id] = record;
        for (int32_t sequence = 0; sequence <= record.sequence; ++sequence)
            replyBytes[record.id] += store.sizeOfReply(record.id, sequence);
        if (isWaitingOrRunning(record))
            store.emptyDocument(record.id); // there is no reply yet: it is the request or half an output
    }
    for (auto& task : store.tasks()) {
        auto* record = find(task.request.id);
        const bool isTransaction = task.request.requestType == MOX_REQUEST_TXN;
        if (record && (isTransaction || (record->state == MOX_QUEUED && !task.document.empty())))
            workerFor(task.request).waiting.push_back(std::move(task));
        else
            store.forget(task); // it was already running, or its client was never told that it was accepted
    }
    const auto isWaiting = [&](int32_t id) {
        const auto isOf = [id](const Task& task) { return task.request.id == id; };
        return std::ranges::any_of(workers, [&](const Worker* one) { return std::ranges::any_of(one->waiting, isOf); });
    };
    for (auto& [id, record] : records) {
        if (isOpenTransaction(record)) {
            close(record);
        } else if (isWaitingOrRunning(record) && !isWaiting(id)) {
            change(record, MOX_APPLICATION_ERROR, interrupted);
            reportLost(record, interrupted);
            mox_remove(id); // an empty file would mean that the reply is still to come
        }
    }
    forgetOld();
}

void Requests::followClock(time_t now, SteadyClock::time_point steadyNow) noexcept
{
    constexpr time_t smallestCorrection = 60; // no request is forgotten so soon
    const std::lock_guard lock(mutex);
    const time_t passed = std::chrono::ceil<std::chrono::seconds>(steadyNow - lastSteadyTime).count();
    const time_t correction = now - lastTime - passed;
    lastTime = now;
    lastSteadyTime = steadyNow;
    if (std::abs(correction) < smallestCorrection)
        return;
    const auto correct = [&](uint32_t& moment) {
        const time_t age = now - static_cast<time_t>(moment);
        if (age < 0 || age > passed) // else it was noted after the correction
            moment += static_cast<uint32_t>(correction);
    };
    for (auto& [id, record] : records) {
        correct(record.changedAt);
        correct(record.startedAt);
        store.keep(record);
    }
}

void Requests::forgetOld(time_t now) noexcept
try {
    const std::lock_guard lock(mutex);
    for (auto it = records.begin(); it != records.end();) {
        auto& record = it->second;
        const time_t age = now - static_cast<time_t>(record.changedAt);
        const bool isHeld = isWaitingOrRunning(record) || isOpenTransaction(record);
        if (isHeld || age <= (record.state == MOX_DELIVERED ? limits.delivered : limits.finished)) {
            ++it;
            continue;
        }
        forgetFiles(record);
        if (isFetched(record)) {
            it = records.erase(it);
        } else {
            change(record, MOX_PURGED, "Nobody has fetched the reply in time");
            ++it;
        }
    }
    store.forgetStrays(now - handingOver, [this](int32_t id) {
        const auto* record = find(id);
        return record && record->requestType == MOX_REQUEST_ASYNC;
    });
} catch (const std::exception&) {
    // The next call removes what is left.
}

} // namespace moxd
