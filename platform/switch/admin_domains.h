// Admin Domains and their names.
#pragma once

#include <cstdint>
#include <string>

#include "tarix/ad.h"
#include "tarix/security.h"

namespace mox {

constexpr int32_t physicalFabric = 255;  // its number among the Admin Domains
constexpr int32_t allAdminDomains = 256; // as the number of domains that a user has

bool isADCapable();         // Admin Domains can be used
bool isTrueADEnvironment(); // they are in use

int32_t getMyADId(); // of the current request

// 0 with the name, or the platform's code.
int32_t getADNameFromBuf(int32_t adminDomain, std::string& name, AdSource);
int32_t getADName(int32_t adminDomain, std::string& name); // of the effective configuration

} // namespace mox
