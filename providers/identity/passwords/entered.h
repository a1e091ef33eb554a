// Passwords as users enter them.
#pragma once

#include <algorithm>
#include <string_view>

#include "providers/identity/common.h"

// Other families have helpers of the same names.
namespace mox::inline identity_access {

constexpr size_t shortestPassword = 8;
constexpr size_t longestPassword = 40;

inline bool hasPasswordLength(std::string_view text)
{
    return text.size() >= shortestPassword && text.size() <= longestPassword;
}

inline std::string_view trimmedPassword(std::string_view text)
{
    constexpr char blanks[] = " \t\n\v\f\r";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Whether its owner can give it as the old one, to change it. Whether it is too short, the policy says.
inline bool couldBeGivenAsOld(std::string_view text)
{
    return isOneLine(text, longestPassword) && trimmedPassword(text) == text;
}

} // namespace mox::inline identity_access
