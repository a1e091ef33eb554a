// Texts for the numeric codes that the switch OS uses for the states of FC ports.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// The state in a state-change notification of a port: "online", "e-port" and so on, or "unknown".
const char* getStrTypeFromPortScn(uint32_t code);

// Describes why an E-port is segmented. The low half of reasonWord is the reason, the high half a detail of it. The
// text stands in parentheses and goes into the buffer after the first `used` bytes, as far as it fits. Returns `used`
// plus the length of the whole text. An unknown reason has none and leaves the buffer as it is.
int32_t segReasonPrt(uint32_t reasonWord, char* buffer, int32_t used, int32_t size);

// Writes only the text of the detail, for one of the reasons below. Returns the length of the text, without `used`.
int32_t segDetReasonPrt(uint32_t detail, char* buffer, int32_t used, int32_t size, uint32_t reason);

// The texts, indexed by detail. For a detail that is missing or NULL, use the first row.
extern const char* const segDetReason_msg[63];     // reason 2: fabric parameters
extern const char* const segSecDetReason_msg[6];   // 9: security
extern const char* const segEsaDetReason_msg[5];   // 10: security attributes
extern const char* const segEscDetReason_msg[12];  // 20: capabilities of the switches
extern const char* const segEncryDetReason_msg[2]; // 21: encryption
extern const char* const segCompDetReason_msg[2];  // 22: compression
extern const char* const segResDetReason_msg[2];   // 23: resources for these two

} // extern "C"
#pragma GCC visibility pop
