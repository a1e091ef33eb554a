#include "platform/switch/admin_domains.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string_view>

#include "platform/guards.h"
#include "tarix/geps.h"
#include "tarix/ls.h"

namespace mox {
namespace {

constexpr uint8_t endOfFabrics = 255;

struct AccountDeleter {
    void operator()(SecAcctRecord* account) const { secAcctClean(account, 1); }
};
using Account = std::unique_ptr<SecAcctRecord, AccountDeleter>;

// For an Admin Domain that has no name.
std::string numberedName(int32_t adminDomain)
{
    return "AD" + std::to_string(adminDomain);
}

// Of the effective configuration, else of the defined one.
std::string nameOrNumber(int32_t adminDomain)
{
    std::string name;
    if (getADName(adminDomain, name) == 0 || getDefinedADName(adminDomain, name) == 0)
        return name;
    return numberedName(adminDomain);
}

void addToList(std::string& list, std::string_view item)
{
    if (!list.empty())
        list += ',';
    list += item;
}

// The platform shows all domains only to requests of the physical fabric.
int32_t readDomains(AdSource source, bool withPhysical, std::vector<uint8_t>& domains)
{
    const AdminDomainGuard wholeFabric(physicalFabric);
    uint8_t record[257]{};
    if (const int status = adGetAdList(record, source); status != 0)
        return status;
    domains.assign(record + 1, record + 1 + record[0]);
    if (withPhysical && !domains.empty())
        domains.push_back(physicalFabric);
    return 0;
}

int32_t listNames(std::string& list, AdSource source, bool withPhysical)
{
    list.clear();
    std::vector<uint8_t> domains;
    const int32_t status = readDomains(source, withPhysical, domains);
    for (const int32_t domain : domains) {
        std::string name;
        addToList(list, getADNameFromBuf(domain, name, source) == 0 ? name : numberedName(domain));
    }
    return status;
}

std::string numbersOf(std::span<const uint8_t> domains)
{
    std::string list;
    for (const int32_t domain : domains)
        list += std::to_string(domain) + ',';
    return list;
}

std::optional<std::string> groupName(int32_t groupId)
{
    const std::unique_ptr<char, void (*)(void*)> name(secAcctGetRoleFromGID(groupId), free);
    return name ? std::optional<std::string>(name.get()) : std::nullopt;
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

bool isADCapable()
{
    return secIsFabricSecured() == 0;
}

bool isTrueADEnvironment()
{
    const AdminDomainGuard wholeFabric(physicalFabric);
    return isADCapable() && adFeatureActive() > 0;
}

int32_t getMyADId()
{
    return geps_ad_code();
}

int32_t getMyADName(std::string& name)
{
    return getADName(getMyADId(), name);
}

int32_t getADNameFromBuf(int32_t adminDomain, std::string& name, AdSource source)
{
    if (adminDomain == physicalFabric) {
        name = "Physical Fabric";
        return 0;
    }
    char text[64]{};
    const int status = adGetNameFromNum(adminDomain & 0xff, source, text);
    if (status == 0)
        name = text;
    return status;
}

int32_t getADName(int32_t adminDomain, std::string& name)
{
    return getADNameFromBuf(adminDomain, name, AD_EFFECTIVE);
}

int32_t getDefinedADName(int32_t adminDomain, std::string& name)
{
    return getADNameFromBuf(adminDomain, name, AD_DEFINED);
}

int32_t getEffectiveADList(std::string& list, bool withPhysical)
{
    return listNames(list, AD_EFFECTIVE, withPhysical);
}

int32_t getDefinedADList(std::string& list, bool withPhysical)
{
    return listNames(list, AD_DEFINED, withPhysical);
}

int32_t getDefinedADIDList(std::string& list, bool withPhysical)
{
    std::vector<uint8_t> domains;
    const int32_t status = readDomains(AD_DEFINED, withPhysical, domains);
    list = numbersOf(domains);
    return status;
}

std::string getADIdList(std::span<const uint8_t> domains)
{
    return domains.size() == allAdminDomains ? "ALL" : numbersOf(domains);
}

std::string getADNameList(std::span<const uint8_t> domains)
{
    if (domains.size() == allAdminDomains)
        return "ALL";
    std::string list;
    for (const int32_t domain : domains)
        addToList(list, nameOrNumber(domain));
    return list;
}

std::string getVFRoleList(SecAcctRecord& account, std::span<const uint8_t> fabricIds)
{
    secAcctConvertRoleIDToGID(account.vfRoles);
    std::string list;
    for (const uint8_t fabricId : fabricIds) {
        if (fabricId == endOfFabrics)
            break;
        addToList(list, groupName(account.vfRoles[fabricId]).value_or("unknown"));
    }
    return list;
}

int32_t getUserADInfo(const char* user, MOX_UserADInfo& info)
{
    constexpr int32_t lastBuiltInUser = 2;
    info = {};
    if (!user)
        return -1;
    const bool virtualFabrics = VF_ENABLED();
    SecAcctRecord* record = nullptr;
    if (secAcctGet(user, &record, nullptr, virtualFabrics) != 0 || !record)
        return -2;
    const Account account(record);

    if (secAcctADGet(account.get(), info.adIds.data(), &info.adCount) != 0)
        return -3;
    info.adCount = std::clamp(info.adCount, 0, allAdminDomains);
    const std::span domains(info.adIds.data(), info.adCount);
    info.homeAD = account->home;
    if (account->home == -1) {
        const auto first = std::find_if(domains.begin(), domains.end(), [](uint8_t domain) { return domain != 0; });
        const int32_t home = first == domains.end() ? 0 : *first;
        info.homeADName = numberedName(home);
        if (!virtualFabrics)
            info.homeAD = home;
    } else {
        info.homeADName = nameOrNumber(account->home);
    }
    info.allADAccess = info.adCount == allAdminDomains && secAcctIdGet(account.get()) <= lastBuiltInUser;
    info.adNameList = getADNameList(domains);
    info.adIdList = getADIdList(domains);
    if (!virtualFabrics)
        return 0;

    if (secAcctVFGet(account.get(), info.vfIds.data(), &info.vfCount) != 0)
        return -3;
    info.vfCount = std::clamp<int32_t>(info.vfCount, 0, info.vfIds.size());
    info.vfRoleList = getVFRoleList(*account, {info.vfIds.data(), static_cast<size_t>(info.vfCount)});
    return 0;
}

std::string getRoleStr(int32_t roleId)
{
    const auto row = std::find_if(std::begin(roleNames), std::end(roleNames),
                                  [&](const RoleName& role) { return role.id == roleId; });
    return row != std::end(roleNames) ? row->name : groupName(roleId).value_or("unknown").substr(0, 63);
}

} // namespace mox
