// Reads numbers strictly: without blanks, a "+", anything after the digits, or overflow.
#pragma once

#include <charconv>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>
#include <type_traits>

namespace mox {

// The number must be within the bounds or equal to one. Only signed types accept a "-".
template <typename Number = int32_t>
std::optional<Number>
parseNumber(std::string_view text, std::type_identity_t<Number> lowest = std::numeric_limits<Number>::min(),
            std::type_identity_t<Number> highest = std::numeric_limits<Number>::max(), int base = 10)
{
    Number value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
    if (error != std::errc() || end != text.data() + text.size() || value < lowest || value > highest)
        return std::nullopt;
    return value;
}

enum class HexPrefix { Optional, Required }; // "0x" or "0X"

template <typename Number = uint32_t>
std::optional<Number> parseHex(std::string_view text, HexPrefix prefix,
                               std::type_identity_t<Number> highest = std::numeric_limits<Number>::max())
{
    static_assert(std::is_unsigned_v<Number>);
    if (text.starts_with("0x") || text.starts_with("0X"))
        text.remove_prefix(2);
    else if (prefix == HexPrefix::Required)
        return std::nullopt;
    return parseNumber<Number>(text, 0, highest, 16);
}

} // namespace mox
