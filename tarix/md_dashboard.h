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

// A value of any kind, which only msFormatGenericDataIntoString can read.
struct MdValue {
    uint32_t reserved0[8];
};
constexpr int MD_VALUE_WITH_UNIT = 1;
void msFormatGenericDataIntoString(const MdValue*, char* text, int size, int mode);

// ---- Fired rules

struct FiredRule {
    struct Object {
        MemberKey key;
        MdValue value;
        uint8_t reserved48[4];
        char name[260];
    };

    char name[73];
    time_t lastFired;
    uint32_t repetitions;
    char condition[516];
    uint32_t objectCount; // can exceed the number of stored objects
    uint8_t reserved604[4];
    Object objects[5];
};

struct dbRuleData {
    struct {
        uint32_t pid;
        uint32_t count; // 0: an empty entry
    } pidFlows[5];
    uint32_t triggered[2][14]; // by category; the two count together
    struct Category {
        uint32_t ruleCount;
        uint8_t reserved4[4];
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

// One minute of a port. Its state comes from getCongMaxState or getOversubState, which read all of the record.
struct CongestionSample {
    uint32_t counts;
    uint8_t reserved4[8];

    // How often the port was in a state of congestion. Only for credit stall.
    uint32_t count(CongestionState state) const { return counts >> (28 - 4 * state) & 0xf; }
    uint32_t frequency() const { return counts & 0xff; }
};

constexpr int CONGESTION_MINUTES = 600;

struct PortCongestion {
    uint8_t inUse;
    uint8_t slot;
    uint8_t reserved2[2];
    uint16_t portInSlot;
    uint16_t userPort;
    uint8_t reserved8[36];
    time_t newest; // 0: no samples
    time_t started;
    uint16_t creditStallNext; // the index of the next sample, since the oldest ones are overwritten
    uint16_t oversubscriptionNext;
    CongestionSample creditStall[CONGESTION_MINUTES];
    CongestionSample oversubscription[CONGESTION_MINUTES];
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
        uint8_t reserved1275152[70136];
    } days[7]; // today first
};
[[nodiscard]] int dbGetPortData(int view, const DashboardTime*, PortHistory*, int size);

// ---- Health of the components: 1 down, 2 marginal, 3 healthy

struct EnvironmentDetails {
    uint8_t reserved0[156];
    int32_t flash;
    uint8_t reserved160[28];
    int32_t blades;
    uint8_t reserved192[4];
    int32_t airflow;
    uint8_t reserved200[36];
    int32_t expiredCertificates;
    uint8_t reserved240[36];
    int32_t temperatureSensors;
    int32_t powerSupplies;
    int32_t fans;
    int32_t faultyPorts;
    int32_t missingSfps;
    int32_t controlProcessors;
    int32_t marginalPorts;
    int32_t errorPorts;
    uint8_t reserved308[44];
    int32_t coreBlades;
    int32_t highAvailability;
    int32_t wwnCards;
    uint8_t reserved364[568];
    int32_t r5TemperatureSensors;
    uint8_t reserved936[4];
    int32_t marginalSfps;
    uint8_t reserved944[64];
};
[[nodiscard]] int get_env_details(EnvironmentDetails*);

// ---- Fenced and decommissioned

struct MemberKeys {
    uint8_t reserved0[4];
    uint32_t count;
    struct {
        MemberKey key;
        uint8_t reserved16[32];
    } keys[1800];
};
constexpr int HW_ALL_PORTS = 45;
[[nodiscard]] int hwGetFencedPorts(MemberKeys** out, int which); // from malloc
[[nodiscard]] int hwGetDecommissionedPorts(MemberKeys** out, int which);
[[nodiscard]] int mdGetFencedPorts(char** text); // from malloc, or NULL
[[nodiscard]] int mdGetDecommissionedPorts(char** text);

struct FencedCircuits {
    uint8_t reserved0[4];
    uint32_t count;
    MemberKey keys[1280];
};
[[nodiscard]] int hwGetFencedCkts(FencedCircuits*);

// ---- Quarantine of slow-draining devices

struct QuarantinedPorts {
    uint32_t count;
    char names[1800][10];
};
void mdGetSddqData(QuarantinedPorts*);
void sddqShow(char* text, int size); // "None" if there are none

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
