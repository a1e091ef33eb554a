// Accounts, passwords and secure mode.
#pragma once

#include <cstdint>

extern "C" {

// Checks a password. This runs a child process, so SIGCHLD must have its default disposition; otherwise the result is
// -1. A result of -42 means that the password is right but has to be changed.
[[nodiscard]] int secPasswdAuth(const char* user, int userSize, const char* password, int passwordSize, int* role,
                                int* chassisRole, int* homeFabric, int* passwordAge);

// Decodes Base64. The result has no NUL; release it with sec_mem_free, which also erases it. NULL for an invalid text.
char* sec_mem_base64decode(const char* text, int* length);
void sec_mem_free(void*);
char* sec_base64Encode(const void* bytes, int size); // from malloc; NULL on failure

[[nodiscard]] int secIsFabricSecured(void);
[[nodiscard]] int secAmISecure(void);

// Reads a FIPS setting, such as "fips.simulate". Negative when it is not known.
[[nodiscard]] int secFipsGet(const char* setting);

// Not 0: the text has characters that a password must not have.
[[nodiscard]] int isUnicode(const char* text);
// The encrypted form of a new password, for the caller to free. 0, or the password rules' code.
[[nodiscard]] int secEncryptedPasswdGet(const char* user, const char* operation, int, const char* password, int, int,
                                        char** encrypted);
char* secPwdErrMsg(int code, char* text, int size);

[[nodiscard]] int secValidateFingerprintFormat(const char* text); // of an SSH host key: 0 when well-formed

// An account. secAcctClean frees the texts of records from the library.
struct SecAcctRecord {
    char* name;
    char* role;
    char* description;
    char* password;  // encrypted
    int32_t enabled; // in a change, -1 leaves this, the next two fields and `home` as they are, and NULL a text
    int32_t passwordChangeEnforced;
    int32_t locked;
    uint8_t reserved28[124];
    int32_t home;         // home fabric, or home Admin Domain without virtual fabrics; -1: none
    int32_t vfRoles[256]; // role in each fabric, -1: none; entry 255 is the chassis role
    int32_t vfMode;       // in requests: 1 with virtual fabrics
    int32_t accessStart;  // minutes of the day; 0 in both: at any time
    int32_t accessEnd;
};

enum SecAcctCode : int32_t {
    SEC_ACCT_UNKNOWN = -1,
    SEC_ACCT_NO_SUCH_ROLE = -2,
    SEC_ACCT_BAD_NAME = -3,
    SEC_ACCT_EXISTS = -4,
    SEC_ACCT_DONE = -10, // also a success of secAcctChange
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

// Reads one account, or with NULL all of them.
[[nodiscard]] int secAcctGet2(const char* name, SecAcctRecord** out, int* count, int enumerates, int vfMode);

void secAcctClean(SecAcctRecord*, int count);
[[nodiscard]] int secAcctADGet(const SecAcctRecord*, uint8_t list[256], int* count); // 256: all
[[nodiscard]] int secAcctVFGet(const SecAcctRecord*, uint8_t list[257], int* count); // 255 ends the list
[[nodiscard]] int secAcctIdGet(const SecAcctRecord*);
[[nodiscard]] int is_rest_auth_token_present(const char* name);
[[nodiscard]] int secIsAcctSysNameDefault(const char* name);
void secChkDefaultPasswdbitmap(uint8_t* accounts); // 0x80 root, 0x20 admin, 0x10 user, 0x01 maintenance

// The access times of an account. The first function reads them as a text, the second converts the text into a record.
enum { SEC_ACCESS_TIME_READ = -3, SEC_ACCESS_TIME_SIZE = 10 };
[[nodiscard]] int secModifyAccessDayTime(const char* name, int operation, char text[SEC_ACCESS_TIME_SIZE]);
void acctExtractFileAccessTime(const char* text, SecAcctRecord* out);

// In the records that these functions take, roles are group ids.
[[nodiscard]] int secAcctAdd(const SecAcctRecord*);

// Always sets the access times, and with virtual fabrics all roles.
[[nodiscard]] int secAcctChange(const SecAcctRecord*);

[[nodiscard]] int secAcctDelete(const char* name);

void secAcctConvertRoleIDToGID(int32_t roles[256]);                   // call it only once for a record
[[nodiscard]] int secAcctGetGIDFromRole(const char* role);            // 0 or negative: no assignable role
char* secAcctGetRoleFromGID(int gid);                                 // the caller frees it; NULL: no such role
void secVFRoleMapStr(const int32_t roles[256], char* text, int size); // " admin: 1-5 7 user: 20"

// Chooses the home fabric for a list of fabrics.
[[nodiscard]] int secAcctGetHomeAD(const uint8_t* fabrics, int count, int* home);

// 0: the list contains the home; also for Admin Domains.
[[nodiscard]] int secAcctADListCheck(const uint8_t* fabrics, int count, int home);

[[nodiscard]] int secAcctVFConvert(const char* text, int vfMode); // the fabric id; negative: no number
[[nodiscard]] int secAcctGetVFList(uint8_t fabrics[256], int* count, const char* list, int vfMode); // "1,3-5"
[[nodiscard]] int secAcctValidateVFRoles(const int32_t roles[256], int, int);
// The first adds the roles of the stored account to those of the request. The second removes the roles in the given
// fabrics from the request.
[[nodiscard]] int secAcctGetFinalAddVFMap(const SecAcctRecord* stored, SecAcctRecord* request);
[[nodiscard]] int secAcctGetFinalDelVFMap(SecAcctRecord* request, const uint8_t* fabrics, int count);

// Checks of changes. 0 when the change is allowed, else a SecAcctCode.
enum SecAcctOperation : int32_t {
    SEC_ACCT_CREATE = 1,
    SEC_ACCT_DELETE = 2,
    SEC_ACCT_CHANGE = 3,
    SEC_ACCT_ADD_FABRICS = 5,
    SEC_ACCT_WITHDRAW_FABRICS = 6,
};
// Runs a child process, like secPasswdAuth.
[[nodiscard]] int secAcctRuleCheck1(int operation, int, const SecAcctRecord* request, const char* caller);

// For a switch without virtual fabrics.
[[nodiscard]] int secAcctADPermCheck(const char* name, const uint8_t* adminDomains, int count);

// With virtual fabrics. The first function reads the caller's role in each fabric from a text such as "602:602:...". In
// the second, `permissions` says in which fabrics these roles allow the change.
[[nodiscard]] int secAcctGetCurrUserVFMap(int32_t roles[256], const char* callerGroups);
[[nodiscard]] int secAcctVFPermCheck(const SecAcctRecord* request, const int32_t callerRoles[256],
                                     const int32_t permissions[256]);

} // extern "C"
