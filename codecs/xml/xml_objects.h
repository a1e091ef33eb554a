// Reads the objects in XML documents.
#pragma once

#include <mox/request.h>

#include "codecs/xml/xml_reader.h"
#include "core/requests/opcodes.h"

namespace mox {

// Who asks, and which switch the objects belong to.
struct ObjectContext {
    MOX_Session* session;
    const uint8_t* targetWwn;
    bool isReply; // a reply of another switch
};

// Whether the document asks for a change, so that nothing in it may be lost.
inline bool isChange(const ObjectContext& context, int32_t opcode)
{
    return !context.isReply && !isRead(opcode);
}

// Reads the "Class" elements of an element, up to the number in its "objectCount". For operations on associations, also
// reads the associated objects.
MOX_ObjArray mox_ParseObjects(const ObjectContext&, const XmlElement& parent, int32_t opcode);

// Reads the resources in the "Class" elements of a REST document.
MOX_ObjArray mox_ParseRestObjects(const ObjectContext&, const XmlElement& root, int32_t opcode);

} // namespace mox
