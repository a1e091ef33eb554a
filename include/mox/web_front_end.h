// Notices to the daemon of the web front end.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

enum MOX_LsNotice : int32_t {
    MOX_LS_DELETE_STARTS = 4,
    MOX_LS_DELETE_DONE = 5,
    MOX_LS_DELETE_FAILED = 6,
    MOX_LS_READ_STARTS = 7, // these two with the fabric id -1
    MOX_LS_READ_ENDS = 8,
};

// Tells of work on a logical switch. The daemon's answer, or the negative code of an exchange that failed.
int32_t teslLSoperationNotify(int32_t notice, int32_t fabricId);

} // extern "C"
#pragma GCC visibility pop
