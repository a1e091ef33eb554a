// Files and folders of the switch.
#pragma once

#include <string>
#include <string_view>

namespace mox {

// Where an absolute path of the switch lies: below the folder named by the environment variable
// MOX_ROOT, which is not set on a switch.
std::string path(std::string_view absolute);

} // namespace mox
