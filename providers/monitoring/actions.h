// Monitoring actions between the library's text, "RASLOG,EMAIL", and the value-map arrays of the classes.
#pragma once

#include "core/kit/provider.h"

namespace mox {

// Whether the text has that word, in any case.
bool hasAction(std::string_view actions, std::string_view word);

// For REST the actions that are there; else all of them, each with "1" or "0".
void mox_printActionValue(PropertyGet&, std::string_view actions);

// The text for the property that a request gives; nothing when an entry is invalid (MD_BAD_ACTION_ENTRY).
std::optional<std::string> mox_formActionString(const ObjectRequest&, const MOX_Property&);

} // namespace mox
