// Input and output of the commands that manage passwords and keys.
#pragma once

#include <cctype>
#include <cstring>
#include <initializer_list>
#include <string_view>

#include "platform/system/child.h"

// Keeps these helpers apart from those of the same names in other families.
namespace mox::inline identity_access {

constexpr int32_t commandFailed = 0x50000; // the command could not be run

// Whether the line has the text at the start of a word: "unsuccessfully" does not say "successfully".
inline bool says(std::string_view line, std::string_view words)
{
    for (size_t at = 0; (at = line.find(words, at)) != line.npos; ++at)
        if (at == 0 || !isalpha(static_cast<unsigned char>(line[at - 1])))
            return true;
    return false;
}

// Options for a command that reads secrets from its input, one a line. The input is wiped at the end; room for all of
// it is reserved first, so that it leaves no copies in memory.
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
