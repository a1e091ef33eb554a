// The password policy. Its rules for strength, history, difference, age and lock-out are enforced, but nobody is warned
// before a password expires.
#pragma once

#include <string>

#include "tarix/passwords.h"

namespace tarix {

constexpr SecPwdCfg defaultPasswordPolicy = [] {
    SecPwdCfg policy{};
    policy.minLength = 8;
    policy.userNameAllowed = policy.reverseUserNameAllowed = 1;
    policy.history = policy.repeatLimit = policy.sequenceLimit = 1;
    policy.lockOutDuration = 30;
    policy.reserved76[0] = 0xa5;
    return policy;
}();

// Part of the model.
struct PasswordPolicy {
    SecPwdCfg settings = defaultPasswordPolicy;
    std::string hashType = "sha512";
    bool manualHashChange = false;
};

// Puts the accounts' own policies into the configuration, after any change of them.
void publishUserPolicies();

} // namespace tarix
