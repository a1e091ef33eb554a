// Reads property values in XML documents.
#pragma once

#include <mox/property.h>

#include "codecs/request_values.h"
#include "codecs/xml/xml_reader.h"

namespace mox {

enum class XmlForm {
    Plain, // "Value" elements with a "mapId" attribute
    Rest,  // an element for each value, named after its leaf, its item name or its map id
};

// Reads the value of an element. Without an element, or without text in it, the value is 0 or an empty text.
MOX_Value mox_makeprop(const MOX_PropertyDesc&, const XmlElement* element, XmlForm, Strictness);

// Reads the values of an array from the given element on, up to the limit. Elements without text are left out, unless
// they are entries of a map.
MOX_Value xmlArray(const MOX_PropertyDesc&, const XmlElement* first, int32_t limit, XmlForm, Strictness);

// Whether there is text between the element's children.
bool holdsOwnText(const XmlElement&);

// Finds the first "Value" element, from the given one on.
const XmlElement* findValue(const XmlElement*);

} // namespace mox
