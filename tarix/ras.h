// Events of reliability, availability and serviceability, and the audit log.
#pragma once

#include <cstdint>

extern "C" {

// Before it raises events, a process opens the event log of each logical switch once.
[[nodiscard]] int rasevt_init_check(void); // 0: the log of the current logical switch is not open
[[nodiscard]] int rasevt_init(const char* facility, int logicalSwitch, const char* process);

// The originator of an event.
struct RasHandle {
    char context[32];
};
RasHandle rasevt_gethndl_internal(void);

// Raises an event. The arguments after `message` are those of its text in the catalogue. Of the two unnamed numbers the
// first is 0. The second is 1 for audit events, else 0.
void rasevt_log2(const char* file, const char* function, int line, const char* module, const RasHandle*, int, int,
                 uint32_t message, ...);

// Writes an entry of the audit log on behalf of the sender of the current request. The second number is 0.
void audit_log(int event, int);

} // extern "C"
