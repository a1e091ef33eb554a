// The error log and the audit log: their records, the audited classes, and quiet times without messages.
#pragma once

#include <cstddef>
#include <cstdint>

// Offsets and text widths in the big-endian records. An audit record begins with the same fields.
namespace ras_record {

struct Text {
    size_t offset;
    size_t width;
};

constexpr size_t fabricId = 16, kind = 18, slot = 19; // a byte each
constexpr uint8_t withoutSlot = 1;                    // a value of `kind`
constexpr Text component{20, 16};
constexpr size_t eventFlags = 40;
constexpr uint32_t ffdcCancelled = 0x800;
constexpr size_t objectId = 44;
constexpr Text file{48, 16};
constexpr size_t line = 80, time = 92, globalSequence = 100, externalSequence = 104;
constexpr size_t messageFlags = 388;
constexpr uint32_t ffdc = 0x8;
constexpr size_t auditClass = 392, severity = 396;
constexpr Text messageId{400, 10};
constexpr size_t entity = 552;
constexpr Text switchName{556, 32};
constexpr size_t size = 588;

constexpr Text user{592, 42}, address{634, 64}, interface {
    698, 17
}, applicationUser{715, 66}, role{781, 21}, application{802, 18};
constexpr size_t auditLead = 4; // bytes before each audit record
constexpr size_t auditSize = 820;

} // namespace ras_record

extern "C" {

// ---- A log is read as a 32-bit count and that many records.

constexpr size_t rasLogRoom = 2048;
constexpr size_t rasLogSize = 4 + rasLogRoom * ras_record::size;
constexpr size_t auditLogRoom = 8192;
constexpr size_t auditLogSize = 4 + auditLogRoom * (ras_record::auditLead + ras_record::auditSize);

enum RasLog : int32_t { RAS_GLOBAL_LOG = 0, RAS_ERROR_LOG = 2 };

struct RasLogQuery {
    uint8_t reserved0[4] = {};
    RasLog log;
    int32_t count = -1; // all
    uint8_t reserved12[52] = {};
};

[[nodiscard]] int raslogm_get_log(void* buffer, const RasLogQuery*); // negative on failure
[[nodiscard]] int raslogm_clear_log(void);                           // negative on failure

// Texts of a record; -1 on failure.
[[nodiscard]] int raslogm_printSeverity(const void* record, char* text, int size);
[[nodiscard]] int raslogm_printTimestamp(const void* record, char* text, int size, int universal);
[[nodiscard]] int raslogm_printLocalTimestamp(const void* record, char* text, int size);
[[nodiscard]] int raslogm_msg2str(const void* record, char* text, int size);

struct AuditDump {
    int32_t handle;
};
[[nodiscard]] int ads_init_object(AuditDump*, int); // negative on failure
[[nodiscard]] int ads_get_log(AuditDump*, void* buffer);
[[nodiscard]] int ads_clear_log(AuditDump*);
[[nodiscard]] int ads_release_object(AuditDump*); // negative on failure

// ---- The audit configuration. Functions return a negative status on failure.

enum AuditClass : int32_t {
    AUDIT_ZONE = 1,
    AUDIT_SECURITY = 2,
    AUDIT_CONFIGURATION = 3,
    AUDIT_FIRMWARE = 4,
    AUDIT_FABRIC = 5,
    AUDIT_LS = 7,
    AUDIT_CLI = 8,
    AUDIT_PELK = 9,
    AUDIT_RAS = 10,
};

struct AuditConfiguration {
    int32_t severity; // the lowest audited severity
    uint8_t reserved4[8];
    uint32_t classes; // bit n: class n
    uint8_t reserved16[48];
    int32_t enabled;
    uint8_t reserved68[188];
};

enum AuditClassAnswer : int32_t { AUDIT_CLASS_INVALID = -1, AUDIT_CLASS_REPEATED = -2 };

[[nodiscard]] int audit_get_cfg(AuditConfiguration*);
[[nodiscard]] int audit_set_severity(int severity);
[[nodiscard]] int audit_filter_state(int on);
[[nodiscard]] int audit_class_check(const char* classes, int* state); // "1,3,8"
[[nodiscard]] int audit_class_set(const char* classes);

// ---- Quiet times

enum QuietLog : int32_t { QUIET_AUDIT_LOG = 1, QUIET_RAS_LOG = 2 };

struct QuietTime {
    int32_t enabled;
    char start[5]; // HHMM or "NA"
    char end[5];
    char days[10]; // digits from 1, Monday; or "EVERYDAY", "FOREVER", "NA"
};

constexpr int allQuietKeysRead = 15;

void rquiet_mem_clear(QuietTime*);
[[nodiscard]] int get_rquiet_data(QuietTime*, const char* enableKey, const char* startKey, const char* endKey,
                                  const char* daysKey);
[[nodiscard]] int update_quiet_time_config(QuietTime, int log);                                 // 0 on success
[[nodiscard]] int validate_quiet_time(const char* text, const char* format);                    // 0: valid
[[nodiscard]] int validate_comma_separated_number(const char* text, int longest, char between); // 0: valid
void sort_array_ascending(char* items, int count);

} // extern "C"
