#include "platform/system/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>

#include "platform/system/descriptor.h"
#include "platform/system/paths.h"

namespace mox {
namespace {

bool writeAll(int fd, std::string_view data)
{
    while (!data.empty()) {
        const ssize_t written = write(fd, data.data(), data.size());
        if (written > 0)
            data.remove_prefix(written);
        else if (written == 0 || errno != EINTR)
            return false;
    }
    return true;
}

} // namespace

bool writeFile(const std::string& name, std::string_view data, int mode)
{
    const std::string target = path(name);
    std::string temporary = target + ".XXXXXX";
    Descriptor file(mkostemp(temporary.data(), O_CLOEXEC));
    if (file < 0)
        return false;
    const bool written = fchmod(file, mode) == 0 && writeAll(file, data) && file.close() &&
                         rename(temporary.c_str(), target.c_str()) == 0;
    if (!written)
        unlink(temporary.c_str());
    return written;
}

std::optional<std::string> readFile(const std::string& name)
{
    const Descriptor file(openFile(name, O_RDONLY | O_NONBLOCK)); // does not wait for the writer of a pipe
    struct stat status;
    if (file < 0 || fstat(file, &status) != 0 || !S_ISREG(status.st_mode))
        return std::nullopt;
    std::string data(status.st_size + 1, '\0'); // 1 more finds the end: growing would copy secrets
    size_t length = 0;
    while (true) {
        if (length == data.size())
            data.resize(length + 4096); // the file has grown
        const ssize_t count = read(file, data.data() + length, data.size() - length);
        if (count == 0)
            break;
        if (count > 0)
            length += count;
        else if (errno != EINTR)
            return std::nullopt;
    }
    data.resize(length);
    return data;
}

bool removeFile(std::string_view name) noexcept
{
    char file[PATH_MAX];
    const int length = snprintf(file, sizeof file, "%s%.*s", rootFolder(), static_cast<int>(name.size()), name.data());
    return length < PATH_MAX && unlink(file) == 0;
}

int openFile(const std::string& name, int flags, int mode)
{
    const std::string file = path(name);
    flags |= O_NOFOLLOW | O_CLOEXEC;
    if (flags & O_CREAT) {
        const int fd = open(file.c_str(), flags | O_EXCL, mode);
        if (fd >= 0)
            fchmod(fd, mode); // the process's mask must not change it
        if (fd >= 0 || errno != EEXIST || flags & O_EXCL)
            return fd;
    }
    return open(file.c_str(), flags & ~O_CREAT);
}

bool makeFolder(const std::string& name, int mode)
{
    std::string folder = path(name);
    while (folder.size() > 1 && folder.back() == '/')
        folder.pop_back(); // with a "/" at its end a link would be followed
    if (mkdir(folder.c_str(), mode) == 0)
        return chmod(folder.c_str(), mode) == 0; // the process's mask must not change it
    struct stat status;
    return errno == EEXIST && lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) &&
           (status.st_uid == 0 || status.st_uid == geteuid());
}

} // namespace mox
