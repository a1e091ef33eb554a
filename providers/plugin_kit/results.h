// Helpers that return results to plug-in modules.
#pragma once

#include <new>

#include "platform/allocated.h"
#include "platform/result.h"

namespace mox::plugin_kit {

// Copies the items to a block that the caller frees; NULL for an empty list.
template <typename Item>
Allocated<Item> handOut(std::span<const Item> items)
{
    if (items.empty())
        return nullptr;
    Allocated<Item> copy(static_cast<Item*>(malloc(items.size_bytes())));
    if (!copy)
        throw std::bad_alloc();
    std::copy(items.begin(), items.end(), copy.get());
    return copy;
}

inline Allocated<char> handOut(const std::string& text)
{
    return handOut<char>({text.c_str(), text.size() + 1});
}

// Writes a message for the caller, who may have passed no buffer.
inline void tell(char* out, uint32_t size, std::string_view message)
{
    if (out && size > 0)
        copyText(out, size, message);
}

} // namespace mox::plugin_kit
