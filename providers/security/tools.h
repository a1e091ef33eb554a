// What the classes for templates and certificates share in running the tools of the switch.
#pragma once

#include <cstring>
#include <optional>
#include <string>
#include <vector>

#include "core/kit/refusals.h"
#include "platform/system/child.h"
#include "platform/system/transfer_tools.h"
#include "tarix/transfer.h"

namespace mox {

constexpr char cipherTool[] = "/tarix/rbin/cipherutil";
constexpr char certificateTool[] = "/tarix/cliexec/seccertmgmt";

// For the commands that may make keys or run the self-tests.
constexpr std::chrono::minutes cryptoTimeLimit{10};

// Neither is waited for.
void restartHttps();
void notifyHttpsOfFailure();

// Whether a host, a user or the like can neither be an option of a tool nor a further line of its input.
inline bool isToolText(std::string_view text)
{
    return !text.starts_with('-') && !hasControlCharacter(text);
}

// The names of the regular files of a folder, sorted; nothing when it cannot be read.
std::optional<std::vector<std::string>> filesIn(const std::string& folder);

inline void wipe(std::string& secret)
{
    explicit_bzero(secret.data(), secret.size());
}

// A password as the transfer tools take it, until the scope ends.
struct ConvertedPassword {
    static constexpr size_t longest = SEC_CONVERTED_PASSWORD_SIZE - 1;

    explicit ConvertedPassword(const char* password) { sec_convert_passwd(password, text); }
    ~ConvertedPassword() { explicit_bzero(text, sizeof text); }
    ConvertedPassword(const ConvertedPassword&) = delete;
    ConvertedPassword& operator=(const ConvertedPassword&) = delete;

    char text[SEC_CONVERTED_PASSWORD_SIZE]{};
};

} // namespace mox
