#include "platform/text/arguments.h"

namespace mox {

namespace {

// Takes the text up to a separator, and the separator, from the front; nothing when it is not there.
std::optional<std::string> takeUpTo(std::string_view& text, std::string_view separator)
{
    const auto end = text.find(separator);
    if (end == std::string_view::npos)
        return std::nullopt;
    const std::string taken(text.substr(0, end));
    text.remove_prefix(end + separator.size());
    return taken;
}

// Takes "host:22" or "[fe80::1]:22" apart. Without a port to look for, the host is all of the text but
// for its brackets and what follows them.
bool splitHost(std::string_view text, bool withPort, UrlParts& parts)
{
    const bool inBrackets = text.starts_with('[');
    const auto end = inBrackets ? text.find(']') : withPort ? text.find(':') : text.size();
    if (end == std::string_view::npos)
        return false;
    parts.host = text.substr(inBrackets, end - inBrackets);
    if (!withPort)
        return true;
    text.remove_prefix(end + inBrackets);
    if (!text.starts_with(':'))
        return false;
    parts.port = text.substr(1);
    return true;
}

} // namespace

std::vector<std::string> break_args(std::string_view text, size_t limit)
{
    constexpr char separators[] = " ,";
    std::vector<std::string> arguments;
    while (arguments.size() < limit) {
        const auto start = text.find_first_not_of(separators);
        if (start == std::string_view::npos)
            break;
        text.remove_prefix(start);
        arguments.emplace_back(text.substr(0, text.find_first_of(separators)));
        text.remove_prefix(arguments.back().size());
    }
    return arguments;
}

std::optional<UrlParts> parse_url(std::string_view url, bool withPort)
{
    const auto scheme = takeUpTo(url, "://");
    const auto user = takeUpTo(url, ":");
    const auto password = takeUpTo(url, "@");
    const auto path = url.find('/');
    if (!scheme || !user || !password || path == std::string_view::npos)
        return std::nullopt;
    UrlParts parts{*scheme, *user, *password, "", "", std::string(url.substr(path))};
    if (!splitHost(url.substr(0, path), withPort && scheme->starts_with("sftp"), parts))
        return std::nullopt;
    return parts;
}

} // namespace mox
