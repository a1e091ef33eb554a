// The monitoring systems, with the time bases, operators and actions that their rules can have.
#include "tarix/md_policies.h"
#include "tarix/md_systems.h"
#include "tarix/standin/monitoring/calls.h"

using namespace tarix;
using namespace tarix::md;

struct MdOperand {
    const char* logicalOperator; // NULL ends a list
    const char* severity;
};

namespace {

enum TimeBase : uint32_t { NONE = 1, MINUTE = 5, HOUR = 7, DAY = 8, WEEK = 9 };
constexpr struct {
    TimeBase code;
    const char* name;
    const char* restName;
} timeBases[] = {
    {NONE, "NONE", "none"}, {MINUTE, "MIN", "min"}, {HOUR, "HOUR", "hour"}, {DAY, "DAY", "day"}, {WEEK, "WEEK", "week"},
};
constexpr MdTimeBase counted[] = {{"MIN", MINUTE}, {"HOUR", HOUR}, {"DAY", DAY}, {}};
constexpr MdTimeBase momentary[] = {{"NONE", NONE}, {}};
constexpr MdTimeBase ofRulesOnRules[] = {{"MIN", MINUTE}, {"HOUR", HOUR}, {"DAY", DAY}, {"WEEK", WEEK}, {}};

constexpr MdOperand ordered[] = {{"g", "WARNING"}, {"ge", "WARNING"}, {"l", "INFO"},
                                 {"le", "INFO"},   {"eq", "INFO"},    {}};
constexpr MdOperand compared[] = {{"eq", "ERROR"}, {"ne", "ERROR"}, {}};

enum Dataset : uint32_t { COUNT, PERCENT, DEGREES, UNIT_STATE, UNTYPED };
constexpr const char* datasets[] = {"uint32: 0-999999999", "percentage: 0-100", "int32: -40-100",
                                    "enum: ON,OFF,IN,OUT,FAULTY", "none"};

constexpr const char* categories[] = {
    "port-health",
    "backend-port-health",
    "extension-ge-port-health",
    "fru-health",
    "security-violations",
    "fabric-state-changes",
    "switch-resource",
    "traffic-performance",
    "extension-health",
    "fabric-performance-impact",
    "switch-status-policy",
    "io-health",
    "io-latency",
    "rule-on-rule",
};
enum Category { PORT_HEALTH, BACK_END_HEALTH, GE_HEALTH, FRU_HEALTH, SWITCH_RESOURCE = 6, TRAFFIC };

constexpr MdUnit crcErrors{"CRCs", "Frames with a wrong checksum", "errors"};
constexpr MdUnit invalidWords{"ITWs", "Invalid transmission words", "errors"};
constexpr MdUnit linkResets{"LRs", "Link resets", "resets"};
constexpr MdUnit utilization{"%", "Share of the capacity that is in use", "percent"};
constexpr MdUnit temperature{"C", "Temperature of the transceiver", "celsius"};
constexpr MdUnit flows{"flows", "Flows of one device", "flows"};

constexpr uint32_t notices = 0x87;                // RASLOG, SNMP, EMAIL, FMS
constexpr uint32_t portActions = notices | 0x968; // notices and FENCE, DECOM, TOGGLE, UNQUAR, SDDQ
constexpr uint32_t fixedPort = 1, slotBased = 2, anywhere = fixedPort | slotBased;
constexpr int32_t powerSupplies = 1, wholeChassis = 11;

using enum MonitoringSystem::Flag;
constexpr MonitoringSystem systems[MONITORING_SYSTEMS] = {
    {},
    {"CRC", MD_PORTS, ordered, portActions, counted, {}, anywhere, 0, COUNT, &crcErrors},
    {"ITW", MD_PORTS, ordered, portActions, counted, {}, anywhere, 0, COUNT, &invalidWords},
    {"PS_STATE",
     powerSupplies,
     compared,
     notices,
     momentary,
     {},
     anywhere,
     ONE_OPERATOR | NO_QUIET_TIME | EVENT_BASED | NO_RULE_ON_RULE | DEFAULT_SWITCH_ONLY,
     UNIT_STATE},
    {"LR", MD_PORTS, ordered, portActions, counted, {}, anywhere, 0, COUNT, &linkResets},
    {"UTIL", MD_PORTS, ordered, notices, counted, {}, anywhere, 0, PERCENT, &utilization},
    {"SFP_TEMP", MD_SFPS, ordered, notices, momentary, {}, anywhere, 0, DEGREES, &temperature},
    {"CPU", wholeChassis, ordered, notices, momentary, {}, anywhere, DEFAULT_SWITCH_ONLY, PERCENT, &utilization},
    {"CRC", MD_BACK_END_PORTS, ordered, notices, counted, {}, slotBased, READ_ONLY, COUNT, &crcErrors},
    {"GE_CRC", MD_GE_PORTS, ordered, notices, counted, {}, slotBased, 0, COUNT, &crcErrors},
    {"IT_FLOW", MD_PIDS, ordered, notices, momentary, {}, anywhere, NO_QUIET_TIME, COUNT, &flows},
    {"DAEMON_RESTART", wholeChassis, nullptr, notices, nullptr, {}, anywhere, HIDDEN, UNTYPED},
};

} // namespace

const MonitoringSystem* msGetMetaDataUsingEnum(int first)
{
    const Call call(__func__);
    return call.fails ? nullptr : systems + first;
}

int md_is_valid_platform(uint32_t platformMask, uint32_t)
{
    return answer(__func__, [&] { return (platformMask & (model().chassis.slotBased ? slotBased : fixedPort)) != 0; });
}

const char* getExtMSName(int)
{
    return nullptr;
}

int md_get_valid_dataset(uint32_t dataset, int size, char* text)
{
    return answer(__func__, [&] {
        snprintf(text, size, "%s", datasets[dataset]);
        return 0;
    });
}

int dbGetError(int system)
{
    switch (systems[system].groupType) {
    case MD_PORTS:
    case MD_SFPS:
        return systems[system].dataset == PERCENT ? TRAFFIC : PORT_HEALTH;
    case MD_BACK_END_PORTS:
        return BACK_END_HEALTH;
    case MD_GE_PORTS:
        return GE_HEALTH;
    case powerSupplies:
        return FRU_HEALTH;
    case wholeChassis:
        return SWITCH_RESOURCE;
    default:
        return -1;
    }
}

int db_get_cat_from_ext_database(int system)
{
    return systems[system].groupType == MD_PIDS ? TRAFFIC : -1;
}

const char* pelkGetdbRestMap(int category)
{
    return category >= 0 && category < std::ssize(categories) ? categories[category] : nullptr;
}

int get_severity_opr_next(const MonitoringSystem* system, int* cursor, char* operand, char* severity,
                          char* logicalOperator, int size)
{
    if (!system->operands || !system->operands[*cursor + 1].logicalOperator)
        return -1;
    const MdOperand& next = system->operands[++*cursor];
    snprintf(operand, size, "%s", next.logicalOperator);
    snprintf(severity, size, "%s", next.severity);
    snprintf(logicalOperator, size, "%s", next.logicalOperator);
    return 0;
}

int ms_ror_support_only_in_defsw(int system)
{
    return (systems[system].flags & DEFAULT_SWITCH_ONLY) != 0;
}

int md_get_ror_timebase(int system, MdTimeBase** out)
{
    *out = nullptr;
    return answer(__func__, [&] {
        if (!(systems[system].flags & NO_RULE_ON_RULE))
            std::ranges::copy(ofRulesOnRules, *out = allocate<MdTimeBase>(std::size(ofRulesOnRules)));
        return 0;
    });
}

uint32_t md_get_ms_ror_action_bmp(int system)
{
    return systems[system].flags & NO_RULE_ON_RULE ? 0 : systems[system].actions;
}

uint32_t md_get_ms_min_qt(int)
{
    return 60;
}

const char* mdGetRestTbName(uint32_t code)
{
    for (const auto& base : timeBases)
        if (base.code == code)
            return base.restName;
    return nullptr;
}

const char* md_get_rest_name(const char* name)
{
    for (const auto& base : timeBases)
        if (same(base.name, name))
            return base.restName;
    return nullptr;
}

const char* mdGetMdTbName(const char* restName)
{
    for (const auto& base : timeBases)
        if (same(base.restName, restName))
            return base.name;
    return nullptr;
}
