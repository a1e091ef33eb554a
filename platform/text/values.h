// Converts values of requests, and texts for replies.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

#include <mox/session.h>

namespace mox {

// REST booleans: 1 for "true", 0 for "false", -1 for anything else.
int32_t mox_parse_booleanv2(std::string_view text);
const char* mox_get_booleanv2(int32_t value);

[[nodiscard]] std::string strToLowerCase(std::string_view);
bool isLowerCase(std::string_view); // only lower-case letters and digits, or empty

[[nodiscard]] std::string trim(std::string_view);       // without blanks and control characters at the end
[[nodiscard]] std::string trimbuffer(std::string_view); // without white space at the beginning and the end

// Whether the text has a line end or another control character.
bool hasControlCharacter(std::string_view);

// Cuts a text to this many bytes or a little less, so that it does not end inside a character.
std::string_view cutText(std::string_view, size_t size);

// Replaces every byte that is not a printable ASCII character by ".".
[[nodiscard]] std::string mox_replaceNonPrintableChar(std::string_view);

// The local time, "2024-05-01T13:00:00+02:00"; empty when it cannot be written.
std::string mox_TimeToRFC3339(time_t);

// Appends a text. Returns -1 and appends nothing when the result with its NUL would reach the size.
int32_t cpy_data(std::string& buffer, std::string_view text, size_t size);

} // namespace mox
