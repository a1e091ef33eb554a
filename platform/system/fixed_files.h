// Files with a fixed name under /tmp, where other programs expect them and anybody can plant a link or a file of
// that name first. Paths are those of the switch; readFile and removeFile are in platform/system/files.h.
#pragma once

#include <string>
#include <string_view>

namespace mox {

enum class FileReaders { Owner = 0600, Group = 0660, Everyone = 0644 };

// A new file takes the place of whatever has the name. False when it could not be written.
bool writeFixedFile(const std::string& path, std::string_view data, FileReaders = FileReaders::Owner);

// Adds the text and a newline. False also when the name is a link, no regular file, or another user's than ours or
// root's.
bool appendLine(const std::string& path, std::string_view line, FileReaders ofNewFile = FileReaders::Owner);

// Whether a text of a request names a file within a folder, and nothing else: no path, no option.
bool isPlainFileName(std::string_view);

// A file for a tool that is about to run; it goes with this object.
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
