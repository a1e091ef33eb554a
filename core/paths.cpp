#include "core/paths.h"

#include <cstdlib>

namespace mox {

std::string path(std::string_view absolute)
{
    const char* root = secure_getenv("MOX_ROOT");
    return std::string(root ? root : "").append(absolute);
}

} // namespace mox
