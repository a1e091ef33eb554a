// What the readers of whole XML requests and of their attributes share.
#pragma once

#include <mox/request.h>

#include "codecs/xml/xml_reader.h"

namespace mox {

// The kind of document that a root element stands for: 0 "Request", 1 "Response", -1 any other.
int32_t replyMarkerOf(const XmlElement& root);

// Reads who and which program the request comes from. A later "Audit" element replaces an earlier one.
void mox_ParseAuditData(MOX_Request&, const XmlElement&);

} // namespace mox
