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
#include "providers/identity/accounts/fabric_lists.h"
#include "providers/identity/common.h"
#include "tarix/security.h"

namespace mox {

struct AccountDeleter {
    void operator()(SecAcctRecord* account) const { secAcctClean(account, 1); }
};
using AccountPtr = std::unique_ptr<SecAcctRecord, AccountDeleter>;

// A failure of the account library, in its words, as the error of the operation.
void mox_vyxErrorCode(MOX_Session*, MOX_Instance&, int32_t opcode, int32_t code);

// Ends the call with an error of the property, or of the operation when the request does not have it.
[[noreturn]] void refuseMissing(const ObjectRequest&, const MOX_PropertyDesc&, std::string_view error,
                                std::string_view resultText = {});

constexpr char nameMissing[] = "missing NAME property";

bool hasFabricRoles();                   // accounts have a role in each fabric, and one for the chassis
std::string roleName(int32_t group);     // empty: no such role
std::string accessTime(int32_t minutes); // "08:30"

// An account as it is stored, with group ids for roles; NULL with the account library's code.
AccountPtr readAccount(const char* name, int32_t& code);

// Whether the caller may do that to the account, in all its fabrics and on the chassis: 0, or the library's code.
int32_t askForRights(const MOX_Session&, const SecAcctRecord&, const char* option);

class AccountChange : public PropertySet {
public:
    AccountChange(MOX_Session*, MOX_Instance*, int32_t opcode);

    // All end the call with success and an error of the operation.
    using ObjectRequest::refuse;
    [[noreturn]] void refuse(std::string_view text) const;
    // Something in the request has no place there, and the result has a text that says so as well.
    [[noreturn]] void refuseInput(int32_t code = MOX_INVALID_PARAMETER, const char* text = extraParameters) const;
    void check(int32_t code) const; // the account library's

    // Whether the account is as the request asks already.
    bool compareUserConfigProperty();
    void readAccessTimes(); // they stay unless the request has others

    void create(); // an account, or more fabric roles for one
    void apply();
    void remove(); // the account, or some of its fabric roles

    SecAcctRecord record{}; // what the library gets; its texts belong to the object
    const MOX_Property* roleList = nullptr;
    bool roleGiven = false;

private:
    AccountPtr readStored() const; // with group ids for roles

    void createAccount();
    void takeRolesAndHome();
    void addFabricRoles();
    void applyToAdminDomains(const SecAcctRecord& stored);
    void applyRoleList(const SecAcctRecord& stored);
    void applyWithoutRoleList(const SecAcctRecord& stored);
    void withdrawFabricRoles();
    FabricIds fabricsToWithdraw(SecAcctRecord& stored) const;

    bool hasOnlyRoles() const;
    void checkRoleList(const char* otherKind);
    FabricIds takeRoles(const RoleEntry&);
    void takeAccessTimes();
    void takeRoleIn(int32_t home);
    FabricIds fabricsOf(const SecAcctRecord&) const;

    void checkRules(SecAcctOperation) const;
    int32_t askForRights(const char* option) const;
    bool checkRightsToEntry() const;
    bool changesAccess(const SecAcctRecord& stored) const;
    void checkRightsToAddAndWithdraw(const SecAcctRecord& stored) const;

    const SecretsGuard secrets;
    const CallerEnvironment environment;
    std::string role;
};

} // namespace mox
