#include "platform/system/paths.h"

#include <cstdlib>

namespace mox {

const char* rootFolder() noexcept
{
    // Read only once, since other threads may change the environment later.
    static const char* const root = secure_getenv("MOX_ROOT");
    return root ? root : "";
}

std::string path(std::string_view absolute)
{
    return std::string(rootFolder()).append(absolute);
}

} // namespace mox
