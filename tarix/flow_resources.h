// The resources that flow monitoring uses: for flows between initiator and target (IT), and between them and a LUN
// (ITL).
#pragma once

#include <cstdint>

extern "C" {

// A shared memory block. It stays attached until the process ends.
struct FlowMonitorBlock {
    enum State : int8_t { ACTIVE = 1 };

    struct {
        int8_t state;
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
};
[[nodiscard]] int tqMoxGetResourceItItlCount(FlowResourceCounts*);
[[nodiscard]] int tqGetMonDefaultItItlCount(FlowResourceCounts*);
[[nodiscard]] int tq_shmGetResourceCount(uint32_t* used, uint32_t*, uint32_t*, uint32_t*);

constexpr int TQ_RESERVATION_FIXED = -634;
void tqLibStatus2CompleteErrMsgConversion(int status, int size, char* text);

} // extern "C"
