// Settings of Fibre Channel over Ethernet, changed in a transaction.
#pragma once

#include <cstdint>

extern "C" {

// The argument is always 1. Negative on failure.
[[nodiscard]] int fcoe_transbegin_front_end(int); // the new transaction's id
[[nodiscard]] int fcoe_transabort_front_end(int);
[[nodiscard]] int fcoe_lcfg_commit_front_end(int);

struct FcoeTransaction {
    int32_t abortable;
    uint8_t reserved4[252];
};
[[nodiscard]] int fcoe_transshow_front_end(FcoeTransaction*); // 0: none is open, else the id

} // extern "C"
