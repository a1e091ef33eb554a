#include "moxd/service.h"

#include <grp.h>
#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <thread>

#include "core/async/async_record.h"
#include "core/requests/daemon_forward.h"
#include "moxd/inventory.h"
#include "moxd/owners.h"
#include "moxd/runner.h"
#include "platform/allocated.h"
#include "platform/result.h"
#include "platform/switch/em_objects.h"
#include "platform/switch/remote_support.h"
#include "platform/system/shared_segment.h"

namespace moxd {
namespace {

using mox::SharedSegment;
using mox::swapOrder;

constexpr size_t mostDocuments = 32;       // run at once; there are more threads, so other messages are still answered
constexpr size_t administratorsPlaces = 8; // of these, the ones that are kept for administrators
constexpr size_t sendersPlaces = 16;       // the most that one sender gets
constexpr std::chrono::seconds longestWait{120};
constexpr std::chrono::seconds lastWait{2}; // for the readers of the last replies

template <typename Record>
std::string bytesOf(const Record& record)
{
    return {reinterpret_cast<const char*>(&record), sizeof record};
}

template <typename Record>
std::optional<Record> recordIn(const std::string& data)
{
    Record record;
    if (data.size() != sizeof record)
        return std::nullopt;
    memcpy(&record, data.data(), sizeof record);
    return record;
}

bool isTrusted(const tarix::IpcRequest& request)
{
    if (request.sender == 0 || request.sender == geteuid() || request.senderGroup == getegid())
        return true;
    char texts[4096];
    passwd entry{};
    passwd* user = nullptr;
    gid_t groups[256];
    int count = std::size(groups);
    return getpwuid_r(request.sender, &entry, texts, sizeof texts, &user) == 0 && user &&
           getgrouplist(user->pw_name, user->pw_gid, groups, &count) >= 0 &&
           std::find(groups, groups + count, getegid()) != groups + count;
}

// Whether a segment belongs to the sender. The daemon could also open the segments of others.
bool isOf(uid_t sender, int32_t segment)
{
    shmid_ds status{};
    return shmctl(segment, IPC_STAT, &status) == 0 && (sender == 0 || status.shm_perm.cuid == sender);
}

// ---- The environmental monitor

// Writes records into the segment that the sender has made. Returns their number, or a failure.
template <typename Record>
int32_t hand(const tarix::IpcRequest& request, const Record* records, int32_t count)
{
    const auto message = recordIn<mox::EmSegment>(request.data);
    if (!message || !isOf(request.sender, swapOrder(*message).id))
        return -1;
    auto segment = SharedSegment::adopt(swapOrder(*message).id);
    const auto room = static_cast<int32_t>(std::min<size_t>(segment.size() / sizeof(Record), 1 << 20));
    const int32_t written = std::min(count, room);
    for (int32_t i = 0; segment.data() && i < written; ++i) {
        const Record record = swapOrder(records[i]);
        memcpy(segment.data() + i * sizeof record, &record, sizeof record);
    }
    segment.release(); // the sender removes it
    return written;
}

int32_t answerObjects(const tarix::IpcRequest& request)
{
    MOX_EmObject* objects = nullptr;
    const int32_t count = copyObjects(&objects);
    const mox::Allocated<MOX_EmObject> owner(objects);
    return count > 0 ? hand(request, objects, count) : count;
}

int32_t answerChassis(const tarix::IpcRequest& request)
{
    MOX_EmChassisObject chassis{};
    const int32_t status = describeChassis(chassis);
    return status == 0 ? hand(request, &chassis, 1) : status;
}

// ---- Documents

struct Forwarded {
    std::string document; // empty: the sender has named no segment of its own
    MOX_AsyncRecord caller{};
};

Forwarded forwardedBy(uid_t sender, const mox::DocumentMessage& message)
{
    if (!isOf(sender, message.segment))
        return {};
    auto segment = SharedSegment::adopt(message.segment);
    const std::string_view bytes(segment.data() ? segment.data() : "", segment.size());
    Forwarded forwarded;
    if (message.length > 0 && static_cast<size_t>(message.length) <= bytes.size())
        forwarded = {std::string(bytes.substr(0, message.length)), mox::callerOf(bytes, message)};
    segment.release(); // the sender removes it
    return forwarded;
}

// Whether a reply's segment still exists. Its reader removes it, and its number may then be somebody else's.
bool isLeft(int32_t segment)
{
    shmid_ds status{};
    return shmctl(segment, IPC_STAT, &status) == 0 && status.shm_cpid == getpid();
}

// Gives the segment to a user, since only its owner may remove it.
void giveTo(uid_t user, int32_t segment)
{
    shmid_ds status{};
    if (shmctl(segment, IPC_STAT, &status) != 0)
        return;
    status.shm_perm.uid = user;
    shmctl(segment, IPC_SET, &status);
}

Requests* ownRequests = nullptr;

int32_t answerOwnProcess(const void* record, int32_t length, char** reply, int32_t* replyLength)
try {
    MOX_AsyncRecord question;
    mox_readAsyncRecord(&question, static_cast<const char*>(record), length);
    mox::Allocated<char> bytes(static_cast<char*>(malloc(sizeof question)));
    if (!bytes) // without memory for the reply, the command must not be carried out
        return -1;
    const MOX_AsyncRecord answer = ownRequests->answer(question, true);
    mox_writeAsyncRecord(&answer, bytes.get());
    *reply = bytes.release();
    *replyLength = sizeof answer;
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}

} // namespace

std::optional<std::string> Service::answer(const tarix::IpcRequest& request)
try {
    if (!isTrusted(request))
        return std::nullopt;
    switch (request.message) {
    case mox::runDocumentMessage:
        return runDocument(request);
    case mox::EM_ALL_OBJECTS:
        return bytesOf(swapOrder(answerObjects(request)));
    case mox::EM_OBJECT_COUNT:
        return bytesOf(swapOrder(countObjects()));
    case mox::EM_CHASSIS:
        return bytesOf(swapOrder(answerChassis(request)));
    case mox::asyncRecordMessage:
        return answerRecord(request.data);
    case mox::updateThreadMessage:
        return "Failed: the daemon has no such thread";
    default:
        return std::nullopt;
    }
} catch (const std::bad_alloc&) {
    return std::nullopt; // a document that is too large must not end the daemon
}

std::optional<std::string> Service::answerRecord(const std::string& data)
{
    if (data.size() != sizeof(MOX_AsyncRecord))
        return std::nullopt;
    MOX_AsyncRecord question;
    mox_readAsyncRecord(&question, data.data(), static_cast<int32_t>(data.size()));
    if (question.command == MOX_GET_TXN_OF_PROCESS)
        return bytesOf(swapOrder(requests.transactionOf(question)));
    std::string reply(sizeof question, '\0'); // allocated before the command is carried out
    const MOX_AsyncRecord answer = requests.answer(question, false);
    mox_writeAsyncRecord(&answer, reply.data());
    return reply;
}

// Takes a place among the documents that may run at once.
class Service::Place {
public:
    Place(Service& service, const MOX_AsyncRecord& sender) : service(service), sender(sender), isTaken(take()) {}
    ~Place()
    {
        const std::lock_guard lock(service.mutex);
        std::erase(service.running, &sender);
    }
    Place(const Place&) = delete;
    Place& operator=(const Place&) = delete;

private:
    bool take() const
    {
        const std::lock_guard lock(service.mutex);
        auto& running = service.running;
        const size_t own = std::ranges::count_if(running, [&](auto* other) { return isSameSender(*other, sender); });
        const size_t places = isAdministrator(sender) ? mostDocuments : mostDocuments - administratorsPlaces;
        if (own >= sendersPlaces || running.size() >= places)
            return false;
        running.push_back(&sender);
        return true;
    }

    Service& service;
    const MOX_AsyncRecord& sender;

public:
    const bool isTaken;
};

std::optional<std::string> Service::runDocument(const tarix::IpcRequest& request)
{
    const auto message = recordIn<mox::DocumentMessage>(request.data);
    if (!message)
        return std::nullopt;
    const auto [document, caller] = forwardedBy(request.sender, swapOrder(*message));
    mox::DocumentReply reply{};
    if (document.empty()) {
        reply.result = mox::failure(MOX_INVALID_PARAMETER, "NULL data");
    } else if (const Place place(*this, caller); !place.isTaken) {
        reply.result = mox::failure(MOX_NO_RESOURCES, "Max request limit exceeded");
    } else {
        const Outcome outcome = runForwarded(caller, document);
        reply.result = outcome.result;
        if (!outcome.reply.empty())
            handOver(outcome.reply, request.sender, reply);
    }
    return bytesOf(swapOrder(reply));
}

// Puts the reply document into a segment, which its reader removes.
void Service::handOver(const std::string& document, uid_t reader, mox::DocumentReply& reply)
{
    SharedSegment segment(document.size() + 1);
    if (!segment.data()) {
        reply.result = mox::failure(MOX_NO_RESOURCES, "could not create new shared memory");
        return;
    }
    memcpy(segment.data(), document.c_str(), document.size() + 1);
    const std::lock_guard lock(mutex);
    replies.push_back({segment.id(), Clock::now()});
    reply.document = {segment.release(), static_cast<int32_t>(document.size() + 1)};
    giveTo(reader, reply.document.segment);
}

void Service::cleanUp(Clock::time_point now)
{
    const std::lock_guard lock(mutex);
    std::erase_if(replies, [now](const Reply& reply) {
        if (now - reply.since <= longestWait)
            return false;
        if (isLeft(reply.segment))
            shmctl(reply.segment, IPC_RMID, nullptr);
        return true;
    });
}

Service::~Service()
{
    const auto isAwaited = [](const Reply& reply) {
        return Clock::now() - reply.since < lastWait && isLeft(reply.segment);
    };
    while (std::ranges::any_of(replies, isAwaited))
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    cleanUp(Clock::time_point::max());
}

void setHooks(Requests* requests)
{
    ownRequests = requests;
    local_moxdAsyncRequest = requests ? answerOwnProcess : nullptr;
    local_moxdGetAllEmObj = requests ? copyObjects : nullptr;
    local_moxdGetEmChassisObject = requests ? copyChassis : nullptr;
}

} // namespace moxd
