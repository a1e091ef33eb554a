#include "platform/system/transfer_tools.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>

#include "platform/result.h"
#include "platform/system/paths.h"

namespace mox {

PasswordOffer::PasswordOffer(std::string_view password) : file(memfd_create("password", MFD_CLOEXEC))
{
    written = write(file, password.data(), password.size()) == static_cast<ssize_t>(password.size());
}

std::vector<std::string> PasswordOffer::environment() const
{
    return {"SSH_ASKPASS=" + path("/tarix/libexec/moxdaskpass"), "SSH_ASKPASS_REQUIRE=force", "DISPLAY=.",
            format("MOX_ASKPASS=/proc/%d/fd/%d", getpid(), static_cast<int>(file))};
}

bool hasControlCharacter(std::string_view text)
{
    return std::any_of(text.begin(), text.end(), [](unsigned char c) { return c < ' ' || c == 0x7f; });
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

} // namespace mox
