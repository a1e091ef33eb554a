#include "tarix/standin/root.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include <fcntl.h>
#include <unistd.h>

#include "tarix/standin/commands.h"
#include "tarix/standin/control.h"
#include "tarix/standin/files.h"

namespace tarix {

namespace {

namespace fs = std::filesystem;

constexpr char rootVariable[] = "MOX_ROOT";
constexpr char modelVariable[] = "TARIX_MODEL";
constexpr char ipcFolder[] = "/run/tarix/ipc";
constexpr char timeFile[] = "/tmp/mox_shm_file";
constexpr int chassisTimes = 3;
constexpr int switchTimes = 8;

const char* const folders[] = {"/etc/tarix", "/tmp", "/tarix/lib", "/tarix/cliexec", ipcFolder};

bool rootIsOwn = false;

// What the variables say. They are read only once, since the host process may clear its environment, and never
// destroyed, since threads may outlive static objects.
struct Folders {
    std::string root;
    std::string model;
};

Folders& known()
{
    static Folders* const only = new Folders;
    return *only;
}

// A folder that this process has made, and that an environment variable names. It is removed when the process ends, but
// not when a child process does.
class OwnFolder {
public:
    OwnFolder(const char* variable, std::string& known, const fs::path& parent)
    {
        std::string name = parent / "tarix-XXXXXX";
        if (!mkdtemp(name.data())) {
            perror("tarix: no folder");
            abort();
        }
        folder = known = name;
        setenv(variable, name.c_str(), 1);
    }

    ~OwnFolder()
    {
        std::error_code ignored;
        if (getpid() == owner)
            fs::remove_all(folder, ignored);
    }

    fs::path folder;

private:
    pid_t owner = getpid();
};

// Empties a folder, but keeps the commands that are as they were installed. Returns whether there are any.
bool clear(const fs::path& folder, const std::string& absolute)
{
    bool kept = false;
    std::error_code ignored; // a command that was left running may still make and remove files
    for (const auto& entry : fs::directory_iterator(folder, ignored)) {
        const std::string name = absolute + '/' + entry.path().filename().string();
        if (!entry.is_symlink() && entry.is_directory() ? clear(entry, name) : isIntactCommand(name))
            kept = true;
        else
            fs::remove(entry, ignored);
    }
    return kept;
}

OwnFolder& ownRoot()
{
    static OwnFolder root(rootVariable, known().root, fs::temp_directory_path());
    rootIsOwn = true;
    return root;
}

void writeTimes(off_t place, const std::string& bytes)
{
    const int file = open(path(timeFile).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0664);
    if (pwrite(file, bytes.data(), bytes.size(), place) != ssize_t(bytes.size()))
        perror("tarix: event times");
    close(file);
}

void furnish()
{
    for (const char* folder : folders)
        fs::create_directories(path(folder));
    fs::permissions(path(ipcFolder), fs::perms(0750));
    installCommands();
    writeTimes(0, std::string((chassisTimes + logicalSwitchLimit * switchTimes) * sizeof(uint32_t), '\0'));
}

} // namespace

std::string path(std::string_view absolute)
{
    return known().root + std::string(absolute);
}

std::string ownFile(std::string_view name)
{
    return known().model + '/' + std::string(name);
}

std::vector<std::string> variablesOfCommands()
{
    return {std::string(rootVariable) + '=' + known().root, std::string(modelVariable) + '=' + known().model};
}

void adoptRoot()
{
    // Only a folder that the stand-in has made may be written to, and not, for example, the real root.
    if (const char* root = getenv(rootVariable); root && *root) {
        known().root = fs::absolute(root); // commands start in another folder
        setenv(rootVariable, known().root.c_str(), 1);
    }
    const bool inherited = !known().root.empty() && fs::exists(path(ipcFolder));
    if (!inherited) {
        ownRoot();
        furnish();
    }
    // Below the root, so that a process that is killed leaves nothing behind when the root is removed.
    static const OwnFolder ofModel(modelVariable, known().model, path("/run/tarix"));
    watchCommands();
}

bool ownsRoot()
{
    return rootIsOwn;
}

void renewRoot()
{
    const auto& root = ownRoot();

    // Running processes have mapped the file of the event times, so it is kept.
    const std::string kept = root.folder.string() + ".times";
    rename(path(timeFile).c_str(), kept.c_str());
    clear(root.folder, "");
    fs::create_directories(path("/tmp"));
    rename(kept.c_str(), path(timeFile).c_str());
    furnish();
    watchCommands();
}

void setEventTime(int logicalSwitch, int word, uint32_t time)
{
    const int place = logicalSwitch < 0 ? word : chassisTimes + logicalSwitch * switchTimes + word;
    writeTimes(place * sizeof time, {char(time >> 24), char(time >> 16), char(time >> 8), char(time)});
}

} // namespace tarix
