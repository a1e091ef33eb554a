// A text that grows in one block of memory from malloc. release() gives that block to the caller, so that large
// documents are not copied.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string_view>
#include <utility>

#include "core/objects/answer_budget.h"

namespace mox {

class TextBuffer {
public:
    TextBuffer() = default;
    explicit TextBuffer(std::string_view text) { append(text); }
    ~TextBuffer() { free(data); }
    TextBuffer(const TextBuffer&) = delete;
    TextBuffer& operator=(const TextBuffer&) = delete;

    size_t size() const { return length; }
    std::string_view view() const { return {data, length}; }

    TextBuffer& append(std::string_view text)
    {
        if (!text.empty())
            memcpy(extend(text.size()), text.data(), text.size());
        return *this;
    }
    TextBuffer& append(size_t count, char c)
    {
        memset(extend(count), c, count);
        return *this;
    }
    TextBuffer& operator+=(std::string_view text) { return append(text); }
    TextBuffer& operator+=(char c)
    {
        *extend(1) = c;
        return *this;
    }

    // Appends a copy of a part of this text.
    TextBuffer& repeat(size_t start, size_t count)
    {
        char* end = extend(count);
        memcpy(end, data + start, count);
        return *this;
    }

    void cutTo(size_t size) { length = size; }

    // Returns the text with a final NUL, to be freed with free().
    char* release()
    {
        *extend(1) = '\0';
        length = 0;
        capacity = 0;
        return std::exchange(data, nullptr);
    }

private:
    char* extend(size_t count)
    {
        if (capacity - length < count)
            grow(length + count);
        char* end = data + length;
        length += count;
        return end;
    }

    void grow(size_t needed)
    {
        constexpr size_t large = 1 << 20, longestStep = 16 << 20;
        const size_t larger = std::max(needed, capacity + std::min(capacity, longestStep) + 512);
        if (larger >= large)
            chargeText(larger - capacity);
        auto* moved = static_cast<char*>(realloc(data, larger));
        if (!moved)
            throw std::bad_alloc();
        data = moved;
        capacity = larger;
    }

    char* data = nullptr;
    size_t length = 0;
    size_t capacity = 0;
};

} // namespace mox
