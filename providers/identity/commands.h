// Talking to the commands that manage passwords and keys.
#pragma once

#include <cctype>
#include <cstring>
#include <initializer_list>
#include <string>
#include <string_view>

#include "platform/system/child.h"

// Other families have helpers of the same names.
namespace mox::inline identity_access {

constexpr int32_t commandFailed = 0x50000; // it could not be run

inline bool holds(std::string_view line, std::string_view words)
{
    return line.find(words) != line.npos;
}

// Whether the words begin a word of the line: "unsuccessfully" does not say "successfully".
inline bool says(std::string_view line, std::string_view words)
{
    for (size_t at = 0; (at = line.find(words, at)) != line.npos; ++at)
        if (at == 0 || !isalpha(static_cast<unsigned char>(line[at - 1])))
            return true;
    return false;
}

// Options whose input holds secrets, one a line. It is wiped in the end, and leaves no copies.
struct SecretInput : ChildOptions {
    explicit SecretInput(std::initializer_list<std::string_view> lines)
    {
        size_t size = 0;
        for (const auto line : lines)
            size += line.size() + 1;
        input.reserve(size);
        for (const auto line : lines)
            if (!line.empty())
                input.append(line).push_back('\n');
    }
    ~SecretInput() { explicit_bzero(input.data(), input.size()); }
    SecretInput(const SecretInput&) = delete;
    SecretInput& operator=(const SecretInput&) = delete;
};

} // namespace mox::inline identity_access
