#include "platform/system/paths.h"

#include <cstdlib>

namespace mox {

std::string path(std::string_view absolute)
{
    // Asked once: other threads may be changing the environment.
    static const char* const root = secure_getenv("MOX_ROOT");
    return std::string(root ? root : "").append(absolute);
}

} // namespace mox
