// Commands of the command-line interface, run with the caller's roles in their environment.
#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/async/async_record.h"
#include "core/requests/execute.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace mox {

std::chrono::milliseconds asyncCommandLimit = std::chrono::days(1);

namespace {

constexpr size_t longestLine = 3198;
constexpr size_t longestWord = 199;
constexpr size_t mostWords = 14;
constexpr std::string_view commandFolders[] = {"/tarix/link_bin", "/tarix/link_abin", "/tarix/link_sbin"};

// Splits a line into words. Empty when the line is too long: nothing of it may be cut off.
std::vector<std::string> wordsOf(std::string_view line)
{
    if (line.size() > longestLine)
        return {};
    std::vector<std::string> words;
    for (size_t begin = 0; begin < line.size();) {
        const size_t end = std::min(line.find(' ', begin), line.size());
        if (end - begin > longestWord)
            return {};
        if (end > begin)
            words.emplace_back(line.substr(begin, end - begin));
        begin = end + 1;
    }
    if (words.size() > mostWords) {
        MOX_LOG(Failure, "There are too many args:%zu", words.size());
        return {};
    }
    return words;
}

// Finds the file of a command. Empty when there is no command of that name.
std::string findCommand(const std::string& name)
{
    for (const auto folder : commandFolders) {
        const std::string file = std::string(folder) + "/" + name;
        if (eaccess(path(file).c_str(), X_OK) == 0)
            return file;
    }
    return {};
}

std::string searchPath()
{
    std::string folders;
    for (const auto folder : commandFolders)
        folders.append(folders.empty() ? "" : ":").append(folder);
    return folders;
}

// Tells the daemon this request's process, so that it can end the process when the request is aborted.
void tellDaemon(MOX_Session* session, pid_t pid)
{
    if (session->asyncId == 0)
        return;
    auto question = recordOf(MOX_REQUEST_ASYNC, session->asyncId);
    MOX_AsyncRecord record{};
    if (mox_getAsyncStatus(session, &question, &record) != 0)
        return;
    if (record.state == MOX_QUEUED || record.state == MOX_IN_PROGRESS) {
        record.pid = pid;
        mox_setAsyncStatus(session, &record, nullptr);
    }
}

// Writes to the file itself and not to a new one in its place, since it may be a device.
bool writeInto(const char* file, std::string_view output)
{
    Descriptor descriptor(openFile(file, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC));
    while (descriptor >= 0 && !output.empty()) {
        const ssize_t count = write(descriptor, output.data(), output.size());
        if (count < 0 && errno != EINTR)
            return false;
        output.remove_prefix(std::max<ssize_t>(count, 0));
    }
    return descriptor >= 0 && descriptor.close();
}

int32_t runCommand(MOX_Session* session, const char* commandLine, const char* outputFile)
{
    auto words = wordsOf(commandLine);
    if (words.empty() || words.front().find('/') != std::string::npos)
        return -1; // a path could name a program outside the command folders
    words.front() = findCommand(words.front());
    if (words.front().empty())
        return W_EXITCODE(127, 0);
    ChildOptions options;
    options.environment = {"PATH=" + searchPath()};
    options.keepErrors = false;
    options.timeLimit = session->asyncId != 0 ? asyncCommandLimit : std::chrono::hours(1);
    options.started = [&](pid_t pid) { tellDaemon(session, pid); };
    const CallerEnvironment caller(*session);
    std::optional<OthersMayRun> whileWaiting;
    if (session->asyncId != 0) // an async request has an output file of its own
        whileWaiting.emplace();
    const auto result = runChild(words, options);
    return writeInto(outputFile, result.output) ? result.status : -1;
}

} // namespace
} // namespace mox

int32_t mox_system(MOX_Session* session, const char* commandLine, const char* outputFile)
try {
    if (!session || !commandLine || !outputFile) {
        MOX_LOG(Failure, "Invalid cmd or filename");
        return -1;
    }
    return mox::runCommand(session, commandLine, outputFile);
} catch (...) {
    return -1;
}
