// Quiet times. They apply to the whole chassis and are stored in the configuration of logical switch 0. Here they
// silence nothing.
#include <algorithm>
#include <ctime>

#include "tarix/logs.h"
#include "tarix/standin/call.h"

using namespace tarix;

namespace {

auto& configuration()
{
    return findSwitch(0)->config;
}

template <typename Value>
Value stored(const char* key, Value otherwise)
{
    const auto found = configuration().find(key);
    const auto* value = found == configuration().end() ? nullptr : std::get_if<Value>(&found->second);
    return value ? *value : otherwise;
}

} // namespace

void rquiet_mem_clear(QuietTime* quiet)
{
    *quiet = {};
}

int get_rquiet_data(QuietTime* quiet, const char* enableKey, const char* startKey, const char* endKey,
                    const char* daysKey)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    quiet->enabled = stored<int32_t>(enableKey, 0);
    stored<std::string>(startKey, "NA").copy(quiet->start, sizeof quiet->start - 1);
    stored<std::string>(endKey, "NA").copy(quiet->end, sizeof quiet->end - 1);
    stored<std::string>(daysKey, "NA").copy(quiet->days, sizeof quiet->days - 1);
    return allQuietKeysRead;
}

int update_quiet_time_config(QuietTime quiet, int log)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string stem = log == QUIET_AUDIT_LOG ? "auditlog.quiettime." : "raslog.quiettime.";
    configuration()[stem + "enable"] = quiet.enabled;
    configuration()[stem + "starttime"] = std::string(quiet.start);
    configuration()[stem + "endtime"] = std::string(quiet.end);
    configuration()[stem + "dow"] = std::string(quiet.days);
    commitConfiguration(0);
    return 0;
}

int validate_quiet_time(const char* text, const char* format)
{
    const Call call(__func__);
    tm parts{};
    const char* end = strptime(text, format, &parts);
    return call.fails ? call.code : end && !*end ? 0 : -1;
}

int validate_comma_separated_number(const char* text, int longest, char between)
{
    const std::string_view list = text;
    const auto belongs = [&](char c) { return c == between || (c >= '0' && c <= '9'); };
    return std::ssize(list) <= longest && std::ranges::all_of(list, belongs) ? 0 : -1;
}

void sort_array_ascending(char* items, int count)
{
    std::sort(items, items + count);
}
