#include "providers/identity/accounts/account_change.h"

#include <cctype>
#include <charconv>
#include <cstring>

#include "platform/log.h"
#include "platform/system/child.h"
#include "providers/identity/accounts/classes.h"
#include "tarix/geps.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"
#include "core/kit/list_values.h"

namespace mox {
namespace {

constexpr int32_t unchanged = -1;
constexpr int32_t none = -1;
constexpr int32_t lastFabric = 128;
constexpr char invalidInput[] = "Invalid or extra parameters in input request";
constexpr char invalidParameters[] = "Invalid input parameters";

std::vector<uint8_t> fabricsOf(const int32_t (&roles)[256])
{
    std::vector<uint8_t> fabrics;
    for (int32_t fabric = 1; fabric <= lastFabric; ++fabric) {
        if (roles[fabric] != none)
            fabrics.push_back(static_cast<uint8_t>(fabric));
    }
    return fabrics;
}

// Gives the role in the fabrics of a list, "1,3-5". 0, or the library's code for what is wrong with it.
int32_t addRole(int32_t group, std::string_view list, int32_t (&roles)[256])
{
    const auto* text = list.data();
    const auto* const end = text + list.size();
    while (text != end) {
        int32_t first = 0;
        auto read = std::from_chars(text, end, first);
        int32_t last = first;
        if (read.ec == std::errc() && read.ptr != end && *read.ptr == '-')
            read = std::from_chars(read.ptr + 1, end, last);
        if (read.ec != std::errc() || (read.ptr != end && *read.ptr != ',') || first > last)
            return SEC_ACCT_BAD_FABRIC_LIST;
        if (first < 1 || last > lastFabric)
            return SEC_ACCT_BAD_FABRIC;
        for (int32_t fabric = first; fabric <= last; ++fabric) {
            if (roles[fabric] != none)
                return SEC_ACCT_FABRIC_TWICE;
            roles[fabric] = group;
        }
        text = read.ptr == end ? end : read.ptr + 1;
    }
    return 0;
}

// "08:00-17:30" in minutes of the day.
bool parseAccessTimeWindow(std::string_view text, SecAcctRecord& out)
{
    constexpr std::string_view form = "00:00-00:00";
    const auto fits = [](char c, char place) { return place == '0' ? c >= '0' && c <= '9' : c == place; };
    if (!std::equal(text.begin(), text.end(), form.begin(), form.end(), fits))
        return false;
    const auto number = [&](size_t place) { return (text[place] - '0') * 10 + text[place + 1] - '0'; };
    if (number(0) > 23 || number(3) > 59 || number(6) > 23 || number(9) > 59)
        return false;
    out.accessStart = number(0) * 60 + number(3);
    out.accessEnd = number(6) * 60 + number(9);
    return true;
}

mox_obj_err_t passwordError(int32_t code)
{
    char text[256] = "";
    return platformError(code, secPwdErrMsg(code, text, sizeof text), MOX_ERROR, MOX_AREA_SECURITY);
}

} // namespace

mox_obj_err_t accountError(int32_t code)
{
    return platformError(code, secAcctErrMsgMap(code, VF_ENABLED()), MOX_ERROR, MOX_AREA_SECURITY);
}

char* requiredText(MOX_Session* session, MOX_Instance& instance, int32_t opcode, const MOX_PropertyDesc& descriptor,
                   std::string_view text)
{
    const auto* property = find(instance, descriptor);
    if (property && property->value.string && *property->value.string)
        return property->value.string;
    const auto error = libraryError(MOX_MISSING_KEY, text);
    if (property)
        addPropertyError(session, instance, descriptor, error);
    else
        addOperationError(session, instance, opcode, error);
    fail(MOX_SUCCESS, text);
}

std::string roleName(int32_t group)
{
    const std::unique_ptr<char, void (*)(void*)> name(secAcctGetRoleFromGID(group), free);
    return name ? name.get() : "";
}

std::string accessTime(int32_t minutes)
{
    return format("%02d:%02d", minutes / 60, minutes % 60);
}

AccountChange::AccountChange(MOX_Session* session, MOX_Instance* object, int32_t opcode)
    : PropertySet(session, *object, opcode), secrets(instance), environment(*session)
{
    record.name =
        mox::requiredText(session, instance, opcode, ZORVANT_USERCONFIG_NAME_ID,
                          opcode == MOX_OP_CREATE ? "missing or invalid NAME property" : "missing NAME property");
    record.enabled = record.passwordChangeEnforced = record.locked = record.home = unchanged;
    record.vfMode = VF_ENABLED();
    std::fill(std::begin(record.vfRoles), std::end(record.vfRoles), none);
}

void AccountChange::refuse(std::string_view text) const
{
    refuse(MOX_INVALID_PARAMETER, text);
}

void AccountChange::refuseInput() const
{
    reportOperation(libraryError(MOX_INVALID_PARAMETER, invalidInput));
    fail(MOX_SUCCESS, invalidParameters);
}

void AccountChange::check(int32_t code) const
{
    if (code != 0)
        refuse(accountError(code));
}

AccountPtr AccountChange::readStored()
{
    constexpr int32_t lastMinute = 24 * 60 - 1;
    SecAcctRecord* found = nullptr;
    int32_t code = secAcctGet(record.name, &found, nullptr, record.vfMode);
    if (code == 0 && !found)
        code = SEC_ACCT_UNKNOWN;
    if (code != 0)
        MOX_LOG(3, "Unable to get account information for %s, ret = %d\n", record.name, code);
    check(code);
    AccountPtr stored(found);
    if (stored->accessStart > lastMinute || stored->accessEnd > lastMinute)
        refuse("Operation failed, invalid configuration found for this user");
    record.accessStart = stored->accessStart;
    record.accessEnd = stored->accessEnd;
    stored->vfMode = record.vfMode; // the library need not fill it
    secAcctConvertRoleIDToGID(stored->vfRoles);
    return stored;
}

// ---- What the request says of roles and times

bool AccountChange::hasOnlyRoles() const
{
    return std::all_of(instance.properties.begin(), instance.properties.end(), [](const auto& each) {
        return each->id->index == USERCONFIG_NAME || each->id->index == USERCONFIG_VFROLELIST;
    });
}

// Entries such as "admin=1-10,12".
void AccountChange::takeRoles(const MOX_Property& list, int32_t (&roles)[256]) const
{
    if (isEmptyList(list))
        refuseInput();
    for (const auto& entry : mapsOf(list)) {
        const std::string text = entry.value ? entry.value : "";
        const size_t equals = text.find('=');
        if (!entry.mapId || strcmp(entry.mapId, "role-id") != 0)
            refuse(libraryError(MOX_MISSING_KEY, opcode == MOX_OP_SET ? invalidParameters : invalidInput));
        const int32_t group = secAcctGetGIDFromRole(text.substr(0, equals).c_str());
        if (group <= 0)
            check(SEC_ACCT_NO_SUCH_ROLE);
        if (equals == text.npos || !isdigit(static_cast<unsigned char>(text[equals + 1])))
            refuseInput();
        check(addRole(group, std::string_view(text).substr(equals + 1), roles));
    }
}

bool AccountChange::hasSameRoles(const SecAcctRecord& stored) const
{
    if (!record.vfMode)
        return false;
    if (isEmptyList(*property))
        return true;
    int32_t roles[256];
    std::fill(std::begin(roles), std::end(roles), none);
    takeRoles(*property, roles);
    return std::equal(roles + 1, roles + lastFabric + 1, stored.vfRoles + 1);
}

void AccountChange::takeAccessTimes()
{
    if (accessStart.empty() && accessEnd.empty())
        return;
    if (!parseAccessTimeWindow(accessStart + "-" + accessEnd, record))
        refuse("Invalid start and end time");
}

// ---- The home fabric: the role that an account has there is its role

void AccountChange::takeHome(int32_t fabric)
{
    if (fabric < 1 || fabric > lastFabric || record.vfRoles[fabric] == none)
        check(SEC_ACCT_HOME_NOT_LISTED);
    record.home = fabric;
    role = roleName(record.vfRoles[fabric]);
    record.role = role.data();
}

int32_t AccountChange::impliedHome() const
{
    const auto fabrics = fabricsOf(record.vfRoles);
    int32_t home = none;
    check(secAcctGetHomeAD(fabrics.data(), static_cast<int>(fabrics.size()), &home));
    return home;
}

// As long as the account has a role there.
void AccountChange::keepHome(int32_t fabric)
{
    const auto fabrics = fabricsOf(record.vfRoles);
    if (fabrics.empty())
        check(SEC_ACCT_NO_FABRIC_LEFT);
    takeHome(std::find(fabrics.begin(), fabrics.end(), fabric) != fabrics.end() ? fabric : fabrics.front());
}

// ---- What the platform allows

void AccountChange::checkRules(SecAcctOperation operation) const
{
    const ChildSection section; // the rules are asked in a child process
    check(secAcctRuleCheck1(operation, 0, &record, operation == SEC_ACCT_DELETE ? geps_eff_name() : geps_name()));
}

int32_t AccountChange::askForRights(const char* option) const
{
    constexpr int32_t lastSystemGroup = 700; // the roles above are user-defined
    if (!record.vfMode)
        return secAcctADPermCheck(record.name, nullptr, 0);
    int32_t roles[256]{};
    int32_t permissions[256];
    check(secAcctGetCurrUserVFMap(roles, roleMapText(callerGroups(*session)).c_str()));
    std::transform(std::begin(roles), std::end(roles), permissions, [&](int32_t group) {
        return group > lastSystemGroup ? rbac_udrole_check_permission(group, "userconfig", option) : 1;
    });
    return secAcctVFPermCheck(&record, roles, permissions);
}

// Who may only add or only withdraw fabric roles may do that much with a new list of them.
void AccountChange::checkRightsToChange(const SecAcctRecord& stored) const
{
    const int32_t code = askForRights("change");
    if (code != SEC_ACCT_NOT_PERMITTED || !hasOnlyRoles())
        return check(code);
    bool adds = false;
    bool withdraws = false;
    for (int32_t fabric = 1; fabric <= lastFabric; ++fabric) {
        const int32_t held = stored.vfRoles[fabric];
        const int32_t wanted = record.vfRoles[fabric];
        if (held != wanted && held != none && wanted != none)
            check(code);
        adds |= held == none && wanted != none;
        withdraws |= held != none && wanted == none;
    }
    if (adds)
        check(askForRights("addlf"));
    if (withdraws)
        check(askForRights("deletelf"));
}

// ---- Create

void AccountChange::create()
{
    if (roleList && hasOnlyRoles())
        addFabricRoles();
    else
        createAccount();
}

void AccountChange::createAccount()
{
    const char* password = mox::requiredText(session, instance, opcode, ZORVANT_USERCONFIG_PASSWORD_ID,
                                             "missing or invalid NEWPASSWORD  property");
    if (isUnicode(password))
        refuse("Password contains invalid characters");
    record.enabled = record.enabled != 0;
    record.passwordChangeEnforced = record.passwordChangeEnforced == 1;
    record.locked = 0;
    if (record.vfMode ? !roleList : !record.role || record.home != none)
        refuseInput();
    takeAccessTimes();
    if (record.vfMode) {
        takeRoles(*roleList, record.vfRoles);
        takeHome(record.home == none ? impliedHome() : record.home);
    }
    checkRules(SEC_ACCT_CREATE);
    check(askForRights("add"));

    const int32_t code = secEncryptedPasswdGet(record.name, "1stpasswd", 0, password, 0, 0, &record.password);
    const std::unique_ptr<char, void (*)(void*)> encrypted(record.password, free);
    if (code != 0)
        refuse(passwordError(code));
    check(secAcctAdd(&record));
}

void AccountChange::addFabricRoles()
{
    const auto stored = readStored();
    takeRoles(*roleList, record.vfRoles);
    checkRules(SEC_ACCT_ADD_FABRICS);
    check(askForRights("addlf"));
    check(secAcctGetFinalAddVFMap(stored.get(), &record));
    keepHome(stored->home);
    check(secAcctChange(&record));
}

// ---- Set

void AccountChange::apply(const SecAcctRecord& stored)
{
    takeAccessTimes();
    if (stored.passwordChangeEnforced && record.passwordChangeEnforced == 0)
        refuse("Cannot disable password change enforcement if password has expired already");
    if (roleList) { // the rules look at the role that comes of it
        takeRoles(*roleList, record.vfRoles);
        takeHome(record.home == unchanged ? impliedHome() : record.home);
    }
    checkRules(SEC_ACCT_CHANGE);
    if (record.vfMode)
        applyToFabrics(stored);
    else
        applyToAdminDomains(stored);
    if (const int32_t code = secAcctChange(&record); code != SEC_ACCT_DONE)
        check(code);
}

// A list replaces all roles but the chassis role.
void AccountChange::applyToFabrics(const SecAcctRecord& stored)
{
    const int32_t newChassisRole = record.vfRoles[chassisRole];
    if (!roleList)
        std::copy(std::begin(stored.vfRoles), std::end(stored.vfRoles), record.vfRoles);
    record.vfRoles[chassisRole] = newChassisRole == none ? stored.vfRoles[chassisRole] : newChassisRole;
    if (roleList || newChassisRole != none)
        check(secAcctValidateVFRoles(record.vfRoles, 0, 0));
    if (!roleList && record.home != unchanged)
        takeHome(record.home);
    checkRightsToChange(stored);
}

void AccountChange::applyToAdminDomains(const SecAcctRecord& stored)
{
    if (record.home != unchanged) {
        uint8_t domains[256];
        int32_t count = 0;
        check(secAcctADGet(&stored, domains, &count));
        if (std::find(domains, domains + count, record.home) == domains + count)
            check(SEC_ACCT_HOME_NOT_LISTED);
    }
    check(askForRights("change"));
}

// ---- Delete

void AccountChange::remove()
{
    roleList = find(instance, ZORVANT_USERCONFIG_VFROLELIST_ID);
    if (!hasOnlyRoles() || (roleList && !record.vfMode))
        refuseInput();
    if (roleList)
        return withdrawFabricRoles();
    checkRules(SEC_ACCT_DELETE);
    check(askForRights("delete"));
    if (const int32_t code = secAcctDelete(record.name)) {
        addOperationError(session, instance, opcode, accountError(code));
        fail(MOX_SUCCESS, "account delete failed");
    }
}

void AccountChange::withdrawFabricRoles()
{
    if (secIsAcctSysNameDefault(record.name))
        check(SEC_ACCT_OF_SYSTEM);
    const auto stored = readStored();
    checkRules(SEC_ACCT_WITHDRAW_FABRICS);
    takeRoles(*roleList, record.vfRoles);
    const auto withdrawn = fabricsOf(record.vfRoles);
    for (const uint8_t fabric : withdrawn) {
        if (stored->vfRoles[fabric] != record.vfRoles[fabric])
            check(SEC_ACCT_ROLE_NOT_HELD);
    }
    check(askForRights("deletelf"));
    std::copy(std::begin(stored->vfRoles), std::end(stored->vfRoles), record.vfRoles);
    check(secAcctGetFinalDelVFMap(&record, withdrawn.data(), static_cast<int>(withdrawn.size())));
    keepHome(stored->home);
    check(secAcctChange(&record));
}

} // namespace mox
