// Passwords as users enter them.
#pragma once

#include <algorithm>
#include <string_view>

#include "platform/text/values.h"

// Keeps these helpers apart from those of the same names in other families.
namespace mox::inline identity_access {

constexpr size_t shortestPassword = 8;
constexpr size_t longestPassword = 40;
constexpr char badPasswordLength[] = "Password must be between 8 and 40 characters long.";

inline bool hasPasswordLength(std::string_view text)
{
    return text.size() >= shortestPassword && text.size() <= longestPassword;
}

// Unlike trimbuffer(), this makes no copy of the secret.
inline std::string_view trimmedPassword(std::string_view text)
{
    constexpr char blanks[] = " \t\n\v\f\r";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Whether the account's owner could enter these characters as the old password when changing it.
inline bool couldBeGivenAsOld(std::string_view text)
{
    return !hasControlCharacter(text) && trimmedPassword(text) == text;
}

} // namespace mox::inline identity_access
