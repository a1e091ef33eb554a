#include "platform/text/arguments.h"

#include "platform/text/comma_lists.h"

namespace mox {

std::vector<std::string> break_args(std::string_view text, size_t limit)
{
    auto arguments = splitList(text, " ,");
    arguments.resize(std::min(arguments.size(), limit));
    return arguments;
}

} // namespace mox
