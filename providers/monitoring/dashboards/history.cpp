// The port counters of seven days. Each day is an object, and today comes first.
#include "providers/monitoring/dashboards/classes.h"

#include "core/kit/enumeration.h"
#include "providers/monitoring/dashboards/dashboard.h"
#include "tarix/platform_kinds.h"

namespace mox {
namespace {

// Reads the port history once and makes one object for each day in it, for front-end, Ethernet and
// back-end ports alike. The entry points choose a category name, a table of counters and, as a
// template argument, the half of the day's data to read. enumerateDays then goes through the
// properties of each new object and fills them by index: the category, the date, or the ports of
// the section that the counter table assigns to it. Properties with any other index are left as
// they are.
struct Counter {
    int32_t index; // index of the property that shows the counter
    // Position within the sections of the chosen half of a day. Front-end and back-end constants
    // must not be mixed in one table.
    int section;
};

// The date of a day comes from the section of the first counter.
constexpr Counter fcCounters[] = {
    {PELKHISTORY_CRC, HISTORY_CRC},
    {PELKHISTORY_ITW, HISTORY_ITW},
    {PELKHISTORY_PORT_LOSS, HISTORY_LOSS_OF_SYNC},
    {PELKHISTORY_LOSS_OF_SYNC, HISTORY_LOSS_OF_SYNC},
    {PELKHISTORY_LF, HISTORY_LINK_FAILURE},
    {PELKHISTORY_SIGLOSS, HISTORY_SIGNAL_LOSS},
    {PELKHISTORY_PE, HISTORY_PROTOCOL_ERRORS},
    {PELKHISTORY_STATE_CHG, HISTORY_STATE_CHANGES},
    {PELKHISTORY_LR, HISTORY_LINK_RESETS},
    {PELKHISTORY_C3TXTO, HISTORY_CLASS_3_TIMEOUTS},
    {PELKHISTORY_RXPERF, HISTORY_RECEIVED},
    {PELKHISTORY_TXPERF, HISTORY_TRANSMITTED},
    {PELKHISTORY_UTIL, HISTORY_UTILIZATION},
    {PELKHISTORY_BN_SECS, HISTORY_BOTTLENECK_SECONDS},
};

constexpr Counter geCounters[] = {
    {PELKGEHISTORY_CRC, HISTORY_GE_CRC},
    {PELKGEHISTORY_SIGLOSS, HISTORY_GE_SIGNAL_LOSS},
};

constexpr Counter backEndCounters[] = {
    {PELKBEHISTORY_CRC, BACK_END_CRC},
    {PELKBEHISTORY_ITW, BACK_END_ITW},
    {PELKBEHISTORY_LR, BACK_END_LINK_RESETS},
    {PELKBEHISTORY_BAD_OS, BACK_END_BAD_ORDERED_SETS},
    {PELKBEHISTORY_FRM_LONG, BACK_END_LONG_FRAMES},
    {PELKBEHISTORY_FRM_TRUNC, BACK_END_TRUNCATED_FRAMES},
};

// The key properties have the same indexes in all three classes.
constexpr int32_t categoryIndex = PELKHISTORY_CATEGORY;
constexpr int32_t dateIndex = PELKHISTORY_DATE;
// enumerateDays compares with one pair of indexes for all classes. If a class moved its key
// properties, category and date would end up in the wrong place, so the build stops instead.
static_assert(categoryIndex == PELKGEHISTORY_CATEGORY && categoryIndex == PELKBEHISTORY_CATEGORY);
static_assert(dateIndex == PELKGEHISTORY_DATE && dateIndex == PELKBEHISTORY_DATE);

std::string dateText(time_t stamp, bool isToday)
{
    tm parts{};
    // This test comes before isToday, so even today shows dashes when its section has no time.
    if (stamp == 0 || !localtime_r(&stamp, &parts))
        return "--/--/--";
    // tm_year counts from 1900, so 2025 is 125 and gives 25: March 5 is shown as "03/05/25".
    return isToday ? "current" : format("%02d/%02d/%02d", parts.tm_mon + 1, parts.tm_mday, parts.tm_year - 100);
}

// Lists the ports of a section with their values, except for values that start with "0".
std::vector<MapEntry> portsOf(const auto& section)
{
    std::vector<MapEntry> entries;
    for (const auto& entry : filledPart(section.entries, section.count)) {
        // The test looks at the formatted text, so a value such as "0.5" is dropped along with a
        // plain 0.
        if (const auto value = valueText(entry.value); !value.starts_with('0'))
            entries.push_back({"port-data", keyText(entry.key) + ':' + value});
    }
    return entries;
}

// part is a pointer to the member of Day that holds the sections, and the counters must fit that
// member. The counter table must not be empty, because the date is taken from its first entry.
template <auto part>
MOX_Result enumerateDays(ListBuilder list, const char* category, std::span<const Counter> counters)
{
    const auto history = tryRecord<PortHistory>();
    if (!history)
        return failure(-1, "Cannot allocate enough memory for pelk history data", MOX_NO_RESOURCES);
    // An all-zero time sets no start for the query.
    const DashboardTime anyTime{};
    if (const int code = dbGetPortData(DB_DETAILS, &anyTime, history.get(), sizeof *history))
        return list.error(dashboardError(code), MOX_OP_NONE);

    // day has to be a reference: the address comparison below recognizes today as the first
    // element, and a copy would never match.
    for (const auto& day : history->days) {
        const auto& sections = day.*part;
        for (const auto& property : list.add().properties) {
            const int32_t index = property->id->index;
            // The key properties are not in the counter table, so they are tested first and the
            // end iterator is harmless for them.
            const auto counter = std::ranges::find(counters, index, &Counter::index);
            if (index == categoryIndex)
                setText(*property, category);
            else if (index == dateIndex)
                setText(*property, dateText(sections[counters.front().section].day, &day == history->days));
            else if (counter != counters.end())
                setMaps(*property, portsOf(sections[counter->section]));
        }
    }
    return list.finish(IfNone::NullList);
}

} // namespace

MOX_Result mox_EnumeratePelkHistoryInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                            MOX_InstanceList* out)
{
    return enumerateDays<&PortHistory::Day::frontEnd>({session, id, targetWwn, out}, "fc-port", fcCounters);
}

MOX_Result mox_EnumeratePelkGEHistoryInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    *out = nullptr;
    if (!isSystemXFCIPCapable())
        return success();
    // Ethernet ports share the front-end sections with the FC ports and differ in the counters
    // that select them.
    return enumerateDays<&PortHistory::Day::frontEnd>({session, id, targetWwn, out}, "ge-port", geCounters);
}

MOX_Result mox_EnumeratePelkBEHistoryInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    *out = nullptr;
    // On platforms without back-end ports the call succeeds with the null list set above.
    if (!is_be_port_plt())
        return success();
    return enumerateDays<&PortHistory::Day::backEnd>({session, id, targetWwn, out}, "be-port", backEndCounters);
}

} // namespace mox
