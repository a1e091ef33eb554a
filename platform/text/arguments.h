// Taking a text apart into arguments.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace mox {

// The pieces between blanks and commas, at most so many.
std::vector<std::string> break_args(std::string_view text, size_t limit);

} // namespace mox
