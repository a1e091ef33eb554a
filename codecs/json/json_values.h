// Leaf values in JSON documents.
#pragma once

#include <optional>

#include <jansson.h>

#include <mox/property.h>

namespace mox {

// The value of a leaf. Nothing for one without items, which only a GetInstance request may name.
std::optional<MOX_Value> mox_makeprop_json(const MOX_PropertyDesc& leaf, json_t* value, int32_t opcode);

// A value, or a list with some, where an object should name them. A change would go ahead without them.
bool isBare(const json_t* value);

} // namespace mox
