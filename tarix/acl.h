// Security policies: of a secure fabric, and the access control lists of other ones.
#pragma once

#include <cstdint>

extern "C" {

// Negative on failure; -115: none is open, -22: it must not be aborted.
int secTransBegin(void);
int secTransEnd(void); // without saving
int secPolicySave(void);

int acltransBegin(void); // the new transaction's id
int acltransAbort(int id);
int aclPolicySave(void);
int aclgetActiveTransaction(int32_t* id, int32_t* owner); // owner 0: must not be aborted

} // extern "C"
