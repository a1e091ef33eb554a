// What the services of the switch OS hand over: blocks from malloc, and texts in fields of records.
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
std::span<const Entry> filledPart(const Entry (&entries)[size], int32_t count)
{
    return {entries, static_cast<size_t>(std::clamp<int32_t>(count, 0, size))};
}

// A text that may be missing.
inline std::string_view orEmpty(const char* text)
{
    return text ? text : "";
}

} // namespace mox
