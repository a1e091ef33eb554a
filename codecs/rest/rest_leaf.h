// Properties as leaves of REST documents.
#pragma once

#include <span>
#include <string>

#include "codecs/rest/markup.h"
#include "core/objects/rest_name.h"

namespace mox {

// Leaves out what is no leaf, does not exist in the switch's mode, or has no value here.
void writeLeaf(Markup&, const MOX_Property&);

// A REST object with its leaves.
void writeObject(Markup&, const MOX_Instance&);

// A nested list: an object a row, each under the property's name.
void writeRows(Markup&, const MOX_Property&);

// The entries of a value-map array or a nested list, up to the first without a value.
std::span<const MOX_ValueMapEntry> filledEntries(const MOX_Property&);

// "port-index/5": the first key leaf with its value, as paths of RESTCONF errors have it.
std::string restKeyPath(const MOX_Instance&);

} // namespace mox
