// Words for what the switch services say of FC ports in numbers.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// The state that a port has last announced: "online", "e-port" and so on; "unknown" for any other code.
const char* getStrTypeFromPortScn(uint32_t code);

// Why an E-port is segmented: a text in parentheses, written behind the `used` bytes of a buffer as far as it
// fits. The low half of the word is the reason, the high half its detail. Gives `used` and the length of the whole
// text, which is empty for an unknown reason.
int32_t segReasonPrt(uint32_t reasonWord, char* buffer, int32_t used, int32_t size);

// The same for a detail of one of the reasons below. Gives the length of the text alone.
int32_t segDetReasonPrt(uint32_t detail, char* buffer, int32_t used, int32_t size, uint32_t reason);

// By detail. The first row stands for all that are missing or NULL.
extern const char* const segDetReason_msg[63];     // reason 2: fabric parameters
extern const char* const segSecDetReason_msg[6];   // 9: security
extern const char* const segEsaDetReason_msg[5];   // 10: security attributes
extern const char* const segEscDetReason_msg[12];  // 20: capabilities of the switches
extern const char* const segEncryDetReason_msg[2]; // 21: encryption
extern const char* const segCompDetReason_msg[2];  // 22: compression
extern const char* const segResDetReason_msg[2];   // 23: resources for these two

} // extern "C"
#pragma GCC visibility pop
