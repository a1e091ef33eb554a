// The check before a firmware download, and the log of past downloads.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int check_local_platform(int32_t* platform); // 0 on success

// 0 when the firmware can be installed; else fup_sanity_status_get says why not.
constexpr int upgradeOfThisProcessor = 0x200;
[[nodiscard]] int soft_upgrade_sanity(int mode, const char* protocol, int port, const char* host, const char* user,
                                      const char* path, const char* password, int32_t platform, char application[10],
                                      int32_t* outcome, uint32_t slots);
[[nodiscard]] int fup_sanity_status_get(char* text, int size);

// A log entry consists of one or more records.
struct GlogRecord {
    uint32_t processId;
    uint8_t reserved4[8];
    int16_t length; // of the data
    uint8_t reserved14[2];
    int16_t part; // from 1
    int16_t parts;
    uint8_t reserved20[2];
    uint16_t slot;
    char switchName[32];
    char data[256];
};
static_assert(sizeof(GlogRecord) == 312);

// An entry of this log begins with the time as "%a %b %d %H:%M:%S %Y". The version follows at the byte below.
constexpr int firmwareLog = 3;
constexpr int firmwareLogVersionAt = 34;

struct Glog;
Glog* glog_openlog(int log, int32_t* records);      // NULL: it cannot be opened
[[nodiscard]] int glog_readlog(Glog*, GlogRecord*); // not 0: there was another one
void glog_closelog(Glog*);

} // extern "C"
