// Helpers for what the switch OS returns: blocks from malloc, and texts in fixed fields of records.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace mox {

struct FreeBlock {
    void operator()(void* block) const { free(block); }
};

template <typename Block>
using Allocated = std::unique_ptr<Block, FreeBlock>;

// Reads the text in a field. It ends at the first NUL, or with the field.
template <size_t size>
std::string_view textOfField(const char (&field)[size])
{
    return {field, strnlen(field, size)};
}

// Has a function write a text into a cleared buffer of this size, and returns the text.
template <size_t size, typename Write>
std::string textFrom(Write&& write)
{
    char text[size]{};
    write(text, static_cast<int>(size));
    return {text, strnlen(text, size - 1)};
}

// Returns as many entries as the count says, but never more than the array has.
template <typename Entry, size_t size>
std::span<const Entry> filledPart(const Entry (&entries)[size], int32_t count)
{
    return {entries, static_cast<size_t>(std::clamp<int32_t>(count, 0, size))};
}

// Turns NULL into an empty text.
inline std::string_view orEmpty(const char* text)
{
    return text ? text : "";
}

} // namespace mox
