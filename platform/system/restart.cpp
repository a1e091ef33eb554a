#include "platform/system/restart.h"

#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <ctime>
#include <optional>
#include <string>
#include <vector>

#include "platform/log.h"
#include "platform/system/child.h"
#include "platform/system/paths.h"
#include "tarix/config.h"
#include "tarix/ham.h"

using namespace std::chrono_literals;

namespace mox {

namespace {

constexpr char fastboot[] = "/tarix/cliexec/fastboot";

void runOnPeer(const char* address, const std::vector<std::string>& command, std::chrono::seconds timeLimit)
{
    std::vector<std::string> arguments{"/usr/bin/rsh", address};
    arguments.insert(arguments.end(), command.begin(), command.end());
    runChild(arguments, {.timeLimit = timeLimit});
}

void restartPeer()
{
    const char* address = get_peer_ip_str();
    if (!address) {
        MOX_LOG(1, "The standby control processor has no address\n");
        return;
    }
    runOnPeer(address, {"sync"}, 60s);
    runOnPeer(address, {"/sbin/hainfo", "RebootReason", "InteropMode"}, 10s);
    runOnPeer(address, {fastboot}, 10s); // it may go down before it answers
}

// The first of the two numbers that such a file holds.
std::optional<double> readTime(const std::string& path)
{
    FILE* file = fopen(path.c_str(), "re");
    if (!file) {
        MOX_LOG(5, "Failed to open %s.\n", path.c_str());
        return std::nullopt;
    }
    double first = 0;
    double second = 0;
    const bool complete = fscanf(file, "%lf %lf", &first, &second) == 2;
    fclose(file);
    if (!complete) {
        MOX_LOG(5, "File is bad: %s.\n", path.c_str());
        return std::nullopt;
    }
    return first;
}

} // namespace

int32_t configSystemReboot()
{
    configUpdate();
    const int status = getHAMStat();
    if (status >= 0 && status & HAM_ACTIVE) {
        if (status & HAM_SYNCHRONIZED)
            restartPeer();
        else
            runChild({"hadisable"}, {.timeLimit = 60s});
    }
    sync();
    runChild({"/sbin/hainfo", "RebootReason", "interopMode"}, {.timeLimit = 10s});
    return runChild({fastboot}, {.input = "y\ny\ny\ny\n", .timeLimit = 10min}).status;
}

int64_t getsysUptime(int32_t mode)
{
    const auto uptime = readTime("/proc/uptime");
    if (mode == SINCE_START)
        return static_cast<int64_t>(uptime.value_or(0));
    const auto base = uptime ? readTime(path("/etc/tarix/datefile0")) : std::nullopt;
    return base ? static_cast<int64_t>(*uptime - *base) : -1;
}

void printTimeStr()
{
    char text[32] = "";
    const time_t now = time(nullptr);
    ctime_r(&now, text);
    MOX_LOG(2, "Time=%.24s\n", text);
}

} // namespace mox
