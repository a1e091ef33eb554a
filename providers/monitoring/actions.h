// Converts monitoring actions between the library's text, "RASLOG,EMAIL", and the value-map arrays of the classes.
#pragma once

#include "core/kit/provider.h"

namespace mox {

// Whether the actions contain a word, regardless of case.
bool hasAction(std::string_view actions, std::string_view word);

// Shows the actions. REST sessions get those that are set, others get all of them, each with "1" or "0".
void mox_printActionValue(PropertyGet&, std::string_view actions);

// Returns the library's text for the actions of a request, or nothing if an entry is invalid. Callers report that as
// MD_BAD_ACTION_ENTRY.
std::optional<std::string> mox_formActionString(const ObjectRequest&, const MOX_Property&);

} // namespace mox
