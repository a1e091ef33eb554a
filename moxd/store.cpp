#include "moxd/store.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <optional>
#include <string>

#include "core/async/request_files.h"
#include "platform/allocated.h"
#include "platform/services.h"
#include "platform/system/descriptor.h"
#include "platform/system/folders.h"
#include "tarix/ipc.h"
#include "tarix/setup.h"

namespace moxd {
namespace {

using mox::asyncFolder;
using mox::documentEnding;
using mox::recordEnding;

constexpr char taskEnding[] = ".task";
constexpr char lockName[] = "moxd.lock"; // locked as long as a daemon runs
constexpr char pidName[] = "moxd.pid";

constexpr int32_t mostSteps = 1 << 16; // a transaction fills its sender's share of the store long before

mox::Descriptor heldLock;

using RecordBytes = char[sizeof(MOX_AsyncRecord)];

std::string nameOf(int64_t number, const char* ending)
{
    return std::to_string(number) + ending;
}

std::string pathOf(const std::string& name)
{
    return tarix::path(std::string(asyncFolder) + "/" + name);
}

bool cutTo(const std::string& name, off_t size)
{
    const int file = ::open(pathOf(name).c_str(), O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    const bool isCut = file >= 0 && ftruncate(file, size) == 0;
    if (file >= 0)
        close(file);
    return isCut;
}

// Whether a file was never finished. Files are written with a point and six more characters after their name, and then
// renamed.
bool isHalfWritten(const std::string& name)
{
    const auto parts = std::filesystem::path(name);
    const auto ending = parts.stem().extension();
    return parts.extension().native().size() == 7 &&
           (ending == documentEnding || ending == taskEnding || ending == recordEnding);
}

std::vector<std::string> names()
{
    return mox::namesBelow(tarix::path(asyncFolder)).value_or(std::vector<std::string>());
}

// The numbers of all files with this ending, in ascending order.
std::vector<int64_t> numbersOf(const char* ending)
{
    std::vector<int64_t> numbers;
    for (const auto& name : names()) {
        const int64_t number = atoll(name.c_str());
        if (name == nameOf(number, ending))
            numbers.push_back(number);
    }
    std::sort(numbers.begin(), numbers.end());
    return numbers;
}

bool save(const std::string& name, const std::string& data)
{
    return mox_saveFileToDir(asyncFolder, name.c_str(), data.data(), static_cast<int32_t>(data.size())) == 0;
}

// Changes files of a request that is already known. A shortage of memory fails like a full disk.
template <typename Change>
bool tried(Change change) noexcept
try {
    return change();
} catch (const std::bad_alloc&) {
    return false;
}

// Reads a file that begins with a record. Returns nothing when the record is incomplete.
std::optional<std::string> read(const std::string& name)
{
    char* text = nullptr;
    int32_t length = 0;
    if (mox_retrieveFileFromDir(asyncFolder, name.c_str(), &text, &length) != 0 || !text)
        return std::nullopt;
    const mox::Allocated<char> owner(text);
    if (static_cast<size_t>(length) < sizeof(MOX_AsyncRecord))
        return std::nullopt;
    return std::string(text, length);
}

std::string bytesOf(const MOX_AsyncRecord& record)
{
    RecordBytes bytes;
    mox_writeAsyncRecord(&record, bytes);
    return {bytes, sizeof bytes};
}

MOX_AsyncRecord recordIn(const std::string& data)
{
    MOX_AsyncRecord record;
    mox_readAsyncRecord(&record, data.data(), sizeof record);
    return record;
}

// Makes the folder if it is missing. Anybody can make it first, also a client that sends a request before a daemon
// runs. Then root puts a new one in its place, and leaves the other one beside it.
void makeFolder(bool mayReplace)
{
    const auto place = tarix::path(asyncFolder);
    struct stat status;
    if (mkdir(place.c_str(), 0770) == 0 || !mayReplace || geteuid() != 0 || lstat(place.c_str(), &status) != 0 ||
        status.st_uid == 0)
        return;
    auto other = place + ".XXXXXX";
    if (!mkdtemp(other.data()))
        return;
    if (chmod(other.c_str(), 0770) == 0) // in one step, or somebody could make it again in between
        renameat2(AT_FDCWD, other.c_str(), AT_FDCWD, place.c_str(), RENAME_EXCHANGE);
    if (rmdir(other.c_str()) != 0)
        fprintf(stderr, "moxd: %s was another user's and is now %s\n", place.c_str(), other.c_str());
}

// Whether the lock is held, and its file is the one that the next daemon will find.
bool isLocked()
{
    struct stat held, found;
    return fstat(heldLock, &held) == 0 && lstat(pathOf(lockName).c_str(), &found) == 0 && held.st_dev == found.st_dev &&
           held.st_ino == found.st_ino;
}

// Holds the lock until the process ends. Returns false with the reason in errno.
bool takeLock(int options)
{
    do { // the file may have been removed while this process waited
        heldLock.reset(::open(pathOf(lockName).c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
        if (heldLock < 0)
            return false;
        if (flock(heldLock, LOCK_EX | options) != 0) {
            heldLock.close();
            return false;
        }
    } while (!isLocked());
    save(pidName, std::to_string(getpid()));
    return true;
}

} // namespace

std::string Store::open()
{
    // If the name is taken, a daemon of the folder's user runs.
    const auto noAnswer = [](const tarix::IpcRequest&) { return std::optional<std::string>(); };
    makeFolder(tarix::IpcService(mox::daemonService, noAnswer, 1).running());
    struct stat status;
    if (lstat(tarix::path(asyncFolder).c_str(), &status) != 0)
        return std::string(asyncFolder) + ": " + strerror(errno);
    if (!S_ISDIR(status.st_mode) || (status.st_uid != 0 && status.st_uid != geteuid()))
        return std::string(asyncFolder) + " is no folder of root or of this user";
    if (!takeLock(0))
        return std::string(asyncFolder) + "/" + lockName + ": " + strerror(errno);
    return {};
}

void Store::stayOpen() noexcept
{
    tried([] {
        makeFolder(true);
        if (!isLocked())
            return takeLock(LOCK_NB);
        utimensat(AT_FDCWD, pathOf(pidName).c_str(), nullptr, AT_SYMLINK_NOFOLLOW);
        return futimens(heldLock, nullptr) == 0;
    });
}

std::vector<MOX_AsyncRecord> Store::records() const
{
    std::vector<MOX_AsyncRecord> records;
    for (const int64_t number : numbersOf(recordEnding)) {
        const auto data = read(nameOf(number, recordEnding));
        if (!data)
            continue;
        auto record = recordIn(*data);
        if (record.sequence < 0 || record.sequence > mostSteps)
            continue; // the file is damaged
        const auto now = static_cast<uint32_t>(time(nullptr));
        if (record.changedAt > now) { // the clock was corrected since
            record.startedAt -= record.changedAt - now;
            record.changedAt = now;
        }
        records.push_back(record);
    }
    return records;
}

std::vector<Task> Store::tasks()
{
    std::vector<Task> tasks;
    for (const int64_t number : numbersOf(taskEnding)) {
        lastTask = number;
        if (const auto data = read(nameOf(number, taskEnding)))
            tasks.push_back({recordIn(*data), data->substr(sizeof(MOX_AsyncRecord)), number});
    }
    return tasks;
}

bool Store::keep(const MOX_AsyncRecord& record) const
{
    return tried([&] { return save(nameOf(record.id, recordEnding), bytesOf(record)); });
}

bool Store::keep(Task& task)
{
    task.number = ++lastTask;
    return tried([&] { return save(nameOf(task.number, taskEnding), bytesOf(task.request) + task.document); });
}

bool Store::keepSender(const MOX_AsyncRecord& step) const
{
    return tried([&] { return save(mox::stepRecordName(step.id, step.sequence), bytesOf(step)); });
}

void Store::forgetSender(int32_t id, int32_t sequence) const
{
    tried([&] { return mox_removeFileFromDir(asyncFolder, mox::stepRecordName(id, sequence).c_str()) == 0; });
}

void Store::forget(const Task& task) const
{
    tried([&] { return mox_removeFileFromDir(asyncFolder, nameOf(task.number, taskEnding).c_str()) == 0; });
}

bool Store::spend(const Task& task) const
{
    return tried([&] {
        const auto name = nameOf(task.number, taskEnding);
        return cutTo(name, sizeof(MOX_AsyncRecord)) || unlink(pathOf(name).c_str()) == 0 || errno == ENOENT;
    });
}

void Store::emptyDocument(int32_t id) const
{
    if (!tried([&] { return cutTo(mox::requestName(id), 0); }))
        mox_remove(id);
}

void Store::forget(const MOX_AsyncRecord& record) const
{
    tried([&] { return mox_removeFileFromDir(asyncFolder, nameOf(record.id, recordEnding).c_str()) == 0; });
    mox_remove(record.id);
    for (int32_t sequence = 1; sequence <= record.sequence; ++sequence) {
        mox_removeSequence(record.id, sequence);
        forgetSender(record.id, sequence);
    }
}

void Store::forgetStrays(time_t before, const std::function<bool(int32_t)>& hasReply) const
{
    for (const auto& name : names()) {
        const int32_t id = atoi(name.c_str());
        const bool isStray = id > 0 && (isHalfWritten(name) || (name == mox::requestName(id) && !hasReply(id)));
        struct stat status;
        if (isStray && lstat(pathOf(name).c_str(), &status) == 0 && status.st_mtime < before)
            mox_removeFileFromDir(asyncFolder, name.c_str());
    }
}

size_t Store::sizeOfReply(int32_t id, int32_t sequence) const
{
    const auto name = sequence == 0 ? mox::requestName(id) : mox::stepName(id, sequence);
    struct stat status;
    if (lstat(pathOf(name).c_str(), &status) != 0)
        return 0;
    return static_cast<size_t>(status.st_size) + (sequence == 0 ? 0 : sizeof(MOX_AsyncRecord));
}

} // namespace moxd
