// Leaf values in JSON documents.
#pragma once

#include <optional>

#include <jansson.h>

#include <mox/property.h>

namespace mox {

// Reads the value of a leaf. Returns nothing for a leaf without items, except in a GetInstance request: changes pass it
// over, and a DeleteInstance request must not name one.
std::optional<MOX_Value> mox_makeprop_json(const MOX_PropertyDesc& leaf, json_t* value, int32_t opcode);

// Whether there is a value or a list of values where the document should have an object with names. A change must
// refuse it, or these values would be lost.
bool isBare(const json_t* value);

} // namespace mox
