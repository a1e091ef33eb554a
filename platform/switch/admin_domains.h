// Admin Domains, the roles of users in virtual fabrics, and their names.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "tarix/ad.h"
#include "tarix/security.h"

namespace mox {

constexpr int32_t physicalFabric = 255;  // its number among the Admin Domains
constexpr int32_t allAdminDomains = 256; // as the number of domains that a user has

bool isADCapable();         // Admin Domains can be used
bool isTrueADEnvironment(); // they are in use

int32_t getMyADId(); // of the current request
int32_t getMyADName(std::string& name);

// 0 with the name, or the platform's code.
int32_t getADNameFromBuf(int32_t adminDomain, std::string& name, AdSource);
int32_t getADName(int32_t adminDomain, std::string& name); // of the effective configuration
int32_t getDefinedADName(int32_t adminDomain, std::string& name);

// All domains: their names between commas, or their numbers, each followed by one. 0, or the
// platform's code.
int32_t getEffectiveADList(std::string& list, bool withPhysical);
int32_t getDefinedADList(std::string& list, bool withPhysical);
int32_t getDefinedADIDList(std::string& list, bool withPhysical);

// What a user may work on.
struct MOX_UserADInfo {
    int32_t homeAD = 0; // with virtual fabrics as the account holds it, even -1
    bool allADAccess = false;
    int32_t adCount = 0;
    std::array<uint8_t, 256> adIds{};
    std::string homeADName;
    std::string adNameList;
    std::string adIdList;
    int32_t vfCount = 0;
    std::array<uint8_t, 260> vfIds{}; // 255 ends the list
    std::string vfRoleList;           // one a fabric
};

// 0; -1 no user given, -2 unknown account, -3 its domains or fabrics cannot be read.
int32_t getUserADInfo(const char* user, MOX_UserADInfo&);

// Both "ALL" for 256 of them.
std::string getADIdList(std::span<const uint8_t> adminDomains);
std::string getADNameList(std::span<const uint8_t> adminDomains);

// The roles in those fabrics; turns the role ids of the account into group ids.
std::string getVFRoleList(SecAcctRecord&, std::span<const uint8_t> fabricIds);

std::string getRoleStr(int32_t roleId); // "unknown" for none

constexpr const char* current_setting()
{
    return "UNKNOWN";
}

} // namespace mox
