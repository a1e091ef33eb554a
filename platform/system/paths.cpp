#include "platform/system/paths.h"

#include <cstdlib>

namespace mox {

const char* rootFolder() noexcept
{
    // Asked once: other threads may be changing the environment.
    static const char* const root = secure_getenv("MOX_ROOT");
    return root ? root : "";
}

std::string path(std::string_view absolute)
{
    return std::string(rootFolder()).append(absolute);
}

} // namespace mox
