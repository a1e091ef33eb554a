#include "providers/security/tools.h"

#include <algorithm>
#include <filesystem>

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
    std::vector<std::string> names;
    std::error_code error, gone;
    for (std::filesystem::directory_iterator entry(path(folder), error), end; !error && entry != end;
         entry.increment(error)) {
        if (is_regular_file(entry->symlink_status(gone)))
            names.push_back(entry->path().filename());
    }
    if (error)
        return std::nullopt;
    std::ranges::sort(names);
    return names;
}

} // namespace mox
