// Zorvant_Media: the readings of a module. The class's twenty thresholds have no rules, and so no values.
#include "platform/text/values.h"
#include "providers/ports/media/media.h"

namespace mox {
namespace {

// REST clients get no readings of a module that has never been polled.
void answerReading(MediaGet& get, auto reading)
{
    // Plain requests must skip the poll test. The lookup by DeviceID leaves pollTime at 0, so
    // without isRest() they would never get a reading.
    get.isRest() && get.pollTime == 0 ? get.unsupported() : get.value(reading);
}

// Answers a reading that the record keeps in tenths: a stored 253 goes out as 25.3.
template <int32_t MediaRecord::*reading>
void getTenths(MediaGet& get)
{
    answerReading(get, get.module.record.*reading * 0.1);
}

// REST clients get no transmit power for identifiers 12 and 13 or for serial numbers that start
// with "YTA". Plain requests get the stored number even then. Qsfp28 counts as measured.
void getTxPower(MediaGet& get)
{
    const auto& module = get.module;
    const bool isMeasured = module.identifier() != Qsfp && module.identifier() != QsfpPlus &&
                            module.bytes(IdByte::SerialNumber, 3) != "YTA";
    get.isRest() && !isMeasured ? get.unsupported() : getTenths<&MediaRecord::txPower>(get);
}

// Answers two entries, such as "high-alarm" and "low-alarm", in hex without padding: 0x05 becomes
// "0x5". A module without diagnostics leaves the property without a value.
void answerFlags(MediaGet& get, const std::string& kind, uint8_t high, uint8_t low)
{
    if (!get.module.hasDiagnostics())
        return;
    const MapEntry flags[] = {{"high-" + kind, format("0x%x", high)}, {"low-" + kind, format("0x%x", low)}};
    get.maps(flags);
}

void getAlarms(MediaGet& get)
{
    answerFlags(get, "alarm", get.module.byte(IdByte::HighAlarms), get.module.byte(IdByte::LowAlarms));
}

void getWarnings(MediaGet& get)
{
    // Unlike the alarms, the warnings come from fields of the record and not from its serial-ID
    // bytes.
    answerFlags(get, "warning", get.module.record.highWarnings, get.module.record.lowWarnings);
}

void getTransitions(MediaGet& get)
{
    get.value(get.module.record.transitions);
}

void getPollTime(MediaGet& get)
{
    // A module never polled gives an empty text, since 0 would otherwise be written as a time in
    // 1970.
    get.value(get.pollTime != 0 ? mox_TimeToRFC3339(get.pollTime) : "");
}

// ---- Bit masks from the monitoring daemon, which knows only user ports

struct HealthWords {
    // The -1 in each word is the answer when the port is no user port or the daemon reports a
    // failure.
    int32_t diagnostics = -1;
    int32_t status = -1;
    int32_t monitor = -1;
};

// The first property that needs the table fetches it into get.health, and later ones reuse both
// table and status. So a failed fetch is not repeated, but each property that asks reports it
// again.
HealthWords getdigidiag(MediaGet& get)
{
    constexpr int32_t allReadings = 31; // one bit for each of the five
    if (!get.hasUserPort())
        return {};
    auto& [table, status] = get.health;
    if (!table) {
        table = std::make_unique<MediaHealthTable>();
        status = mdGetSfpHealth(table.get());
    }
    if (status < -1) {
        get.report(platformError(status, "", MOX_WARNING, MOX_AREA_APPLICATION));
        return {};
    }
    // hasUserPort() has ruled out a negative index. UNKNOWN gives a status of 31 and a monitor of
    // 0, UNMONITORED gives 0 and 31, and other states give 0 for both.
    const int32_t state = table->state[get.port];
    return {table->diagnostics[get.port], state == MediaHealthTable::UNKNOWN ? allReadings : 0,
            state == MediaHealthTable::UNMONITORED ? allReadings : 0};
}

template <int32_t HealthWords::*word>
void getHealthWord(MediaGet& get)
{
    get.value(getdigidiag(get).*word);
}

// The port is tested first, because a module found by interface name has port -1. Only the result
// of the OUI call counts here; the text it writes is dropped.
void getDigitalDiagnostics(MediaGet& get)
{
    char oui[256]{};
    if (!get.hasUserPort() || !checkAnd_GetOui(get.port, oui))
        return get.report(platformError(-1, "DigitalDiag not supported in SFP", MOX_WARNING, MOX_AREA_CRESTMON));
    getHealthWord<&HealthWords::diagnostics>(get);
}

// The temperature goes out unscaled, and the current is stored in steps of 0.002: 3000 gives 6.0.
constexpr MediaRule rules[] = {
    {MEDIA_TEMPERATURE, [](MediaGet& get) { answerReading(get, get.module.record.temperature); }},
    {MEDIA_RXPOWER, getTenths<&MediaRecord::rxPower>},
    {MEDIA_TXPOWER, getTxPower},
    {MEDIA_CURRENT, [](MediaGet& get) { answerReading(get, get.module.record.current * 0.002); }},
    {MEDIA_VOLTAGE, getTenths<&MediaRecord::voltage>},
    {MEDIA_DIGITALDIAG, forCim<getDigitalDiagnostics>},
    {MEDIA_DIGITALSTATUS, forCim<getHealthWord<&HealthWords::status>>},
    {MEDIA_DIGITALMONITOR, forCim<getHealthWord<&HealthWords::monitor>>},
    {MEDIA_ALARMFLAGS, restOnly<getAlarms>},
    {MEDIA_WARNINGFLAGS, restOnly<getWarnings>},
    {MEDIA_STATETRANSITIONS, restOnly<getTransitions>},
    {MEDIA_LASTPOLLTIME, restOnly<getPollTime>},
};

} // namespace

constinit const MediaRules mediaDiagnosticsRules = rules;

} // namespace mox
