// Trace dumps of the slots, the messages that trigger them, and the server for their upload. Functions return 0 on
// success.
#pragma once

#include <cstdint>

extern "C" {

struct TraceDumpStatus {
    uint32_t time; // of the last dump; 0: none
    int32_t uploadState;
};

constexpr int traceSlots = 12;
constexpr int32_t TRACE_UPLOADED = 1; // and removed from the switch
constexpr int traceTextSize = 49;     // of host, user, password, directory and protocol
constexpr int traceTriggerLimit = 64;

void trace_mgmt_init(void);
[[nodiscard]] int trace_dump_get_status(TraceDumpStatus* slots, int count);
char* trace_get_dump_file_name(const char* switchName, int slot); // from malloc; NULL: no dump
[[nodiscard]] int trace_dump_all(int slot, int, const char* reason, int, int);
[[nodiscard]] int trace_dump_remove(int slot);

[[nodiscard]] int trace_ftp_get(char* host, char* user, char* password, char* directory, char* protocol,
                                uint32_t* port);

// With NULL for the protocol, the present one stays.
[[nodiscard]] int trace_set_protocol(const char* host, const char* user, const char* password, const char* directory,
                                     const char* protocol, uint32_t port);

[[nodiscard]] int trace_verify_ip(const char* host);
[[nodiscard]] int get_secure_ftp(void); // not 0: the platform offers no plain FTP
[[nodiscard]] int trace_ftp_enable_get(int* automatic);
[[nodiscard]] int trace_ftp_enable_set(int automatic);
[[nodiscard]] int trace_ftp_check_get(int* interval);
[[nodiscard]] int trace_ftp_check_set(int interval);
[[nodiscard]] int trace_ftp_dump(const char* host, const char* user, const char* password, const char* file,
                                 const char* directory);

// The messages that trigger a dump. They are read as ids, but added and removed by name.
[[nodiscard]] int trace_trigger_get(int slot, uint32_t ids[traceTriggerLimit], int* count);
[[nodiscard]] int trace_trigger_set(int slot, const char* message);
[[nodiscard]] int trace_trigger_remove(int slot, const char* message);
[[nodiscard]] int trace_trigger_remove_all(int slot);

} // extern "C"
