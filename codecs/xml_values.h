// Property values in XML documents.
#pragma once

#include <libxml/tree.h>

#include <mox/property.h>

namespace mox {

enum class XmlForm {
    Plain, // "Value" elements, which say their map ids
    Rest,  // an element a value, named by its leaf, its item name or its map id
};

// The value that an element holds.
MOX_Value xmlValue(const MOX_PropertyDesc&, const xmlNode* element, XmlForm, int32_t opcode);

// The values of an array, which stand one after the other from the first on: as many as there are, up to
// the limit. Elements without a text are left out.
MOX_Value xmlArray(const MOX_PropertyDesc&, xmlNode* first, int32_t limit, XmlForm, int32_t opcode);

// The element itself, or the next one after it, that is a "Value".
xmlNode* findValue(xmlNode*);

} // namespace mox
