#include "moxd/store.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "tarix/setup.h"

namespace moxd {
namespace {

constexpr char folder[] = "/tmp/mox"; // of the requests' documents
constexpr char recordEnding[] = ".record";
constexpr char taskEnding[] = ".task";

using RecordBytes = char[sizeof(MOX_AsyncRecord)];

std::string nameOf(int64_t number, const char* ending)
{
    return std::to_string(number) + ending;
}

// The numbers of the files with that ending, in order.
std::vector<int64_t> numbersOf(const char* ending)
{
    std::vector<int64_t> numbers;
    std::error_code none;
    for (const auto& entry : std::filesystem::directory_iterator(tarix::path(folder), none)) {
        const auto name = entry.path().filename().string();
        const int64_t number = atoll(name.c_str());
        if (name == nameOf(number, ending))
            numbers.push_back(number);
    }
    std::sort(numbers.begin(), numbers.end());
    return numbers;
}

bool save(const std::string& name, const std::string& data)
{
    return mox_saveFileToDir(folder, name.c_str(), data.data(), static_cast<int32_t>(data.size())) == 0;
}

// A file that begins with a record; nothing when it does not hold a whole one.
std::optional<std::string> read(const std::string& name)
{
    char* text = nullptr;
    int32_t length = 0;
    if (mox_retrieveFileFromDir(folder, name.c_str(), &text, &length) != 0 || !text)
        return std::nullopt;
    const std::unique_ptr<char, decltype(&free)> owner(text, free);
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

} // namespace

bool Store::open()
{
    const auto pid = std::to_string(getpid());
    if (!save("moxd.pid", pid)) // makes the folder
        return false;
    const auto name = tarix::path(std::string(folder) + "/moxd.lock");
    const int file = ::open(name.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
    return file >= 0 && flock(file, LOCK_EX) == 0; // held as long as the process lives
}

std::vector<MOX_AsyncRecord> Store::records() const
{
    std::vector<MOX_AsyncRecord> records;
    for (const int64_t number : numbersOf(recordEnding)) {
        if (const auto data = read(nameOf(number, recordEnding)))
            records.push_back(recordIn(*data));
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
    return save(nameOf(record.id, recordEnding), bytesOf(record));
}

bool Store::keep(Task& task)
{
    task.number = ++lastTask;
    return save(nameOf(task.number, taskEnding), bytesOf(task.request) + task.document);
}

void Store::forget(const Task& task) const
{
    mox_removeFileFromDir(folder, nameOf(task.number, taskEnding).c_str());
}

void Store::forget(const MOX_AsyncRecord& record) const
{
    mox_removeFileFromDir(folder, nameOf(record.id, recordEnding).c_str());
    mox_remove(record.id);
    for (int32_t sequence = 1; sequence <= record.sequence; ++sequence)
        mox_removeSequence(record.id, sequence);
}

} // namespace moxd
