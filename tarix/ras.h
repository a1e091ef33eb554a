// Events of reliability, availability and serviceability, and the audit log.
#pragma once

#include <cstdint>

extern "C" {

// A process opens the event log of a logical switch once, under the names of its facility and its own.
[[nodiscard]] int rasevt_init_check(void); // 0: that of the current logical switch is not open
[[nodiscard]] int rasevt_init(const char* facility, int logicalSwitch, const char* process);

// Who caused an event.
struct RasHandle {
    char context[32];
};
RasHandle rasevt_gethndl_internal(void);

// The arguments are those of the message in the catalogue (ras.cpp). The two words are 0, but for
// audit events, where the second is 1.
void rasevt_log2(const char* file, const char* function, int line, const char* module, const RasHandle*, int, int,
                 uint32_t message, ...);

// An entry of the audit log, in the name of whoever sent the request. The second number is 0.
void audit_log(int event, int);

} // extern "C"
