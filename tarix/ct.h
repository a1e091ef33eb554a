// Fibre Channel common transport: request documents to other switches.
#pragma once

#include <cstdint>

#include <mox/result.h>

extern "C" {

// Sends a request document to another switch. The reply comes from malloc.
MOX_Result MOX_CtRequest(const uint8_t targetWwn[8], uint16_t opcode, const char* document, int32_t length,
                         char** reply, int32_t* replyLength);

} // extern "C"
