// Admin Domains, and what a user may work on.
#pragma once

#include <cstdint>

struct SecAcctRecord; // of the switch OS

#pragma GCC visibility push(default)
extern "C" {

// Names need room for 63 characters. The result is 0, -1 for less room, or the platform's code.
int32_t getMyADName(char* name, int32_t size); // of the current request
int32_t getADName(int32_t adminDomain, char* name, int32_t size);
int32_t getDefinedADName(int32_t adminDomain, char* name, int32_t size);

// All domains: their names between commas, or their numbers, each followed by one; NULL when there are
// none. The result is 0, or the platform's code.
int32_t getEffectiveADList(char** list, int32_t withPhysical);
int32_t getDefinedADList(char** list, int32_t withPhysical);
int32_t getDefinedADIDList(char** list, int32_t withPhysical);

struct MOX_UserADInfo {
    int32_t homeAD; // with virtual fabrics as the account holds it, even -1
    int32_t allADAccess;
    int32_t adCount; // 256: all
    uint8_t adIds[256];
    char homeADName[64];
    char* adNameList;
    char* adIdList;
    int32_t vfCount;
    uint8_t vfIds[260]; // 255 ends the list
    char* vfRoleList;   // a role a fabric
};

// All of it but adIdList. -1: no user given, -2: unknown account, -3: its domains or fabrics cannot be read,
// -4: no memory. After a failure there is nothing to free.
int32_t getUserADInfo(const char* user, MOX_UserADInfo*);

// Both "ALL" for 256 domains.
int32_t getADIdList(MOX_UserADInfo*); // fills adIdList
int32_t getADNameList(int32_t count, const uint8_t adminDomains[], char** list);

// The roles in those fabrics. The role ids of the account become group ids.
int32_t getVFRoleList(SecAcctRecord*, int32_t count, const uint8_t fabricIds[], char** list);

void getRoleStr(int32_t roleId, char name[64]); // "unknown" for none
int32_t mox_is_root_user(void);                 // by the login name, or else by the effective user id
const char* current_setting(void);              // a constant: "UNKNOWN"

} // extern "C"
#pragma GCC visibility pop
