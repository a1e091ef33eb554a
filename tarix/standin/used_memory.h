// Records as the switch OS hands them out: bytes that nobody sets hold something else than zero.
#pragma once

#include <cstring>
#include <type_traits>

namespace tarix {

// Begin with this where a real switch gives no word about the rest of a record. A library that reads bytes it knows
// nothing about, or copies a record only in part, then shows it in a test.
template <typename Record>
Record usedMemory()
{
    static_assert(std::is_trivially_copyable_v<Record>);
    Record record;
    std::memset(&record, 0xa5, sizeof(record));
    return record;
}

// The same for the gaps of a record whose other fields are 0 at first.
template <typename... Gaps>
void markUnread(Gaps&... gaps)
{
    (std::memset(&gaps, 0xa5, sizeof gaps), ...);
}

} // namespace tarix
