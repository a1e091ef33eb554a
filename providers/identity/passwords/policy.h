// What the password policies of the switch and of its accounts share.
#pragma once

#include <string>

#include "providers/identity/common.h"
#include "tarix/passwords.h"

namespace mox {

inline std::string policyMessage(int code)
{
    char text[256] = "";
    secPwdCfgErrMsg(code, text, sizeof text);
    return text;
}

// With the first line of the platform's text.
inline mox_obj_err_t policyError(int code)
{
    const auto text = policyMessage(code);
    return securityError(code, text.substr(0, text.find('\n')));
}

// A number too large for the record stays too large, rather than turning negative.
inline int32_t policyWord(const MOX_Property& given)
{
    return std::min<int64_t>(integerOf(given), INT32_MAX);
}

} // namespace mox
