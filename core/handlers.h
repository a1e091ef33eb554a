// The road of a request document; its entries are declared in mox/request.h.
#pragma once

#include <mox/request.h>

namespace mox {

// Whether the caller may run everything that an XML document asks for. For documents that are run
// elsewhere or later, when nobody knows the caller any more. Without a record of the caller's rights
// those of the document count, or else the default ones.
// Success; {0xff100f, 0, "Authorization Error"}; or why the document cannot be read.
MOX_Result authorizeDocument(MOX_Session*, const char* document, int32_t length, const uint8_t* targetWwn,
                             MOX_AuthInfo* caller);

} // namespace mox
