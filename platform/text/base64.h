// Base64 texts, in the standard alphabet with padding.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace mox {

std::string base64Encode(std::string_view bytes);

// The bytes; nothing for an empty text or one whose length is no multiple of 4.
std::optional<std::string> base64Decode(std::string_view text);

// Whether decoding loses nothing: the alphabet in groups of four, and padding only at the end. White space may
// stand anywhere.
bool isBase64(std::string_view text);

} // namespace mox
