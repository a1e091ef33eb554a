// Files that have a fixed name under /tmp because other programs expect them there. Anybody can make a link or a file
// of that name first. Paths are those of the switch; readFile and removeFile are in platform/system/files.h.
#pragma once

#include <string>
#include <string_view>

namespace mox {

enum class FileReaders { Owner = 0600, Group = 0660, Everyone = 0644 };

// Writes a new file in place of whatever has the name. Returns false when that fails.
bool writeFixedFile(const std::string& path, std::string_view data, FileReaders = FileReaders::Owner);

// Appends a line to a file. Also returns false when the name belongs to a link, to anything but a regular file, or to a
// file of another user than ours or root.
bool appendLine(const std::string& path, std::string_view line, FileReaders ofNewFile = FileReaders::Owner);

// Whether a text from a request is only a file name: not a path, and not an option.
bool isPlainFileName(std::string_view);

// A file for a tool that is about to run. It is removed with the object.
class ScratchFile {
public:
    ScratchFile(std::string path, std::string_view data, FileReaders = FileReaders::Owner);
    ~ScratchFile();
    ScratchFile(const ScratchFile&) = delete;
    ScratchFile& operator=(const ScratchFile&) = delete;

    const std::string path;
    const bool written;
};

} // namespace mox
