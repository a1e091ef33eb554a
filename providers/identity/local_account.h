// A local account, for the classes that only read it.
#pragma once

#include <string>
#include <string_view>

#include "tarix/ls.h"
#include "tarix/security.h"

namespace mox {

class LocalAccount {
public:
    explicit LocalAccount(std::string_view name)
        : status(secAcctGet(std::string(name).c_str(), &record, nullptr, VF_ENABLED()))
    {
    }
    ~LocalAccount()
    {
        if (exists())
            secAcctClean(record, 1);
    }
    LocalAccount(const LocalAccount&) = delete;
    LocalAccount& operator=(const LocalAccount&) = delete;

    bool exists() const { return status == 0 && record; }
    int code() const { return status != 0 ? status : SEC_ACCT_UNKNOWN; } // why the account does not exist
    const SecAcctRecord* operator->() const { return record; }

private:
    SecAcctRecord* record = nullptr;
    int status;
};

} // namespace mox
