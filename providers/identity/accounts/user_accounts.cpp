// Zorvant_UserConfig: the local accounts.
#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "platform/allocated.h"
#include "platform/text/text_stream.h"
#include "platform/text/values.h"
#include "providers/common/flag_answer.h"
#include "providers/identity/accounts/account_change.h"
#include "providers/identity/accounts/classes.h"
#include "tarix/em.h"
#include "tarix/geps.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"

using namespace mox;

namespace {

// ---- Reading

struct ShownAccount {
    const SecAcctRecord& record; // with group ids for roles
    bool listed;                 // in an enumeration of accounts
    const char* name = record.name ? record.name : "";
};
using AccountGet = GetFrom<ShownAccount>;

bool isOwnAccount(std::string_view name)
{
    return name == orEmpty(geps_name());
}

void getRole(AccountGet& get)
{
    if (get.from.record.vfMode)
        get.unsupported(); // the account has a role in each fabric instead
    else
        get.word(get.from.record.role);
}

void getDefaultPasswordStatus(AccountGet& get)
{
    constexpr struct {
        std::string_view name;
        uint8_t bit;
    } accounts[] = {{"root", 0x80}, {"admin", 0x20}, {"user", 0x10}, {"maintenance", 0x01}};
    uint8_t bits = 0;
    secChkDefaultPasswdbitmap(&bits);
    get.value(std::any_of(std::begin(accounts), std::end(accounts),
                          [&](const auto& each) { return each.name == get.from.name && bits & each.bit; }));
}

void getHome(AccountGet& get)
{
    if (get.from.record.vfMode && get.from.record.home >= 0)
        get.value(get.from.record.home);
    else
        get.unsupported();
}

// Turns the platform's " admin: 1-10 12 user: 20" into the entries "admin=1-10,12" and "user=20".
void getFabricRoles(AccountGet& get)
{
    if (!hasFabricRoles())
        return get.unsupported();
    char text[2250] = "";
    secVFRoleMapStr(get.from.record.vfRoles, text, sizeof text);
    std::vector<MapEntry> roles;
    TextStream words(text);
    for (std::string word; words >> word;) {
        if (const size_t colon = word.find(':'); colon != word.npos) {
            word[colon] = '=';
            roles.push_back({"role-id", word});
        } else if (!roles.empty()) {
            auto& role = roles.back().value;
            role += (role.ends_with('=') ? "" : ",") + word;
        }
    }
    get.maps(roles);
}

void getChassisRole(AccountGet& get)
{
    if (!hasFabricRoles())
        return get.unsupported();
    if (const auto role = roleName(get.from.record.vfRoles[MOX_CHASSIS_ENTRY]); !role.empty())
        get.value(role);
}

// An account without access times may log in at any time, and shows none.
void getAccessTime(AccountGet& get, int32_t minutes)
{
    if (get.from.record.accessStart != 0 || get.from.record.accessEnd != 0)
        get.value(accessTime(minutes));
}

// A caller that looks at its own account does not count its own REST login as a token.
void getTokenPresent(AccountGet& get)
{
    constexpr int restLogin = 1;
    const bool isOwnLogin = !get.from.listed && geps_auth_type() == restLogin && isOwnAccount(get.from.name);
    showFlag(get, isOwnLogin ? 0 : is_rest_auth_token_present(get.from.name), "The REST login could not be read");
}

// ---- Changing

void refuse(AccountChange& change)
{
    change.refuseInput();
}

// Zorvant_passwd changes the password of an existing account.
void setPassword(AccountChange& change)
{
    if (change.opcode != MOX_OP_CREATE)
        change.refuseInput();
}

// Sets the role for the whole switch. With virtual fabrics there is none, and create() and apply() refuse it.
void setRole(AccountChange& change)
{
    change.roleGiven = true;
    if (change.record.vfMode)
        return;
    change.record.role = change.property->value.string;
    if (secAcctGetGIDFromRole(std::string(change.text()).c_str()) <= 0)
        change.check(SEC_ACCT_NO_SUCH_ROLE);
}

// An empty description removes that of an existing account.
void setDescription(AccountChange& change)
{
    if (hasControlCharacter(change.text()))
        change.refuse(extraParameters);
    if (change.opcode == MOX_OP_SET && !change.property->value.string)
        setText(*change.property, "");
    if (change.opcode == MOX_OP_SET || !change.text().empty())
        change.record.description = change.property->value.string;
}

void checkSimulateMode(const AccountChange& change)
{
    const int32_t mode = secFipsGet("fips.simulate");
    if (mode < 0)
        change.refuse("Error in retrieving fips.simulate");
    if (mode == 1)
        change.refuse("Simulate mode is in active state. Cannot disable root account.");
}

// On some platforms certain accounts cannot be enabled, and root cannot be disabled in FIPS simulate mode.
void setEnabled(AccountChange& change)
{
    const bool exists = change.opcode == MOX_OP_SET;
    const std::string_view name = exists ? change.record.name : ""; // a new account's name may be missing
    const bool enabled = change.integer() != 0;
    if (exists && enabled && em_IsSupplierBrandedSwitch(1)) {
        if (name.starts_with("root"))
            change.refuse("root cannot be enabled in this platform");
        if (name.starts_with("maintenance"))
            change.refuse("maintenance cannot be enabled in this platform");
    }
    if (!enabled && name.starts_with("root"))
        checkSimulateMode(change);
    change.record.enabled = enabled;
}

void setLocked(AccountChange& change)
{
    if (change.opcode == MOX_OP_CREATE && change.integer() != 0)
        change.refuseInput();
    change.record.locked = change.integer() != 0;
}

void setHome(AccountChange& change)
{
    change.record.home = static_cast<int32_t>(change.integer());
    if (change.record.home < 0 || change.record.home > MOX_CHASSIS_ENTRY)
        change.check(SEC_ACCT_BAD_FABRIC);
}

void requireVirtualFabrics(const AccountChange& change)
{
    if (!change.record.vfMode)
        change.opcode == MOX_OP_SET ? change.refuseInput() : change.refuse(extraParameters);
}

void setFabricRoles(AccountChange& change)
{
    requireVirtualFabrics(change);
    change.roleList = change.property;
}

void setChassisRole(AccountChange& change)
{
    requireVirtualFabrics(change);
    if (change.opcode == MOX_OP_CREATE && change.text().empty())
        return; // accounts without a chassis role read like this
    setText(*change.property, strToLowerCase(change.text()));
    const int32_t group = secAcctGetGIDFromRole(change.property->value.string);
    if (group <= 0)
        change.check(SEC_ACCT_NO_SUCH_CHASSIS_ROLE);
    change.record.vfRoles[MOX_CHASSIS_ENTRY] = group;
}

constexpr PropertyRule<AccountGet, AccountChange> rules[] = {
    {USERCONFIG_NAME, [](AccountGet& get) { get.word(get.from.record.name); }},
    {USERCONFIG_PASSWORD, [](AccountGet& get) { get.unsupported(); }, setPassword},
    {USERCONFIG_ROLE, getRole, setRole},
    {USERCONFIG_DESCRIPTION, [](AccountGet& get) { get.word(get.from.record.description); }, setDescription},
    {USERCONFIG_STATUS, [](AccountGet& get) { get.value(get.from.record.enabled != 0); }, setEnabled},
    {USERCONFIG_DEFAULTPASSWORDSTATUS, getDefaultPasswordStatus, refuse},
    {USERCONFIG_PROMPTCHANGE, [](AccountGet& get) { get.value(get.from.record.passwordChangeEnforced != 0); },
     [](AccountChange& change) { change.record.passwordChangeEnforced = change.integer() != 0; }},
    {USERCONFIG_LOCKED, [](AccountGet& get) { get.value(get.from.record.locked != 0); }, setLocked},
    {USERCONFIG_HOMEAD, getHome, setHome},
    {USERCONFIG_VFROLELIST, getFabricRoles, setFabricRoles},
    {USERCONFIG_CHASSISACCESS, getChassisRole, setChassisRole},
    {USERCONFIG_ACCESSSTARTTIME, [](AccountGet& get) { getAccessTime(get, get.from.record.accessStart); }},
    {USERCONFIG_ACCESSENDTIME, [](AccountGet& get) { getAccessTime(get, get.from.record.accessEnd); }},
    {USERCONFIG_AUTHTOKENPRESENT, getTokenPresent, refuse},
};

// ---- Who may read what

// The platform keeps the caller's rights in memory until rbac_close().
class ReadRights {
public:
    ReadRights() = default;
    ~ReadRights() { rbac_close(); }
    ReadRights(const ReadRights&) = delete;
    ReadRights& operator=(const ReadRights&) = delete;

    void require(const char* option) const
    {
        if (!allow(option))
            fail(MOX_PERMISSION_DENIED, "RBAC permission denied.");
    }
    bool allow(const char* option) const
    {
        return rbac_cli_opt_check("userconfig", option) == 0 && rbac_context_type_handler("userconfig", option) == 0;
    }
};

// Accounts as the account library returns them, with group ids for roles.
class Accounts {
public:
    Accounts(const char* name, bool listed)
    {
        const int vfMode = VF_ENABLED();
        status = secAcctGet2(name, &records, &count, listed, vfMode);
        for (int i = 0; status == 0 && i < count; ++i) {
            records[i].vfMode = vfMode; // may be left unset by the account library
            secAcctConvertRoleIDToGID(records[i].vfRoles);
        }
    }
    ~Accounts() { secAcctClean(records, count); }
    Accounts(const Accounts&) = delete;
    Accounts& operator=(const Accounts&) = delete;

    const SecAcctRecord* begin() const { return records; }
    const SecAcctRecord* end() const { return records + std::max(count, 0); }

    int32_t status; // the account library's code

private:
    SecAcctRecord* records = nullptr;
    int count = 0;
};

} // namespace

MOX_Result mox::mox_GetUserConfigInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const CallerOfLibraries caller(*session);
    const ReadRights rights;
    const auto* key = find(*instance, ZORVANT_USERCONFIG_NAME_ID);
    const char* name = key ? key->value.string : nullptr;
    if (!name)
        refuseMissing(ObjectRequest(session, *instance, MOX_OP_GET), ZORVANT_USERCONFIG_NAME_ID, nameMissing,
                      nameMissing);
    rights.require("show");
    if (!isOwnAccount(name))
        rights.require("showuser");
    const Accounts found(name, false);
    if (found.status != 0 || found.begin() == found.end()) {
        const int32_t code = found.status != 0 ? found.status : SEC_ACCT_UNKNOWN;
        mox_vyxErrorCode(session, *instance, MOX_OP_GET, code);
        return failure(MOX_SUCCESS, "Unable to get account information");
    }
    return fillFrom(session, *instance, ShownAccount{*found.begin(), false}, rules);
}

MOX_Result mox::mox_EnumerateUserConfigInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const CallerOfLibraries caller(*session);
    const ReadRights rights;
    rights.require("show");
    const Accounts found(rights.allow("showuser") ? nullptr : orEmpty(geps_name()).data(), true);
    if (found.status != 0)
        return list.error(securityError(found.status, "cannot get account list"));
    for (const auto& account : found)
        check(fillFrom(session, list.add(), ShownAccount{account, true}, rules));
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_CreateUserConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    AccountChange change(session, instance, MOX_OP_CREATE);
    setProperties(change, rules);
    change.create();
    return success();
}

MOX_Result mox::mox_SetUserConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    AccountChange change(session, instance, MOX_OP_SET);
    if (!change.record.name)
        refuseMissing(change, ZORVANT_USERCONFIG_NAME_ID, nameMissing);
    // What cannot be set comes back, too. What accounts do not have, with or without virtual fabrics, reads as an empty
    // value or 0.
    const WithoutValuesAsRead edited(
        change, {&ZORVANT_USERCONFIG_PASSWORD_ID, &ZORVANT_USERCONFIG_DEFAULTPASSWORDSTATUS_ID,
                 &ZORVANT_USERCONFIG_AUTHTOKENPRESENT_ID, &ZORVANT_USERCONFIG_VFROLELIST_ID,
                 &ZORVANT_USERCONFIG_CHASSISACCESS_ID,
                 change.record.vfMode ? &ZORVANT_USERCONFIG_ROLE_ID : &ZORVANT_USERCONFIG_HOMEAD_ID});
    if (change.compareUserConfigProperty())
        return success();
    if (change.record.name == std::string_view("root"))
        change.refuse("Named account does not exist.");
    change.readAccessTimes();
    setProperties(change, rules);
    change.apply();
    return success();
}

MOX_Result mox::mox_DeleteUserConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    AccountChange change(session, instance, MOX_OP_DELETE);
    change.remove();
    return success();
}
