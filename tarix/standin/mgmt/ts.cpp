// The time service.
#include <sys/time.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "tarix/standin/call.h"
#include "tarix/standin/files.h"
#include "tarix/standin/mgmt/host_names.h"
#include "tarix/standin/mgmt/time_service.h"
#include "tarix/standin/presets.h"
#include "tarix/ts.h"

using namespace tarix;

namespace {

constexpr int refused = -1;

constexpr struct Zone {
    const char* name;
    int minutes;
} zones[] = {
    {"UTC", 0},           {"Europe/London", 0},       {"Europe/Berlin", 60},         {"Asia/Kolkata", 330},
    {"Asia/Tokyo", 540},  {"America/St_Johns", -210}, {"America/New_York", -300},    {"America/Chicago", -360},
    {"US/Pacific", -480}, {"America/Denver", -420},   {"America/Los_Angeles", -480}, {"Australia/Sydney", 600},
};

TimeService& service()
{
    return model().part<TimeService>();
}

// Returns the name of a zone with an offset of whole hours. Its sign is the opposite of the offset's.
std::string hourZone(int hours)
{
    return (hours > 0 ? "Etc/GMT-" : "Etc/GMT+") + std::to_string(std::abs(hours));
}

std::optional<int> offsetOf(const std::string& name)
{
    for (const Zone& zone : zones)
        if (name == zone.name)
            return zone.minutes;
    for (int hours = -12; hours <= 14; ++hours)
        if (name == hourZone(hours))
            return hours * 60;
    return {};
}

// Sets the zone, which is also that of the C library once tzset has been called.
void setZone(int offsetMinutes, const std::string& name)
{
    service().offsetMinutes = offsetMinutes;
    service().zoneName = name;
    const int minutes = std::abs(offsetMinutes);
    char zone[32]; // with the opposite sign
    snprintf(zone, sizeof zone, "%s%c%d:%02d", offsetMinutes == 0 ? "UTC" : "LOCAL", offsetMinutes > 0 ? '-' : '+',
             minutes / 60, minutes % 60);
    const bool isNamed = !name.empty() && std::filesystem::exists("/usr/share/zoneinfo/" + name);
    setenv("TZ", isNamed ? name.c_str() : zone, 1); // only a name has summer time
}

const PresetShare share(Stage::Settings, [](Preset preset) {
    setZone(0, "");
    if (preset != Preset::Chassis)
        return;
    service().servers = {"192.0.2.123", "192.0.2.124"};
    service().activeServer = "192.0.2.123";
});

} // namespace

// Takes the place of the C library's function, since the switch has a clock of its own.
int gettimeofday(timeval* __restrict now, void* __restrict) noexcept
{
    const int error = errno;
    timespec hosts{};
    clock_gettime(CLOCK_REALTIME, &hosts);
    time_t ahead = 0;
    std::ifstream(ownFile("clock")) >> ahead; // written by the commands that set the clock
    *now = {hosts.tv_sec + ahead, hosts.tv_nsec / 1000};
    errno = error;
    return 0;
}

int tsIsUpdatable()
{
    const Call call(__func__);
    return call.fails ? call.code : (service().activeServer == "LOCL" ? 0 : refused);
}

int tsGetClockServer(char** active)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *active = service().activeServer.empty() ? nullptr : strdup(service().activeServer.c_str());
    return 0;
}

int tsGetClockServerList(char** list)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::string text;
    for (const auto& server : service().servers)
        text += (text.empty() ? "" : ";") + server;
    *list = strdup(text.c_str());
    return 0;
}

int tsSetClockServer(const char* list)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::vector<std::string> servers;
    std::istringstream items(list);
    for (std::string server; getline(items, server, ';');)
        servers.push_back(server);
    if (servers.empty() || !std::ranges::all_of(servers, isHostOrAddress))
        return refused;
    service().activeServer = servers.front();
    service().servers = servers;
    return 0;
}

int tsValidateTimeZone(int hours, int minutes)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (hours < -12 || hours > 14)
        return TS_BAD_HOURS;
    if (minutes != 0 && std::abs(minutes) != 30)
        return TS_BAD_MINUTES;
    const bool beyondTheLast = minutes != 0 && (hours == -12 || hours == 14);
    return hours * minutes < 0 || beyondTheLast ? TS_BAD_COMBINATION : 0;
}

void getTsTimeZone(int* hours, int* minutes)
{
    const Call call(__func__);
    *hours = service().offsetMinutes / 60;
    *minutes = service().offsetMinutes % 60;
}

int setTsTimeZoneExt(int hours, int minutes)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    setZone(hours * 60 + minutes, "");
    return 0;
}

int tsUsingNewTimeZoneFormat()
{
    const Call call(__func__);
    return call.fails ? call.code : !service().zoneName.empty();
}

char* getTsTimeZoneName(char** name)
{
    const Call call(__func__);
    return *name = call.fails ? nullptr : strdup(service().zoneName.c_str());
}

char* tsGetTZFileName(int hours, int minutes)
{
    const Call call(__func__);
    const int offset = hours * 60 + minutes;
    if (call.fails)
        return nullptr;
    if (offsetOf(service().zoneName) == offset)
        return strdup(service().zoneName.c_str());
    if (const Zone* zone = std::ranges::find(zones, offset, &Zone::minutes); zone != std::end(zones))
        return strdup(zone->name);
    return minutes == 0 ? strdup(hourZone(hours).c_str()) : nullptr;
}

int tsSetSystemTZNameExt(const char* name)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto offset = offsetOf(name);
    if (!offset)
        return *name ? refused : 0;
    setZone(*offset, name);
    return 0;
}
