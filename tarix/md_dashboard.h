// Data of the monitoring suite: triggered rules, congestion, history, health, and ports that it has fenced or
// decommissioned. Unless stated otherwise, functions return 0 or an error number.
#pragma once

#include <ctime>

#include "tarix/md_policies.h"

extern "C" {

// A monitored object.
struct MemberKey {
    uint32_t type; // MdGroupType
    uint32_t userPort;
    uint32_t slot;
    uint32_t portInSlot;
};
void gmMemberKeyToString(const MemberKey*, char* text, int size);

struct MdValue {
    uint64_t number;
    char unit[8];
};
constexpr int MD_VALUE_WITH_UNIT = 1;
void msFormatGenericDataIntoString(const MdValue*, char* text, int size, int mode);

// ---- Fired rules

struct FiredRule {
    struct Object {
        MemberKey key;
        MdValue value;
        char name[260];
    };

    char name[73];
    time_t lastFired;
    uint32_t repetitions;
    char condition[516];
    uint32_t objectCount; // can exceed the number of stored objects
    Object objects[5];
};

struct dbRuleData {
    struct {
        uint32_t pid;
        uint32_t count; // 0: an empty entry
    } pidFlows[5];
    struct Category {
        uint32_t triggered[2]; // the two count together
        uint32_t ruleCount;
        FiredRule rules[155];
    } categories[14];
    time_t started;
};

enum DashboardView : int32_t { DB_SUMMARY = 0, DB_DETAILS = 1, DB_HOUR = 2, DB_DAY = 3 };
struct DashboardTime {
    time_t start; // for a day its start, for an hour its seconds since midnight
    int32_t unused;
};
[[nodiscard]] int dbRuleDataGet(int view, const DashboardTime*, dbRuleData** out); // from malloc

constexpr int DB_ALL_DATA = 53;
[[nodiscard]] int dbClearData(int which);

// ---- Congestion

enum CongestionState : int32_t {
    FRAME_LOSS_STATE,
    PERFORMANCE_IMPACT_STATE,
    MEDIUM_CONGESTION,
    LOW_CONGESTION,
    INFO_CONGESTION,
    NO_CONGESTION,
    MONITORING_PAUSED,
    OVERSUBSCRIPTION,
    NO_OVERSUBSCRIPTION,
};

// One minute of a port.
struct CongestionSample {
    uint8_t counts[NO_CONGESTION]; // by CongestionState; only for credit stall
    uint8_t frequency;
    uint8_t isPaused;
};

constexpr int CONGESTION_MINUTES = 600;
struct CongestionRing {
    uint16_t next; // the index of the next sample
    CongestionSample samples[CONGESTION_MINUTES];
};

struct PortCongestion {
    uint8_t inUse;
    uint8_t slot;
    uint16_t portInSlot;
    uint16_t userPort;
    time_t newest; // 0: no samples
    time_t started;
    CongestionRing creditStall;
    CongestionRing oversubscription;
};

struct congData {
    PortCongestion ports[1024];
};
[[nodiscard]] int getCongData(congData*, int size);
[[nodiscard]] int getCongMaxState(const CongestionSample*);
[[nodiscard]] int getOversubState(const CongestionSample*);

// ---- Seven days of counters

struct HistoryEntry {
    MemberKey key;
    MdValue value;
};
struct FrontEndHistory {
    time_t day; // 0: not recorded
    uint32_t count;
    HistoryEntry entries[640];
};
struct BackEndHistory {
    time_t day;
    uint32_t count;
    HistoryEntry entries[1440];
};

enum FrontEndCounter {
    HISTORY_CRC = 1,
    HISTORY_ITW,
    HISTORY_LOSS_OF_SYNC,
    HISTORY_LINK_FAILURE,
    HISTORY_SIGNAL_LOSS,
    HISTORY_PROTOCOL_ERRORS,
    HISTORY_STATE_CHANGES,
    HISTORY_LINK_RESETS,
    HISTORY_CLASS_3_TIMEOUTS,
    HISTORY_RECEIVED,
    HISTORY_TRANSMITTED,
    HISTORY_UTILIZATION,
    HISTORY_BOTTLENECK_SECONDS = 15,
    HISTORY_GE_CRC,
    HISTORY_GE_SIGNAL_LOSS,
    FRONT_END_COUNTERS = 28,
};
enum BackEndCounter {
    BACK_END_CRC,
    BACK_END_ITW,
    BACK_END_LINK_RESETS,
    BACK_END_BAD_ORDERED_SETS,
    BACK_END_LONG_FRAMES,
    BACK_END_TRUNCATED_FRAMES,
    BACK_END_COUNTERS,
};

struct PortHistory {
    struct Day {
        FrontEndHistory frontEnd[FRONT_END_COUNTERS];
        BackEndHistory backEnd[BACK_END_COUNTERS];
    } days[7]; // today first
};
[[nodiscard]] int dbGetPortData(int view, const DashboardTime*, PortHistory*, int size);

// ---- Health of the components: 1 down, 2 marginal, 3 healthy

struct EnvironmentDetails {
    int32_t powerSupplies, fans, wwnCards, temperatureSensors, r5TemperatureSensors, highAvailability;
    int32_t controlProcessors, coreBlades, blades, flash;
    int32_t marginalPorts, faultyPorts, missingSfps, errorPorts, marginalSfps;
    int32_t expiredCertificates, airflow;
};
[[nodiscard]] int get_env_details(EnvironmentDetails*);

// ---- Fenced and decommissioned

struct MemberKeys {
    uint32_t count;
    MemberKey keys[1800];
};
constexpr int HW_ALL_PORTS = 45;
[[nodiscard]] int hwGetFencedPorts(MemberKeys** out, int which); // from malloc
[[nodiscard]] int hwGetDecommissionedPorts(MemberKeys** out, int which);
[[nodiscard]] int hwGetFencedCkts(MemberKeys*);
[[nodiscard]] int mdGetFencedPorts(char** text); // from malloc, or NULL
[[nodiscard]] int mdGetDecommissionedPorts(char** text);

// ---- Quarantine of slow-draining devices

struct QuarantinedPorts {
    uint32_t count;
    char names[1800][10];
};
[[nodiscard]] int mdGetSddqData(QuarantinedPorts*);
[[nodiscard]] int sddqShow(char* text, int size);

// Stores two bit maps for the caller to free, with 32 user ports in a word: the quarantined ports, and those that can
// be released without force. Negative on failure.
[[nodiscard]] int getQuarantGrpBmp(uint32_t** quarantined, uint32_t** releasable, int* bits);

// Releases ports from quarantine. MD_QUARANTINE_RELEASED means success.
[[nodiscard]] int sddqClear(const uint32_t* ports, const uint32_t* releasable, int bits, int force);

// A quarantined device in the name server.
struct AVQDeviceRecord {
    enum Flag : uint32_t { LOCALITY = 0xc0000000, LOCAL = 0, REMOTE = 0x40000000, BEHIND_GATEWAY = 0x20000000 };

    uint32_t portId;
    uint8_t portWwn[8];
    uint8_t nodeWwn[8];
    uint32_t userPort;
    uint32_t flags;
};

// Stores the devices, for the caller to free, and returns their number; negative on failure.
[[nodiscard]] int nsGetAllAVQDeviceFourTuples(AVQDeviceRecord** out);

} // extern "C"
