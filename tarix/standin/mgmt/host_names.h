// What the services accept as the name or address of a server.
#pragma once

#include <algorithm>
#include <cctype>
#include <string_view>

namespace tarix {

inline bool isHostOrAddress(std::string_view text)
{
    const auto isAllowed = [](unsigned char c) { return isalnum(c) || c == '.' || c == ':' || c == '-'; };
    return !text.empty() && text.size() < 256 && text[0] != '-' && std::ranges::all_of(text, isAllowed);
}

} // namespace tarix
