#include <mox/plugin_kit/values.h>

#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <limits>
#include <optional>

#include "platform/log.h"
#include "providers/plugin_kit/results.h"

using namespace mox;
using namespace mox::plugin_kit;

namespace {

// Reads a text that is a decimal number. Numbers beyond 32 bits become the nearest limit.
std::optional<int32_t> decimal(const char* text)
{
    char* end = nullptr;
    const long value = text ? strtol(text, &end, 10) : 0;
    if (!end || end == text || *end != '\0')
        return std::nullopt;
    using Limits = std::numeric_limits<int32_t>;
    return static_cast<int32_t>(std::clamp<long>(value, Limits::min(), Limits::max()));
}

// Moves the text before a separator to a field, and removes the separator.
template <size_t size>
bool takeUpTo(std::string_view& text, std::string_view separator, char (&field)[size])
{
    const auto end = text.find(separator);
    if (end == std::string_view::npos || !copyText(field, text.substr(0, end)))
        return false;
    text.remove_prefix(end + separator.size());
    return true;
}

// Splits "host:22" or "[fe80::1]:22". If the text has no port, the host is the text without its brackets and what
// follows them.
bool splitHost(std::string_view text, bool withPort, MOX_UrlParts& parts)
{
    const bool inBrackets = text.starts_with('[');
    text.remove_prefix(inBrackets);
    if (withPort)
        return takeUpTo(text, inBrackets ? "]:" : ":", parts.host) && copyText(parts.port, text);
    return inBrackets ? takeUpTo(text, "]", parts.host) : copyText(parts.host, text);
}

bool splitUrl(std::string_view url, bool withPort, MOX_UrlParts& parts)
{
    if (!takeUpTo(url, "://", parts.scheme) || !takeUpTo(url, ":", parts.user) || !takeUpTo(url, "@", parts.password))
        return false;
    const auto path = url.find('/');
    return path != std::string_view::npos && copyText(parts.path, url.substr(path)) &&
           splitHost(url.substr(0, path), withPort && textOfField(parts.scheme).starts_with("sftp"), parts);
}

} // namespace

int32_t mox_validate_strtol(MOX_Session* session, MOX_Instance* instance, const MOX_PropertyDesc* descriptor,
                            const char* text, int32_t* out, int32_t lower, int32_t upper, const char* name)
{
    if (!out || !name)
        return -1;
    if (const auto value = decimal(text); value && *value >= lower && *value <= upper) {
        *out = *value;
        return 0;
    }
    MOX_LOG(Failure, "%s: %s is no number from %d to %d", name, text ? text : "(null)", lower, upper);
    return guardedWith(-1, [&] {
        const auto error =
            libraryError(MOX_INVALID_PARAMETER, format("Invalid value for %s specified in request.", name));
        check(MOX_AddError(session, instance, MOX_OP_NONE, descriptor, &error));
        return -1;
    });
}

int32_t parse_url(const char* url, MOX_UrlParts* parts, int32_t withPort)
{
    constexpr int32_t noUrl = -2;
    if (!url || !parts)
        return noUrl;
    *parts = {};
    if (splitUrl(url, withPort, *parts))
        return 0;
    *parts = {};
    return noUrl;
}

void mox_xml_error2(void* buffer, const char* format, ...)
{
    constexpr size_t size = 1024;
    if (!buffer || !format)
        return;
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(static_cast<char*>(buffer), size, format, arguments);
    va_end(arguments);
}

int32_t printTimeStr()
{
    char text[32] = "";
    const time_t now = time(nullptr);
    ctime_r(&now, text);
    MOX_LOG(Notice, "Time=%.24s", text);
    return 1;
}
