// Starts the daemon as a separate process. The test program defines MOXD as its path.
#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>
#include <utility>

#include "platform/system/descriptor.h"

namespace mox::test {

class DaemonProcess {
public:
    ~DaemonProcess() { stop(SIGKILL); }

    void start(const std::string& preset = "fixed-port")
    {
        launch(preset);
        char text[256] = "";
        ASSERT_GT(read(output, text, sizeof text - 1), 0);
        output.close();
        EXPECT_EQ(std::string(text).find("moxd: ready"), 0u) << text;
    }

    // Starts it without waiting until it is ready.
    void launch(std::string preset = "fixed-port")
    {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
        posix_spawn_file_actions_addclose(&files, ends[0]);
        posix_spawn_file_actions_addclose(&files, ends[1]);
        char name[] = MOXD;
        char option[] = "--preset";
        char* arguments[] = {name, option, preset.data(), nullptr};
        signal(SIGCHLD, SIG_DFL);
        ASSERT_EQ(posix_spawn(&pid, name, &files, nullptr, arguments, environ), 0);
        posix_spawn_file_actions_destroy(&files);
        close(ends[1]);
        output.reset(ends[0]);
    }

    void tell(int signal) { kill(pid, signal); }

    // Waits for the process and returns its exit status.
    int wait()
    {
        int status = -1;
        waitpid(std::exchange(pid, 0), &status, 0);
        return status;
    }

    void stop(int signal)
    {
        if (pid > 0) {
            tell(signal);
            wait();
        }
    }

private:
    pid_t pid = 0;
    Descriptor output;
};

} // namespace mox::test
