// Base64 texts, in the standard alphabet with padding.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace mox {

std::string base64Encode(std::string_view bytes);

// Returns the bytes, or nothing unless the text has one or more whole groups of four characters.
std::optional<std::string> base64Decode(std::string_view text);

// Whether the text is valid Base64, so that decoding loses nothing: characters of the alphabet in groups of four, with
// padding only at the end. White space may be anywhere.
bool isBase64(std::string_view text);

} // namespace mox
