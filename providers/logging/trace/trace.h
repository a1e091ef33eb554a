// Shared by the Get and the Set of Zorvant_Trace.
#pragma once

#include "core/kit/provider.h"
#include "tarix/trace.h"

namespace mox::logging {

// The server that trace dumps are uploaded to. Only the trace library may get the password.
struct UploadServer {
    std::string host, user, password, directory, protocol;
    uint32_t port = 0;

    int read(); // returns the platform's status; the record stays as it is on failure
    bool operator==(const UploadServer&) const = default;
};

// Refuses a request for another switch, and opens the trace library.
void beginTraceRequest(const ObjectRequest&, const uint8_t* targetWwn);

std::string mox_getTraceDumpFileName(int slot); // empty if there is none

inline mox_obj_err_t traceError(int status, std::string_view text)
{
    return platformError(status, text, MOX_ERROR, MOX_AREA_TRACE);
}

} // namespace mox::logging
