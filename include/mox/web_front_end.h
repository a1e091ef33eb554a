// Settings of the web front end, for its daemons and for command-line tools. They are stored in logical switch 0.
#pragma once

#include <stdint.h>

#pragma GCC visibility push(default)
extern "C" {

extern int32_t cfg_read_failed_flag; // set to 1 when one of these settings cannot be read

// Paths of the certificate files, in 257 bytes for the caller to free. Empty when no file is configured, NULL when the
// configuration cannot be read.
char* getCertFile(void);
char* getKeyFile(void);
char* getCACertFile(void);

// These return 1 or 0.
int32_t check_cert(const char* certificate, const char* key, const char* authorityOrNull); // 1 for an expired one, too
int32_t isValidCert(void);
int32_t isHttpsEnabled(void); // 1 when the certificate files exist
int32_t isHttpEnabled(void);
int32_t isKeepAliveEnabled(void);

int32_t get_https_state(void); // from the web daemon; 0: plain HTTP

struct MgmtAppConfig {
    int32_t maxRestSessions;
    int32_t restDisabled;
    int32_t effectiveProtocol; // 1 HTTP, 2 HTTPS
    int32_t restOverHttp;
    int32_t keepAliveDisabled;
    int32_t keepAliveTimeout; // seconds
    int32_t nonAdminAccess;
};

// Negative on failure.
int32_t getMgmtAppConfig(MgmtAppConfig*);
int32_t setMgmtAppConfig(const MgmtAppConfig*);
int32_t LQauthModeUpdate(int32_t nonAdminAccess); // neither committed nor announced
int32_t notifyWebd(int32_t nonAdminAccess);

enum MOX_LsNotice : int32_t {
    MOX_LS_DELETE_STARTS = 4,
    MOX_LS_DELETE_DONE = 5,
    MOX_LS_DELETE_FAILED = 6,
    MOX_LS_READ_STARTS = 7, // fabric id -1
    MOX_LS_READ_ENDS = 8,   // fabric id -1
};
int32_t teslLSoperationNotify(int32_t notice, int32_t fabricId); // the daemon's answer; negative when there was none

uint32_t byteSwapLtoB(uint32_t); // returns its argument: the switch is big-endian already

} // extern "C"
#pragma GCC visibility pop
