// Blocks from malloc, and texts in fields of records, as the services of the switch OS hand them over.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <span>
#include <string>
#include <string_view>

namespace mox {

struct FreeBlock {
    void operator()(void* block) const { free(block); }
};

template <typename Block>
using Allocated = std::unique_ptr<Block, FreeBlock>;

// A copy from malloc, for records and properties that own their texts.
inline char* copyOf(std::string_view text)
{
    auto* copy = static_cast<char*>(malloc(text.size() + 1));
    if (!copy)
        throw std::bad_alloc();
    copy[text.copy(copy, text.size())] = '\0';
    return copy;
}

// The text ends with its field at the latest.
template <size_t size>
std::string_view textOfField(const char (&field)[size])
{
    return {field, strnlen(field, size)};
}

// What a call writes into a cleared buffer of that size.
template <size_t size, typename Write>
std::string textFrom(Write&& write)
{
    char text[size]{};
    write(text, static_cast<int>(size));
    return {text, strnlen(text, size - 1)};
}

// As many entries as a count says, and no more than there are.
template <typename Entry, size_t size>
std::span<const Entry> filledPart(const Entry (&entries)[size], int64_t count)
{
    return {entries, static_cast<size_t>(std::clamp<int64_t>(count, 0, size))};
}

// A text that may be missing.
inline std::string_view orEmpty(const char* text)
{
    return text ? text : "";
}

} // namespace mox
