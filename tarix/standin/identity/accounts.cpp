// The account library.
#include "tarix/security.h"

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <sstream>
#include <string_view>
#include <charconv>

#include <unistd.h>

#include "platform/text/words.h"
#include "tarix/standin/call.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/identity/passwords.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

// The first number past the fabric ids: secAcctGetVFList accepts 1 to 128.
constexpr int fabricLimit = 129;
// In the number fields of a request this means "leave as it is"; in the role arrays it means that
// there is no role in that fabric.
constexpr int none = -1;
constexpr char accountClass[] = "Zorvant_UserConfig";

constexpr struct {
    std::string_view name;
    uint8_t bit;
} systemAccounts[] = {{"root", 0x80}, {"admin", 0x20}, {"user", 0x10}, {"maintenance", 0x01}};

// A code without a row here is answered with the general text in secAcctErrMsgMap.
constexpr mox::Word<> messages[] = {
    {"The account does not exist", SEC_ACCT_UNKNOWN},
    {"The role does not exist", SEC_ACCT_NO_SUCH_ROLE},
    {"The account name is not valid", SEC_ACCT_BAD_NAME},
    {"The account already exists", SEC_ACCT_EXISTS},
    {"The account belongs to the system", SEC_ACCT_OF_SYSTEM},
    {"The account has no role in its home fabric", SEC_ACCT_HOME_NOT_LISTED},
    {"The list of fabric ids is not valid", SEC_ACCT_BAD_FABRIC_LIST},
    {"The fabric id is not valid", SEC_ACCT_BAD_FABRIC},
    {"The account would have no role in any fabric", SEC_ACCT_NO_FABRIC_LEFT},
    {"The caller may not do this to the account", SEC_ACCT_NOT_PERMITTED},
    {"The account does not have that role in the fabric", SEC_ACCT_ROLE_NOT_HELD},
    {"The chassis role does not exist", SEC_ACCT_NO_SUCH_CHASSIS_ROLE},
    {"A fabric id is listed twice", SEC_ACCT_FABRIC_TWICE},
};

// A null name is looked up like an empty one, so callers may pass an unset variable or field.
const Role* roleOf(const char* name)
{
    const auto& roles = model().part<Accounts>().roles;
    const auto found = roles.find(name ? name : "");
    return found == roles.end() ? nullptr : &found->second;
}

// Null when ROLE_ID is unset or names no role; mayManage() then refuses.
const Role* roleOfCaller()
{
    return roleOf(getenv("ROLE_ID"));
}

// Returns the whole entry because some callers need the name of the role, which is the key. The
// pointer is into the model and is not to be freed.
template <typename Test>
const std::pair<const std::string, Role>* findRole(Test test)
{
    const auto& roles = model().part<Accounts>().roles;
    const auto found = std::find_if(roles.begin(), roles.end(), [&](const auto& entry) { return test(entry.second); });
    return found == roles.end() ? nullptr : &*found;
}

// Roles have two numbers. Requests carry group ids, which are looked up here; Account::roles holds
// role ids, for which there is roleOfId(). Mixing them finds the wrong role or none.
const Role* roleOfGroup(int gid)
{
    const auto* found = findRole([&](const Role& role) { return role.gid == gid; });
    return found ? &found->second : nullptr;
}

const Role* roleOfId(int id)
{
    const auto* found = findRole([&](const Role& role) { return role.id == id; });
    return found ? &found->second : nullptr;
}

// The texts are copies that secAcctClean() frees.
SecAcctRecord recordOf(const std::string& name, const Account& account)
{
    auto record = usedMemory<SecAcctRecord>();
    record.name = strdup(name.c_str());
    record.role = strdup(account.role.c_str());
    record.description = strdup(account.description.c_str());
    // The password is not handed out; free() accepts the null in secAcctClean().
    record.password = nullptr;
    record.enabled = account.enabled;
    record.passwordChangeEnforced = account.changeEnforced;
    record.locked = account.locked;
    record.home = account.home();
    // These are role ids. A caller that wants group ids passes the array to
    // secAcctConvertRoleIDToGID().
    std::copy(account.roles.begin(), account.roles.end(), record.vfRoles);
    record.accessStart = account.accessStart;
    record.accessEnd = account.accessEnd;
    return record;
}

template <typename T>
void take(T& stored, int32_t wanted)
{
    // With -1 the stored value stays, so a request can change one field and leave the rest.
    if (wanted != none)
        stored = wanted;
}

void takeRoles(Account& account, const SecAcctRecord& request)
{
    // In this mode the request sets the role of each fabric, and a group id that belongs to no
    // role removes the role there. Otherwise one named role goes to entries 0 to 128 and the
    // entries above stay; an unknown or missing name changes nothing.
    if (request.vfMode) {
        for (int fabric = 0; fabric < 256; fabric++) {
            const Role* role = roleOfGroup(request.vfRoles[fabric]);
            account.roles[fabric] = role ? role->id : none;
        }
    } else if (const Role* role = roleOf(request.role)) {
        std::fill_n(account.roles.begin(), fabricLimit, role->id);
    }
}

// Null texts and numbers of -1 keep what is stored, but the access times are taken over as they
// are, so a caller has to fill them in. The password is not taken here; secAcctAdd() stores it
// itself.
void takeRequest(Account& account, const SecAcctRecord& request)
{
    if (request.role)
        account.role = request.role;
    if (request.description)
        account.description = request.description;
    take(account.enabled, request.enabled);
    take(account.changeEnforced, request.passwordChangeEnforced);
    take(account.locked, request.locked);
    take(account.homeFabric, request.home);
    takeRoles(account, request);
    account.accessStart = request.accessStart;
    account.accessEnd = request.accessEnd;
}

// Whether the request gives the account a role in a fabric where it already has another one.
bool replacesRole(const Account& account, const SecAcctRecord& request)
{
    for (int fabric = 0; fabric < fabricLimit; fabric++) {
        const Role* given = roleOfGroup(request.vfRoles[fabric]);
        // Both sides have to be role ids, hence given->id. Giving the same role again, or a first
        // role in a fabric, is not a replacement.
        if (given && account.roles[fabric] != none && account.roles[fabric] != given->id)
            return true;
    }
    return false;
}

bool isName(std::string_view name)
{
    constexpr size_t longest = 32;
    // The parameter is unsigned because isalnum() is not defined for negative characters.
    // "ops.night-1" passes as a name; "1ops" does not, since it has to start with a letter.
    const auto isAllowed = [](unsigned char c) { return isalnum(c) || c == '_' || c == '-' || c == '.'; };
    return !name.empty() && name.size() <= longest && isalpha(static_cast<unsigned char>(name[0])) &&
           std::all_of(name.begin(), name.end(), isAllowed);
}

} // namespace

// The pointer leads to the stored account, so changes through it take effect at once. It is
// invalid once the account is deleted.
Account* tarix::findAccount(const char* name)
{
    auto& accounts = model().part<Accounts>().accounts;
    const auto found = accounts.find(name ? name : "");
    return found == accounts.end() ? nullptr : &found->second;
}

bool tarix::mayManage(const Role* caller, const Role* role)
{
    constexpr int admin = 2;
    // The caller needs the right to modify accounts. Roles with an id above 2 are then open to it;
    // for the others its own id must not be higher. A caller with id 2 may manage roles 2 and 5
    // but not 1. Without a role to compare, the right alone decides.
    return caller && caller->accessTo(accountClass) == Access::Modify &&
           (!role || role->id > admin || caller->id <= role->id);
}

int Account::home() const
{
    constexpr int defaultFabric = 128;
    // The default is worked out at each reading and not stored: a home of 0 reads as 128 while the
    // chassis has virtual fabrics, and as 0 otherwise.
    return homeFabric == 0 && model().chassis.virtualFabrics ? defaultFabric : homeFabric;
}

const char* secAcctErrMsgMap(int code, int)
{
    const Call call(__func__);
    return mox::wordOfValue(messages, code, "The account library has failed");
}

int secAcctGet(const char* name, SecAcctRecord** out, int* count, int vfMode)
{
    const Call call(__func__);
    int found = 0;
    *out = nullptr;
    // A missing name is an error here, while secAcctGet2() takes it as a request for all accounts.
    const int code = call.fails ? call.code : name ? secAcctGet2(name, out, &found, 0, vfMode) : SEC_ACCT_UNKNOWN;
    if (count)
        *count = found;
    return code;
}

int secAcctGet2(const char* name, SecAcctRecord** out, int* count, int, int)
{
    const Call call(__func__);
    *out = nullptr;
    *count = 0;
    if (call.fails)
        return call.code;
    if (name && !findAccount(name))
        return SEC_ACCT_UNKNOWN;
    // One record more than there are accounts, so there is memory to return even without accounts,
    // and a zeroed record follows the last one.
    const auto& accounts = model().part<Accounts>().accounts;
    *out = static_cast<SecAcctRecord*>(calloc(accounts.size() + 1, sizeof(SecAcctRecord)));
    for (const auto& [each, account] : accounts)
        if (!name || each == name)
            (*out)[(*count)++] = recordOf(each, account);
    return 0;
}

void secAcctClean(SecAcctRecord* records, int count)
{
    // Stops at once for null, so the result of a failed secAcctGet() can be passed as well.
    for (int i = 0; records && i < count; i++)
        for (char* text : {records[i].name, records[i].role, records[i].description, records[i].password})
            free(text);
    free(records);
}

int secAcctADGet(const SecAcctRecord* record, uint8_t list[256], int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Reads the stored account; of the record only the name counts.
    const Account* account = findAccount(record->name);
    if (!account)
        return SEC_ACCT_UNKNOWN;
    *count = account->adminDomains.size();
    std::copy(account->adminDomains.begin(), account->adminDomains.end(), list);
    return 0;
}

int secAcctVFGet(const SecAcctRecord* record, uint8_t list[257], int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *count = 0;
    // Lists the fabrics from the record itself, not from the stored account, and leaves out the
    // entry of the chassis role.
    for (int fabric = 0; fabric < chassisRoleEntry; fabric++)
        if (record->vfRoles[fabric] != none)
            list[(*count)++] = fabric;
    // Ends the list but is not counted, which is why it has one place more than there are ids.
    // Roles in fabrics 1 and 128 give 1, 128, 255 and a count of 2.
    list[*count] = 255;
    return 0;
}

int secAcctIdGet(const SecAcctRecord* record)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Account* account = findAccount(record->name);
    return account ? account->userId : SEC_ACCT_UNKNOWN;
}

int is_rest_auth_token_present(const char* name)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Account* account = findAccount(name);
    return account && account->restToken;
}

int secIsAcctSysNameDefault(const char* name)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The names are string views, so this compares the text and not the pointers.
    return std::any_of(std::begin(systemAccounts), std::end(systemAccounts),
                       [&](const auto& account) { return account.name == name; });
}

void secChkDefaultPasswdbitmap(uint8_t* accounts)
{
    const Call call(__func__);
    *accounts = 0;
    for (const auto& [name, bit] : systemAccounts) {
        // data() ends with a null here because the names of the table are literals.
        const Account* account = findAccount(name.data());
        // The bits add up: default passwords for root and admin give 0x80 | 0x20 = 0xa0. With a
        // failing call the result stays 0.
        if (!call.fails && account && account->defaultPassword)
            *accounts |= bit;
    }
}

int secAcctAdd(const SecAcctRecord* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!isName(request->name))
        return SEC_ACCT_BAD_NAME;
    if (findAccount(request->name))
        return SEC_ACCT_EXISTS;
    Account account;
    account.userId = 1000 + model().part<Accounts>().accounts.size();
    account.password = request->password;
    account.homeFabric = 0;
    // Has to come before takeRequest(), which leaves entries alone when the role is unknown, and
    // those above 128 when one role is named.
    account.roles.fill(none);
    account.adminDomains = {0};
    takeRequest(account, *request);
    model().part<Accounts>().accounts[request->name] = account;
    return 0;
}

int secAcctChange(const SecAcctRecord* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    Account* account = findAccount(request->name);
    if (!account)
        return SEC_ACCT_UNKNOWN;
    // Works directly on the stored account, so there is nothing to put back.
    takeRequest(*account, *request);
    return 0;
}

int secAcctDelete(const char* name)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Comes first, so an unknown name leaves the files untouched, and the policies are published
    // from a model without the account.
    if (!model().part<Accounts>().accounts.erase(name))
        return SEC_ACCT_UNKNOWN;
    publishUserPolicies();
    unlink(path(std::string("/etc/ssh/authorized_keys/") + name).c_str());
    const auto allowedUser = path("/etc/ssh/allowed_user");
    // The file is removed only when its first word is this account; another user's entry stays.
    if (std::string user; std::ifstream(allowedUser) >> user && user == name)
        unlink(allowedUser.c_str());
    return 0;
}

void secAcctConvertRoleIDToGID(int32_t roles[256])
{
    const Call call(__func__);
    if (call.fails)
        return;
    std::map<int, int> groups;
    for (const auto& [name, role] : model().part<Accounts>().roles)
        groups[role.id] = role.gid;
    // Converts in place, and ids without a role, -1 included, become -1. It must run once per
    // array: a second run would take the group ids for role ids.
    for (int i = 0; i < 256; i++)
        roles[i] = groups.contains(roles[i]) ? groups[roles[i]] : none;
}

int secAcctGetGIDFromRole(const char* name)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Role* role = roleOf(name);
    return role ? role->gid : none;
}

char* secAcctGetRoleFromGID(int gid)
{
    const Call call(__func__);
    if (call.fails)
        return nullptr;
    const auto* found = findRole([&](const Role& role) { return role.gid == gid; });
    // A copy that the caller has to free.
    return found ? strdup(found->first.c_str()) : nullptr;
}

void secVFRoleMapStr(const int32_t roles[256], char* text, int size)
{
    const Call call(__func__);
    // Expects group ids in the array. Sorted by group id, so that is also the order of the roles
    // in the text.
    std::map<int, std::string> lists; // by group id
    for (int fabric = 1; fabric < fabricLimit && !call.fails; fabric++) {
        if (roles[fabric] == none)
            continue;
        const int first = fabric;
        // Moves the loop on to the last fabric of a run with the same role. Group 5 in fabrics 1,
        // 2, 3 and 7 collects " 1-3 7", which comes out as " admin: 1-3 7" if admin is the name of
        // that role.
        while (fabric + 1 < fabricLimit && roles[fabric + 1] == roles[first])
            fabric++;
        lists[roles[first]] += ' ' + std::to_string(first) + (fabric > first ? '-' + std::to_string(fabric) : "");
    }
    std::string map;
    for (const auto& [gid, fabrics] : lists) {
        const auto* role = findRole([&, gid = gid](const Role& each) { return each.gid == gid; });
        map += ' ' + (role ? role->first : "unknown") + ':' + fabrics;
    }
    snprintf(text, size, "%s", map.c_str());
}

int secAcctGetHomeAD(const uint8_t* fabrics, int count, int* home)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The lowest id becomes the home. An empty list has none, and min_element would give an end
    // pointer that must not be read.
    if (count == 0)
        return SEC_ACCT_HOME_NOT_LISTED;
    *home = *std::min_element(fabrics, fabrics + count);
    return 0;
}

int secAcctADListCheck(const uint8_t* fabrics, int count, int home)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return std::count(fabrics, fabrics + count, home) > 0 ? 0 : SEC_ACCT_HOME_NOT_LISTED;
}

int secAcctVFConvert(const char* text, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    int fabric = none;
    // The number has to reach up to the end of the text: "12" gives 12, "12a" gives -1. Empty and
    // overflowing text leave the initial -1. The range of fabric ids is not checked here.
    return *std::from_chars(text, text + strlen(text), fabric).ptr == '\0' ? fabric : none;
}

int secAcctGetVFList(uint8_t fabrics[256], int* count, const char* list, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *count = 0;
    std::istringstream items(list);
    for (std::string item; std::getline(items, item, ',');) {
        int first = 0, last = 0;
        // A single number leaves last at 0, and the maximum in the loop then makes it a range of
        // one: "5" adds 5, and "3-5" adds 3, 4 and 5.
        const int read = sscanf(item.c_str(), "%d-%d", &first, &last);
        for (int fabric = first; read > 0 && fabric <= std::max(first, last); fabric++) {
            if (fabric < 1 || fabric >= fabricLimit)
                return SEC_ACCT_BAD_FABRIC;
            // Keeps the ids distinct, so at most 128 are stored and the array is large enough.
            // "1-3,2" ends here, with the count at 3 and those ids already written.
            if (std::count(fabrics, fabrics + *count, fabric) > 0)
                return SEC_ACCT_FABRIC_TWICE;
            fabrics[(*count)++] = fabric;
        }
    }
    return 0;
}

int secModifyAccessDayTime(const char* name, int operation, char text[SEC_ACCESS_TIME_SIZE])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Account* account = findAccount(name);
    if (!account || operation != SEC_ACCESS_TIME_READ)
        return SEC_ACCT_UNKNOWN;
    snprintf(text, SEC_ACCESS_TIME_SIZE, "%d-%d", account->accessStart, account->accessEnd);
    return 0;
}

void acctExtractFileAccessTime(const char* text, SecAcctRecord* out)
{
    const Call call(__func__);
    // Reads the form that secModifyAccessDayTime() writes. Fields for which the text has no number
    // keep their value.
    sscanf(text, "%d-%d", &out->accessStart, &out->accessEnd);
}

int secAcctValidateVFRoles(const int32_t roles[256], int, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Expects group ids; -1 is fine, as it stands for no role.
    const bool isKnown = std::all_of(roles, roles + 256, [](int gid) { return gid == none || roleOfGroup(gid); });
    return isKnown ? 0 : SEC_ACCT_NO_SUCH_ROLE;
}

int secAcctGetFinalAddVFMap(const SecAcctRecord* stored, SecAcctRecord* request)
{
    const Call call(__func__);
    // Roles in the request win, and the stored ones fill the gaps. Both arrays have to hold group
    // ids, because takeRoles() reads the result as such; a record from secAcctGet() has to be
    // converted first.
    for (int fabric = 0; fabric < 256 && !call.fails; fabric++)
        if (request->vfRoles[fabric] == none)
            request->vfRoles[fabric] = stored->vfRoles[fabric];
    return call.code;
}

int secAcctGetFinalDelVFMap(SecAcctRecord* request, const uint8_t* fabrics, int count)
{
    const Call call(__func__);
    // Takes the roles out of the request; the account changes when the request is passed to
    // secAcctChange().
    for (int i = 0; i < count && !call.fails; i++)
        request->vfRoles[fabrics[i]] = none;
    return call.code;
}

int secAcctRuleCheck1(int operation, int, const SecAcctRecord* request, const char*)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    struct sigaction childEnds;
    // With null as the new action this only reads the present one.
    sigaction(SIGCHLD, nullptr, &childEnds);
    if (childEnds.sa_handler == SIG_IGN) // the exit code of a child process would be lost
        return SEC_ACCT_NOT_PERMITTED;
    const Account* account = findAccount(request->name);
    // After this, account can be null only when one is being created, and the conditions below do
    // not use it in that case.
    if (operation != SEC_ACCT_CREATE && !account)
        return SEC_ACCT_UNKNOWN;
    if (operation == SEC_ACCT_ADD_FABRICS && replacesRole(*account, *request) && secIsAcctSysNameDefault(request->name))
        return SEC_ACCT_OF_SYSTEM;
    // The roles are compared as text, so a change that repeats the present role is allowed for
    // system accounts.
    const bool losesRole = operation == SEC_ACCT_DELETE ||
                           (operation == SEC_ACCT_CHANGE && request->role && request->role != account->role);
    if (losesRole && secIsAcctSysNameDefault(request->name))
        return SEC_ACCT_OF_SYSTEM;
    // Roles given by fabric are not judged here; secAcctVFPermCheck() does that for each fabric.
    const bool givesRole = !request->vfMode && request->role;
    if (givesRole && !mayManage(roleOfCaller(), roleOf(request->role)))
        return SEC_ACCT_NOT_PERMITTED;
    return 0;
}

int secAcctADPermCheck(const char* name, const uint8_t*, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Account* account = findAccount(name);
    // For an unknown account there is no role to compare, so only the caller's own access decides.
    const Role* role = account ? roleOf(account->role.c_str()) : nullptr;
    return mayManage(roleOfCaller(), role) ? 0 : SEC_ACCT_NOT_PERMITTED;
}

int secAcctGetCurrUserVFMap(int32_t roles[256], const char* callerGroups)
{
    const Call call(__func__);
    // Comes before the failure is looked at, so the array is filled in either case.
    std::fill_n(roles, 256, none);
    std::istringstream groups(callerGroups);
    std::string group;
    // The position in the text is the fabric: "10:-1:12" gives 10 for fabric 0, none for 1 and 12
    // for 2. Fabrics after the end of the text keep -1.
    for (int fabric = 0; fabric < 256 && !call.fails && std::getline(groups, group, ':'); fabric++)
        roles[fabric] = atoi(group.c_str());
    return call.code;
}

int secAcctVFPermCheck(const SecAcctRecord* request, const int32_t callerRoles[256], const int32_t permissions[256])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Account* account = findAccount(request->name);
    for (int fabric = 0; fabric < 256; fabric++) {
        // The stored array has role ids, the two from the caller have group ids, hence the
        // different lookups.
        const Role* held = account ? roleOfId(account->roles[fabric]) : nullptr;
        const Role* given = roleOfGroup(request->vfRoles[fabric]);
        // Without permission in a fabric the caller counts as having no role there, and
        // mayManage() refuses that. A fabric where the account holds no role and gets none does
        // not matter.
        const Role* caller = permissions[fabric] ? roleOfGroup(callerRoles[fabric]) : nullptr;
        if ((held && !mayManage(caller, held)) || (given && !mayManage(caller, given)))
            return SEC_ACCT_NOT_PERMITTED;
    }
    return 0;
}
