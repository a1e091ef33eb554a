// Reads and writes whole files in folders to which others can write too. Links are never followed, no file is ever seen
// half written, and only the owner and the group have access unless the caller allows more.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace mox {

// Paths are absolute paths of the switch, below its root folder.

// Writes a temporary file and renames it. Returns false when anything has failed; then no file is left.
bool writeFile(const std::string& path, std::string_view data, int mode = 0660);
std::optional<std::string> readFile(const std::string& path);
bool removeFile(std::string_view path) noexcept; // works even when memory is short

// Opens a file without following links. Returns -1 on failure. The mode is for a new file.
int openFile(const std::string& path, int flags, int mode = 0660);

// Makes a folder. An existing one is accepted only if it is not a link and belongs to root or to this process's user.
bool makeFolder(const std::string& path, int mode);

} // namespace mox
