#include "platform/system/transfer_tools.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "platform/result.h"
#include "platform/system/paths.h"

namespace mox {

PasswordOffer::PasswordOffer(std::string_view password) : folder(path("/tmp/mox_password.XXXXXX"))
{
    if (!mkdtemp(folder.data()))
        return;
    isMade = true;
    if (mkfifo(pipeName().c_str(), 0600) == 0)
        pipe.reset(open(pipeName().c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC));
    // The client may ask several times, and each question takes a line, so the pipe is filled.
    std::string line(password.size() + 1, '\n');
    password.copy(line.data(), password.size());
    while (write(pipe, line.data(), line.size()) == static_cast<ssize_t>(line.size()))
        isFilled = true;
    explicit_bzero(line.data(), line.size());
}

PasswordOffer::~PasswordOffer()
{
    if (!isMade)
        return;
    unlink(pipeName().c_str());
    rmdir(folder.c_str());
}

std::vector<std::string> PasswordOffer::environment() const
{
    return {"SSH_ASKPASS=" + path("/tarix/libexec/moxdaskpass"), "SSH_ASKPASS_REQUIRE=force", "DISPLAY=.",
            "MOX_ASKPASS=" + pipeName()};
}

std::string urlPath(std::string_view path)
{
    std::string escaped;
    for (const char c : path)
        escaped += std::string_view("%;?#").find(c) == std::string_view::npos ? std::string(1, c) : format("%%%02x", c);
    return escaped;
}

std::string sshPath(std::string_view path)
{
    std::string escaped;
    for (const char c : path) {
        if (std::string_view(" \"'\\$`;&|<>(){}[]*?!#").find(c) != std::string_view::npos)
            escaped += '\\';
        escaped += c;
    }
    return escaped;
}

std::optional<FileLocation> mox_ParseFileName(std::string_view path)
{
    const size_t slash = path.rfind('/');
    if (slash == std::string_view::npos)
        return FileLocation{"./", std::string(path)};
    if (slash + 1 == path.size())
        return std::nullopt;
    return FileLocation{std::string(path.substr(0, slash + 1)), std::string(path.substr(slash + 1))};
}

std::string mox_ConvertSplChar(std::string_view text)
{
    std::string out;
    out.reserve(3 * text.size()); // growing would leave parts of a password in freed memory
    for (const unsigned char c : text) {
        const bool plain = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
        out += plain ? std::string(1, static_cast<char>(c)) : format("%%%02x", c);
    }
    return out;
}

} // namespace mox
