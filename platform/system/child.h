// Child processes: commands of the switch OS, run from an argument list, never through a shell.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include <sys/types.h>

namespace mox {

// While one exists, exited children keep their status to be waited for; outside of all such
// sections SIGCHLD is ignored and the system reaps them.
class ChildSection {
public:
    ChildSection();
    ~ChildSection();
    ChildSection(const ChildSection&) = delete;
    ChildSection& operator=(const ChildSection&) = delete;
};

// The limit of every command whose caller names no other: two minutes. Tests shorten it.
extern std::chrono::milliseconds usualTimeLimit;

// How long a command may run. Then it is killed, with its whole process group.
struct TimeLimit {
    TimeLimit() = default;
    template <class Count, class Unit>
    TimeLimit(std::chrono::duration<Count, Unit> limit) : length(limit)
    {
    }

    // For the few commands that must never be cut short. Let other requests run meanwhile (OthersMayRun).
    static TimeLimit none([[maybe_unused]] const char* whyNot) { return std::chrono::years(1); }

    std::chrono::milliseconds length = usualTimeLimit;
};

// A child has the environment of this process; over it the caller of this thread's request, as
// geps_2env gives him (always) and a CallerEnvironment does (while one exists: needed by commands that
// look at his fabric or chassis role); and over both the variables named here.
struct ChildOptions {
    std::vector<std::string> environment; // "NAME=value"; a bare "NAME" leaves that variable out
    std::string input;                    // its standard input: the way to hand over a secret
    std::string outputFile;               // its standard output and error go here instead of into the result
    bool keepErrors = true;               // standard error counts as output
    TimeLimit timeLimit{};                // {.timeLimit = 10min}
    size_t outputLimit = 16 << 20;        // bytes in the result; it is killed when it writes more
    std::function<void(pid_t)> started;   // told its process id, which is that of its process group too
};

struct ChildResult {
    int status = -1; // as waitpid gives it; -1 when no child could be made; "killed" when it passed a limit
    bool timedOut = false;
    bool outputCut = false;
    std::string output;

    bool succeeded() const { return status == 0; }
    int exitCode() const;                   // 127 when the program could not be run, 128 + signal when it was killed
    bool ranToItsEnd() const;               // with whatever exit code: its output is whole
    std::vector<std::string> lines() const; // of the output, without their line ends
};

// Runs a program and waits for it. Absolute program paths lie below the root folder of the switch.
// It sees to SIGCHLD itself. A word from a request that begins with '-' is the caller's to refuse.
ChildResult runChild(const std::vector<std::string>& arguments, const ChildOptions& = {});

// How many programs the calling thread has started so far.
size_t childrenOfThread();

// Starts a program, given by its absolute path, after a delay. Nobody waits for it, and it goes on when
// this process ends. False when it cannot be started. Of the options the environment and the input count.
bool startLater(std::chrono::milliseconds delay, const std::vector<std::string>& arguments, const ChildOptions& = {});

// The text as one word that means itself to a shell. Only for what rsh and ssh hand to the shell at the
// other end: runChild({"/usr/bin/rsh", "-n", peer, "LOGIN_ID=" + shellWord(login), tool, shellWord(name)}).
std::string shellWord(std::string_view text);

} // namespace mox
