#include "platform/text/values.h"

#include <algorithm>
#include <cctype>

namespace mox {
namespace {

constexpr std::string_view whiteSpace = " \t\n\v\f\r";

// Whether the character is neither a blank nor a control character. Bytes of UTF-8 letters are not control characters.
bool isGraphic(char c)
{
    const auto byte = static_cast<unsigned char>(c);
    return byte > 0x20 && byte != 0x7f;
}

} // namespace

int32_t mox_parse_booleanv2(std::string_view text)
{
    return text == "true" ? 1 : text == "false" ? 0 : -1;
}

const char* mox_get_booleanv2(int32_t value)
{
    return value == 1 ? "true" : "false";
}

std::string strToLowerCase(std::string_view text)
{
    std::string lower(text);
    for (char& c : lower)
        c = static_cast<char>(tolower(static_cast<unsigned char>(c)));
    return lower;
}

bool isLowerCase(std::string_view text)
{
    return std::all_of(text.begin(), text.end(),
                       [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); });
}

std::string trim(std::string_view text)
{
    while (!text.empty() && !isGraphic(text.back()))
        text.remove_suffix(1);
    return std::string(text);
}

std::string trimbuffer(std::string_view text)
{
    const auto start = text.find_first_not_of(whiteSpace);
    if (start == text.npos)
        return {};
    return std::string(text.substr(start, text.find_last_not_of(whiteSpace) + 1 - start));
}

bool hasControlCharacter(std::string_view text)
{
    return std::any_of(text.begin(), text.end(), [](unsigned char c) { return c < ' ' || c == 0x7f; });
}

std::string_view cutText(std::string_view text, size_t size)
{
    if (text.size() <= size)
        return text;
    constexpr size_t longestCharacter = 4;
    const auto isInside = [&](size_t place) { return (text[place] & 0xc0) == 0x80; };
    for (size_t end = size; end > 0 && size - end < longestCharacter; --end) {
        if (!isInside(end))
            return text.substr(0, end);
    }
    return text.substr(0, size); // not UTF-8
}

std::string mox_replaceNonPrintableChar(std::string_view bytes)
{
    std::string text(bytes);
    std::replace_if(
        text.begin(), text.end(), [](char c) { return c < 0x20 || c > 0x7e; }, '.');
    return text;
}

std::string mox_TimeToRFC3339(time_t time)
{
    tm parts{};
    char text[40];
    const size_t length = localtime_r(&time, &parts) ? strftime(text, sizeof text, "%FT%T%z", &parts) : 0;
    if (length < 2)
        return {};
    return std::string(text, length).insert(length - 2, ":");
}

int32_t cpy_data(std::string& buffer, std::string_view text, size_t size)
{
    if (buffer.size() + text.size() + 1 >= size)
        return -1;
    buffer += text;
    return 0;
}

} // namespace mox
