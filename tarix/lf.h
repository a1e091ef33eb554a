// The manager of logical fabrics and their logical ISLs (LISLs).
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int lf_compatible(void); // 0: the switch cannot run logical fabrics

enum LfmCommand : int32_t {
    LFM_COUNT_FABRICS = 4, // stores the number of fabrics in `fabrics`
    LFM_FABRIC = 5,        // takes an index in `fabrics`; stores fabricId and links
    LFM_LINKS = 6,         // takes fabrics, fabricId and links; stores a record for each link
    LFM_ENABLE_LISLS = 9,  // takes fabricId, and lfmAllPorts as the port
    LFM_LISL_USE = 15,     // takes fabricId; stores 1 or 0 in `state`
};
constexpr int32_t LFM_LINK_ONLINE = 7; // MOX_LfmRecord::state of a link that is online
constexpr int32_t lfmAllPorts = 128;

// The record of a request, in which the answer is stored.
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
[[nodiscard]] int lf_mgr_get_all_llink_info(MOX_LfmRecord*, int size);

// Stores the ports of the base switch that carry a logical port. Returns their number.
constexpr int LFM_CHILD_LIMIT = 32;
[[nodiscard]] int fswitchLifGetChildAll(int logicalPort, int32_t children[LFM_CHILD_LIMIT], int* master);

} // extern "C"
