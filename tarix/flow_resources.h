// The resources that flow monitoring uses: for flows between initiator and target (IT), and between them and a LUN
// (ITL).
#pragma once

#include <cstdint>

extern "C" {

// A shared memory block. It stays attached until the process ends.
struct FlowMonitorBlock {
    enum State : int8_t { ACTIVE = 1 };

    struct {
        uint8_t reserved0[54];
        int8_t state;
        uint8_t reserved55[555];
    } switches[16]; // by logical switch
};
FlowMonitorBlock* tqShmBlockAttach(int); // NULL: there is none

struct FlowResourceCounts {
    enum Flag : int32_t { HAS_ITL = 0x2 };

    int32_t status; // negative: a failure; else flags
    uint32_t itUsed;
    uint32_t itMaximum;
    uint32_t itlUsed;
    uint32_t itlMaximum;
    uint8_t reserved20[236];
};
[[nodiscard]] int tqMoxGetResourceItItlCount(FlowResourceCounts*);
void tqGetMonDefaultItItlCount(FlowResourceCounts*);
void tq_shmGetResourceCount(uint32_t* used, uint32_t*, uint32_t*, uint32_t*);

constexpr int TQ_RESERVATION_FIXED = -634;
void tqLibStatus2CompleteErrMsgConversion(int status, int size, char* text);

} // extern "C"
