// The servers that receive the log messages of the switch.
#pragma once

#include <cstdint>

extern "C" {

constexpr int syslogServerLimit = 6;

struct SyslogServers {
    int32_t count;
    char address[syslogServerLimit][256]; // or host name
    int32_t port[syslogServerLimit];
    int32_t secure[syslogServerLimit];
};
static_assert(sizeof(SyslogServers) == 1588);

enum SyslogAnswer : int32_t {
    SYSLOG_DONE = 0,
    SYSLOG_ALREADY_CONFIGURED = 1,
    SYSLOG_TOO_MANY = 2,
    SYSLOG_BAD_ADDRESS = 3,
    SYSLOG_NOT_CONFIGURED = 4,
    SYSLOG_UNRESOLVED = 5,
    SYSLOG_NO_NAME_SERVER = 6,
    SYSLOG_CERTIFICATE_UNREADABLE = 7,
    SYSLOG_NO_CERTIFICATE = 8,
};

[[nodiscard]] int syslogdIpGetNew(SyslogServers*);
[[nodiscard]] int syslogdIpAdd(const char* address, int port, int secure); // port 0: the usual one
[[nodiscard]] int syslogdIpRemove(const char* address);
[[nodiscard]] int syslogdIpRemoveNew(const char* address);
[[nodiscard]] int syslogdIpClear(void);

[[nodiscard]] int syslogdFacilityGet(void); // 0 to 7; negative on failure
[[nodiscard]] int syslogdFacilitySet(int facility);

// Whether messages are sent from the address of the chassis: 1 or 0. Negative on failure.
[[nodiscard]] int syslogdGetSourceIP(void);
[[nodiscard]] int syslogdUpdateSourceIP(int ofChassis);

} // extern "C"
