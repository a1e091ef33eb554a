/*
 * Creates, changes and deletes user accounts through the account library, either with roles per
 * fabric or, when record.vfMode is off, with a single role. AccountChange collects what the
 * request wants in one SecAcctRecord; create(), apply() and remove() complete it, compare it with
 * the stored account where they need to, check the platform's rules and the caller's rights, and
 * let the library write last. check() and the refuse functions end the operation, so the lines
 * after them can rely on success. record.role points into the member `role`, so the two have to be
 * changed together.
 */
#include "providers/identity/accounts/account_change.h"

#include <cctype>
#include <cstring>

#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/system/child.h"
#include "providers/identity/accounts/classes.h"
#include "providers/identity/passwords/entered.h"
#include "tarix/geps.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"

namespace mox {
namespace {

// Marks a flag or a home fabric that the request does not give. 0 can't serve for this, since it
// is a real value for the flags.
constexpr int32_t unchanged = -1;
constexpr char nameInvalid[] = "missing or invalid NAME property";

const auto& nameId = ZORVANT_USERCONFIG_NAME_ID;

// The text of a property, or NULL when the request does not have it.
char* textIn(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    // The pointer leads to the property's own text, not to a copy, so it is valid just as long as
    // the request's object holds that text.
    const auto* property = find(instance, descriptor);
    return property ? property->value.string : nullptr;
}

bool isEmpty(const char* text)
{
    return !text || !*text;
}

bool isRoleId(const MOX_ValueMapEntry& entry)
{
    return idOfEntry(entry) == "role-id";
}

// Looks at the first character only: "1-10" passes, "all" does not. The cast is needed because
// isdigit is undefined for negative values of char.
bool namesFabrics(const RoleEntry& entry)
{
    return entry.fabrics && isdigit(static_cast<unsigned char>((*entry.fabrics)[0]));
}

// Returns 0 when the home fabric is in the list, else the account library's code.
int32_t checkHome(const FabricIds& fabrics, int32_t home)
{
    return secAcctADListCheck(fabrics.data(), static_cast<int>(fabrics.size()), home);
}

// Lowers `home` to the home fabric that the list implies. Called for each list of an account, this finds the home of an
// account for which none is given. Returns 0, or the account library's code.
int32_t implyHome(const FabricIds& fabrics, int32_t& home)
{
    int32_t implied = unchanged;
    const int32_t code = secAcctGetHomeAD(fabrics.data(), static_cast<int>(fabrics.size()), &implied);
    // Keeps the lowest home over several calls: lists that imply 5 and then 3 give 3. `unchanged`
    // needs a test of its own, since -1 is below each fabric number and `implied < home` would not
    // replace it.
    if (code == 0 && (home == unchanged || implied < home))
        home = implied;
    return code;
}

// Fills in, for each of the caller's roles, whether it allows this kind of change to accounts.
void checkUserconfigPermission(const int32_t (&roles)[256], int32_t (&permissions)[256], const char* option)
{
    constexpr int32_t lastSystemGroup = 700; // the roles above are user-defined
    // Groups up to 700 get 1 here without a question. For the others the library is asked, and a
    // negative answer, which is an error, becomes 0 and so counts as no permission.
    std::transform(std::begin(roles), std::end(roles), permissions, [&](int32_t group) {
        return group > lastSystemGroup ? std::max(rbac_udrole_check_permission(group, "userconfig", option), 0) : 1;
    });
}

// Reads "08:00-17:30" into minutes of the day. Returns false for any other form.
bool parseAccessTimeWindow(std::string_view text, SecAcctRecord& out)
{
    constexpr std::string_view form = "00:00-00:00";
    // A '0' in the form stands for any digit, and other characters have to match exactly.
    // std::equal gets the ends of both ranges, so a text that is too short or too long fails too.
    const auto fits = [](char c, char place) { return place == '0' ? c >= '0' && c <= '9' : c == place; };
    if (!std::equal(text.begin(), text.end(), form.begin(), form.end(), fits))
        return false;
    // Reads the two digits at a place. In "08:00-17:30" the places 0, 3, 6 and 9 give 8, 0, 17 and
    // 30, hence 480 and 1050 minutes.
    const auto number = [&](size_t place) { return (text[place] - '0') * 10 + text[place + 1] - '0'; };
    // "24:00" is refused, but a start later than the end is accepted. The record is written after
    // all the tests, so a bad text leaves it as it was.
    if (number(0) > 23 || number(3) > 59 || number(6) > 23 || number(9) > 59)
        return false;
    out.accessStart = number(0) * 60 + number(3);
    out.accessEnd = number(6) * 60 + number(9);
    return true;
}

mox_obj_err_t passwordError(int32_t code)
{
    char text[256] = "";
    return securityError(code, secPwdErrMsg(code, text, sizeof text));
}

} // namespace

// Puts the account library's text for a code on the operation. The library's text also depends on
// whether virtual fabrics are enabled.
void mox_vyxErrorCode(MOX_Session* session, MOX_Instance& instance, int32_t opcode, int32_t code)
{
    addOperationError(session, instance, opcode, securityError(code, orEmpty(secAcctErrMsgMap(code, VF_ENABLED()))));
}

void refuseMissing(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, std::string_view text,
                   std::string_view resultText)
{
    const auto error = libraryError(MOX_MISSING_KEY, text);
    // A property that is present but empty can carry the error itself. An absent one can't, so the
    // error goes to the operation.
    if (find(request.instance, descriptor))
        addPropertyError(request.session, request.instance, descriptor, error);
    else
        request.reportOperation(error);
    // The error has just been recorded with the request, so the result's own code is MOX_SUCCESS;
    // check() ends in the same way.
    fail(MOX_SUCCESS, resultText);
}

bool hasFabricRoles()
{
    return VF_SUPPORTED() && VF_ENABLED();
}

std::string roleName(int32_t group)
{
    // The name that the library returns is released here after copying. An unknown group gives an
    // empty text, which takeRoleIn treats as a missing role.
    const Allocated<char> name(secAcctGetRoleFromGID(group));
    return name ? name.get() : "";
}

// The reverse of parseAccessTimeWindow for one time: 1050 gives "17:30".
std::string accessTime(int32_t minutes)
{
    return format("%02d:%02d", minutes / 60, minutes % 60);
}

AccountPtr readAccount(const char* name, int32_t& code)
{
    auto account = findAccount(name, code);
    // Converted once, right after reading, because the changes compare these entries with the
    // group numbers that RoleEntry supplies and copy them into the record.
    if (account)
        secAcctConvertRoleIDToGID(account->vfRoles);
    else
        MOX_LOG(Failure, "Unable to get account information for %s, ret = %d", name, code);
    return account;
}

// Returns 0 when the caller may do what `option` names to this account, else the library's code.
// Without fabric roles the option is not used, and the answer depends on the account's name alone.
int32_t askForRights(const MOX_Session& session, const SecAcctRecord& account, const char* option)
{
    if (!account.vfMode)
        return secAcctADPermCheck(account.name, nullptr, 0);
    int32_t roles[256]{};
    int32_t permissions[256];
    if (const int32_t code = secAcctGetCurrUserVFMap(roles, secAcctConvertGIDToStr(callerGroups(session)).c_str()))
        return code;
    // First each of the caller's roles is judged by itself, then the library weighs the result
    // against the roles in `account`. The answer therefore depends on how far account.vfRoles is
    // filled in at the time of the call.
    checkUserconfigPermission(roles, permissions, option);
    return secAcctVFPermCheck(&account, roles, permissions);
}

// Prepares a record in which nothing is asked for yet, so that later steps can tell what the
// request really contains.
AccountChange::AccountChange(MOX_Session* session, MOX_Instance* object, int32_t opcode)
    : PropertySet(session, *object, opcode), secrets(instance), caller(*session)
{
    // Not a copy: the name belongs to the request's object.
    record.name = textIn(instance, nameId);
    record.enabled = record.passwordChangeEnforced = record.locked = record.home = unchanged;
    record.vfMode = VF_ENABLED();
    std::fill(std::begin(record.vfRoles), std::end(record.vfRoles), MOX_NO_ROLE);
}

void AccountChange::refuse(std::string_view text) const
{
    refuse(MOX_INVALID_PARAMETER, text);
}

void AccountChange::refuseInput(int32_t code, const char* text) const
{
    refuseSaying(*this, libraryError(code, text), invalidParameters);
}

// Passes just the code 0. A library call with another code for success has to be sorted out by the
// caller, as apply() does with SEC_ACCT_DONE.
void AccountChange::check(int32_t code) const
{
    if (code == 0)
        return;
    mox_vyxErrorCode(session, instance, opcode, code);
    fail(MOX_SUCCESS);
}

AccountPtr AccountChange::readStored() const
{
    int32_t code = 0;
    auto stored = readAccount(record.name, code);
    // Ends the operation if the account could not be read, which is why the callers use the result
    // without a test.
    check(code);
    return stored;
}

// ---- Access times

// Starts from the stored access times, since a change without them would lift the account's limits.
void AccountChange::readAccessTimes()
{
    constexpr int32_t lastMinute = 24 * 60 - 1;
    char stored[SEC_ACCESS_TIME_SIZE] = "";
    const bool isRead = secModifyAccessDayTime(record.name, SEC_ACCESS_TIME_READ, stored) == 0;
    if (isRead)
        acctExtractFileAccessTime(stored, &record);
    // Refused instead of corrected: the record is written back as a whole, so times beyond 23:59
    // (minute 1439) would go back into the account.
    if (!isRead || record.accessStart > lastMinute || record.accessEnd > lastMinute)
        refuse("Operation failed, invalid configuration found for this user");
}

// The start and the end come together. If one of them is empty, both stay as they are; "00:00" for both lifts the
// limits.
void AccountChange::takeAccessTimes()
{
    const char* start = textIn(instance, ZORVANT_USERCONFIG_ACCESSSTARTTIME_ID);
    const char* end = textIn(instance, ZORVANT_USERCONFIG_ACCESSENDTIME_ID);
    const bool areBothGiven = !isEmpty(start) && !isEmpty(end);
    // The first test is true when exactly one of the two properties is absent. Joining the texts
    // lets one parser check both: "08:00" and "17:30" are read as "08:00-17:30".
    if (!start != !end || (areBothGiven && !parseAccessTimeWindow(format("%s-%s", start, end), record)))
        refuse("Invalid start and end time");
}

// ---- Roles

bool AccountChange::hasOnlyRoles() const
{
    // Says that nothing else is present, not that both are: a request with just a name passes, and
    // so does an empty one. Callers look for the parts they need themselves.
    return std::all_of(instance.properties.begin(), instance.properties.end(), [](const auto& each) {
        return each->id->index == USERCONFIG_NAME || each->id->index == USERCONFIG_VFROLELIST;
    });
}

// Checks the form of the role list. Its first role counts as the account's until the home fabric is known.
void AccountChange::checkRoleList(const char* otherKind)
{
    const auto entries = listedEntries(*roleList);
    if (entries.empty())
        refuseInput();
    // otherKind is the text for entries that are no role IDs; creating and changing an account
    // word it differently.
    if (!std::all_of(entries.begin(), entries.end(), isRoleId))
        refuseInput(MOX_MISSING_KEY, otherKind);
    const RoleEntry first(entries.front());
    if (first.group <= 0)
        check(SEC_ACCT_NO_SUCH_ROLE);
    role = first.role;
    // Must follow the assignment to `role`, which may move the text to another place in memory.
    record.role = role.data();
}

// Enters one role of the list into record.vfRoles and returns the fabrics it was given for. Called
// entry by entry, it builds up the whole map, so the checks in between see just the part entered
// so far.
FabricIds AccountChange::takeRoles(const RoleEntry& entry)
{
    if (entry.group <= 0)
        check(SEC_ACCT_NO_SUCH_ROLE);
    if (!namesFabrics(entry))
        opcode == MOX_OP_CREATE ? refuseInput() : refuse(extraParameters);
    FabricIds fabrics;
    check(mox_secAcctGetVFList(*entry.fabrics, entry.group, record.vfRoles, fabrics));
    return fabrics;
}

// An account's own role is the one that it has in its home fabric.
void AccountChange::takeRoleIn(int32_t home)
{
    // The range check also covers a home that is still `unchanged`, and it keeps the chassis entry
    // from being taken for a fabric.
    const int32_t group = home >= 0 && home < MOX_CHASSIS_ENTRY ? record.vfRoles[home] : MOX_NO_ROLE;
    role = group != MOX_NO_ROLE ? roleName(group) : "";
    // A group without a name is an error, but no group at all is not: then record.role becomes
    // NULL.
    if (role.empty() && group != MOX_NO_ROLE)
        check(SEC_ACCT_NO_SUCH_ROLE);
    record.role = role.empty() ? nullptr : role.data();
}

FabricIds AccountChange::fabricsOf(const SecAcctRecord& account) const
{
    uint8_t fabrics[257];
    int32_t count = 0;
    check(secAcctVFGet(&account, fabrics, &count));
    // The count comes from the library; clamping it keeps the copy within the buffer.
    return {fabrics, fabrics + std::clamp(count, 0, 256)};
}

// ---- What the platform allows

void AccountChange::checkRules(SecAcctOperation operation) const
{
    const ChildSection section; // the account library checks its rules in a child process
    // The library judges the record as it stands at this moment. Fields that the rules depend on
    // have to be filled in before, and if the role changes later the check has to be repeated, as
    // applyRoleList does.
    check(secAcctRuleCheck1(operation, 0, &record, operation == SEC_ACCT_DELETE ? geps_eff_name() : geps_name()));
}

int32_t AccountChange::askForRights(const char* option) const
{
    return mox::askForRights(*session, record, option);
}

// A new role list needs the right to "change", "addlf" or "deletelf". Returns whether the caller has the first, which
// covers the others.
bool AccountChange::checkRightsToEntry() const
{
    // Asks for "addlf" and then "deletelf" only while the answer is SEC_ACCT_NOT_PERMITTED, so one
    // of the three rights is enough and any other error is reported at once. False means that the
    // caller still has to be checked against the real differences, which
    // checkRightsToAddAndWithdraw does.
    int32_t code = askForRights("change");
    const bool mayChange = code == 0;
    for (const char* option : {"addlf", "deletelf"}) {
        if (code == SEC_ACCT_NOT_PERMITTED)
            code = askForRights(option);
    }
    check(code);
    return mayChange;
}

// Whether the request changes if or when the account can log in, or its chassis role. Stored values that a client
// sends back are no change.
bool AccountChange::changesAccess(const SecAcctRecord& stored) const
{
    // Compares as yes or no, so 1 and 2 count as equal, and a flag that the request does not give
    // never differs.
    const auto differs = [](int32_t wanted, int32_t held) { return wanted != unchanged && !wanted != !held; };
    return differs(record.enabled, stored.enabled) || differs(record.locked, stored.locked) ||
           differs(record.passwordChangeEnforced, stored.passwordChangeEnforced) ||
           record.accessStart != stored.accessStart || record.accessEnd != stored.accessEnd ||
           record.vfRoles[MOX_CHASSIS_ENTRY] != stored.vfRoles[MOX_CHASSIS_ENTRY];
}

// For callers without the right to "change": adding roles and withdrawing them need a right each, and neither right
// allows changes to the account's access.
void AccountChange::checkRightsToAddAndWithdraw(const SecAcctRecord& stored) const
{
    if (changesAccess(stored))
        check(SEC_ACCT_NOT_PERMITTED);
    bool adds = false;
    bool withdraws = false;
    // Looks at the fabrics alone; a change to the chassis role has already been refused through
    // changesAccess.
    for (int32_t fabric = 1; fabric <= lastFabric; ++fabric) {
        const bool differs = stored.vfRoles[fabric] != record.vfRoles[fabric];
        // Replacing one role by another in the same fabric sets both flags, and so needs both
        // rights.
        adds |= differs && record.vfRoles[fabric] != MOX_NO_ROLE;
        withdraws |= differs && stored.vfRoles[fabric] != MOX_NO_ROLE;
    }
    if (adds)
        check(askForRights("addlf"));
    if (withdraws)
        check(askForRights("deletelf"));
}

// ---- Create

void AccountChange::create()
{
    // A request with just a name and a role list adds roles to an existing account; anything more
    // is taken as a new account. An empty name still counts as present here, which decides the
    // text of the refusal below.
    const bool addsRoles = roleList && hasOnlyRoles() && find(instance, nameId);
    if (isEmpty(record.name))
        refuseMissing(*this, nameId, nameInvalid, addsRoles ? invalidParameters : "");
    if (addsRoles)
        addFabricRoles();
    else
        createAccount();
}

void AccountChange::createAccount()
{
    const char* password = textIn(instance, ZORVANT_USERCONFIG_PASSWORD_ID);
    if (isEmpty(password))
        refuseMissing(*this, ZORVANT_USERCONFIG_PASSWORD_ID, "missing or invalid NEWPASSWORD  property");
    if (isUnicode(password) || !couldBeGivenAsOld(password))
        refuse("Password contains invalid characters");
    if (strlen(password) > longestPassword) // the least length is left to the password policy
        refuse(badPasswordLength);
    // The flags may still be -1 here. A new account is enabled unless the request says 0, but a
    // password change is enforced only if it says 1.
    record.enabled = record.enabled != 0;
    record.passwordChangeEnforced = record.passwordChangeEnforced == 1;
    record.locked = 0;
    // With fabric roles the list is required and a single role is refused; without them the single
    // role is required.
    if (record.vfMode ? !roleList || roleGiven : !roleGiven)
        refuseInput();
    if (record.vfMode) {
        checkRoleList(extraParameters);
        takeAccessTimes();
        // Has to come before the rules and the rights are checked, since it fills in the map, the
        // home and the role that they look at.
        takeRolesAndHome();
        checkRules(SEC_ACCT_CREATE);
        check(askForRights("add"));
    } else {
        takeAccessTimes();
        // A home fabric is not accepted without fabric roles.
        if (record.home != unchanged)
            refuseInput();
        check(askForRights("add"));
        // Without fabric roles the rights come before the rules, the other way round than above.
        // The order decides which error a client sees when both fail.
        checkRules(SEC_ACCT_CREATE);
    }

    const int32_t code = secEncryptedPasswdGet(record.name, "1stpasswd", 0, password, 0, 0, &record.password);
    // Owns the encrypted password until the function ends, so it is released on each way out.
    // record.password must not be used after that.
    const Allocated<char> encrypted(record.password);
    if (code != 0)
        refuse(passwordError(code));
    check(secAcctAdd(&record));
}

void AccountChange::takeRolesAndHome()
{
    // Remembered before the loop, because implyHome writes to record.home and the answer would
    // change after the first list.
    const bool isHomeGiven = record.home != unchanged;
    // A given home starts as not listed, and the first list that contains it clears the fault for
    // good. With home 5 and the lists "1-3" and "5-7", the first list leaves a fault and the
    // second sets it to 0.
    int32_t homeFault = isHomeGiven ? SEC_ACCT_HOME_NOT_LISTED : 0;
    for (const auto& entry : listedEntries(*roleList)) {
        const auto fabrics = takeRoles(RoleEntry(entry));
        if (!isHomeGiven)
            check(implyHome(fabrics, record.home));
        else if (homeFault != 0)
            homeFault = checkHome(fabrics, record.home);
    }
    check(homeFault);
    // Replaces the first role of the list, which checkRoleList had entered for the time being.
    takeRoleIn(record.home);
}

void AccountChange::addFabricRoles()
{
    if (listedEntries(*roleList).empty())
        refuseInput();
    for (const auto& entry : listedEntries(*roleList)) {
        if (!isRoleId(entry))
            refuseInput(MOX_MISSING_KEY);
        takeRoles(RoleEntry(entry));
    }
    const auto stored = readStored();
    // This way takes no times from the request, so the stored ones are handed back as they are.
    record.accessStart = stored->accessStart;
    record.accessEnd = stored->accessEnd;
    checkRules(SEC_ACCT_ADD_FABRICS);
    check(askForRights("addlf"));
    // Comes after the rules and the rights, which are thus checked on the added roles alone.
    // takeRoleIn needs the combined map, because the role in the home fabric may be one that the
    // account already had.
    check(secAcctGetFinalAddVFMap(stored.get(), &record));
    takeRoleIn(stored->home);
    check(secAcctChange(&record));
}

// ---- Set

void AccountChange::apply()
{
    if (record.vfMode && roleGiven)
        refuseInput();
    if (roleList)
        checkRoleList(invalidParameters);
    // Read before the times and flags are judged, since the next test compares the request with
    // the stored account.
    const auto stored = readStored();
    takeAccessTimes();
    // Just an explicit 0 is refused; a request that leaves the property out goes on.
    if (stored->passwordChangeEnforced && record.passwordChangeEnforced == 0)
        refuse("Cannot disable password change enforcement if password has expired already");
    if (record.vfMode) {
        checkRules(SEC_ACCT_CHANGE);
        roleList ? applyRoleList(*stored) : applyWithoutRoleList(*stored);
    } else {
        applyToAdminDomains(*stored);
    }
    // SEC_ACCT_DONE also means success here, and check() would take it for an error.
    if (const int32_t code = secAcctChange(&record); code != SEC_ACCT_DONE)
        check(code);
}

void AccountChange::applyToAdminDomains(const SecAcctRecord& stored)
{
    // A new home must be one of the domains that the account already has.
    if (record.home != unchanged) {
        uint8_t domains[256];
        int32_t count = 0;
        check(secAcctADGet(&stored, domains, &count));
        check(secAcctADListCheck(domains, count, record.home));
    }
    check(askForRights("change"));
    checkRules(SEC_ACCT_CHANGE);
}

// The request's list replaces all of the account's roles but the chassis role.
void AccountChange::applyRoleList(const SecAcctRecord& stored)
{
    if (record.vfRoles[MOX_CHASSIS_ENTRY] == MOX_NO_ROLE)
        record.vfRoles[MOX_CHASSIS_ENTRY] = stored.vfRoles[MOX_CHASSIS_ENTRY];
    // A copy, so that record.home stays `unchanged` during the loop. Writing to it would make the
    // second list be checked as if the request had given a home.
    int32_t home = record.home;
    bool hasHome = false;
    bool mayChange = true;
    for (const auto& entry : listedEntries(*roleList)) {
        const auto fabrics = takeRoles(RoleEntry(entry));
        // A missing home is the lowest that the lists imply. A given one is looked for in all the
        // roles entered so far, so a fault in an early list does no harm if a later one brings the
        // home.
        hasHome |= (record.home == unchanged ? implyHome(fabrics, home) : checkHome(fabricsOf(record), home)) == 0;
        mayChange &= checkRightsToEntry();
    }
    // Has to wait until the loop has completed the map: a role from a later list would otherwise
    // look withdrawn.
    if (!mayChange)
        checkRightsToAddAndWithdraw(stored);
    check(secAcctValidateVFRoles(record.vfRoles, 0, 0));
    if (!hasHome)
        check(SEC_ACCT_HOME_NOT_LISTED);
    const auto checkedRole = role;
    // Stores the final home and takes the role from it in one step; implied homes are written to
    // the account too.
    takeRoleIn(record.home = home);
    if (role != checkedRole) // the rules depend on the role that the account really gets
        checkRules(SEC_ACCT_CHANGE);
}

void AccountChange::applyWithoutRoleList(const SecAcctRecord& stored)
{
    // Saved first, because the copy of the stored roles overwrites the chassis entry.
    const int32_t newChassisRole = record.vfRoles[MOX_CHASSIS_ENTRY];
    std::copy(std::begin(stored.vfRoles), std::end(stored.vfRoles), record.vfRoles);
    if (newChassisRole != MOX_NO_ROLE) {
        record.vfRoles[MOX_CHASSIS_ENTRY] = newChassisRole;
        check(secAcctValidateVFRoles(record.vfRoles, 0, 0));
    }
    if (record.home != unchanged) {
        // The record holds the stored roles by now, so the new home must be a fabric in which the
        // account already has a role.
        check(checkHome(fabricsOf(record), record.home));
        takeRoleIn(record.home);
    }
    check(askForRights("change"));
}

// ---- Delete

void AccountChange::remove()
{
    // A request with a role list withdraws those roles and keeps the account; without a list the
    // account itself is deleted.
    roleList = find(instance, ZORVANT_USERCONFIG_VFROLELIST_ID);
    if (roleList && !record.vfMode)
        refuse(extraParameters);
    // Any property besides the name and the list is refused, so a request with more in it does not
    // delete anything.
    if (!hasOnlyRoles() || (roleList && !find(instance, nameId)))
        refuseInput();
    if (roleList ? isEmpty(record.name) : !record.name)
        refuseMissing(*this, nameId, nameMissing, nameMissing);
    if (roleList)
        return withdrawFabricRoles();
    checkRules(SEC_ACCT_DELETE);
    check(askForRights("delete"));
    // Not left to check(), so that the result carries a text of its own in addition to the
    // reported error.
    if (const int32_t code = secAcctDelete(record.name)) {
        mox_vyxErrorCode(session, instance, opcode, code);
        fail(MOX_SUCCESS, "account delete failed");
    }
}

// Returns the fabrics of the request's list. The account has to hold each role in the fabrics listed for it.
FabricIds AccountChange::fabricsToWithdraw(SecAcctRecord& stored) const
{
    constexpr size_t longestList = 1535;
    if (listedEntries(*roleList).empty())
        refuse(extraParameters);
    std::string joined;
    for (const auto& each : listedEntries(*roleList)) {
        if (!isRoleId(each))
            refuse(MOX_MISSING_KEY, extraParameters);
        const RoleEntry entry(each);
        if (entry.group <= 0)
            check(SEC_ACCT_NO_SUCH_ROLE);
        if (!namesFabrics(entry))
            refuse(extraParameters);
        // The lists of all entries are joined for a single call below: "1-3" and "7" become
        // "1-3,7". The limit applies to the joined text, commas included.
        joined.append(joined.empty() ? "" : ",").append(*entry.fabrics);
        if (joined.size() > longestList)
            check(SEC_ACCT_BAD_FABRIC_LIST);
        // Checked for each entry, since the joined list no longer tells which role was named for
        // which fabric.
        check(mox_secAcctCheckVFList(*entry.fabrics, entry.group, stored.vfRoles));
    }
    uint8_t fabrics[256];
    int32_t count = 0;
    check(secAcctGetVFList(fabrics, &count, joined.c_str(), record.vfMode));
    return {fabrics, fabrics + std::clamp(count, 0, 256)};
}

void AccountChange::withdrawFabricRoles()
{
    // Refused before anything is read: the system's own accounts keep their roles.
    if (secIsAcctSysNameDefault(record.name))
        check(SEC_ACCT_OF_SYSTEM);
    const auto stored = readStored();
    record.accessStart = stored->accessStart;
    record.accessEnd = stored->accessEnd;
    const auto withdrawn = fabricsToWithdraw(*stored);
    checkRules(SEC_ACCT_WITHDRAW_FABRICS);
    check(askForRights("deletelf"));
    // The record now becomes the stored map, from which the library then takes the withdrawn
    // fabrics.
    std::copy(std::begin(stored->vfRoles), std::end(stored->vfRoles), record.vfRoles);
    check(secAcctGetFinalDelVFMap(&record, withdrawn.data(), static_cast<int>(withdrawn.size())));
    // A result of 0 means that the home is among the withdrawn fabrics, so a new one is needed. If
    // an account has 1, 3 and 5 with home 1, withdrawing 1 leaves 3 and 5, and 3 becomes the home.
    if (checkHome(withdrawn, stored->home) == 0) {
        auto remaining = fabricsOf(*stored);
        std::erase_if(remaining, [&](uint8_t fabric) { return std::ranges::count(withdrawn, fabric) > 0; });
        if (remaining.empty())
            check(SEC_ACCT_NO_FABRIC_LEFT);
        // The minimum of an empty range is undefined, so the test for remaining fabrics has to
        // stand before this.
        record.home = std::ranges::min(remaining);
    }
    // record.home is still `unchanged` if the old home remains. The role is read from the reduced
    // map, so this must follow the withdrawal.
    takeRoleIn(record.home == unchanged ? stored->home : record.home);
    check(secAcctChange(&record));
}

} // namespace mox
