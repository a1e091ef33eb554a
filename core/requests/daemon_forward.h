// Documents that run in the daemon moxd. They travel in shared memory, both ways; the messages name
// the segments. The library's side is MOX_ProcessXMLRequestThruMoxd (mox/request.h).
#pragma once

#include <cstdint>
#include <string_view>

#include <arpa/inet.h>

#include <mox/async.h>

namespace mox {

constexpr int32_t runDocumentMessage = 1;

// The request: a document in a segment that the sender removes. The length is without the NUL, which
// a record follows: the document runs with the caller's rights, and on the caller's logical switch.
struct DocumentMessage {
    int32_t segment;
    int32_t length;
};

// The reply: a document in a segment that the receiver of the reply removes. Length 0: there is none.
struct DocumentReply {
    DocumentMessage document;
    MOX_Result result;
};
static_assert(sizeof(DocumentReply) == 1040);

// Their integers travel in network byte order: the same change for both directions.
inline int32_t swapOrder(int32_t number)
{
    return static_cast<int32_t>(htonl(static_cast<uint32_t>(number)));
}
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

// The caller in a request's segment. When its sender does not say, nobody in the physical fabric.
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
