// IP filter policies, which belong to the chassis: call with logical switch 0.
#pragma once

#include <cstdint>

extern "C" {

int ipfTransBegin(void); // the new transaction's id, or negative
int ipfTransAbort(int id);
int ipfTransEnd(int id);
int ipfTransGet(int32_t* abortable); // 0: none is open, else the id, or negative

// Saves one policy, or with NULL what was activated or deleted. Not 0 on failure.
int ipfPolicySave(const char* name, char* errorText = nullptr, int length = 0);

} // extern "C"
