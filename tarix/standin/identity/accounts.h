// Accounts, roles and their rights.
#pragma once

#include <array>
#include <cstdint>
#include <ctime>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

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
    // By management class, or by RBAC class (rbac_classes.h) in a role that an administrator has defined.
    std::map<std::string, Access, ClassNameOrder> classes;

    Access accessTo(const std::string& managementClass) const;
};

// Whether a caller may manage accounts with this role. Those with one of the three highest roles can only be managed by
// callers with the same role or a higher one.
bool mayManage(const Role* caller, const Role* role);

// The ageing of a password, in days or as SEC_PWD_NOT_SET.
struct PasswordAges {
    int32_t least;
    int32_t most;
    int32_t warning;
};

constexpr int chassisRoleEntry = 255; // in Account::roles

struct Account {
    int userId;
    std::string role;
    std::string description;
    std::string password; // encrypted
    bool defaultPassword = false;
    bool enabled = true;
    bool changeEnforced = false;
    bool locked = false;
    int homeFabric = 128;             // 0: none is set
    std::array<int32_t, 256> roles{}; // role id by fabric id, -1 for none
    std::set<int> adminDomains;
    int accessStart = 0; // minutes of the day; 0 in both: at any time
    int accessEnd = 0;
    bool restToken = false;
    std::vector<std::string> formerPasswords; // encrypted, the latest first
    std::optional<PasswordAges> ages;         // its own policy
    time_t passwordSetAt = time(nullptr);
    int failedLogins = 0;   // in a row
    time_t lockedUntil = 0; // 0: a lock stays until an administrator lifts it

    void setPassword(const std::string&);
    bool hasPassword(const std::string&) const;
    bool mustChangePassword() const;
    bool logIn(const std::string& password); // failures count towards the lock-out
    int home() const;                        // the home fabric, as virtual fabrics are on or off
};

// Part of the model.
struct Accounts {
    std::map<std::string, Account> accounts;
    std::map<std::string, Role> roles;
    std::set<std::string, ClassNameOrder> chassisClasses;   // served in the chassis context
    std::set<std::string, ClassNameOrder> changedOnChassis; // changes need the chassis role, too
    std::map<std::string, int> fips;                        // settings, such as "fips.simulate"
    bool secureFabric = false;
};

Account* findAccount(const char* name); // NULL for none

} // namespace tarix
