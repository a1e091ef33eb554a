// Accounts, roles and their rights.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>

#include <strings.h>

#include "tarix/standin/rights.h"

namespace tarix {

// Class names compare without regard to case.
struct ClassNameOrder {
    bool operator()(const std::string& a, const std::string& b) const { return strcasecmp(a.c_str(), b.c_str()) < 0; }
};

struct Role {
    int id;
    int gid;
    std::string description;
    bool systemDefined = true;
    Access access = Access::Modify; // to classes that are not listed
    std::map<std::string, Access, ClassNameOrder> classes;
};

struct Account {
    int userId;
    std::string role;
    std::string description;
    std::string password; // encrypted
    bool defaultPassword = false;
    bool enabled = true;
    bool changeEnforced = false;
    bool locked = false;
    int homeFabric = 128;
    std::array<int32_t, 256> roles{}; // role id by fabric id, -1 for none; entry 255 is the chassis role
    std::set<int> adminDomains;
    int accessStart = 0; // minutes of the day; 0 in both: at any time
    int accessEnd = 0;
    bool restToken = false;

    void setPassword(const std::string&);
    bool hasPassword(const std::string&) const;
};

// Part of the model.
struct Accounts {
    std::map<std::string, Account> accounts;
    std::map<std::string, Role> roles;
    std::set<std::string, ClassNameOrder> chassisClasses; // served in the chassis context
    size_t shortestPassword = 8;
    std::map<std::string, int> fips; // settings, such as "fips.simulate"
    bool secureFabric = false;
};

} // namespace tarix
