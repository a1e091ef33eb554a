// Admin Domains, and the domains and fabrics that a user may manage.
#pragma once

#include <cstdint>

struct SecAcctRecord; // of the switch OS

#pragma GCC visibility push(default)
extern "C" {

// `name` must have room for 63 characters and a NUL. Returns 0, -1 when it is too small, or an error code of the
// platform.
int32_t getMyADName(char* name, int32_t size); // of the current request
int32_t getADName(int32_t adminDomain, char* name, int32_t size);
int32_t getDefinedADName(int32_t adminDomain, char* name, int32_t size);

// Lists of all domains, for the caller to free: names separated by commas, or numbers with a comma after each. NULL
// when there are no domains. Returns 0, or an error code of the platform.
int32_t getEffectiveADList(char** list, int32_t withPhysical);
int32_t getDefinedADList(char** list, int32_t withPhysical);
int32_t getDefinedADIDList(char** list, int32_t withPhysical);

struct MOX_UserADInfo {
    int32_t homeAD; // with virtual fabrics, the value stored in the account, which can be -1
    int32_t allADAccess;
    int32_t adCount; // 256: all
    uint8_t adIds[256];
    char homeADName[64];
    char* adNameList;
    char* adIdList;
    int32_t vfCount;
    uint8_t vfIds[260]; // 255 ends the list
    char* vfRoleList;   // one role for each fabric
};

// Fills everything but adIdList. -1: no user given, -2: unknown account, -3: its domains or fabrics cannot be read,
// -4: memory is short. After a failure there is nothing to free.
int32_t getUserADInfo(const char* user, MOX_UserADInfo*);

// Both give "ALL" for 256 domains.
int32_t getADIdList(MOX_UserADInfo*); // fills adIdList
int32_t getADNameList(int32_t count, const uint8_t adminDomains[], char** list);

// Lists the user's role in each of the given fabrics. Changes the record: its role ids are replaced by group ids.
int32_t getVFRoleList(SecAcctRecord*, int32_t count, const uint8_t fabricIds[], char** list);

void getRoleStr(int32_t groupId, char name[64]); // the role of a group, such as 604; "unknown" for none
int32_t mox_is_root_user(void);                  // goes by the login name, or without one by the effective user id
const char* current_setting(void);               // always "UNKNOWN"

} // extern "C"
#pragma GCC visibility pop
