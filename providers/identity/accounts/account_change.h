// A request to change a local account, on its way to the platform's account library.
//
// A refused request leaves the account as it was.
#pragma once

#include <string>
#include <string_view>

#include "core/kit/provider.h"
#include "core/objects/secrets.h"
#include "platform/system/caller.h"
#include "providers/identity/accounts/fabric_lists.h"
#include "providers/identity/local_account.h"
#include "providers/identity/request_checks.h"

namespace mox {

// Adds an error to the operation: the account library's code with the library's own text.
void mox_vyxErrorCode(MOX_Session*, MOX_Instance&, int32_t opcode, int32_t code);

// Ends the call with an error on the property, or on the operation when the request lacks the property.
[[noreturn]] void refuseMissing(const ObjectRequest&, const MOX_PropertyDesc&, std::string_view error,
                                std::string_view resultText = {});

constexpr char nameMissing[] = "missing NAME property";

bool hasFabricRoles();                   // whether accounts have a role in each fabric, and one for the chassis
std::string roleName(int32_t group);     // empty if there is no such role
std::string accessTime(int32_t minutes); // "08:30"

// Like findAccount(), with group ids for roles.
AccountPtr readAccount(const char* name, int32_t& code);

// Checks the caller's right to what `option` names, in all fabrics of the account and on the chassis. Returns 0, or
// the account library's code.
int32_t askForRights(const MOX_Session&, const SecAcctRecord&, const char* option);

class AccountChange : public PropertySet {
public:
    AccountChange(MOX_Session*, MOX_Instance*, int32_t opcode);

    // Each refusal ends the call with a successful result and an error on the operation.
    using ObjectRequest::refuse;
    [[noreturn]] void refuse(std::string_view text) const;
    // Refuses input that has no place in the request. The result has a text, too.
    [[noreturn]] void refuseInput(int32_t code = MOX_INVALID_PARAMETER, const char* text = extraParameters) const;
    void check(int32_t code) const; // refuses unless the account library's code is 0

    // Whether the account already is as the request asks.
    bool compareUserConfigProperty();
    void readAccessTimes(); // the stored ones, which stay unless the request has others

    void create(); // creates an account, or adds fabric roles to one
    void apply();
    void remove(); // deletes the account, or withdraws some of its fabric roles

    SecAcctRecord record{}; // for the account library; it owns none of its texts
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
    const CallerOfLibraries caller;
    std::string role;
};

} // namespace mox
