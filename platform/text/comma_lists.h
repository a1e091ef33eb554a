// Lists in one text, "a,b,c", as in the configuration database and some services.
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace mox {

enum class EmptyItems { Skip, Keep };

// Returns the items between the separators, unchanged. An empty text has none.
inline std::vector<std::string> splitList(std::string_view text, std::string_view separators = ",",
                                          EmptyItems empty = EmptyItems::Skip)
{
    std::vector<std::string> items;
    for (size_t start = 0; !text.empty() && start <= text.size();) {
        const size_t end = std::min(text.find_first_of(separators, start), text.size());
        if (end > start || empty == EmptyItems::Keep)
            items.emplace_back(text.substr(start, end - start));
        start = end + 1;
    }
    return items;
}

inline std::string joinList(std::span<const std::string> items, std::string_view separator = ",")
{
    std::string text;
    for (const auto& item : items)
        text.append(&item == items.data() ? "" : separator).append(item);
    return text;
}

// Joins the items of a request. Returns nothing when the text would be too long, or when an item contains the separator
// and would be read back as two.
inline std::optional<std::string> joinListWithin(std::span<const std::string> items, size_t longest,
                                                 std::string_view separator = ",")
{
    const auto isTwo = [&](const std::string& item) { return item.find(separator) != item.npos; };
    auto text = joinList(items, separator);
    if (text.size() > longest || std::ranges::any_of(items, isTwo))
        return std::nullopt;
    return text;
}

} // namespace mox
