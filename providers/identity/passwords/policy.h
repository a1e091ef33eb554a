// What the password policies of the switch and of its accounts share.
#pragma once

#include <string>

#include "providers/identity/request_checks.h"
#include "tarix/passwords.h"

namespace mox {

inline std::string policyMessage(int code)
{
    char text[256] = "";
    secPwdCfgErrMsg(code, text, sizeof text);
    return text;
}

// The error record for a code of the password policy, with the first line of the platform's text.
inline mox_obj_err_t policyError(int code)
{
    const auto text = policyMessage(code);
    return securityError(code, text.substr(0, text.find('\n')));
}

// A number for the policy record. One that is too large for it becomes the largest, and not a negative one.
inline int32_t policyWord(const MOX_Property& given)
{
    return std::min<int64_t>(integerOf(given), INT32_MAX);
}

} // namespace mox
