// Writes properties as leaves of REST documents.
#pragma once

#include <span>
#include <string>

#include "codecs/rest/markup.h"
#include "core/objects/rest_name.h"

namespace mox {

// Writes a leaf, unless the property is not a REST leaf, does not exist in the switch's mode, or has no value here.
void writeLeaf(Markup&, const MOX_Property&);

// Writes a REST object with its leaves.
void writeObject(Markup&, const MOX_Instance&);

// Writes a nested list, each row as an object under the property's name.
void writeRows(Markup&, const MOX_Property&);

// Returns the entries of a value-map array or a nested list, up to the first one without a value.
std::span<const MOX_ValueMapEntry> filledEntries(const MOX_Property&);

// Returns the first key leaf with its value, "port-index/5", as used in the paths of RESTCONF errors.
std::string restKeyPath(const MOX_Instance&);

} // namespace mox
