// Property values in XML documents.
#pragma once

#include <mox/property.h>

#include "codecs/request_values.h"
#include "codecs/xml/xml_reader.h"

namespace mox {

enum class XmlForm {
    Plain, // "Value" elements, which say their map ids
    Rest,  // an element a value, named by its leaf, its item name or its map id
};

// The value that an element holds; without an element, or a text in it, 0 or an empty text.
MOX_Value mox_makeprop(const MOX_PropertyDesc&, const XmlElement* element, XmlForm, Strictness);

// The values of an array, which stand one after the other from the first on: as many as there are, up to
// the limit. Elements without a text are left out, unless they are entries of a map.
MOX_Value xmlArray(const MOX_PropertyDesc&, const XmlElement* first, int32_t limit, XmlForm, Strictness);

// Whether there is a text between the element's children.
bool holdsOwnText(const XmlElement&);

// The element itself, or the next one after it, that is a "Value".
const XmlElement* findValue(const XmlElement*);

} // namespace mox
