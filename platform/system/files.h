// Whole files in folders that others can write to as well: never reached through a link, never
// seen half written, open to nobody but their owner and group unless the caller says so.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace mox {

// Paths are absolute paths of the switch; they lie below its root folder.

// Writes to a temporary name and renames; false when anything failed, and then nothing is left.
bool writeFile(const std::string& path, std::string_view data, int mode = 0660);
std::optional<std::string> readFile(const std::string& path);
bool removeFile(std::string_view path) noexcept; // also without memory

// Opens without following links; -1 on failure. The mode is that of a new file.
int openFile(const std::string& path, int flags, int mode = 0660);

// An existing folder is accepted only when it is a real one that belongs to root or to us.
bool makeFolder(const std::string& path, int mode);

} // namespace mox
