// Files and folders of the switch.
#pragma once

#include <string>
#include <string_view>

namespace mox {

// Returns the folder below which the absolute paths of the switch lie. The environment variable MOX_ROOT names it, and
// is not set on a switch.
const char* rootFolder() noexcept;

// Returns where an absolute path of the switch lies on this machine.
std::string path(std::string_view absolute);

} // namespace mox
