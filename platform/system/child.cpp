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
#include <list>
#include <mutex>
#include <new>
#include <set>
#include <string_view>

#include "platform/log.h"
#include "platform/result.h"
#include "platform/system/awaited_child.h"
#include "platform/system/caller.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"

using namespace std::chrono_literals;

namespace mox {

std::chrono::milliseconds usualTimeLimit = 2min;

namespace {

using Clock = std::chrono::steady_clock;

constexpr int programNotRun = 127;

std::mutex sectionMutex;
int openSections = 0;
// Children that may still run, and that nobody will wait for. Never destroyed, since threads may outlive static
// objects.
auto& unattended = *new std::list<pid_t>;

thread_local size_t childrenStarted = 0;

void setChildDisposition(void (*handler)(int))
{
    struct sigaction action {};
    action.sa_handler = handler;
    sigaction(SIGCHLD, &action, nullptr);
}

// Reaps unattended children that have ended during a section. This is done whenever a section begins or ends, since the
// system reaps them outside of sections, and a reused process id may then belong to another child that is waited for.
void reapUnattended()
{
    unattended.remove_if([](pid_t child) { return waitpid(child, nullptr, WNOHANG) != 0; });
}

// A child process. If it still runs when the object is destroyed, it becomes unattended.
class Child {
public:
    Child() = default;
    ~Child()
    {
        if (id() <= 0)
            return;
        const std::lock_guard lock(sectionMutex);
        unattended.splice(unattended.end(), entry);
    }
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    pid_t id() const { return entry.front(); }
    void started(pid_t as) { entry.front() = as; }
    bool runs(int* status)
    {
        if (id() > 0 && waitpid(id(), status, WNOHANG) != 0)
            entry.front() = 0;
        return id() > 0;
    }

private:
    std::list<pid_t> entry{0}; // allocated early, so that the destructor needs no memory
};

// Returns the pointers that exec takes. The texts must outlive them.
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

// Where programs without a folder are found. The host's search path may lead to anybody's.
std::string searchPath()
{
    std::string folders = "/bin:/usr/bin:/sbin:/usr/sbin";
    for (const char* folder :
         {"/tarix/link_bin", "/tarix/link_abin", "/tarix/link_sbin", "/tarix/cliexec", "/tarix/rbin", "/tarix/sbin"})
        folders += ':' + path(folder);
    return folders;
}

// Returns the file of a program, or an empty text if there is none.
std::string findProgram(const std::string& name)
{
    if (name.starts_with('/'))
        return path(name);
    for (const auto& folder : splitList(searchPath(), ":"))
        if (auto file = folder + '/' + name; access(file.c_str(), X_OK) == 0)
            return file;
    return {};
}

std::vector<std::string> environmentWith(const std::vector<std::string>& changes)
{
    std::vector<std::string> all;
    std::set<std::string_view> names;
    const auto add = [&](std::string_view variable) {
        if (names.insert(nameOf(variable)).second && nameOf(variable) != variable)
            all.emplace_back(variable);
    };
    std::for_each(changes.begin(), changes.end(), add);
    const auto search = "PATH=" + searchPath();
    add(search);
    const auto usual = variablesForCommands();
    std::for_each(usual.begin(), usual.end(), add);
    return all;
}

// Makes a file in memory that holds the text, ready to be read from its start. Unlike with a pipe, the writer never
// waits for the child.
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

// The settings that the child starts with: its descriptors, the root folder, default signals, and a session of its own,
// which has no terminal to ask on and is also a process group.
class SpawnSettings {
public:
    SpawnSettings(Descriptor& input, Descriptor& output, Descriptor& errors)
    {
        // In a host without standard streams these may have their numbers, and would overwrite each other.
        for (Descriptor* ours : {&input, &output, &errors})
            if (*ours <= STDERR_FILENO)
                ours->reset(fcntl(*ours, F_DUPFD_CLOEXEC, STDERR_FILENO + 1));
        posix_spawn_file_actions_init(&files);
        const std::pair<int, int> descriptors[] = {
            {input, STDIN_FILENO}, {output, STDOUT_FILENO}, {errors, STDERR_FILENO}};
        for (const auto& [ours, childs] : descriptors)
            error = std::max(error, posix_spawn_file_actions_adddup2(&files, ours, childs));
        error = std::max(error, posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1));
        error = std::max(error, posix_spawn_file_actions_addchdir_np(&files, "/")); // the host's may be gone

        sigset_t none, all;
        sigemptyset(&none);
        sigfillset(&all);
        posix_spawnattr_init(&attributes);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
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
    int error = 0; // if it is not 0, no child may be started
};

// Starts the program. Returns 0, or the error number.
int start(const std::vector<std::string>& arguments, const ChildOptions& options, const SpawnSettings& settings,
          Child& child)
{
    if (settings.error != 0)
        return settings.error;
    ++childrenStarted;
    const auto environment = environmentWith(options.environment);
    const EffectiveUserGuard user; // shells return to the real one
    if (!user.holds())
        return EPERM;
    const auto program = findProgram(arguments.front());
    pid_t id;
    const int error = posix_spawnp(&id, program.c_str(), &settings.files, &settings.attributes,
                                   pointersTo(arguments).data(), pointersTo(environment).data());
    if (error == 0)
        child.started(id);
    return error;
}

// Reads what a pipe holds now. Returns false when nobody can write to it any more.
bool readAvailable(int fd, std::string& text)
{
    constexpr size_t sizeOfPipe = 65'536; // too much for the stack of some threads
    const size_t length = text.size();
    text.resize(length + sizeOfPipe);
    const ssize_t count = read(fd, text.data() + length, sizeOfPipe);
    text.resize(length + std::max<ssize_t>(count, 0));
    return count != 0;
}

int millisecondsUntil(Clock::time_point end, Clock::duration atMost)
{
    const auto left = std::clamp(end - Clock::now(), Clock::duration::zero(), atMost);
    return static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(left).count());
}

// Reads the output until the child ends or exceeds a limit. Processes that the child leaves behind may keep the pipe
// open, but are not waited for.
void collect(Child& child, int output, const ChildOptions& options, ChildResult& result)
{
    const Descriptor process(static_cast<int>(syscall(SYS_pidfd_open, child.id(), 0)));
    const auto nextLook = process < 0 ? 50ms : 1min; // older kernels do not report the end of a process
    pollfd waited[] = {{process, POLLIN, 0}, {output, POLLIN, 0}};
    const auto runs = [&] { return child.runs(&result.status); };
    const auto wroteTooMuch = [&] { return result.output.size() > options.outputLimit; };

    const auto end = Clock::now() + options.timeLimit.length;
    bool isRunning;
    while ((isRunning = runs()) && Clock::now() < end && !wroteTooMuch()) {
        poll(waited, std::size(waited), millisecondsUntil(end, nextLook));
        if (waited[1].revents && !readAvailable(output, result.output))
            waited[1].fd = -1;
    }
    if (isRunning) {
        result.timedOut = !wroteTooMuch();
        kill(-child.id(), SIGKILL);
        // A process that hangs in a driver does not end, but the caller must go on.
        for (const auto lastLook = Clock::now() + 5s; runs() && Clock::now() < lastLook;)
            poll(waited, 1, 50);
    }
    if (output >= 0)
        readAvailable(output, result.output);
    result.outputCut = wroteTooMuch();
    if (result.outputCut)
        result.output.resize(options.outputLimit);
    if (result.timedOut || result.outputCut)
        result.status = W_EXITCODE(0, SIGKILL);
}

} // namespace

ChildSection::ChildSection()
{
    const std::lock_guard lock(sectionMutex);
    if (openSections++ == 0)
        setChildDisposition(SIG_DFL);
    reapUnattended();
}

ChildSection::~ChildSection()
{
    const std::lock_guard lock(sectionMutex);
    if (--openSections == 0)
        setChildDisposition(SIG_IGN);
    reapUnattended();
}

int ChildResult::exitCode() const
{
    if (status == -1)
        return programNotRun;
    return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
}

bool ChildResult::ranToItsEnd() const
{
    return WIFEXITED(status) && exitCode() != programNotRun;
}

std::vector<std::string> ChildResult::lines() const
{
    std::vector<std::string> all;
    for (std::string_view text = output; !text.empty();) {
        const size_t end = text.find('\n');
        all.emplace_back(text.substr(0, end));
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
    }
    return all;
}

bool isPlainArgument(std::string_view text, size_t longest)
{
    return text.size() <= longest && !text.starts_with('-') && !hasControlCharacter(text);
}

ChildResult runChild(const std::vector<std::string>& arguments, const ChildOptions& options)
{
    ChildResult result;
    if (arguments.empty())
        return result;

    Descriptor nowhere(open("/dev/null", O_WRONLY | O_CLOEXEC));
    Descriptor input(inputFile(options.input));
    Descriptor output, readEnd;
    if (!options.outputFile.empty()) {
        output.reset(openFile(options.outputFile, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC));
    } else if (int ends[2]; pipe2(ends, O_CLOEXEC) == 0) {
        readEnd.reset(ends[0]);
        output.reset(ends[1]);
        fcntl(readEnd, F_SETFL, O_NONBLOCK);
    }
    if (nowhere < 0 || input < 0 || output < 0) {
        MOX_LOG(Failure, "No input or output for %s: errno %d", arguments.front().c_str(), errno);
        return result;
    }

    const ChildSection section;
    const SpawnSettings settings(input, output, options.keepErrors ? output : nowhere);
    Child child;
    if (const int error = start(arguments, options, settings, child); error != 0) {
        MOX_LOG(Failure, "%s does not run: errno %d", arguments.front().c_str(), error);
        if (error == ENOMEM)
            throw std::bad_alloc();
        if (error != EAGAIN)
            result.status = W_EXITCODE(programNotRun, 0);
        return result;
    }
    output.close();
    try {
        if (options.started)
            options.started(child.id());
        collect(child, readEnd, options, result);
    } catch (...) {
        if (child.id() > 0)
            kill(-child.id(), SIGKILL); // nobody would enforce its limits any more
        throw;
    }
    if (result.timedOut || result.outputCut)
        MOX_LOG(Important, "%s passed its %s limit", arguments.front().c_str(), result.timedOut ? "time" : "output");
    return result;
}

size_t childrenOfThread()
{
    return childrenStarted;
}

bool startLater(std::chrono::milliseconds delay, const std::vector<std::string>& arguments, const ChildOptions& options)
{
    const auto program = path(arguments.at(0));
    Descriptor nowhere(open("/dev/null", O_WRONLY | O_CLOEXEC));
    Descriptor input(inputFile(options.input));
    if (eaccess(program.c_str(), X_OK) != 0 || nowhere < 0 || input < 0) {
        MOX_LOG(Important, "%s cannot be started: errno %d", program.c_str(), errno);
        return false;
    }
    // The shell only waits. It passes the words on unchanged.
    const auto seconds = format("%g", std::chrono::duration<double>(delay).count());
    std::vector<std::string> words{"sh", "-c", "sleep \"$0\" && exec \"$@\"", seconds, program};
    words.insert(words.end(), arguments.begin() + 1, arguments.end());
    const ChildSection section;
    Child child;
    return start(words, options, SpawnSettings(input, nowhere, nowhere), child) == 0;
}

// The output goes to a file in memory. A pipe would end the program once nobody reads it.
Awaited startAndAwait(const std::vector<std::string>& arguments, std::string_view text, TimeLimit limit)
{
    Descriptor nowhere(open("/dev/null", O_RDWR | O_CLOEXEC));
    Descriptor output(memfd_create("output", MFD_CLOEXEC));
    const ChildSection section;
    Child child;
    if (nowhere < 0 || output < 0 || start(arguments, {}, SpawnSettings(nowhere, output, nowhere), child) != 0)
        return Awaited::NotStarted;
    std::string said;
    for (const auto end = Clock::now() + limit.length; Clock::now() < end; poll(nullptr, 0, 20)) {
        const bool hasEnded = !child.runs(nullptr);
        char buffer[4096];
        for (ssize_t count; (count = pread(output, buffer, sizeof buffer, static_cast<off_t>(said.size()))) > 0;)
            said.append(buffer, count);
        if (said.find(text) != std::string::npos)
            return Awaited::Said;
        if (hasEnded)
            return Awaited::Ended;
    }
    return Awaited::Silent;
}

std::string shellWord(std::string_view text)
{
    constexpr std::string_view plain = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-.,/:@+";
    if (!text.empty() && text.find_first_not_of(plain) == text.npos)
        return std::string(text);
    std::string word = "'";
    for (const char c : text)
        word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + "'";
}

} // namespace mox
