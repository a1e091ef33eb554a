#include "tarix/standin/commands.h"

#include <cstdio>
#include <cstring>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "tarix/standin/control.h"
#include "tarix/standin/embedded.h"
#include "tarix/standin/files.h"
#include "tarix/standin/registry.h"

namespace tarix {

namespace {

constexpr int commandMode = 0755;
constexpr timespec installed{1'600'000'000, 0}; // modification time of a command that was not changed

struct Effect {
    std::string name;
    void (*apply)(const std::string& arguments);
};

struct Secret {
    std::string command;
    std::string argument;
};

// The log of commands begins with a mark, which each command changes after writing its line. The mark is mapped into
// memory, so that looking for new lines costs nothing.
constexpr char logFile[] = "commands";
constexpr size_t markSize = 8;
constexpr char firstMark[] = "00000000\n";

struct {
    const char* mark = nullptr;
    char seenMark[markSize];
    off_t end; // the log has been read up to here
} log;

// It does not stay open, since the host process may close descriptors that it does not know.
int openLog()
{
    return open(ownFile(logFile).c_str(), O_RDONLY | O_CLOEXEC);
}

std::string nameOf(const std::string& path)
{
    return path.substr(path.rfind('/') + 1);
}

// A shell function that writes a command's line for the log: its name and its arguments, with "***" for secrets.
std::string lineWriter()
{
    std::string byPlace, byWord, byTool;
    for (const auto& [command, argument] : registered<Secret>()) {
        const std::string both = '\'' + command + ' ' + argument + '\'';
        if (argument.find_first_not_of("0123456789") == argument.npos)
            byPlace += both + ") shown='***';; ";
        else if (argument == ",,,")
            byWord += '\'' + command + " '*,*,*,*) shown=${word%\"${word#*,*,*,}\"}'***';; ";
        else if (argument.ends_with('='))
            byWord += both + "*) [ \"$shown\" = '***' ] || shown='" + argument + "***';; ";
        else
            byWord += both + ") next='***';; ";
        byTool += '\'' + command + "') tool=${word##*/} place=0;; ";
    }
    return "tarix_line() {\n"
           "  local line= tool= place=0 next= word shown end='\n'\n"
           "  for word; do\n"
           "    shown=${next:-$word} next= place=$((place + 1))\n"
           "    case \"$tool $place\" in " +
           byPlace +
           "esac\n"
           "    case \"$tool $word\" in " +
           byWord +
           "esac\n"
           "    [ \"$tool\" ] || case ${word##*/} in " +
           byTool +
           "esac\n"
           "    line=\"${line:+$line }$shown\"\n"
           "  done\n"
           "  while [ \"$line\" != \"${line%%\"$end\"*}\" ]; do\n"
           "    line=${line%%\"$end\"*}'\\n'${line#*\"$end\"}\n" // an argument is no line of its own
           "  done\n"
           "  printf '%s\\n' \"$line\"\n"
           "}\n";
}

void takeEffect(const std::string& line)
{
    const auto blank = line.find(' ');
    const auto name = line.substr(0, blank);
    note(Event::Run, line);
    for (const Effect& effect : registered<Effect>())
        if (effect.name == name)
            effect.apply(blank == std::string::npos ? "" : line.substr(blank + 1));
}

} // namespace

CommandEffect::CommandEffect(const char* name, void (*apply)(const std::string& arguments))
{
    registered<Effect>().push_back({name, apply});
}

SecretArguments::SecretArguments(const char* name, std::initializer_list<const char*> arguments)
{
    for (const char* argument : arguments)
        registered<Secret>().push_back({name, argument});
}

void installCommand(const std::string& absolute, const std::string& shellLines)
{
    const std::string written = std::string("\"${TARIX_MODEL:?}/") + logFile + '"';
    std::string script = "#!/bin/sh\n" + lineWriter();
    script += "tarix_line '" + nameOf(absolute) + "' \"$@\" >>" + written + '\n';
    script += "printf '%08d' $$ 1<>" + written + '\n';
    writeFile(absolute, script + shellLines + '\n', commandMode);
}

bool isIntactCommand(std::string_view absolute)
{
    struct stat status;
    if (lstat(path(absolute).c_str(), &status) != 0 || status.st_mode != (S_IFREG | commandMode) ||
        status.st_mtime != installed.tv_sec)
        return false;
    for (const EmbeddedFile& file : embeddedFiles())
        if (file.path == absolute)
            return true;
    return false;
}

void installCommands()
{
    for (const EmbeddedFile& file : embeddedFiles()) {
        if (file.folder != "commands" || isIntactCommand(file.path))
            continue;
        // The caller may have left only the folders of the switch's commands to search.
        installCommand(std::string(file.path), "PATH=$PATH:/usr/bin:/bin\n" + std::string(file.content));
        const timespec times[] = {installed, installed};
        utimensat(AT_FDCWD, path(file.path).c_str(), times, 0);
    }
}

void watchCommands()
{
    if (log.mark)
        munmap(const_cast<char*>(log.mark), markSize);
    replaceFile(ownFile(logFile), firstMark, 0664);
    const int file = openLog();
    void* mapped = mmap(nullptr, markSize, PROT_READ, MAP_SHARED, file, 0);
    if (mapped == MAP_FAILED) {
        perror("tarix: log of commands");
        abort();
    }
    log.mark = static_cast<const char*>(mapped);
    memcpy(log.seenMark, log.mark, markSize);
    log.end = lseek(file, 0, SEEK_END);
    close(file);
}

void noticeCommands()
{
    if (memcmp(log.mark, log.seenMark, markSize) == 0)
        return;
    const int file = openLog();
    if (file < 0)
        return; // no descriptor is left, so the next call looks again
    memcpy(log.seenMark, log.mark, markSize);
    std::string text(lseek(file, 0, SEEK_END) - log.end, '\0');
    text.resize(std::max<ssize_t>(pread(file, text.data(), text.size(), log.end), 0));
    close(file);
    text.resize(text.rfind('\n') + 1); // leaves out an unfinished line
    log.end += text.size();            // before the effects, which may call the switch OS and so come here again
    size_t start = 0;
    for (size_t end; (end = text.find('\n', start)) != std::string::npos; start = end + 1)
        takeEffect(text.substr(start, end - start));
}

} // namespace tarix
