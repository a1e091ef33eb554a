// The manager of logical fabrics and their logical ISLs (LISLs).
#pragma once

#include <cstdint>

extern "C" {

int lf_compatible(void); // 0: the switch cannot run logical fabrics

enum LfmCommand : int32_t { LFM_ENABLE_LISLS = 9, LFM_LISL_USE = 15 };
constexpr int32_t lfmAllPorts = 128;

// Request and answer.
struct MOX_LfmRecord {
    int32_t command;
    int32_t reserved4;
    int32_t fabricId;
    int32_t port;
    int32_t state;
    int32_t links;   // their number
    int32_t fabrics; // their number, or the index of one
    int32_t reserved28[4];
    uint8_t neighbourWwn[8];
};
static_assert(sizeof(MOX_LfmRecord) == 52);
int lf_mgr_get_all_llink_info(MOX_LfmRecord*, int size);

} // extern "C"
