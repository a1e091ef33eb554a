// The lists that a request gives. JSON's [] and an empty XML element arrive as one item without text; here they
// are what they mean, a list without items. textsOf() and mapsOf() give the items as they came: ask them
// where a list that is left out means "all", so that [] does not.
#pragma once

#include "core/kit/provider.h"

namespace mox {

inline std::string_view idOfEntry(const MOX_ValueMapEntry& entry)
{
    return entry.mapId ? entry.mapId : "";
}

inline std::string_view textOfEntry(const MOX_ValueMapEntry& entry)
{
    return entry.value ? entry.value : "";
}

// Of a value map or an array of them.
inline std::span<const MOX_ValueMapEntry> listedEntries(const MOX_Property& list)
{
    const auto entries = mapsOf(list);
    return entries.size() == 1 && textOfEntry(entries[0]).empty() ? entries.first(0) : entries;
}

// Of a string array, or the values of a value-map array.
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

// For a Get: an entry of that id for each text.
inline std::vector<MapEntry> entriesNamed(const std::string& id, std::span<const std::string> texts,
                                          mox_ptype type = mox_ptype_string)
{
    std::vector<MapEntry> entries;
    for (const auto& text : texts)
        entries.push_back({id, text, type});
    return entries;
}

} // namespace mox
