#include "core/streams/escape.h"

#include <array>
#include <charconv>
#include <cstdint>

namespace mox {
namespace {

// Which bytes are copied unchanged.
using PlainBytes = std::array<bool, 256>;

constexpr PlainBytes plainBytes(std::string_view plainControls, std::string_view special)
{
    PlainBytes plain{};
    for (int c = 0x20; c < 0x80; ++c)
        plain[c] = true;
    for (char c : plainControls)
        plain[static_cast<uint8_t>(c)] = true;
    for (char c : special)
        plain[static_cast<uint8_t>(c)] = false;
    return plain;
}

constexpr auto plainInXmlText = plainBytes("\n\t", "<>&");
constexpr auto plainInXmlAttribute = plainBytes("", "<>&\"");
constexpr auto plainInJson = plainBytes("", "\"\\");

bool isPlain(const PlainBytes& plain, char c)
{
    return plain[static_cast<uint8_t>(c)];
}

// Copies the unchanged bytes at the beginning of the text, and removes them from it.
void movePlain(TextBuffer& out, std::string_view& text, const PlainBytes& plain)
{
    size_t length = 0;
    while (length < text.size() && isPlain(plain, text[length]))
        ++length;
    out.append(text.substr(0, length));
    text.remove_prefix(length);
}

struct Character {
    char32_t code;
    size_t length; // in bytes; 0: not UTF-8
};

Character firstCharacter(std::string_view text)
{
    const auto byte = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : uint8_t{0}; };
    const uint8_t first = byte(0);
    if (first < 0x80)
        return {first, 1};
    const size_t length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    char32_t code = first & (0x7f >> length);
    for (size_t i = 1; i < length; ++i) {
        if ((byte(i) & 0xc0) != 0x80)
            return {0, 0};
        code = code << 6 | (byte(i) & 0x3f);
    }
    const bool isSurrogate = code >= 0xd800 && code < 0xe000;
    if (first < 0xc0 || first > 0xf7 || code < smallest[length] || code > 0x10ffff || isSurrogate)
        return {0, 0};
    return {code, length};
}

bool existsInXml(char32_t code)
{
    return code >= 0x20 ? code != 0xfffe && code != 0xffff : code == '\t' || code == '\n' || code == '\r';
}

void appendReference(TextBuffer& out, char32_t code)
{
    char digits[8];
    const auto end = std::to_chars(digits, digits + sizeof digits, static_cast<uint32_t>(code), 16).ptr;
    out += "&#x";
    for (const char* digit = digits; digit < end; ++digit)
        out += *digit >= 'a' ? static_cast<char>(*digit - 'a' + 'A') : *digit;
    out += ';';
}

void appendXmlCharacter(TextBuffer& out, char32_t code)
{
    if (code == '<')
        out += "&lt;";
    else if (code == '>')
        out += "&gt;";
    else if (code == '&')
        out += "&amp;";
    else if (!existsInXml(code))
        out += '.';
    else if (code < 0x80 && isPlain(plainInXmlText, static_cast<char>(code)))
        out += static_cast<char>(code);
    else
        appendReference(out, code);
}

std::string_view shortJsonEscape(char c)
{
    switch (c) {
    case '"':
        return "\\\"";
    case '\\':
        return "\\\\";
    case '\b':
        return "\\b";
    case '\f':
        return "\\f";
    case '\n':
        return "\\n";
    case '\r':
        return "\\r";
    case '\t':
        return "\\t";
    default:
        return {};
    }
}

void appendJsonEscape(TextBuffer& out, char c)
{
    constexpr char digits[] = "0123456789ABCDEF";
    if (const auto escape = shortJsonEscape(c); !escape.empty()) {
        out += escape;
    } else {
        out += "\\u00";
        out += digits[c >> 4];
        out += digits[c & 15];
    }
}

bool canStandInXmlName(char c)
{
    const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
    return isLetter || (c >= '0' && c <= '9') || c == '_' || c == '-' || c == '.';
}

} // namespace

void appendXmlText(TextBuffer& out, std::string_view text)
{
    for (movePlain(out, text, plainInXmlText); !text.empty(); movePlain(out, text, plainInXmlText)) {
        const auto [code, length] = firstCharacter(text);
        appendXmlCharacter(out, code);
        text.remove_prefix(length ? length : 1);
    }
}

void appendXmlAttribute(TextBuffer& out, std::string_view text)
{
    for (movePlain(out, text, plainInXmlAttribute); !text.empty(); movePlain(out, text, plainInXmlAttribute)) {
        const auto [code, length] = firstCharacter(text);
        if (code == '"')
            out += "&quot;";
        else if (code == '\t' || code == '\n' || code == '\r')
            out.append("&#").append(std::to_string(static_cast<uint32_t>(code))) += ';';
        else
            appendXmlCharacter(out, code);
        text.remove_prefix(length ? length : 1);
    }
}

void appendXmlName(TextBuffer& out, std::string_view name)
{
    if (name.empty() || !canStandInXmlName(name[0]) || name[0] <= '9')
        out += '_';
    for (char c : name)
        out += canStandInXmlName(c) ? c : '_';
}

void appendJsonString(TextBuffer& out, std::string_view text)
{
    out += '"';
    for (movePlain(out, text, plainInJson); !text.empty(); movePlain(out, text, plainInJson)) {
        const auto [code, length] = firstCharacter(text);
        if (length == 0)
            out += '.';
        else if (length == 1)
            appendJsonEscape(out, text[0]);
        else
            out.append(text.substr(0, length));
        text.remove_prefix(length ? length : 1);
    }
    out += '"';
}

std::string readable(std::string_view text)
{
    std::string result;
    while (!text.empty()) {
        const auto [code, length] = firstCharacter(text);
        result.append(length && existsInXml(code) ? text.substr(0, length) : ".");
        text.remove_prefix(length ? length : 1);
    }
    return result;
}

} // namespace mox
