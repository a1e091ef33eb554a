// Child processes: commands of the switch OS, run from an argument list, never through a shell.
#pragma once

#include <chrono>
#include <functional>
#include <mutex>
#include <string>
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

// Held while the environment of this process changes: children inherit it.
extern std::recursive_mutex environmentMutex;

struct ChildOptions {
    std::vector<std::string> environment; // "NAME=value", added to the caller's or replacing it there
    std::string input;                    // its standard input
    std::string outputFile;               // its standard output and error go here instead of into the result
    bool keepErrors = true;               // standard error counts as output
    std::chrono::seconds timeLimit{0};    // then it is killed; 0: none
    std::function<void(pid_t)> started;   // told its process id, which is that of its process group too
};

struct ChildResult {
    int status = -1; // as waitpid gives it; -1 when no child could be made
    bool timedOut = false;
    std::string output;

    bool succeeded() const { return status == 0; }
    int exitCode() const; // 127 when the program could not be run, 128 + signal when it was killed
};

// Runs a program and waits for it. Absolute program paths lie below the root folder of the switch.
ChildResult runChild(const std::vector<std::string>& arguments, const ChildOptions& = {});

// Starts a program, given by its absolute path, after a delay. Nobody waits for it, and it goes on when
// this process ends. False when it cannot be started. Of the options the environment and the input count.
bool startLater(std::chrono::milliseconds delay, const std::vector<std::string>& arguments, const ChildOptions& = {});

} // namespace mox
