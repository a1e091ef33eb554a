// Reads files of the switch, such as the one that names the running firmware.
#pragma once

#include <fstream>
#include <iterator>
#include <optional>
#include <string>

#include "tarix/standin/control.h"

namespace tarix {

inline std::optional<std::string> contentOf(std::string_view absolute)
{
    std::ifstream file(path(absolute));
    return file ? std::optional(std::string(std::istreambuf_iterator<char>(file), {})) : std::nullopt;
}

// Returns the version of the running firmware, such as "v9.2.0".
inline std::string runningFirmware()
{
    const auto line = contentOf("/etc/tarix/firmware/running").value_or("");
    return line.substr(0, line.find('\n'));
}

} // namespace tarix
