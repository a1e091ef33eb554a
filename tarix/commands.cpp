/*
 * Writes shell scripts that log their own calls, and turns that log into journal entries and
 * changes of the model. installCommands creates the scripts and the log, watchCommands then opens
 * and maps the log, and noticeCommands, which needs that mapping, hands new lines to takeEffect.
 * watchCommands and noticeCommands share one record of the reading position and the mark last
 * seen.
 */
#include "tarix/commands.h"

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "tarix/control.h"
#include "tarix/moxdaskpass.h" // generated from the daemon's script
#include "tarix/sshutil.h"

namespace tarix {

void commitConfiguration(int logicalSwitch);

namespace {

namespace fs = std::filesystem;

// The shell lines run after the script has logged its call. With a null effect the call is
// journalled and the model stays as it is.
struct Command {
    const char* path;
    const char* shellLines;
    void (*effect)(const std::string& arguments); // on the model
};

// The commands that every switch has. Tests install others, or replace these.
const Command commands[] = {
    {"/tarix/cliexec/configcommit", "",
     [](const std::string& arguments) {
         int logicalSwitch = 0;
         if (sscanf(arguments.c_str(), "-i %d", &logicalSwitch) == 1)
             commitConfiguration(logicalSwitch);
     }},
    {"/tarix/cliexec/reboot", "", nullptr},
    {"/tarix/cliexec/sshutil", sshutil, nullptr},
    {"/tarix/cliexec/supportsave", "", nullptr},
    {"/tarix/cliexec/sysshutdown", "", nullptr},
    {"/sbin/ip", "echo '2: eth0    inet6 fe80::20a:bff:fe00:1/64 scope link'", nullptr},
    {"/tarix/lantrex/htdocs/vyx_system_script",
     "cd \"$MOX_ROOT/tmp\" && tool=$1 && shift && exec \"$MOX_ROOT$tool\" \"$@\"", nullptr},
    {"/tarix/libexec/moxdaskpass", moxdaskpass, nullptr},
    {"/usr/bin/rsh", "echo '2: bond0    inet6 fe80::20a:bff:fe00:2/64 scope link'", nullptr},
};

// The log of commands: first a mark that each command changes when it has written its line. The
// mark is mapped, so that to look for news costs nothing.
constexpr char logFile[] = "/run/tarix/commands";
// Has to match the '%08d' in the scripts: process 1234 writes 00001234.
constexpr size_t markSize = 8;
constexpr char firstMark[] = "00000000\n";

struct {
    int file = -1;
    const char* mark = nullptr;
    char seenMark[markSize];
    off_t end; // what lies before it has been read
} log;

std::string nameOf(const std::string& path)
{
    return path.substr(path.rfind('/') + 1);
}

// The file name alone selects the effect, as the scripts do not log their folder: "configcommit -i
// 3" passes "-i 3" to the effect of configcommit.
void takeEffect(const std::string& line)
{
    const auto blank = line.find(' ');
    const auto name = line.substr(0, blank);
    note(Event::Run, line);
    for (const auto& command : commands)
        if (command.effect && nameOf(command.path) == name)
            command.effect(blank == std::string::npos ? "" : line.substr(blank + 1));
}

} // namespace

void installCommand(const std::string& absolute, const std::string& shellLines)
{
    const fs::path file = path(absolute);
    const std::string written = '\'' + path(logFile) + '\'';
    fs::create_directories(file.parent_path());
    // The line is appended before the mark changes, so a reader who sees a new mark finds the line
    // in place. Opening with 1<> overwrites the first 8 bytes and keeps the rest, where > would
    // empty the log.
    std::ofstream(file) << "#!/bin/sh\n"
                        << "printf '%s\\n' \"" << nameOf(absolute) << "${*:+ $*}\" >>" << written << '\n'
                        << "printf '%08d' $$ 1<>" << written << '\n'
                        << shellLines << '\n';
    fs::permissions(file, fs::perms(0755));
}

void installCommands()
{
    for (const auto& command : commands)
        installCommand(command.path, command.shellLines);
    // Touching the mapping of an empty file raises SIGBUS, so the mark must exist before
    // watchCommands runs.
    std::ofstream(path(logFile)) << firstMark;
}

void watchCommands()
{
    if (log.file >= 0) {
        munmap(const_cast<char*>(log.mark), markSize);
        close(log.file);
    }
    log.file = open(path(logFile).c_str(), O_RDONLY | O_CLOEXEC);
    void* mapped = mmap(nullptr, markSize, PROT_READ, MAP_SHARED, log.file, 0);
    if (mapped == MAP_FAILED) {
        perror("tarix: log of commands");
        abort();
    }
    log.mark = static_cast<const char*>(mapped);
    memcpy(log.seenMark, log.mark, markSize);
    // Calls logged before this point are skipped, not replayed.
    log.end = lseek(log.file, 0, SEEK_END);
}

void noticeCommands()
{
    if (memcmp(log.mark, log.seenMark, markSize) == 0)
        return;
    // Remembered before the size is taken: a command that finishes in between changes the mark
    // again and at worst causes one more look.
    memcpy(log.seenMark, log.mark, markSize);
    std::string text(lseek(log.file, 0, SEEK_END) - log.end, '\0');
    text.resize(std::max<ssize_t>(pread(log.file, text.data(), text.size(), log.end), 0));
    size_t start = 0;
    for (size_t end; (end = text.find('\n', start)) != std::string::npos; start = end + 1)
        takeEffect(text.substr(start, end - start));
    // Here start is just past the last newline, so an incomplete line is left for a later call.
    log.end += start;
}

} // namespace tarix
