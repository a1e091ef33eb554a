// Fibre Channel common transport: request documents to other switches, requests to HBAs.
#pragma once

#include <cstdint>

#include <mox/result.h>

extern "C" {

// Sends a request document to another switch. The reply comes from malloc.
MOX_Result MOX_CtRequest(const uint8_t targetWwn[8], uint16_t opcode, const char* document, int32_t length,
                         char** reply, int32_t* replyLength);

// A CT information unit and the frame around it.
struct CtUnit {
    uint32_t destination; // 24-bit port ids
    uint32_t source;
    int32_t frameType;    // 3 for requests to HBAs
    uint8_t* header;      // as far as headerLength
    uint8_t* payload;     // starts right after the header
    int32_t headerLength; // 0 after ct_malloc
    int32_t payloadLength;
};

// A zeroed unit with room for the bytes of header and payload; its payload starts at its header.
CtUnit* ct_malloc(int32_t length);
void iu_free(CtUnit*);
[[nodiscard]] int ctCommand(const CtUnit* request, CtUnit** reply, uint32_t timeLimit); // negative on failure

} // extern "C"
