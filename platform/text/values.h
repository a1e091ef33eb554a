// Values of requests, and texts on their way into replies.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include <mox/session.h>

namespace mox {

// REST booleans: 1 for "true", 0 for "false", -1 for anything else.
int32_t mox_parse_booleanv2(std::string_view text);
const char* mox_get_booleanv2(int32_t value);

[[nodiscard]] std::string strToLowerCase(std::string_view);
bool isLowerCase(std::string_view); // lower-case letters and digits only; also when empty

[[nodiscard]] std::string trim(std::string_view);       // without blanks and control characters at its end
[[nodiscard]] std::string trimbuffer(std::string_view); // without white space on both sides

// At most so many bytes of a text, and no half character at its end.
std::string_view cutText(std::string_view, size_t size);

// With "." for every byte that is no printable ASCII character.
[[nodiscard]] std::string mox_replaceNonPrintableChar(std::string_view);

// The extension service's last error text for a return code, on one line.
std::string mox_esm_lasterr(int32_t code);

// Appends unless text, NUL and all would reach the size; -1 then.
int32_t cpy_data(std::string& buffer, std::string_view text, size_t size);

} // namespace mox
