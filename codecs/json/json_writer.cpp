#include "codecs/json/json_writer.h"

#include <cmath>
#include <new>
#include <utility>

#include <jansson.h>

#include "core/streams/escape.h"
#include "platform/text/base64.h"

namespace mox {
namespace {

// Writes a number with two significant digits. Returns false for infinity and NaN.
bool appendReal(TextBuffer& out, double real)
{
    if (!std::isfinite(real))
        return false;
    constexpr size_t style = JSON_ENCODE_ANY | JSON_REAL_PRECISION(2);
    json_t* value = json_real(real);
    char digits[32];
    const size_t length = value ? json_dumpb(value, digits, sizeof digits, style) : 0;
    json_decref(value);
    if (length == 0)
        throw std::bad_alloc();
    out.append({digits, length});
    return true;
}

} // namespace

void JsonWriter::openObject(std::string_view name)
{
    beginMember(name);
    document += '{';
    open.push_back({false, true});
}

void JsonWriter::openList(std::string_view name)
{
    beginMember(name);
    document += '[';
    open.push_back({true, true});
}

void JsonWriter::value(std::string_view name, const Scalar& scalar)
{
    const size_t before = document.size();
    const bool wasEmpty = open.back().isEmpty;
    beginMember(name);
    if (!append(scalar)) {
        document.cutTo(before);
        open.back().isEmpty = wasEmpty;
    }
}

TextBuffer& JsonWriter::finish()
{
    close('}');
    return document;
}

void JsonWriter::beginMember(std::string_view name)
{
    if (!std::exchange(open.back().isEmpty, false))
        document += ',';
    beginLine();
    if (!open.back().isList) {
        appendJsonString(document, name);
        document += ": ";
    }
}

void JsonWriter::beginLine()
{
    document += '\n';
    document.append(open.size(), ' ');
}

void JsonWriter::close(char bracket)
{
    const bool wasEmpty = open.back().isEmpty;
    open.pop_back();
    if (!wasEmpty)
        beginLine();
    document += bracket;
}

bool JsonWriter::append(const Scalar& scalar)
{
    const auto [bits, isSigned] = scalar.integer;
    switch (scalar.kind) {
    case ValueKind::Integer:
        // JSON readers only know signed 64-bit numbers.
        document += std::to_string(static_cast<int64_t>(bits));
        return true;
    case ValueKind::Boolean:
        document += bits ? "true" : "false";
        return true;
    case ValueKind::Real:
        return appendReal(document, scalar.real);
    default:
        break;
    }
    if (!scalar.text)
        return false;
    if (scalar.base64 == Base64::Everywhere)
        appendJsonString(document, base64Encode(scalar.text));
    else
        appendJsonString(document, scalar.text);
    return true;
}

} // namespace mox
