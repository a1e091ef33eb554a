#include "platform/system/fixed_files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>

#include "platform/system/descriptor.h"
#include "platform/system/files.h"

namespace mox {

bool writeFixedFile(const std::string& path, std::string_view data, FileReaders readers)
{
    return writeFile(path, data, static_cast<int>(readers));
}

bool appendLine(const std::string& path, std::string_view line, FileReaders ofNewFile)
{
    // Does not wait for the reader of a pipe.
    Descriptor file(openFile(path, O_WRONLY | O_APPEND | O_CREAT | O_NONBLOCK, static_cast<int>(ofNewFile)));
    struct stat status;
    if (file < 0 || fstat(file, &status) != 0 || !S_ISREG(status.st_mode) || status.st_nlink != 1 ||
        (status.st_uid != 0 && status.st_uid != geteuid()))
        return false;
    const auto text = std::string(line) + '\n'; // written at once, so that the lines of several writers do not mix
    return write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size()) && file.close();
}

bool isPlainFileName(std::string_view name)
{
    const auto isForbidden = [](unsigned char c) { return c == '/' || c < ' ' || c == 0x7f; };
    return !name.empty() && name != "." && name != ".." && name[0] != '-' && std::ranges::none_of(name, isForbidden);
}

ScratchFile::ScratchFile(std::string name, std::string_view data, FileReaders readers)
    : path(std::move(name)), written(writeFixedFile(path, data, readers))
{
}

ScratchFile::~ScratchFile()
{
    if (written)
        removeFile(path);
}

} // namespace mox
