// The commands behind the template and certificate classes, and helpers for what they are given.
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

// The time limit of commands that may generate keys or run self-tests.
constexpr std::chrono::minutes cryptoTimeLimit{10};

// These start a command and do not wait for it.
void restartHttps();
void notifyHttpsOfFailure();

// The names of the regular files of a folder, sorted; nothing when it cannot be read.
std::optional<std::vector<std::string>> filesIn(const std::string& folder);

inline void wipe(std::string& secret)
{
    explicit_bzero(secret.data(), secret.size());
}

// A password in the form that the transfer tools take. It is wiped when the scope ends.
struct ConvertedPassword {
    static constexpr size_t longest = SEC_CONVERTED_PASSWORD_SIZE - 1;

    explicit ConvertedPassword(const char* password) { sec_convert_passwd(password, text); }
    ~ConvertedPassword() { explicit_bzero(text, sizeof text); }
    ConvertedPassword(const ConvertedPassword&) = delete;
    ConvertedPassword& operator=(const ConvertedPassword&) = delete;

    char text[SEC_CONVERTED_PASSWORD_SIZE]{};
};

} // namespace mox
