// How the functions for plug-in modules hand over what they have found.
#pragma once

#include <new>
#include <vector>

#include "platform/allocated.h"
#include "platform/result.h"

namespace mox::plugin_kit {

// The body of an exported function without a MOX_Result; whatever it throws comes to that code.
template <typename Body>
int32_t guardedWith(int32_t failure, Body&& body) noexcept
try {
    return body();
} catch (...) {
    return failure;
}

// A copy for the caller to free; NULL for an empty list.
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

// A message for a caller who may not want one.
inline void tell(char* out, uint32_t size, std::string_view message)
{
    if (out && size > 0)
        copyText(out, size, message);
}

} // namespace mox::plugin_kit
