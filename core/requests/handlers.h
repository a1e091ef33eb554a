// The road of a request document; its entries are declared in mox/request.h.
#pragma once

#include <functional>
#include <string_view>

#include <mox/operation.h>
#include <mox/request.h>

namespace mox {

// What a request leaves with its thread must not reach the thread's next one.
struct RequestEnd {
    ~RequestEnd() { mox_doOperationCleanup(); }
};

// What goes on its way when a document is run elsewhere or later, where nobody knows its sender.
struct CheckedDocument {
    std::string_view text;                // with a NUL, and without credentials
    MOX_AuthInfo rights;                  // the sender's
    const MOX_Request* request = nullptr; // that the text holds, where it has been decoded
};

// Passes an XML document on if its sender may run everything that the passed text asks for. That is the user whose
// credentials it holds: the session and the thread are his until the document is passed on. Without any,
// the caller's rights count, or else the default ones.
// What pass gives; {0xff100f, 0, "Authorization Error"}; or why the document cannot be read.
MOX_Result passChecked(MOX_Session*, std::string_view document, const uint8_t* targetWwn, MOX_AuthInfo* caller,
                       const std::function<MOX_Result(const CheckedDocument&)>& pass);

} // namespace mox
