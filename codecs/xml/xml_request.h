// What the readers of whole XML requests and of their outer parts share.
#pragma once

#include <mox/request.h>

#include "codecs/xml/xml_reader.h"

namespace mox {

// The reply marker that a root element stands for: 0 for "Request", 1 for "Response", -1 for any other.
int32_t replyMarkerOf(const XmlElement& root);

// Who and what a request comes from. Takes the place of what an earlier "Audit" element said.
void mox_ParseAuditData(MOX_Request&, const XmlElement&);

} // namespace mox
