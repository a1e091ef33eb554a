#include "providers/security/crypto_commands.h"

#include <sys/stat.h>

#include "platform/system/folders.h"
#include "platform/system/paths.h"

namespace mox {

void restartHttps()
{
    startLater({}, {cipherTool, "restarthttps"});
}

void notifyHttpsOfFailure()
{
    startLater({}, {cipherTool, "httpnotifyfail"});
}

std::optional<std::vector<std::string>> filesIn(const std::string& folder)
{
    auto names = namesIn(folder);
    if (names)
        std::erase_if(*names, [&](const std::string& name) {
            struct stat status;
            return lstat(path(folder + '/' + name).c_str(), &status) != 0 || !S_ISREG(status.st_mode);
        });
    return names;
}

} // namespace mox
