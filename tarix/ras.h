// Events of reliability, availability and serviceability, and the audit log.
#pragma once

#include <cstdint>

extern "C" {

// Who caused an event.
struct RasHandle {
    char context[32];
};
RasHandle rasevt_gethndl_internal(void);

// The arguments are those of the message in the catalogue (ras.cpp). The two words are 0, but for
// audit events, where the second is 1.
void rasevt_log2(const char* file, const char* function, int line, const char* module, const RasHandle*, int, int,
                 uint32_t message, ...);

} // extern "C"
