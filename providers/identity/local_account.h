// A local account, as the account library returns it.
#pragma once

#include <memory>
#include <string>

#include "platform/system/caller.h"
#include "tarix/ls.h"
#include "tarix/security.h"

namespace mox {

struct AccountDeleter {
    void operator()(SecAcctRecord* account) const { secAcctClean(account, 1); }
};
using AccountPtr = std::unique_ptr<SecAcctRecord, AccountDeleter>;

// Returns NULL if there is no such account or it cannot be read. Then `code` is the account library's, else 0.
inline AccountPtr findAccount(const char* name, int32_t& code)
{
    const int32_t vfMode = VF_ENABLED();
    SecAcctRecord* found = nullptr;
    code = withCaller([&] { return secAcctGet(name, &found, nullptr, vfMode); });
    if (code == 0 && !found)
        code = SEC_ACCT_UNKNOWN;
    if (code != 0)
        return nullptr;
    found->vfMode = vfMode; // may be left unset by the account library
    return AccountPtr(found);
}

inline AccountPtr findAccount(const std::string& name)
{
    int32_t code = 0;
    return findAccount(name.c_str(), code);
}

} // namespace mox
