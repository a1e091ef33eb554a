// Accounts, passwords and secure mode.
#pragma once

#include <cstdint>

extern "C" {

// The password check runs in a child process: without a SIGCHLD disposition of its own the caller
// gets -1. -42 is a success with a password that has to be changed.
[[nodiscard]] int secPasswdAuth(const char* user, int userSize, const char* password, int passwordSize, int* role,
                                int* chassisRole, int* homeFabric, int* passwordAge);

// The decoded bytes, without a NUL; freed and wiped by sec_mem_free. NULL when the text is no Base64.
char* sec_mem_base64decode(const char* text, int* length);
void sec_mem_free(void*);
char* sec_base64Encode(const void* bytes, int size); // from malloc; NULL on failure

[[nodiscard]] int secIsFabricSecured(void);
[[nodiscard]] int secAmISecure(void);

// FIPS settings, such as "fips.simulate"; negative: not known.
[[nodiscard]] int secFipsGet(const char* setting);

// Not 0: the text cannot be a password.
[[nodiscard]] int isUnicode(const char* text);
// The encrypted form of a new password, for the caller to free. 0, or the password rules' code.
[[nodiscard]] int secEncryptedPasswdGet(const char* user, const char* operation, int, const char* password, int, int,
                                        char** encrypted);
char* secPwdErrMsg(int code, char* text, int size);

[[nodiscard]] int secValidateFingerprintFormat(const char* text); // of an SSH host key: 0 when well-formed

// An account as the account library gives and takes it. The texts that it gives come from malloc.
struct SecAcctRecord {
    char* name;
    char* role;
    char* description;
    char* password;  // encrypted
    int32_t enabled; // this and the next four: -1 in a change leaves them alone, as NULL does the texts
    int32_t passwordChangeEnforced;
    int32_t locked;
    int32_t home;         // home fabric, or home Admin Domain without virtual fabrics; -1: none
    int32_t vfRoles[256]; // role in each fabric, -1: none; entry 255 is the chassis role
    int32_t vfMode;       // of requests: whether virtual fabrics are on
    int32_t accessStart;  // minutes of the day; 0 in both: at any time
    int32_t accessEnd;
};

enum SecAcctCode : int32_t {
    SEC_ACCT_UNKNOWN = -1,
    SEC_ACCT_NO_SUCH_ROLE = -2,
    SEC_ACCT_BAD_NAME = -3,
    SEC_ACCT_EXISTS = -4,
    SEC_ACCT_DONE = -10, // of secAcctChange: a success as well
    SEC_ACCT_OF_SYSTEM = -16,
    SEC_ACCT_HOME_NOT_LISTED = -25,
    SEC_ACCT_BAD_FABRIC_LIST = -27,
    SEC_ACCT_BAD_FABRIC = -28,
    SEC_ACCT_NO_FABRIC_LEFT = -30,
    SEC_ACCT_NOT_PERMITTED = -33,
    SEC_ACCT_ROLE_NOT_HELD = -38,
    SEC_ACCT_NO_SUCH_CHASSIS_ROLE = -41,
    SEC_ACCT_FABRIC_TWICE = -49,
};
const char* secAcctErrMsgMap(int code, int vfMode);

// The roles in the record are role ids. count may be NULL.
[[nodiscard]] int secAcctGet(const char* name, SecAcctRecord** out, int* count, int vfMode);
[[nodiscard]] int secAcctGet2(const char* name, SecAcctRecord** out, int* count, int enumerates,
                              int vfMode); // NULL: all accounts
void secAcctClean(SecAcctRecord*, int count);
[[nodiscard]] int secAcctADGet(const SecAcctRecord*, uint8_t list[256], int* count); // 256: all
[[nodiscard]] int secAcctVFGet(const SecAcctRecord*, uint8_t list[257], int* count); // 255 ends the list
[[nodiscard]] int secAcctIdGet(const SecAcctRecord*);
[[nodiscard]] int is_rest_auth_token_present(const char* name);
[[nodiscard]] int secIsAcctSysNameDefault(const char* name);
void secChkDefaultPasswdbitmap(uint8_t* accounts); // 0x80 root, 0x20 admin, 0x10 user, 0x01 maintenance

// An account's access times: as the library's file has them, and from there into a record.
enum { SEC_ACCESS_TIME_READ = -3, SEC_ACCESS_TIME_SIZE = 10 };
[[nodiscard]] int secModifyAccessDayTime(const char* name, int operation, char text[SEC_ACCESS_TIME_SIZE]);
void acctExtractFileAccessTime(const char* text, SecAcctRecord* out);

// In records that go to the library the roles are group ids.
[[nodiscard]] int secAcctAdd(const SecAcctRecord*);
[[nodiscard]] int secAcctChange(const SecAcctRecord*); // with virtual fabrics all roles, in any case the access times
[[nodiscard]] int secAcctDelete(const char* name);

void secAcctConvertRoleIDToGID(int32_t roles[256]);                   // once: group ids are no role ids
[[nodiscard]] int secAcctGetGIDFromRole(const char* role);            // 0 or negative: no role that can be given
char* secAcctGetRoleFromGID(int gid);                                 // the caller frees it; NULL: no such role
void secVFRoleMapStr(const int32_t roles[256], char* text, int size); // " admin: 1-5 7 user: 20"
[[nodiscard]] int secAcctGetHomeAD(const uint8_t* fabrics, int count, int* home); // the home fabric that a list implies
[[nodiscard]] int secAcctADListCheck(const uint8_t* fabrics, int count,
                                     int home);                   // 0: the home is among them; of Admin Domains too
[[nodiscard]] int secAcctVFConvert(const char* text, int vfMode); // the fabric id; negative: no number
[[nodiscard]] int secAcctGetVFList(uint8_t fabrics[256], int* count, const char* list, int vfMode); // "1,3-5"
[[nodiscard]] int secAcctValidateVFRoles(const int32_t roles[256], int, int);
// Into the request: the roles of the stored account beside its own; its roles without those in the fabrics.
[[nodiscard]] int secAcctGetFinalAddVFMap(const SecAcctRecord* stored, SecAcctRecord* request);
[[nodiscard]] int secAcctGetFinalDelVFMap(SecAcctRecord* request, const uint8_t* fabrics, int count);

// Whether a change is allowed: 0, or the reason why not.
enum SecAcctOperation : int32_t {
    SEC_ACCT_CREATE = 1,
    SEC_ACCT_DELETE = 2,
    SEC_ACCT_CHANGE = 3,
    SEC_ACCT_ADD_FABRICS = 5,
    SEC_ACCT_WITHDRAW_FABRICS = 6,
};
// Asks a child process, like secPasswdAuth.
[[nodiscard]] int secAcctRuleCheck1(int operation, int, const SecAcctRecord* request, const char* caller);
[[nodiscard]] int secAcctADPermCheck(const char* name, const uint8_t* adminDomains,
                                     int count); // without virtual fabrics
// With them: the caller's roles by fabric come from a text "602:602:...", the permissions say in which fabrics
// they allow this kind of change.
[[nodiscard]] int secAcctGetCurrUserVFMap(int32_t roles[256], const char* callerGroups);
[[nodiscard]] int secAcctVFPermCheck(const SecAcctRecord* request, const int32_t callerRoles[256],
                                     const int32_t permissions[256]);

} // extern "C"
