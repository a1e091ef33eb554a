// Taking texts apart: arguments, and the URLs of file transfers.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace mox {

// The pieces between blanks and commas, at most so many.
std::vector<std::string> break_args(std::string_view text, size_t limit);

// scheme://user:password@host:port/path; the host without the brackets of an IPv6 address.
struct UrlParts {
    std::string scheme;
    std::string user;
    std::string password;
    std::string host;
    std::string port; // only of sftp URLs, and only when asked for: they must have one then
    std::string path; // with its leading slash
};
std::optional<UrlParts> parse_url(std::string_view url, bool withPort);

} // namespace mox
