// Credit stalls and oversubscription of the ports, minute by minute and newest first.
#include "providers/monitoring/dashboards/classes.h"

#include "core/kit/enumeration.h"
#include "platform/ports/ports.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/monitoring/dashboards/dashboard.h"

namespace mox {

// Reads the congestion table of the monitoring library and turns the minute samples of its ports
// into rows for four dashboards: credit stalls and oversubscription, each in a listed and a folded
// form. The entry points at the end pick a Dashboard, which bundles the ring of samples, the
// folding mode and the rules that fill the properties. enumerate then fetches the table, and
// mox_fillDashboardFPI walks each reportable port back from its newest minute. Every row goes
// through a RowGet to the getters in the rules. Rows refer into the fetched table, so it has to
// stay alive until they are written.
Fetched<congData> fetchCongestion()
{
    auto table = tryRecord<congData>();
    // A failed allocation yields no code of its own, so the error carries -1.
    if (!table)
        return {nullptr, dashboardError(-1, "getCongData calloc failed")};
    if (const int code = getCongData(table.get(), sizeof *table))
        return {nullptr, dashboardError(code, "getCongData failed")};
    return {std::move(table)};
}

bool isReportable(const PortCongestion& port)
{
    // A newest time of 0 marks an entry without samples. The start time in the dashboard info
    // comes from a port that passes this same test, so a change here affects that value too.
    return port.inUse && port.newest != 0 && usablePort(port.userPort);
}

namespace {

constexpr time_t secondsInMinute = 60;

constexpr Word<> stateNames[] = {
    {"frame-loss", FRAME_LOSS_STATE},
    {"perf-impact", PERFORMANCE_IMPACT_STATE},
    {"medium", MEDIUM_CONGESTION},
    {"low", LOW_CONGESTION},
    {"info", INFO_CONGESTION},
    {"no-congestion", NO_CONGESTION},
    {"monitoring-paused", MONITORING_PAUSED},
    {"oversubscription", OVERSUBSCRIPTION},
    {"no-oversubscription", NO_OVERSUBSCRIPTION},
};

// Ties a ring of samples to its write position and to the function that rates a sample, so that
// one loop serves both sorts of congestion. samples and next must belong to the same ring.
struct Kind {
    CongestionSample (PortCongestion::*samples)[CONGESTION_MINUTES];
    // Slot just after the newest sample, counted around the ring.
    uint16_t PortCongestion::*next;
    int (*stateOf)(const CongestionSample*);
};
constexpr Kind creditStall{&PortCongestion::creditStall, &PortCongestion::creditStallNext, getCongMaxState};
constexpr Kind oversubscription{&PortCongestion::oversubscription, &PortCongestion::oversubscriptionNext,
                                getOversubState};

// Refers into the fetched table and must not outlive it. In a row of a single minute, start equals
// end.
struct Row {
    const PortCongestion& port;
    const CongestionSample& sample; // of the oldest minute in the row
    int state;
    time_t start;
    time_t end;
};

using RowGet = GetFrom<Row>;

void getPort(RowGet& get)
{
    get.value(format("%u/%u", unsigned{get.from.port.slot}, unsigned{get.from.port.portInSlot}));
}

void getStart(RowGet& get)
{
    get.value(mox_TimeToRFC3339(get.from.start));
}

void getEnd(RowGet& get)
{
    get.value(mox_TimeToRFC3339(get.from.end));
}

void getState(RowGet& get)
{
    get.word(wordOfValue(stateNames, get.from.state));
}

// The state is a template argument, so each instantiation is a plain function that fits into a
// rule.
template <CongestionState state>
void getCount(RowGet& get)
{
    get.value(get.from.sample.count(state));
}

void getFrequency(RowGet& get)
{
    get.value(get.from.sample.frequency());
}

using Rule = FillRule<Row>;

constexpr std::initializer_list<Rule> creditStallRules = {
    {CREDITSTALLDB_SLOTPORT, getPort},
    {CREDITSTALLDB_TIMESTAMP, getStart},
    {CREDITSTALLDB_STATE, getState},
    {CREDITSTALLDB_FRAMELOSS, getCount<FRAME_LOSS_STATE>},
    {CREDITSTALLDB_PERFIMPACT, getCount<PERFORMANCE_IMPACT_STATE>},
    {CREDITSTALLDB_MEDIUM, getCount<MEDIUM_CONGESTION>},
    {CREDITSTALLDB_LOW, getCount<LOW_CONGESTION>},
    {CREDITSTALLDB_INFO, getCount<INFO_CONGESTION>},
    {CREDITSTALLDB_FREQUENCY, getFrequency},
};

constexpr std::initializer_list<Rule> oversubscriptionRules = {
    {DBOVERSUBSCRIPTION_SLOTPORT, getPort},
    {DBOVERSUBSCRIPTION_TIMESTAMP, getStart},
    {DBOVERSUBSCRIPTION_STATE, getState},
    {DBOVERSUBSCRIPTION_FREQUENCY, getFrequency},
};

constexpr std::initializer_list<Rule> foldedCreditStallRules = {
    {CREDITSTALLDBV2_SLOTPORT, getPort},
    {CREDITSTALLDBV2_STARTTIMESTAMP, getStart},
    {CREDITSTALLDBV2_ENDTIMESTAMP, getEnd},
    {CREDITSTALLDBV2_STATE, getState},
    {CREDITSTALLDBV2_FRAMELOSS, getCount<FRAME_LOSS_STATE>},
    {CREDITSTALLDBV2_PERFIMPACT, getCount<PERFORMANCE_IMPACT_STATE>},
    {CREDITSTALLDBV2_MEDIUM, getCount<MEDIUM_CONGESTION>},
    {CREDITSTALLDBV2_LOW, getCount<LOW_CONGESTION>},
    {CREDITSTALLDBV2_INFO, getCount<INFO_CONGESTION>},
    {CREDITSTALLDBV2_FREQUENCY, getFrequency},
};

constexpr std::initializer_list<Rule> foldedOversubscriptionRules = {
    {DBOVERSUBSCRIPTIONV2_SLOTPORT, getPort},       {DBOVERSUBSCRIPTIONV2_STARTTIMESTAMP, getStart},
    {DBOVERSUBSCRIPTIONV2_ENDTIMESTAMP, getEnd},    {DBOVERSUBSCRIPTIONV2_STATE, getState},
    {DBOVERSUBSCRIPTIONV2_FREQUENCY, getFrequency},
};

enum class QuietMinutes { Listed, Folded }; // Folded: consecutive quiet minutes share one row

struct Dashboard {
    Kind kind;
    QuietMinutes quietMinutes;
    // The list does not own its rules. Those used here are constants at namespace scope and
    // therefore outlast the call.
    std::initializer_list<Rule> rules;
};

time_t wholeMinute(time_t time)
{
    tm parts{};
    return localtime_r(&time, &parts) ? time - parts.tm_sec : time;
}

int mox_fpiStateDurationMinutes(const PortCongestion& port)
{
    // Both times lose their seconds before the subtraction: from 10:00:50 to 10:03:10 gives 3
    // minutes, where dividing the 140 seconds between them would give 2.
    const int64_t minutes = (int64_t{wholeMinute(port.newest)} - wholeMinute(port.started)) / secondsInMinute;
    // The ring has no more than CONGESTION_MINUTES samples, so a longer run is capped. A newest
    // time before the start gives 0, and the port gets no rows.
    return static_cast<int>(std::clamp<int64_t>(minutes, 0, CONGESTION_MINUTES));
}

void mox_fillDashboardFPI(MOX_Session* session, RowWriter& rows, const Dashboard& dashboard, const PortCongestion& port)
{
    const auto& samples = port.*dashboard.kind.samples;
    const int next = port.*dashboard.kind.next;
    const int minutes = mox_fpiStateDurationMinutes(port);
    const time_t newest = wholeMinute(port.newest);
    const auto sampleOf = [&](int age) -> const CongestionSample& {
        // Age 0 is the slot before next. Adding CONGESTION_MINUTES first keeps the index from
        // going negative: with next at 0, age 0 lands in the last slot.
        return samples[(next + CONGESTION_MINUTES - 1 - age) % CONGESTION_MINUTES];
    };
    const auto stateOf = [&](int age) { return dashboard.kind.stateOf(&sampleOf(age)); };
    const auto isQuiet = [&](int age) {
        const int state = stateOf(age);
        return state == NO_CONGESTION || state == NO_OVERSUBSCRIPTION;
    };

    for (int age = 0; age < minutes; ++age) {
        // Must be computed before the folding below moves age on, because the row ends at the
        // newest minute of its run.
        const time_t end = newest - age * secondsInMinute;
        if (dashboard.quietMinutes == QuietMinutes::Folded && isQuiet(age)) {
            // If ages 3 to 7 are quiet, age stops at 7: the row ends 3 minutes before the newest
            // minute and starts 7 before it, and the outer loop goes on with 8. Minutes in another
            // state keep a row each.
            while (age + 1 < minutes && isQuiet(age + 1))
                ++age;
        }
        const Row row{port, sampleOf(age), stateOf(age), newest - age * secondsInMinute, end};
        RowGet get(session, rows.next(), row);
        check(getProperties(get, dashboard.rules));
        rows.write();
    }
}

MOX_Result enumerate(const Dashboard& dashboard, MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                     MOX_InstanceList* out)
{
    const auto [table, error] = fetchCongestion();
    if (!table)
        return ListBuilder(session, id, targetWwn, out).error(error, MOX_OP_NONE);
    RowWriter rows(session, targetWwn, *id, out);
    for (const auto& port : table->ports) {
        if (isReportable(port))
            mox_fillDashboardFPI(session, rows, dashboard, port);
    }
    rows.finish();
    return success();
}

} // namespace

MOX_Result mox_EnumerateDashbroadFPICongInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    return enumerate({creditStall, QuietMinutes::Listed, creditStallRules}, session, id, targetWwn, out);
}

MOX_Result mox_EnumerateDashbroadFPIOSInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    return enumerate({oversubscription, QuietMinutes::Listed, oversubscriptionRules}, session, id, targetWwn, out);
}

MOX_Result mox_EnumerateDashbroadFPICongInstance_v2(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerate({creditStall, QuietMinutes::Folded, foldedCreditStallRules}, session, id, targetWwn, out);
}

MOX_Result mox_EnumerateDashbroadFPIOSInstance_v2(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return enumerate({oversubscription, QuietMinutes::Folded, foldedOversubscriptionRules}, session, id, targetWwn,
                     out);
}

} // namespace mox
