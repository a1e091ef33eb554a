// Starts commands from an argument list, never through a shell, and waits for them within a time limit.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include <sys/types.h>

namespace mox {

// While an object of this class exists, ended children keep their status until they are waited for. Otherwise SIGCHLD
// is ignored, and the system reaps them.
class ChildSection {
public:
    ChildSection();
    ~ChildSection();
    ChildSection(const ChildSection&) = delete;
    ChildSection& operator=(const ChildSection&) = delete;
};

// The time limit of a command if the caller sets no other: two minutes. Tests shorten it.
extern std::chrono::milliseconds usualTimeLimit;

// How long a command may run. After that it is killed with its whole process group.
struct TimeLimit {
    TimeLimit() = default;
    template <class Count, class Unit>
    TimeLimit(std::chrono::duration<Count, Unit> limit) : length(limit)
    {
    }

    std::chrono::milliseconds length = usualTimeLimit;
};

// The environment of a child is that of this process, but for a fixed PATH; of a set-user-ID process it is only TZ.
// Variables that describe the caller replace those of the same name: always those of geps_2env, and also those of a
// CallerEnvironment, while one exists. Commands that depend on the caller's fabric or chassis role need one. The
// variables named here replace both.
struct ChildOptions {
    std::vector<std::string> environment; // "NAME=value"; a bare "NAME" leaves that variable out
    std::string input;                    // its standard input; use this to pass a secret
    std::string outputFile;             // if set, the standard output and error go to this file and not into the result
    bool keepErrors = true;             // whether the standard error belongs to the output
    TimeLimit timeLimit{};              // {.timeLimit = 10min}
    size_t outputLimit = 16 << 20;      // most bytes of output; a child that writes more is killed
    std::function<void(pid_t)> started; // called with the child's process id, which is also the id of its process group
};

struct ChildResult {
    int status = -1; // as from waitpid; -1 when no child could be made; "killed" when it exceeded a limit
    bool timedOut = false;
    bool outputCut = false;
    std::string output;

    bool succeeded() const { return status == 0; }
    int exitCode() const;                   // 127 when the program could not be run, 128 + signal when it was killed
    bool ranToItsEnd() const;               // whatever its exit code; then the output is complete
    std::vector<std::string> lines() const; // of the output, without their line ends
};

// Whether a command can get a text of a request as an argument: it is no option, and has no control characters.
bool isPlainArgument(std::string_view, size_t longest = SIZE_MAX);

// Runs a program, in the folder "/", and waits for its end. An absolute program path is taken below the root folder of
// the switch. A name without a folder is one of this machine's programs or a command of the switch. The caller must
// refuse words from a request that are no plain arguments.
ChildResult runChild(const std::vector<std::string>& arguments, const ChildOptions& = {});

// How many programs the calling thread has started so far.
size_t childrenOfThread();

// Starts a program after a delay. Its path must be absolute. Nobody waits for it, and it goes on when this process
// ends. Returns false when it cannot be started. Only the environment and the input of the options are used.
bool startLater(std::chrono::milliseconds delay, const std::vector<std::string>& arguments, const ChildOptions& = {});

// Quotes a text as one word for a shell. Only for rsh and ssh, which give their words to the shell at the other end:
// runChild({"/usr/bin/rsh", "-n", peer, "LOGIN_ID=" + shellWord(login), tool, shellWord(name)}).
std::string shellWord(std::string_view text);

} // namespace mox
