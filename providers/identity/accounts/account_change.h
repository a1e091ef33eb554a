// A request to change a local account, on its way to the platform's account library.
//
// When it is refused, the account is as it was.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "core/kit/provider.h"
#include "core/objects/secrets.h"
#include "platform/system/caller.h"
#include "tarix/security.h"

namespace mox {

constexpr int32_t chassisRole = 255; // its place among an account's roles

struct AccountDeleter {
    void operator()(SecAcctRecord* account) const { secAcctClean(account, 1); }
};
using AccountPtr = std::unique_ptr<SecAcctRecord, AccountDeleter>;

// What the account library says of a failure.
mox_obj_err_t accountError(int32_t code);

// A text that a request has to have. Without it the call ends, with an error of the property or of the object.
char* requiredText(MOX_Session*, MOX_Instance&, int32_t opcode, const MOX_PropertyDesc&, std::string_view error);

std::string roleName(int32_t group);     // empty: no such role
std::string accessTime(int32_t minutes); // "08:30"

class AccountChange : public PropertySet {
public:
    AccountChange(MOX_Session*, MOX_Instance*, int32_t opcode);

    using ObjectRequest::refuse;
    [[noreturn]] void refuse(std::string_view text) const;
    [[noreturn]] void refuseInput() const; // something in the request has no place there
    void check(int32_t code) const;        // the account library's

    // The account as it is, with group ids for roles. Its access times stay unless the request has others.
    AccountPtr readStored();
    bool isAsStored(const SecAcctRecord& stored);
    bool hasSameRoles(const SecAcctRecord& stored) const; // in the list whose turn it is

    void create(); // an account, or more fabric roles for one
    void apply(const SecAcctRecord& stored);
    void remove(); // the account, or some of its fabric roles

    SecAcctRecord record{}; // what the library gets; its texts belong to the object
    const MOX_Property* roleList = nullptr;
    std::string accessStart;
    std::string accessEnd;

private:
    void createAccount();
    void addFabricRoles();
    void withdrawFabricRoles();
    void applyToFabrics(const SecAcctRecord& stored);
    void applyToAdminDomains(const SecAcctRecord& stored);

    bool hasOnlyRoles() const;
    void takeRoles(const MOX_Property& list, int32_t (&roles)[256]) const;
    void takeAccessTimes();
    void takeHome(int32_t fabric);
    int32_t impliedHome() const;
    void keepHome(int32_t fabric);

    void checkRules(SecAcctOperation) const;
    int32_t askForRights(const char* option) const;
    void checkRightsToChange(const SecAcctRecord& stored) const;

    const SecretsGuard secrets;
    const CallerEnvironment environment;
    std::string role;
};

} // namespace mox
