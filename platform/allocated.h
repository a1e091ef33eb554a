// What the services of the switch OS hand over: blocks from malloc, and texts in fields of records.
#pragma once

#include <cstdlib>
#include <cstring>
#include <memory>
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

} // namespace mox
