#include "platform/system/paths.h"

#include <cstdlib>
#include <cstring>

namespace mox {

const char* rootFolder() noexcept
{
    // Read only once, since other threads may change the environment later.
    static const char* const variable = secure_getenv("MOX_ROOT");
    static const char* const root = variable ? strdup(variable) : "";
    return root;
}

// When the library is loaded, since the host process may begin with clearing its environment.
[[maybe_unused]] static const char* const known = rootFolder();

std::string path(std::string_view absolute)
{
    return std::string(rootFolder()).append(absolute);
}

} // namespace mox
