// What the families have registered through static objects.
#pragma once

#include <vector>

namespace tarix {

// All entries of one type. The list is made on first use, so that static objects can register in any order. It is never
// destroyed, since threads may outlive static objects.
template <class Entry>
std::vector<Entry>& registered()
{
    static auto* const entries = new std::vector<Entry>;
    return *entries;
}

} // namespace tarix
