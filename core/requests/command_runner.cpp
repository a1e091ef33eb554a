// Commands of the command-line interface, run with the caller's roles in their environment.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "core/async/async_record.h"
#include "core/requests/execute.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/system/paths.h"

namespace mox {
namespace {

constexpr size_t longestLine = 3198;
constexpr size_t longestWord = 199;
constexpr size_t mostWords = 14;
constexpr std::string_view commandFolders[] = {"/tarix/link_bin", "/tarix/link_abin", "/tarix/link_sbin"};

// Empty when the line cannot be run as it stands: nothing of it may be cut off.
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
        MOX_LOG(3, "There are too many args:%zu\n", words.size());
        return {};
    }
    return words;
}

// Where the command lies; empty when there is none of that name.
std::string findCommand(const std::string& name)
{
    for (const auto folder : commandFolders) {
        const std::string file = std::string(folder) + "/" + name;
        if (access(path(file).c_str(), X_OK) == 0)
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

// The daemon ends this process when the request is aborted.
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

int32_t runCommand(MOX_Session* session, const char* commandLine, const char* outputFile)
{
    auto words = wordsOf(commandLine);
    if (words.empty() || words.front().find('/') != std::string::npos)
        return -1; // only commands of the command-line interface, whatever the line says
    words.front() = findCommand(words.front());
    if (words.front().empty())
        return W_EXITCODE(127, 0);
    ChildOptions options;
    options.environment = {"PATH=" + searchPath()};
    options.outputFile = outputFile;
    options.keepErrors = false;
    options.timeLimit = session->asyncId != 0 ? TimeLimit::none("its sender can abort it") : std::chrono::hours(1);
    options.started = [&](pid_t pid) { tellDaemon(session, pid); };
    const CallerEnvironment caller(*session);
    const OthersMayRun whileWaiting;
    return runChild(words, options).status;
}

} // namespace
} // namespace mox

int32_t mox_system(MOX_Session* session, const char* commandLine, const char* outputFile)
try {
    if (!session || !commandLine || !outputFile) {
        MOX_LOG(3, "Invalid cmd or filename\n");
        return -1;
    }
    return mox::runCommand(session, commandLine, outputFile);
} catch (...) {
    return -1;
}
