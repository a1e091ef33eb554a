// Splits a text into arguments.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace mox {

// Returns the pieces between blanks and commas, up to the limit.
std::vector<std::string> break_args(std::string_view text, size_t limit);

} // namespace mox
