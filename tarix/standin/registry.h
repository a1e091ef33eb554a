// What the families have registered through static objects.
#pragma once

#include <vector>

namespace tarix {

// Made on first use, so in any order of initialisation; never destroyed, as threads may outlive static objects.
template <class Entry>
std::vector<Entry>& registered()
{
    static auto* const entries = new std::vector<Entry>;
    return *entries;
}

} // namespace tarix
