// Processor, memory, disk and network interfaces are those of this machine.
#include "tarix/standin/logging/resources.h"

#include <net/if.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <sstream>

#include "tarix/resources.h"
#include "tarix/standin/call.h"
#include "tarix/standin/switch/settings.h"

using namespace tarix;

namespace {

constexpr uint32_t monitorRetries = 3;
constexpr uint32_t monitorInterval = 120;
constexpr char alivePeriodKey[] = "sysrm.keepalive.period";

enum InterfaceType : uint32_t { Ethernet = 1, Loopback = 2 };

float percent(uint64_t part, uint64_t whole)
{
    return whole ? 100.0f * static_cast<float>(part) / static_cast<float>(whole) : 0;
}

uint32_t kilobytes(std::string_view label)
{
    std::ifstream file("/proc/meminfo");
    uint32_t size = 0;
    for (std::string word; file >> word;)
        if (word == label && file >> size)
            break;
    return size;
}

float memoryUsage()
{
    const uint32_t total = kilobytes("MemTotal:");
    return percent(total - kilobytes("MemAvailable:"), total);
}

// Returns the average use since the machine was started.
float cpuUsage()
{
    std::string label;
    uint64_t user = 0, nice = 0, system = 0, idle = 0;
    std::ifstream("/proc/stat") >> label >> user >> nice >> system >> idle;
    return percent(user + nice + system, user + nice + system + idle);
}

float flashUsage()
{
    struct statvfs disk {};
    statvfs("/", &disk);
    return percent(disk.f_blocks - disk.f_bfree, disk.f_blocks);
}

void addSettings(ipAdmInterfaceStats& stats)
{
    const int asker = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    ifreq request{};
    memcpy(request.ifr_name, stats.name, sizeof stats.name);
    stats.flags = ioctl(asker, SIOCGIFFLAGS, &request) == 0 ? static_cast<uint16_t>(request.ifr_flags) : 0;
    stats.mtu = ioctl(asker, SIOCGIFMTU, &request) == 0 ? request.ifr_mtu : 0;
    stats.metric = ioctl(asker, SIOCGIFMETRIC, &request) == 0 ? request.ifr_metric : 0;
    close(asker);
}

ipAdmInterfaceStats::Traffic readTraffic(std::istream& columns)
{
    uint64_t counters[8] = {}; // bytes, packets, errors, dropped, overruns and three more
    for (auto& counter : counters)
        columns >> counter;
    return {uint32_t(counters[1]), uint32_t(counters[2]), uint32_t(counters[3]), uint32_t(counters[4])};
}

std::vector<ipAdmInterfaceStats> interfaces()
{
    std::vector<ipAdmInterfaceStats> found;
    std::ifstream file("/proc/net/dev");
    for (std::string line; getline(file, line) && found.size() < ipAdmInterfaceLimit;) {
        const size_t colon = line.find(':');
        if (colon == line.npos)
            continue;
        line[colon] = ' ';
        std::istringstream columns(line);
        std::string name;
        columns >> name;
        auto& stats = found.emplace_back();
        name.copy(stats.name, sizeof stats.name - 1);
        stats.received = readTraffic(columns);
        stats.sent = readTraffic(columns);
        addSettings(stats);
    }
    return found;
}

int findInterface(const char* function, ipAdmInterfaceStats* out, auto isIt)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    const auto all = interfaces();
    const auto found = std::ranges::find_if(all, isIt);
    if (found == all.end())
        return -1;
    *out = *found;
    return 0;
}

} // namespace

int tarix::readResourceHealth(void** out, int kind)
{
    if (kind < HEALTH_OF_FLASH || kind > HEALTH_OF_MEMORY)
        return -1;
    auto* health = static_cast<ResourceHealth*>(calloc(1, sizeof(ResourceHealth)));
    if (kind == HEALTH_OF_FLASH)
        health->whole = static_cast<int32_t>(flashUsage());
    else
        health->exact = kind == HEALTH_OF_CPU ? cpuUsage() : memoryUsage();
    *out = health;
    return 0;
}

int get_mem_details(uint32_t* usage, uint32_t* total, uint32_t* retries, uint32_t* pollInterval, uint32_t* freeKernel)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *usage = static_cast<uint32_t>(memoryUsage());
    *retries = monitorRetries;
    *pollInterval = monitorInterval;
    return get_total_mem_n_free_kernel_memory(total, freeKernel);
}

int get_cpu_details(float* usage, uint32_t* retries, uint32_t* pollInterval)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *usage = cpuUsage();
    *retries = monitorRetries;
    *pollInterval = monitorInterval;
    return 0;
}

int get_total_mem_n_free_kernel_memory(uint32_t* total, uint32_t* freeKernel)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *total = kilobytes("MemTotal:");
    *freeKernel = kilobytes("MemFree:");
    return 0;
}

int update_aliveperiod(int hours)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (auto& [number, logicalSwitch] : model().switches)
        storeCommitted(logicalSwitch, alivePeriodKey, hours);
    return 0;
}

int ipAdmGetInterfaceStats(ipAdmInterfaceStats* stats)
{
    return findInterface(__func__, stats,
                         [&](const auto& other) { return strncmp(other.name, stats->name, sizeof other.name) == 0; });
}

int ipAdmGetManagementStats(ipAdmInterfaceStats* stats)
{
    return findInterface(__func__, stats,
                         [](const auto& other) { return (other.flags & (IFF_UP | IFF_LOOPBACK)) == IFF_UP; });
}

int ipAdmGetInterfaceMapTab(ipAdmInterfaceMapEntry table[ipAdmInterfaceLimit], int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *count = 0;
    for (const auto& stats : interfaces()) {
        auto& entry = table[(*count)++];
        entry.type = stats.flags & IFF_LOOPBACK ? Loopback : Ethernet;
        memcpy(entry.name, stats.name, sizeof entry.name);
    }
    return 0;
}
