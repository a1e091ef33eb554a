// Objects in XML request documents.
#pragma once

#include <mox/request.h>

#include "codecs/xml/xml_reader.h"
#include "core/requests/opcodes.h"

namespace mox {

// Who asks, and of which switch the objects are.
struct ObjectContext {
    MOX_Session* session;
    const uint8_t* targetWwn;
    bool isReply; // of another switch
};

// In such a document nothing may be lost.
inline bool isChange(const ObjectContext& context, int32_t opcode)
{
    return !context.isReply && !isRead(opcode);
}

// The "Class" elements in an element: as many as its "objectCount" says. Association operations also
// read the objects that each one is related to.
MOX_ObjArray mox_ParseObjects(const ObjectContext&, const XmlElement& parent, int32_t opcode);

// The resources in the "Class" elements of a REST document's root.
MOX_ObjArray mox_ParseRestObjects(const ObjectContext&, const XmlElement& root, int32_t opcode);

} // namespace mox
