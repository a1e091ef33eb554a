// Documents that run in the daemon moxd. Requests and replies travel in shared memory; the messages name the segments.
// The sending side is MOX_ProcessXMLRequestThruMoxd (mox/request.h).
#pragma once

#include <cstdint>
#include <string_view>

#include <mox/async.h>

#include "platform/big_endian.h"

namespace mox {

constexpr int32_t runDocumentMessage = 1;

// A request, whose document is in a segment that the sender removes. The length does not count the document's NUL.
// After the NUL comes a record of the caller, with whose rights and on whose logical switch the document runs.
struct DocumentMessage {
    int32_t segment;
    int32_t length;
};

// A reply, whose document is in a segment that the receiver removes. Length 0 means that there is none.
struct DocumentReply {
    DocumentMessage document;
    MOX_Result result;
};
static_assert(sizeof(DocumentReply) == 1040);

inline DocumentMessage swapOrder(const DocumentMessage& message)
{
    return {swapOrder(message.segment), swapOrder(message.length)};
}
inline DocumentReply swapOrder(DocumentReply reply)
{
    reply.document = swapOrder(reply.document);
    reply.result.code = swapOrder(reply.result.code);
    reply.result.subcode = swapOrder(reply.result.subcode);
    return reply;
}

// Reads the caller's record from a request's segment. If there is none, the record is empty but for Admin Domain 255,
// the physical fabric.
inline MOX_AsyncRecord callerOf(std::string_view segment, const DocumentMessage& message)
{
    MOX_AsyncRecord caller{};
    caller.environment.adminDomain = 255;
    const size_t place = size_t(message.length) + 1;
    if (message.length >= 0 && place + sizeof caller <= segment.size())
        mox_readAsyncRecord(&caller, segment.data() + place, sizeof caller);
    return caller;
}

MOX_Result runInDaemon(const MOX_AsyncRecord& caller, std::string_view document, char** reply, int32_t* replyLength);

} // namespace mox
