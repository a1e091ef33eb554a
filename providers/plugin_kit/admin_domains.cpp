#include <mox/plugin_kit/admin_domains.h>

#include <pwd.h>
#include <unistd.h>

#include <vector>

#include "platform/guards.h"
#include "platform/switch/admin_domains.h"
#include "providers/identity/local_account.h"
#include "providers/plugin_kit/results.h"
#include "tarix/ls.h"

using namespace mox;
using namespace mox::plugin_kit;

namespace {

using Numbers = std::span<const uint8_t>;

constexpr int32_t longestName = 63;
constexpr uint8_t endOfFabrics = 255;

int32_t copyName(int32_t adminDomain, AdSource source, char* out, int32_t size)
{
    if (!out || size < longestName)
        return -1;
    return guardedWith(-1, [&] {
        std::string name;
        if (const int32_t status = getADNameFromBuf(adminDomain, name, source); status != 0)
            return status;
        return copyText(out, size, name) ? 0 : -1;
    });
}

// The name of an Admin Domain to which nobody has given one.
std::string numberedName(int32_t adminDomain)
{
    return "AD" + std::to_string(adminDomain);
}

// The name in the first of these configurations that has one, else "AD" and the number.
std::string nameOrNumber(int32_t adminDomain, std::initializer_list<AdSource> sources)
{
    for (const AdSource source : sources)
        if (std::string name; getADNameFromBuf(adminDomain, name, source) == 0)
            return name;
    return numberedName(adminDomain);
}

void addToList(std::string& list, std::string_view item)
{
    if (!list.empty())
        list += ',';
    list += item;
}

std::string namesOf(Numbers domains, std::initializer_list<AdSource> sources)
{
    std::string list;
    for (const int32_t domain : domains)
        addToList(list, nameOrNumber(domain, sources));
    return list;
}

std::string numbersOf(Numbers domains)
{
    std::string list;
    for (const int32_t domain : domains)
        list += std::to_string(domain) + ',';
    return list;
}

// The platform lists all domains only to callers in the physical fabric.
int32_t readDomains(AdSource source, std::vector<uint8_t>& domains)
{
    const AdminDomainGuard wholeFabric(physicalFabric);
    uint8_t record[257]{};
    const int status = adGetAdList(record, source);
    if (status == 0)
        domains.assign(record + 1, record + 1 + record[0]);
    return status;
}

enum class Form { Names, Numbers };

int32_t listDomains(char** list, AdSource source, bool withPhysical, Form form)
{
    if (!list)
        return -1;
    *list = nullptr;
    return guardedWith(-1, [&] {
        std::vector<uint8_t> domains;
        if (const int32_t status = readDomains(source, domains); domains.empty())
            return status;
        if (withPhysical)
            domains.push_back(physicalFabric);
        *list = handOut(form == Form::Names ? namesOf(domains, {source}) : numbersOf(domains)).release();
        return 0;
    });
}

std::string grantedNames(Numbers domains)
{
    return domains.size() == allAdminDomains ? "ALL" : namesOf(domains, {AD_EFFECTIVE, AD_DEFINED});
}

Allocated<char> groupName(int32_t groupId)
{
    return Allocated<char>(secAcctGetRoleFromGID(groupId));
}

std::string rolesIn(SecAcctRecord& account, Numbers fabricIds)
{
    secAcctConvertRoleIDToGID(account.vfRoles);
    std::string list;
    for (const uint8_t fabricId : fabricIds) {
        if (fabricId == endOfFabrics)
            break;
        const auto name = groupName(account.vfRoles[fabricId]);
        addToList(list, name ? name.get() : "unknown");
    }
    return list;
}

void findHome(const SecAcctRecord& account, Numbers domains, bool virtualFabrics, MOX_UserADInfo& info)
{
    info.homeAD = account.home;
    if (account.home != -1) {
        copyText(info.homeADName, nameOrNumber(account.home, {AD_EFFECTIVE, AD_DEFINED}));
        return;
    }
    const auto first = std::find_if(domains.begin(), domains.end(), [](uint8_t domain) { return domain != 0; });
    const int32_t home = first == domains.end() ? 0 : *first;
    copyText(info.homeADName, numberedName(home));
    if (!virtualFabrics)
        info.homeAD = home;
}

struct RoleName {
    int32_t id;
    const char* name;
};
constexpr RoleName roleNames[] = {
    {0, "root"},
    {1, "factory"},
    {2, "admin"},
    {3, "user"},
    {99, "non-FCS Admin"},
    {604, "switchadmin"},
    {605, "operator"},
    {606, "zoneadmin"},
    {607, "fabricadmin"},
    {608, "basicswitchadmin"},
    {609, "securityadmin"},
};

} // namespace

int32_t getADName(int32_t adminDomain, char* name, int32_t size)
{
    return copyName(adminDomain, AD_EFFECTIVE, name, size);
}

int32_t getMyADName(char* name, int32_t size)
{
    return getADName(getMyADId(), name, size);
}

int32_t getDefinedADName(int32_t adminDomain, char* name, int32_t size)
{
    return copyName(adminDomain, AD_DEFINED, name, size);
}

int32_t getEffectiveADList(char** list, int32_t withPhysical)
{
    return listDomains(list, AD_EFFECTIVE, withPhysical, Form::Names);
}

int32_t getDefinedADList(char** list, int32_t withPhysical)
{
    return listDomains(list, AD_DEFINED, withPhysical, Form::Names);
}

int32_t getDefinedADIDList(char** list, int32_t withPhysical)
{
    return listDomains(list, AD_DEFINED, withPhysical, Form::Numbers);
}

int32_t getUserADInfo(const char* user, MOX_UserADInfo* info)
{
    enum : int32_t { NO_USER = -1, UNKNOWN_ACCOUNT = -2, UNREADABLE = -3, NO_MEMORY = -4 };
    constexpr int32_t lastBuiltInUser = 2;
    if (!user || !info)
        return NO_USER;
    *info = {};
    info->vfIds[0] = endOfFabrics;
    const bool virtualFabrics = VF_ENABLED();
    SecAcctRecord* record = nullptr;
    const auto read = [&] { return secAcctGet(user, &record, nullptr, virtualFabrics); };
    if (guardedWith(-1, [&] { return withCaller(read); }) != 0 || !record)
        return UNKNOWN_ACCOUNT;
    const AccountPtr account(record);

    if (secAcctADGet(account.get(), info->adIds, &info->adCount) != 0 ||
        (virtualFabrics && secAcctVFGet(account.get(), info->vfIds, &info->vfCount) != 0))
        return UNREADABLE;
    const auto domains = filledPart(info->adIds, info->adCount);
    const auto fabrics = filledPart(info->vfIds, info->vfCount);
    info->adCount = static_cast<int32_t>(domains.size());
    info->vfCount = static_cast<int32_t>(fabrics.size());
    if (info->adCount == allAdminDomains) {
        const int userId = secAcctIdGet(account.get());
        info->allADAccess = userId >= 0 && userId <= lastBuiltInUser;
    }
    return guardedWith<int32_t>(NO_MEMORY, [&] {
        findHome(*account, domains, virtualFabrics, *info);
        auto names = handOut(grantedNames(domains));
        if (virtualFabrics)
            info->vfRoleList = handOut(rolesIn(*account, fabrics)).release();
        info->adNameList = names.release();
        return 0;
    });
}

int32_t getADIdList(MOX_UserADInfo* info)
{
    if (!info)
        return -1;
    return guardedWith(-1, [&] {
        const auto domains = filledPart(info->adIds, info->adCount);
        info->adIdList = handOut(domains.size() == allAdminDomains ? "ALL" : numbersOf(domains)).release();
        return 0;
    });
}

int32_t getADNameList(int32_t count, const uint8_t adminDomains[], char** list)
{
    if (count < 0 || !adminDomains || !list)
        return -1;
    return guardedWith(-1, [&] {
        *list = handOut(grantedNames(Numbers(adminDomains, count))).release();
        return 0;
    });
}

int32_t getVFRoleList(SecAcctRecord* account, int32_t count, const uint8_t fabricIds[], char** list)
{
    if (!account || count < 0 || !fabricIds || !list)
        return -1;
    return guardedWith(-1, [&] {
        *list = handOut(rolesIn(*account, Numbers(fabricIds, count))).release();
        return 0;
    });
}

void getRoleStr(int32_t roleId, char name[64])
{
    const auto row = std::ranges::find(roleNames, roleId, &RoleName::id);
    if (row != std::end(roleNames))
        return tell(name, longestName + 1, row->name);
    const auto group = groupName(roleId);
    tell(name, longestName + 1, group ? group.get() : "unknown");
}

int32_t mox_is_root_user()
{
    constexpr std::string_view root = "root";
    if (const char* login = getenv("SWLOGNAME"))
        return login == root;
    char texts[1024];
    passwd entry{};
    passwd* account = nullptr;
    return getpwuid_r(geteuid(), &entry, texts, sizeof texts, &account) == 0 && account && account->pw_name == root;
}

const char* current_setting()
{
    return "UNKNOWN";
}
