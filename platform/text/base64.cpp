#include "platform/text/base64.h"

#include <glib.h>

namespace mox {

std::string base64Encode(std::string_view bytes)
{
    const auto* data = reinterpret_cast<const guchar*>(bytes.data());
    std::string text((bytes.size() / 3 + 1) * 4, '\0');
    gint state = 0, saved = 0;
    gsize length = g_base64_encode_step(data, bytes.size(), false, text.data(), &state, &saved);
    length += g_base64_encode_close(false, text.data() + length, &state, &saved);
    text.resize(length);
    return text;
}

std::optional<std::string> base64Decode(std::string_view text)
{
    if (text.empty() || text.size() % 4 != 0)
        return std::nullopt;
    std::string bytes(text.size() / 4 * 3, '\0');
    auto* data = reinterpret_cast<guchar*>(bytes.data());
    gint state = 0;
    guint saved = 0;
    bytes.resize(g_base64_decode_step(text.data(), text.size(), data, &state, &saved));
    return bytes;
}

bool isBase64(std::string_view text)
{
    size_t length = 0;
    size_t padding = 0;
    for (const char c : text) {
        if (g_ascii_isspace(c))
            continue;
        if (c == '=')
            ++padding;
        else if (padding > 0 || !(g_ascii_isalnum(c) || c == '+' || c == '/'))
            return false;
        ++length;
    }
    return length % 4 == 0 && padding <= 2;
}

} // namespace mox
