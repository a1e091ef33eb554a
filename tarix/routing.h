// Load sharing over several paths, and the order in which the current logical switch delivers frames.
#pragma once

#include <cstdint>

#include "tarix/switch.h"

extern "C" {

enum AptPolicy : int32_t { APT_PORT_BASED = 1, APT_DEVICE_BASED = 2, APT_EXCHANGE_BASED = 3 };

struct RouteCapabilities {
    uint32_t version; // the caller sets 1
    uint8_t reserved4[2];
    uint16_t current; // index of the current policy in `policies`
    uint16_t count;
    uint8_t reserved10[2];
    uint32_t option;
    struct {
        uint8_t reserved0[4];
        uint32_t id; // AptPolicy
        uint8_t reserved8[4];
        uint8_t supported;
        uint8_t reserved13[3];
    } policies[16];
};
[[nodiscard]] int frteGetCapabilities(SwitchHandle, RouteCapabilities*); // negative on failure
// Sets the policy. The unnamed numbers are always 6 and 2. Returns 0 or 1 on success.
[[nodiscard]] int rteSetAptPolicy(RouteCapabilities*, int policy, int, int option, char message[100], int);

// Dynamic load sharing (DLS). The first three: 1 on, 0 off, negative on failure.
[[nodiscard]] int dlsIsSet(void);
[[nodiscard]] int losslessIsSet(void);
[[nodiscard]] int fspfGetTwohopLossless(void);
[[nodiscard]] int fspfGetDls(void); // 2 or -2: lossless
[[nodiscard]] int fswitchSupportLosslessDls(SwitchHandle);

enum DlsOperation : int32_t {
    DLS_ON = 0,
    DLS_LOSSLESS_ON = 2,
    DLS_LOSSLESS_OFF = 4,
    DLS_TWO_HOP_ON = 9,
    DLS_TWO_HOP_OFF = 10,
};
enum DlsStatus : int32_t {
    DLS_IS_OFF = 0,
    DLS_WAS_OFF = 1,
    DLS_NEEDED_BY_POLICY = 3,
    DLS_XISL_IN_USE = 10,
    DLS_IS_LOSSLESS = 12,
    DLS_WAS_LOSSLESS = 13,
    DLS_IS_ON = 14,
    DLS_WAS_ON = 15,
    DLS_LOSSLESS_UNSUPPORTED = 16,
    DLS_TWO_HOP_IS_ON = 29,
    DLS_TWO_HOP_IS_OFF = 30,
};
[[nodiscard]] int dlsSet(int operation, int argument);
[[nodiscard]] int dlsReset(void);
void dls_err2str(int status, char* text, int size); // may write nothing

// In-order delivery (IOD). Changes return 0, 1 when nothing changes, or -22 when it is not supported.
[[nodiscard]] int iodIsSet(void); // 1 on, 0 off, negative on failure
[[nodiscard]] int iodSet(void);
[[nodiscard]] int iodReset(void);

// How long frames for another domain are held after their route has changed.
constexpr int iodDelayLimit = 256;
struct IodDelays {
    int32_t count;
    uint8_t reserved4[4];
    struct {
        int32_t domain;
        int32_t delay; // ms
    } entries[iodDelayLimit];
};
[[nodiscard]] int iodDelayShow(int ownDomain, IodDelays*);
[[nodiscard]] int iodDelaySetReset(int domain, int delay, int reset);
void iodDelayErrorToString(int status, char text[256]);

} // extern "C"
