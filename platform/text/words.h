// Tables of words and their values, to be searched in both directions.
//
//   constexpr Word<> modes[] = {{"off", 0}, {"on", 1}, {"strict", 2}};
//
//   const auto mode = valueOfWord(modes, set.text(), Match::Leading);
//   get.value(wordOfValue(modes, stored, "unknown"));
//
// The rows can have any type with a member `word` (and `value`). The first row that matches counts.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>

namespace mox {

enum class Match {
    Exact,
    AnyCase,
    Leading, // the text begins with the word: "online" matches "on"
    LeadingAnyCase,
    Abbreviated, // the word begins with the text: "str" matches "strict", and an empty text matches every word
};

constexpr bool matchesWord(std::string_view text, std::string_view word, Match match)
{
    if (match == Match::Abbreviated)
        return word.starts_with(text);
    if (match == Match::Leading || match == Match::LeadingAnyCase)
        text = text.substr(0, word.size());
    if (match == Match::Exact || match == Match::Leading)
        return text == word;
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
    return std::ranges::equal(text, word, {}, lower, lower);
}

constexpr bool contains(std::string_view text, std::string_view part)
{
    return text.find(part) != text.npos;
}

template <typename Value = int32_t>
struct Word {
    const char* word;
    Value value;
};

// Returns the row, or NULL.
template <typename Table>
constexpr auto findWord(const Table& table, std::string_view text, Match match = Match::Exact)
    -> decltype(std::data(table))
{
    for (const auto& row : table) {
        if (matchesWord(text, row.word, match))
            return &row;
    }
    return nullptr;
}

template <typename Table>
constexpr auto valueOfWord(const Table& table, std::string_view text, Match match = Match::Exact)
{
    const auto* row = findWord(table, text, match);
    return row ? std::optional(row->value) : std::nullopt;
}

template <typename Table>
constexpr const char* wordOfValue(const Table& table, decltype(std::data(table)->value) value,
                                  const char* otherwise = nullptr)
{
    for (const auto& row : table) {
        if (row.value == value)
            return row.word;
    }
    return otherwise;
}

} // namespace mox
