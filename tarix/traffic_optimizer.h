// The traffic optimizer: profiles, performance groups and flows. A profile determines which group a flow belongs to.
#pragma once

#include <cstdint>
#include <ctime>

extern "C" {

// ---- Profiles

enum TOProfileId : int32_t { TO_NO_PROFILE = -1, TO_BY_SPEED = 1, TO_BY_SPEED_AND_PROTOCOL = 2, TO_CUSTOM = 3 };

enum TOCode : int32_t {
    TO_UNKNOWN_PROFILE = -2,
    TO_ACTIVE_ALREADY = -3,
    TO_NEEDS_DISABLED_CHASSIS = -4,
    TO_DISRUPTIVE_SCHEDULE = -5,
    TO_NOTHING_SCHEDULED = -8,
    TO_STANDBY_CANNOT_SCHEDULE = -10,
    TO_FABRIC_BUSY = -11,
    TO_COLLECTING = -12,
    TO_PREDEFINED = -14,
    TO_STANDBY_CANNOT_ACTIVATE = -15,
    TO_TOO_MANY_SETTINGS = -16,
    TO_NO_SETTINGS = -17,
    TO_STANDBY_CANNOT_UPDATE = -18,
    TO_BAD_NAME = -19,
    TO_BAD_SETTINGS = -20,
    TO_SET_ALREADY = -21,
    TO_SAME_SETTINGS = -22,
};

enum TOSpeedProtocol : uint16_t {
    TO_SCSI_4G = 0x1,
    TO_SCSI_8G = 0x2,
    TO_SCSI_16G = 0x4,
    TO_SCSI_32G = 0x8,
    TO_SCSI_64G = 0x10,
    TO_NVME_32G = 0x100,
    TO_NVME_64G = 0x200,
};

struct TOProfileRecord {
    int32_t delayMinutes; // of an activation
    int32_t id;
    uint8_t reserved8[40];
    char name[64];
};

struct TOScheduleRecord {
    int32_t profileId;
    uint32_t remainingMinutes;
    time_t referenceTime;
};

struct TOProfileConfig {
    enum Flag : uint32_t { ADD = 0x2, REMOVE = 0x4, PROTOCOL_GIVEN = 0x8, SPEED_GIVEN = 0x10 };
    struct Settings {
        uint16_t speedProtocols;
        uint8_t further[34];

        bool operator==(const Settings&) const = default;
    };

    uint8_t reserved0[4];
    int32_t id;
    uint8_t reserved8[4];
    Settings settings;
    char name[64];
    uint8_t reserved112[4312];
    uint32_t flags; // of an update
};

constexpr int TO_MOST_PROFILES = 8;
[[nodiscard]] int cfsGetPredefProfiles(TOProfileRecord profiles[TO_MOST_PROFILES]); // their number; below 1 on failure

// Leaves the id as it was if there is no answer. 0 is an id, too.
void cfsGetActiveProfile(int32_t* id);
void cfsGetScheduleProfile(TOScheduleRecord*);
void cfsGetActiveProfileConfig(TOProfileConfig*);
void cfsGetProfileConfig(TOProfileConfig*, const char* profile);

// These answer 0 or a TOCode.
[[nodiscard]] int cfsSetProfile(const TOProfileRecord*);
[[nodiscard]] int cfsAbortSchedule(void);
[[nodiscard]] int cfsUpdateProfile(const TOProfileConfig*);

// The criteria of a profile, and the names of the groups that result from a criterion. Both functions return a number
// of entries.
struct TOCriterion {
    uint32_t kind;
    uint32_t values[2];
};
constexpr int TO_MOST_CRITERIA = 16;
struct PGClassNames {
    char names[64][32];
    uint8_t reserved2048[6144];
};
[[nodiscard]] int cfsGetProfileProperties(TOCriterion criteria[TO_MOST_CRITERIA], const char* profile);
[[nodiscard]] int cfs_getPgClassName(const TOCriterion*, PGClassNames* scratch, PGClassNames*, const char* profile);

// ---- Performance groups

constexpr int TO_MOST_GROUPS = 64;
constexpr int TO_DOMAINS = 240;

struct PGId {
    uint32_t high;
    uint32_t low;

    bool operator==(const PGId&) const = default;
};
constexpr PGId PG_NONE = {~0u, ~0u};

void get_pg_name_from_pgid(uint32_t high, uint32_t low, char name[64], int32_t profileId);
void getPGdescFromPGID(uint32_t high, uint32_t low, char description[256], int32_t profileId);

struct PGStatistics {
    uint64_t longestLatency;
    uint8_t reserved8[72];
    uint32_t errors;
    uint8_t reserved84[12];
    uint64_t iops;
    uint8_t reserved104[16];
    uint64_t throughput;
    uint8_t reserved128[16];
    uint64_t violations;
    uint8_t reserved152[16];
    uint32_t flows; // counted for five minutes only
    uint8_t reserved172[52];
};

struct PGMonitorRecord {
    enum Duration { FIVE_MINUTES, DAY, DURATIONS };
    enum Category { READ, WRITE, READ_WRITE, CATEGORIES };

    PGId id; // 0 or PG_NONE: an empty record
    uint8_t reserved8[8];
    PGStatistics statistics[DURATIONS][CATEGORIES];
};

// The groups that each switch of the fabric reports.
struct PGFabricData {
    struct Slot {
        enum Flag : uint16_t { PARTIAL = 0x20 };

        PGId id;
        uint8_t reserved8[8];
        uint16_t flags;
        uint8_t reserved18[6];
    };

    int32_t switchCount;
    int32_t domains[TO_DOMAINS + 1];
    struct {
        uint8_t reserved0[8];
        Slot groups[TO_MOST_GROUPS];
    } switches[TO_DOMAINS]; // the data can end after `switchCount` of them
};

// The same data, arranged by group.
struct PGFabricState {
    struct Group {
        PGId id;
        uint32_t isTracked;
        uint32_t inForce[8]; // a bit for each domain, 32 to a word
        uint8_t reserved44[2052];
    };

    int32_t groupCount;
    int32_t domainCount;
    int32_t domains[TO_DOMAINS];
    Group groups[TO_MOST_GROUPS];
};

enum TOMonitorData : int32_t {
    TO_LOCAL_DATA = 0,  // an array of PGMonitorRecord
    TO_FABRIC_DATA = 5, // PGFabricData, or just a TOCode
};
[[nodiscard]] int cfsGetMonitorData(int domain, TOMonitorData, void** out, int32_t* length); // from malloc, or NULL
void cfsConsumeFabricWidePGstateData(const PGFabricData*, PGFabricState*);

struct PGInfoEntry {
    PGId id;
    uint64_t virtualChannels; // a bit for each
    uint8_t reserved16[8];
};
void fswitchGetPgInfo(PGInfoEntry entries[TO_MOST_GROUPS]);

// ---- Flows of the chassis

struct CFSFlowRecord {
    uint32_t source; // FC addresses, shifted left by 8
    uint32_t destination;
    uint32_t virtualChannel;
    int32_t slot; // negative: empty
    uint8_t reserved16[8];
    PGId group;
};

// The records follow it.
struct CFSFlowDb {
    int32_t count;
    int32_t unused;
};

constexpr int32_t CFS_ANY = -1;
struct CFSFlowFilter {
    int32_t source;
    int32_t destination;
    int32_t fabricId;
    int32_t group;
    int32_t most;
};
[[nodiscard]] int cfs_get_max_flow_count(void);
void fchassisGetCfsFlowDb(CFSFlowDb*, int size, const CFSFlowFilter*);

// ---- Switches that support the traffic optimizer

constexpr int TO_CAPABLE_BOARDS[] = {170, 173, 178, 179, 180, 181, 183, 184, 189, 190};
[[nodiscard]] int essGetSWBDmodel(int domain);

} // extern "C"
