// Helpers for what the switch OS returns: blocks from malloc, and texts in fixed fields of records.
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

// An array that a service of the switch OS hands out. `count` is the service's answer, and negative after a failure.
template <typename Entry>
struct HandedArray {
    HandedArray() = default;
    explicit HandedArray(auto&& ask)
    {
        Entry* array = nullptr;
        count = ask(&array);
        block.reset(array);
    }

    std::span<const Entry> entries() const { return {block.get(), block && count > 0 ? size_t(count) : 0}; }

    Allocated<Entry> block;
    int count = 0;
};

// Returns a zeroed array from malloc. It has one item more than the count says, so that lists end with NULL and an
// empty array is not NULL.
template <typename Item>
Item* newArray(int64_t count)
{
    auto* items = static_cast<Item*>(calloc(std::max<int64_t>(count, 0) + 1, sizeof(Item)));
    if (!items)
        throw std::bad_alloc();
    return items;
}

// Copies a text into a block from malloc, for records and properties that own their texts.
inline char* copyOf(std::string_view text)
{
    auto* copy = static_cast<char*>(malloc(text.size() + 1));
    if (!copy)
        throw std::bad_alloc();
    copy[text.copy(copy, text.size())] = '\0';
    return copy;
}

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
std::span<const Entry> filledPart(const Entry (&entries)[size], int64_t count)
{
    return {entries, static_cast<size_t>(std::clamp<int64_t>(count, 0, size))};
}

// Turns NULL into an empty text.
inline std::string_view orEmpty(const char* text)
{
    return text ? text : "";
}

} // namespace mox
