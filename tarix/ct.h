// Fibre Channel common transport: request documents to other switches, requests to HBAs.
#pragma once

#include <cstdint>

#include <mox/result.h>

extern "C" {

// Sends a request document to another switch. The reply comes from malloc.
MOX_Result MOX_CtRequest(const uint8_t targetWwn[8], uint16_t opcode, const char* document, int32_t length,
                         char** reply, int32_t* replyLength);

// A CT information unit and the head of its frame.
struct CtUnit {
    enum FrameType : int32_t { TO_HBA = 3 };

    uint8_t reserved0[4];
    uint8_t* frameHeader; // 24-bit port ids: from byte 1 the destination's, from byte 5 the source's
    int32_t frameHeaderLength;
    uint8_t* header;
    int32_t headerLength; // 0 after ct_malloc
    uint8_t* payload;     // starts right after the header
    int32_t payloadLength;
    uint8_t reserved28[4];
    int32_t frameType;
};

// A unit with room for the bytes of header and payload; its payload starts at its header.
CtUnit* ct_malloc(int32_t length);
void iu_free(CtUnit*);
[[nodiscard]] int ctCommand(const CtUnit* request, CtUnit** reply, uint32_t timeLimit); // negative on failure

} // extern "C"
