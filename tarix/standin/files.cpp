/*
 * Writes the files of a switch. For a new switch, installFiles puts down the embedded files, then
 * those of the registered ModelFile objects, and then announces FilesInstalled. Later, the wrapper
 * around posix_spawnp has the model files written again before a command starts. Both ways end in
 * replaceFile, which fills a draft and renames it, so a reader sees the old content or the new,
 * not a part.
 */
#include "tarix/standin/files.h"

#include <cstdio>
#include <filesystem>

#include <fcntl.h>
#include <sys/stat.h>
#include <spawn.h>
#include <unistd.h>

#include "tarix/standin/commands.h"
#include "tarix/standin/embedded.h"
#include "tarix/standin/events.h"
#include "tarix/standin/registry.h"

namespace tarix {

namespace {

void writeModelFiles()
{
    // ModelFile::write() locks the same mutex again while this lock is held, so it has to be
    // recursive.
    const std::lock_guard lock(mutex());
    noticeCommands();
    for (const ModelFile& file : registered<ModelFile>())
        file.write();
}

} // namespace

ModelFile::ModelFile(const char* name, std::string (*content)(), int mode) : name(name), content(content), mode(mode)
{
    // Stores a copy, so the members have to be set before.
    registered<ModelFile>().push_back(*this);
}

void ModelFile::write() const
{
    const std::lock_guard lock(mutex());
    replaceFile(ownFile(name), content(), mode);
}

void writeFile(std::string_view absolute, std::string_view content, int mode)
{
    replaceFile(path(absolute), content, mode);
}

void replaceFile(const std::string& name, std::string_view content, int mode)
{
    // The thread id keeps parallel writers out of each other's draft. It lies beside the target
    // because rename() works only within one file system.
    const std::string draft = name + '.' + std::to_string(gettid());
    const auto create = [&] { return open(draft.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, mode); };
    int file = create();
    if (file < 0) {
        std::error_code seenBelow;
        std::filesystem::create_directories(name.substr(0, name.rfind('/')), seenBelow);
        file = create();
    }
    // The umask can take bits from the mode given to open(), so fchmod sets it in full.
    const bool written =
        write(file, content.data(), content.size()) == ssize_t(content.size()) && fchmod(file, mode) == 0;
    if (close(file) != 0 || !written || rename(draft.c_str(), name.c_str()) != 0)
        perror(("tarix: " + name).c_str());
}

void installFiles(Preset preset)
{
    // The preset's folder comes second, so its file wins over a common one with the same path.
    for (const std::string& folder : {std::string("files"), std::string("files-") + presetName(preset)})
        for (const EmbeddedFile& file : embeddedFiles())
            if (file.folder == folder)
                writeFile(file.path, file.content);
    for (const ModelFile& file : registered<ModelFile>())
        file.write();
    announce(FilesInstalled{});
}

} // namespace tarix

// The linker puts this function in the place of posix_spawnp, with which the management library starts commands: the
// files that follow the model have to be written before a command reads them.
extern "C" int __wrap_posix_spawnp(pid_t* child, const char* program, const posix_spawn_file_actions_t* actions,
                                   const posix_spawnattr_t* attributes, char* const arguments[],
                                   char* const environment[])
{
    tarix::writeModelFiles();
    return posix_spawnp(child, program, actions, attributes, arguments, environment);
}
