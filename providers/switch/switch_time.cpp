// Zorvant_Switch: its clock and time zone, its banner, and when and why it last started.
#include <ctime>
#include <dirent.h>
#include <sys/stat.h>

#include "platform/application_error.h"
#include "platform/switch/clock.h"
#include "platform/system/child.h"
#include "platform/system/paths.h"
#include "platform/system/uptime.h"
#include "platform/allocated.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/banner.h"
#include "tarix/ham.h"
#include "tarix/switch.h"
#include "tarix/ts.h"

namespace mox {

namespace {

constexpr int minutesPerHour = 60;

// ---- The clock

// Returns a time in the form that the clock command reads, in the switch's time zone.
std::string clockText(int64_t seconds)
{
    const time_t time = static_cast<time_t>(seconds);
    tm parts{};
    char text[256];
    tzset();
    if (time != seconds || !localtime_r(&time, &parts))
        return {};
    return {text, strftime(text, sizeof text, "%a %b %d %T %Y", &parts)};
}

void setClock(SwitchSet& set)
{
    if (const int status = tsIsUpdatable())
        return set.report(platformError(status, "tsIsUpdatable failed", MOX_ERROR, MOX_AREA_TIME_SERVER));
    const auto text = clockText(set.integer());
    if (text.empty())
        return set.reportInvalid("invalid parameter");
    if (const auto date = runChild({"/tarix/link_bin/date", "--set=" + text}); !date.succeeded())
        set.report(platformError(date.exitCode(), "Failed to set the switch time", MOX_ERROR, MOX_AREA_TIME_SERVER));
}

// ---- The time zone

int zoneOffset()
{
    int hours = 0;
    int minutes = 0;
    getTsTimeZone(&hours, &minutes);
    return hours * minutesPerHour + minutes;
}

Allocated<char> zoneOfOffset(int offset)
{
    return Allocated<char>(tsGetTZFileName(offset / minutesPerHour, offset % minutesPerHour));
}

void getZoneName(SwitchGet& get)
{
    if (const auto name = zoneOfOffset(zoneOffset()))
        get.value(name.get());
}

void setZoneName(SwitchSet& set)
{
    if (const int status = applyZoneName(std::string(set.text()).c_str()))
        set.report(libraryError(status, "Timezone setting failed: Invalid timezone"));
}

void getZoneOffset(SwitchGet& get)
{
    get.value(zoneOffset());
}

void setZoneOffset(SwitchSet& set)
{
    if (set.integer() == zoneOffset() && find(set.instance, ZORVANT_SWITCH_TIMEZONE_ID))
        return; // the zone that the request names has this offset
    const auto [hours, minutes] = std::div(static_cast<int>(set.integer()), minutesPerHour);
    if (const int status = tsValidateTimeZone(hours, minutes))
        return set.reportOperation(libraryError(status, refusalOfZoneOffset(status)));
    if (const int status = applyZoneOffset(hours, minutes))
        set.report(libraryError(status, "Timezone setting failed: Invalid offset value specified"));
}

// ---- The banner

void getBanner(SwitchGet& get)
{
    char banner[1024] = "";
    if (const int status = secBannerGet(banner, sizeof banner, getMySwitch(), BANNER_OF_SWITCH))
        return get.report(platformError(status, "secBannerGet failed", MOX_WARNING, MOX_AREA_SECURITY));
    get.value(textOfField(banner));
}

void setBanner(SwitchSet& set)
{
    const int status = secBannerSet(std::string(set.text()).c_str(), getMySwitch(), BANNER_OF_SWITCH);
    const char* text =
        status == BANNER_BAD_CHARACTER ? "secBannerSet failed: contains invalid characters" : "secBannerSet failed";
    if (status != 0)
        set.report(platformError(status, text, MOX_ERROR, MOX_AREA_SECURITY));
}

// ---- The last configuration change and the last restart

// Returns the latest change to a configuration file. "." and ".." count, too: their times show that a file was removed,
// or that the whole folder was replaced.
time_t lastConfigurationChange()
{
    DIR* folder = opendir(path("/etc/tarix").c_str());
    if (!folder)
        return 0;
    time_t newest = 0;
    while (const dirent* entry = readdir(folder)) {
        struct stat file;
        if (fstatat(dirfd(folder), entry->d_name, &file, 0) == 0)
            newest = std::max(newest, file.st_mtime);
    }
    closedir(folder);
    return newest;
}

void getRebootReason(SwitchGet& get)
{
    CpStatus active{};
    if (const int status = getActiveStatus(&active))
        return get.report(applicationError(status, "getActiveStatus failed"));
    get.value(textOfField(active.rebootReason));
}

constexpr SwitchRule rules[] = {
    {SWITCH_SWITCHTIME, [](SwitchGet& get) { get.value(switchTime()); }, setClock},
    {SWITCH_BANNER, getBanner, setBanner},
    {SWITCH_UPTIME, [](SwitchGet& get) { get.value(getsysUptime(SINCE_START)); }},
    {SWITCH_LASTCONFIGCHANGETIME, [](SwitchGet& get) { get.value(lastConfigurationChange()); }},
    {SWITCH_REBOOTREASON, getRebootReason},
    {SWITCH_TIMEZONE, getZoneName, setZoneName},
    {SWITCH_TIMEZONEOFFSET, getZoneOffset, setZoneOffset},
};

} // namespace

const SwitchRules switchTimeRules = rules;

} // namespace mox
