// IP filter transactions and the progress of a distribution, for programs that use these without a request.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Does nothing and returns 0: the lock that it once prepared needs no preparation. Older hosts still call it.
int32_t initIPFilterPolicyCfg(void);

// Begins the IP filter transaction, or ends the one that this thread has begun. With `save`, ending it first saves the
// named policy, or all policies for NULL. If somebody else has a transaction open, this one becomes part of it, and it
// stays open. Returns 0, or -1 with the reason as an error of the object.
int32_t ipfilterTxn(MOX_Session*, MOX_Instance*, const char* policy, int32_t begin, int32_t save);
// Tells whether the IP filter is free to change. -1 means that a transaction is open, or that the state is not known.
int32_t ipfilterAbort(MOX_Session*, MOX_Instance*);

// The progress of the Distribute method, as a text. To read it, compile as position-independent code or call dlsym.
extern char status_message[1024];
#pragma weak status_message // or the linker would copy it into the host program, where it would stay empty

} // extern "C"
#pragma GCC visibility pop
