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

struct UrlParts {
    std::string_view scheme, user, password, host, path;
    std::optional<std::string_view> port;
};

// Takes the text before a separator, and the separator.
bool takeUpTo(std::string_view& text, std::string_view separator, std::string_view& part)
{
    const auto end = text.find(separator);
    if (end == std::string_view::npos)
        return false;
    part = text.substr(0, end);
    text.remove_prefix(end + separator.size());
    return true;
}

// Splits "host:22" or "[fe80::1]:22". If the text has no port, the host is the text without its brackets and what
// follows them.
bool splitHost(std::string_view text, bool withPort, UrlParts& parts)
{
    const bool inBrackets = text.starts_with('[');
    text.remove_prefix(inBrackets);
    if (withPort) {
        const bool hasPort = takeUpTo(text, inBrackets ? "]:" : ":", parts.host);
        parts.port = text;
        return hasPort;
    }
    if (inBrackets)
        return takeUpTo(text, "]", parts.host);
    parts.host = text;
    return true;
}

bool splitUrl(std::string_view url, bool withPort, UrlParts& parts)
{
    if (!takeUpTo(url, "://", parts.scheme) || !takeUpTo(url, ":", parts.user) || !takeUpTo(url, "@", parts.password))
        return false;
    const auto path = std::min(url.find('/'), url.size());
    parts.path = url.substr(path);
    return !parts.path.empty() && splitHost(url.substr(0, path), withPort && parts.scheme.starts_with("sftp"), parts);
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

int32_t parse_url(const char* url, char* scheme, char* user, char* password, char* host, char* port, char* path,
                  int32_t withPort, uint32_t pathSize)
{
    UrlParts parts;
    if (!url || !scheme || !user || !password || !host || !path || !splitUrl(url, withPort, parts) ||
        parts.path.size() >= pathSize || (parts.port && !port))
        return -2;
    const size_t size = strlen(url) + 1;
    copyText(scheme, size, parts.scheme);
    copyText(user, size, parts.user);
    copyText(password, size, parts.password);
    copyText(host, size, parts.host);
    copyText(path, pathSize, parts.path);
    if (parts.port)
        copyText(port, size, *parts.port);
    return 0;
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
