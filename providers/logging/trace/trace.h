// What the Get and the Set of Zorvant_Trace share.
#pragma once

#include "core/kit/provider.h"
#include "tarix/trace.h"

namespace mox::logging {

// Where trace dumps go. The password is for the trace library alone.
struct UploadServer {
    std::string host, user, password, directory, protocol;
    uint32_t port = 0;

    int read(); // the platform's status; nothing changes on failure
};

// Refuses a request for another switch, and opens the trace library.
void beginTraceRequest(const ObjectRequest&, const uint8_t* targetWwn);

std::string mox_getTraceDumpFileName(int slot); // empty: none

inline mox_obj_err_t traceError(int status, std::string_view text)
{
    return platformError(status, text, MOX_ERROR, MOX_AREA_TRACE);
}

} // namespace mox::logging
