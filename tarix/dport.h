// The D_Port library tests the links of ports in diagnostic mode. Functions return 0 or a code that fabDportErrCodeStr
// explains.
#pragma once

#include <cstdint>

#include "tarix/records.h"

extern "C" {

enum DportAction : int32_t {
    DPORT_ACTION_STOP = 0,
    DPORT_ACTION_START = 1,
    DPORT_ACTION_OPTIONS = 2,
    DPORT_ACTION_RESTART = 3,
};

constexpr int dportLastPattern = 22; // patterns count from 1

// An option of 0 takes its default.
struct DportTestRequest {
    enum Flag : uint8_t { FEC = 0x80, CREDIT_RECOVERY = 0x40 };

    int32_t action;
    int32_t count; // of the ports; 0 asks dport_test_show for all
    int32_t frameCount;
    int32_t frameSize;
    int32_t pattern;
    uint32_t payload;
    int32_t duration; // seconds
    uint8_t flags;
    int32_t ports[fcPortLimit];
};

struct DportActionReply {
    int32_t status; // of the options
    int32_t count;
    struct {
        int32_t port;
        int32_t status;
    } ports[fcPortLimit];
};

[[nodiscard]] int dport_test_action(const DportTestRequest*, DportActionReply*);

struct DportPortResult {
    enum Option : uint8_t {
        FEC_ENABLED = 0x80,
        FEC_OPTION = 0x40,
        FEC_ACTIVE = 0x20,
        CR_ENABLED = 0x10,
        CR_OPTION = 0x08,
        CR_ACTIVE = 0x04,
    };
    static constexpr int32_t commentOnState = 10; // the only comment that is shown with the status

    int32_t error; // not 0: only the port is filled in
    int32_t port;
    uint8_t remoteSwitch[8];
    int32_t remotePort;
    int32_t isManual;
    uint32_t startTime;
    uint32_t endTime;
    int32_t status;
    int32_t comment; // 0: none
    uint8_t reserved40[24];
    uint32_t trafficStartTime; // this and the next two belong to the link traffic test
    int32_t trafficStatus;
    int32_t trafficComment;
    int32_t latency;
    int32_t distance;
    uint8_t reserved84[8];
    int32_t trafficEstimate; // seconds
    int32_t frameCount;
    int32_t speed; // Mbit/s
    int32_t buffers;
    int32_t frameSize;
    int32_t pattern;
    uint32_t payload;
    int32_t duration; // seconds; 0: the test runs by frame count
    uint32_t localErrors;
    uint32_t remoteErrors;
    uint8_t options;
    uint8_t showsDuration;
    uint16_t bufferFrameSize;
    uint8_t reserved136[12];
    int32_t ingressComment;
    int32_t egressComment;
    float localTx; // dBm; minus infinity: there is no reading
    float localRx;
    float remoteTx;
    float remoteRx;
};
static_assert(sizeof(DportPortResult) == 172);

// The results follow this header. The caller provides room for a result of each port that the request names, or of
// get_max_phy_port_range() ports.
struct DportShowReply {
    int32_t count;
    int32_t error;
};
[[nodiscard]] int dport_test_show(const DportTestRequest*, DportShowReply*);

// These return NULL for an unknown code.
const char* fabDportErrCodeStr(int code);
const char* fabDportTestStatusName(int status);
const char* fabDportTestCommentName(int comment);
const char* fabDportPowerLossStr(int comment);

[[nodiscard]] int fabGetDportPatternNumFromStr(int* pattern, const char* name);
[[nodiscard]] int fabGetDportPatternStrFromNum(int pattern, char* name, int size);
void fabDportPrintErrorStats(int, uint32_t errors, char* text, int size); // "CRC, ENC_OUT" and a newline

} // extern "C"
