// What the IP filter and distribution classes export beside their operations.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// For hosts that prepare the lock of the IP filter policies, which is ready from the start. Always 0.
int32_t initIPFilterPolicyCfg(void);

// Begins the IP filter transaction, or ends the one that this thread has begun; with save, the policy (NULL: all) is
// saved first. A transaction that was open already is joined, and stays open. 0, or -1; failures are errors of the
// object.
int32_t ipfilterTxn(MOX_Session*, MOX_Instance*, const char* policy, int32_t begin, int32_t save);
// 0 when no IP filter transaction is open; -1 when one is, or when nobody can tell.
int32_t ipfilterAbort(MOX_Session*, MOX_Instance*);

// The status of the Distribute method while it runs.
extern char status_message[1024];

} // extern "C"
#pragma GCC visibility pop
