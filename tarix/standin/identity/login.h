// Remote login. The servers are only stored, and never asked.
#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "tarix/login.h"

namespace tarix {

struct LoginServer {
    std::string name;
    int port = 0;
    int timeout = 3;
    std::string storedSecret = "";
    int encryption = SEC_NOT_ENCRYPTED;
    int protocol = SEC_CHAP;
    int attempts = 0;
    std::string domain = "";
    int tlsMode = SEC_STARTTLS;

    std::string secret() const; // decrypted
    bool operator==(const LoginServer&) const = default;
};

struct LdapGroup {
    std::string switchRole; // "admin", or "admin=1-5;user=7;"
    std::string homeFabric = "";
    std::string chassisRole = "";
};

// Part of the model.
struct RemoteLogin {
    std::array<std::vector<LoginServer>, 3> servers; // by kind
    int mode = SEC_AUTH_LOCAL;
    bool logsAnswers = true;
    std::map<std::string, LdapGroup> groups;

    bool admitsLocalAccounts() const;
};

} // namespace tarix
