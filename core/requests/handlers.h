// What the handlers of request documents share. The handlers themselves are declared in mox/request.h.
#pragma once

#include <functional>
#include <string_view>

#include <mox/operation.h>
#include <mox/request.h>

namespace mox {

// Clears what a request has stored in its thread, so that the next request does not find it.
struct RequestEnd {
    ~RequestEnd() { mox_doOperationCleanup(); }
};

// A document that is to run elsewhere or later, where its sender is not known.
struct CheckedDocument {
    std::string_view text; // with a NUL, and without credentials
    MOX_AuthInfo rights;   // the sender's
    bool onlyOwn = false;  // they lack a right to the document, so it may only ask about requests of their own
};

// What becomes of a document when its sender lacks a right to it.
enum class IfNotAllowed : uint8_t { Refuse, PassForOwn };

// Checks that the sender of a document may run everything in it, and then passes the document on. Nothing checks it
// again, so this does not rely on REST front ends. The sender is the user whose credentials an XML document holds, and
// the session and the thread are theirs until then. Without credentials the caller's rights count, or else the default
// ones. Returns what `pass` returns, notAuthorized(), or why the document cannot be read.
MOX_Result passChecked(MOX_Session*, std::string_view document, const uint8_t* targetWwn, MOX_AuthInfo* caller,
                       const std::function<MOX_Result(const CheckedDocument&)>& pass, int32_t format = MOX_REST_XML,
                       IfNotAllowed = IfNotAllowed::Refuse);

} // namespace mox
