// Admin Domains and their names.
#pragma once

#include <cstdint>
#include <string>

#include "tarix/ad.h"
#include "tarix/security.h"

namespace mox {

constexpr int32_t physicalFabric = 255;  // the number that stands for it among the Admin Domains
constexpr int32_t allAdminDomains = 256; // the number of domains of a user that has all of them

bool isADCapable();         // whether Admin Domains can be used
bool isTrueADEnvironment(); // whether they are in use

int32_t getMyADId(); // the current request's

// These return the name and 0, or the platform's code.
int32_t getADNameFromBuf(int32_t adminDomain, std::string& name, AdSource);
int32_t getADName(int32_t adminDomain, std::string& name); // from the effective configuration

} // namespace mox
