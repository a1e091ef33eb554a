// Reads the lists of a request. JSON's [] and an empty XML element arrive as one item without text; the functions here
// return no items for them. textsOf() and mapsOf() return that item: use them where a missing list means "all", so that
// [] does not.
#pragma once

#include "core/kit/provider.h"

namespace mox {

// The entries of a value map or of an array of value maps.
inline std::span<const MOX_ValueMapEntry> listedEntries(const MOX_Property& list)
{
    const auto entries = mapsOf(list);
    return entries.size() == 1 && textOfEntry(entries[0]).empty() ? entries.first(0) : entries;
}

// The texts of a string array, or the values of an array of value maps.
inline std::vector<std::string> listedTexts(const MOX_Property& list)
{
    auto texts = textsOf(list);
    if (texts.size() == 1 && texts[0].empty())
        texts.clear();
    for (const auto& entry : listedEntries(list))
        texts.emplace_back(textOfEntry(entry));
    return texts;
}

inline bool isEmptyList(const MOX_Property& list)
{
    return listedEntries(list).empty() && listedTexts(list).empty();
}

// Makes the entries for a Get: one for each text, all with the same id.
inline std::vector<MapEntry> entriesNamed(const std::string& id, std::span<const std::string> texts,
                                          mox_ptype type = mox_ptype_string)
{
    std::vector<MapEntry> entries;
    for (const auto& text : texts)
        entries.push_back({id, text, type});
    return entries;
}

} // namespace mox
