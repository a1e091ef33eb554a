#include "platform/system/child.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <mutex>
#include <string_view>

#include "platform/log.h"
#include "platform/result.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

using namespace std::chrono_literals;

namespace mox {

std::recursive_mutex environmentMutex;

namespace {

using Clock = std::chrono::steady_clock;

constexpr int programNotRun = 127;

std::mutex sectionMutex;
int openSections = 0;

void setChildDisposition(void (*handler)(int))
{
    struct sigaction action {};
    action.sa_handler = handler;
    sigaction(SIGCHLD, &action, nullptr);
}

// The pointers that exec takes; the texts have to outlive them.
std::vector<char*> pointersTo(const std::vector<std::string>& texts)
{
    std::vector<char*> pointers;
    for (const auto& text : texts)
        pointers.push_back(const_cast<char*>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

std::string_view nameOf(std::string_view variable)
{
    return variable.substr(0, variable.find('='));
}

std::vector<std::string> environmentWith(const std::vector<std::string>& changes)
{
    const std::lock_guard lock(environmentMutex);
    auto all = changes;
    for (char** inherited = environ; inherited && *inherited; ++inherited) {
        const auto replaces = [&](const std::string& change) { return nameOf(change) == nameOf(*inherited); };
        if (std::none_of(changes.begin(), changes.end(), replaces))
            all.emplace_back(*inherited);
    }
    return all;
}

// A file in memory that holds the text, to be read from its start. Unlike a pipe it never makes the
// writer wait for the child.
int inputFile(const std::string& text)
{
    if (text.empty())
        return open("/dev/null", O_RDONLY | O_CLOEXEC);
    const int fd = memfd_create("input", MFD_CLOEXEC);
    for (size_t done = 0; fd >= 0 && done < text.size();) {
        const ssize_t written = pwrite(fd, text.data() + done, text.size() - done, done);
        if (written < 0 && errno != EINTR) {
            close(fd);
            return -1;
        }
        done += std::max<ssize_t>(written, 0);
    }
    return fd;
}

// What the child starts with: its descriptors, a process group of its own, default signals.
class SpawnSettings {
public:
    SpawnSettings(int input, int output, int errors)
    {
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
        posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
        posix_spawn_file_actions_adddup2(&files, errors, STDERR_FILENO);
        posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

        sigset_t none, all;
        sigemptyset(&none);
        sigfillset(&all);
        posix_spawnattr_init(&attributes);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
        posix_spawnattr_setpgroup(&attributes, 0);
        posix_spawnattr_setsigmask(&attributes, &none);
        posix_spawnattr_setsigdefault(&attributes, &all);
    }
    ~SpawnSettings()
    {
        posix_spawn_file_actions_destroy(&files);
        posix_spawnattr_destroy(&attributes);
    }
    SpawnSettings(const SpawnSettings&) = delete;
    SpawnSettings& operator=(const SpawnSettings&) = delete;

    posix_spawn_file_actions_t files;
    posix_spawnattr_t attributes;
};

// 0 and the child's id, or the reason why it does not run.
int start(const std::vector<std::string>& arguments, const ChildOptions& options, const SpawnSettings& settings,
          pid_t& child)
{
    const auto& name = arguments.front();
    const auto program = name.starts_with('/') ? path(name) : name;
    const auto environment = environmentWith(options.environment);
    const std::lock_guard lock(environmentMutex); // the program is looked for where PATH says
    return posix_spawnp(&child, program.c_str(), &settings.files, &settings.attributes, pointersTo(arguments).data(),
                        pointersTo(environment).data());
}

// Takes what a pipe holds now; false when nobody can write to it any more.
bool readAvailable(int fd, std::string& text)
{
    char buffer[65'536]; // all that fits into a pipe
    const ssize_t count = read(fd, buffer, sizeof buffer);
    if (count > 0)
        text.append(buffer, count);
    return count != 0;
}

constexpr auto never = Clock::time_point::max();

int millisecondsTo(Clock::time_point end)
{
    return std::max(0, static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count()));
}

// Reads the output until the child ends. Processes that it leaves behind may keep the pipe open:
// they are not waited for.
void collect(pid_t child, int output, Clock::time_point end, ChildResult& result)
{
    const Descriptor process(static_cast<int>(syscall(SYS_pidfd_open, child, 0)));
    const auto nextLook = process < 0 ? 50ms : 1min; // older kernels do not say when a process ends
    pollfd waited[] = {{process, POLLIN, 0}, {output, POLLIN, 0}};
    while (waitpid(child, &result.status, WNOHANG) == 0) {
        poll(waited, std::size(waited), millisecondsTo(std::min(end, Clock::now() + nextLook)));
        if (waited[1].revents && !readAvailable(output, result.output))
            waited[1].fd = -1;
        if (Clock::now() >= end) {
            kill(-child, SIGKILL);
            result.timedOut = true;
            end = never;
        }
    }
    if (output >= 0)
        readAvailable(output, result.output);
}

} // namespace

ChildSection::ChildSection()
{
    const std::lock_guard lock(sectionMutex);
    if (openSections++ == 0)
        setChildDisposition(SIG_DFL);
}

ChildSection::~ChildSection()
{
    const std::lock_guard lock(sectionMutex);
    if (--openSections == 0)
        setChildDisposition(SIG_IGN);
}

int ChildResult::exitCode() const
{
    if (status == -1)
        return programNotRun;
    return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
}

ChildResult runChild(const std::vector<std::string>& arguments, const ChildOptions& options)
{
    ChildResult result;
    if (arguments.empty())
        return result;

    const Descriptor nowhere(open("/dev/null", O_WRONLY | O_CLOEXEC));
    const Descriptor input(inputFile(options.input));
    Descriptor output, readEnd;
    if (!options.outputFile.empty()) {
        output.reset(openFile(options.outputFile, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC));
    } else if (int ends[2]; pipe2(ends, O_CLOEXEC) == 0) {
        readEnd.reset(ends[0]);
        output.reset(ends[1]);
        fcntl(readEnd, F_SETFL, O_NONBLOCK);
    }
    if (nowhere < 0 || input < 0 || output < 0) {
        MOX_LOG(3, "No input or output for %s: errno %d\n", arguments.front().c_str(), errno);
        return result;
    }

    const ChildSection section;
    const SpawnSettings settings(input, output, options.keepErrors ? output : nowhere);
    pid_t child;
    if (const int error = start(arguments, options, settings, child); error != 0) {
        MOX_LOG(3, "%s does not run: errno %d\n", arguments.front().c_str(), error);
        if (error != EAGAIN && error != ENOMEM)
            result.status = W_EXITCODE(programNotRun, 0);
        return result;
    }
    output.close();
    if (options.started)
        options.started(child);
    collect(child, readEnd, options.timeLimit.count() > 0 ? Clock::now() + options.timeLimit : never, result);
    return result;
}

bool startLater(std::chrono::milliseconds delay, const std::vector<std::string>& arguments, const ChildOptions& options)
{
    const auto program = path(arguments.at(0));
    const Descriptor nowhere(open("/dev/null", O_WRONLY | O_CLOEXEC));
    const Descriptor input(inputFile(options.input));
    if (access(program.c_str(), X_OK) != 0 || nowhere < 0 || input < 0) {
        MOX_LOG(1, "%s cannot be started: errno %d\n", program.c_str(), errno);
        return false;
    }
    // The shell only waits: it hands the words on as they are.
    const auto seconds = format("%g", std::chrono::duration<double>(delay).count());
    std::vector<std::string> words{"sh", "-c", "sleep \"$0\" && exec \"$@\"", seconds, program};
    words.insert(words.end(), arguments.begin() + 1, arguments.end());
    const ChildSection section; // leaves the process to the system to reap
    pid_t child;
    return start(words, options, SpawnSettings(input, nowhere, nowhere), child) == 0;
}

} // namespace mox
