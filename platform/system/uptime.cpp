#include "platform/system/uptime.h"

#include <cerrno>
#include <cstdio>
#include <ctime>
#include <new>
#include <optional>
#include <string>

#include "platform/log.h"
#include "platform/system/paths.h"

namespace mox {

namespace {

// Reads the first of the two numbers in a file of uptimes.
std::optional<double> readTime(const std::string& path)
{
    FILE* file = fopen(path.c_str(), "re");
    if (!file && errno == ENOMEM)
        throw std::bad_alloc();
    if (!file) {
        MOX_LOG(Debug, "Failed to open %s.", path.c_str());
        return std::nullopt;
    }
    double first = 0;
    double second = 0;
    const bool complete = fscanf(file, "%lf %lf", &first, &second) == 2;
    fclose(file);
    if (!complete) {
        MOX_LOG(Debug, "File is bad: %s.", path.c_str());
        return std::nullopt;
    }
    return first;
}

} // namespace

int64_t getsysUptime(int32_t mode)
{
    timespec uptime{}; // the same as in /proc/uptime, but needs no file
    clock_gettime(CLOCK_BOOTTIME, &uptime);
    if (mode == SINCE_START)
        return uptime.tv_sec;
    const auto base = readTime(path("/etc/tarix/datefile0"));
    return base ? static_cast<int64_t>(uptime.tv_sec + uptime.tv_nsec / 1e9 - *base) : -1;
}

} // namespace mox
