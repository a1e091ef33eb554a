// The progress of a firmware upgrade and of a collection of support data.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int check_fwdl_status(void); // 0: an upgrade is running, no other may start
[[nodiscard]] int fup_status_final(void);  // 1 finished, 0 running, others failed or unknown

// The upgrade's steps, from 1. Each function gives 0 on success.
[[nodiscard]] int fup_status_count(int32_t* count);
[[nodiscard]] int fup_status_get(int step, int32_t* time, char name[64], int32_t* message, char detail[8]);
[[nodiscard]] int fup_status_msg(int32_t message, char text[512]);

// The findings of the check before the upgrade. Empty when all was well.
[[nodiscard]] int qev_fup_sanity_status_get(char* text, int size);
[[nodiscard]] int qev_fwdl_sanity_warn_get(char* text, int size);

struct SupportSaveProgress {
    int32_t percentage;
    int32_t uploaded;
    int32_t remaining;
};
[[nodiscard]] int ss_get_progress(SupportSaveProgress*); // -1: none is running
// Explains the wait status of a failed collection. 0 for an unknown status.
[[nodiscard]] int ss_error_string(int status, char* text, int size);

} // extern "C"
