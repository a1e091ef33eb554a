// Files and folders of the switch.
#pragma once

#include <string>
#include <string_view>

namespace mox {

// Where the absolute paths of the switch begin: the folder named by the environment variable MOX_ROOT, which is
// not set on a switch.
const char* rootFolder() noexcept;

// Where an absolute path of the switch lies.
std::string path(std::string_view absolute);

} // namespace mox
