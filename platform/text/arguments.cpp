#include "platform/text/arguments.h"

namespace mox {

std::vector<std::string> break_args(std::string_view text, size_t limit)
{
    constexpr char separators[] = " ,";
    std::vector<std::string> arguments;
    while (arguments.size() < limit) {
        const auto start = text.find_first_not_of(separators);
        if (start == std::string_view::npos)
            break;
        text.remove_prefix(start);
        arguments.emplace_back(text.substr(0, text.find_first_of(separators)));
        text.remove_prefix(arguments.back().size());
    }
    return arguments;
}

} // namespace mox
