// Lists the contents of a folder of the switch.
#pragma once

#include <dirent.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/paths.h"

namespace mox {

// Returns the names in ascending order, without "." and "..", or nothing when the folder cannot be read. Takes the path
// on this machine.
inline std::optional<std::vector<std::string>> namesBelow(const std::string& folder)
{
    const std::unique_ptr<DIR, int (*)(DIR*)> directory(opendir(folder.c_str()), closedir);
    if (!directory && errno == ENOMEM)
        throw std::bad_alloc();
    if (!directory)
        return std::nullopt;
    std::vector<std::string> names;
    for (errno = 0; const dirent* entry = readdir(directory.get()); errno = 0) {
        if (const std::string_view name = entry->d_name; name != "." && name != "..")
            names.emplace_back(name);
    }
    if (errno != 0)
        return std::nullopt; // the list would be incomplete
    std::ranges::sort(names);
    return names;
}

// The same for a path of the switch.
inline std::optional<std::vector<std::string>> namesIn(const std::string& folder)
{
    return namesBelow(path(folder));
}

} // namespace mox
