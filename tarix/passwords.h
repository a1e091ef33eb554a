// The password policy of the switch and of single accounts.
#pragma once

#include <cstdint>

extern "C" {

enum : int32_t { SEC_PWD_NOT_SET = -9999 };

// Ages and `warning` are in days, lockOutDuration in minutes. The policy of a single account consists of userName,
// minAge, maxAge, warning and expire; its other fields are ignored.
struct SecPwdCfg {
    int32_t minLength;
    int32_t minLowerCase;
    int32_t minUpperCase;
    int32_t charSet; // the least number of letters
    int32_t userNameAllowed;
    int32_t minDigits;
    int32_t minSpecial;
    int32_t history;
    int32_t minAge;
    int32_t maxAge;
    int32_t warning;
    int32_t lockOutThreshold;
    int32_t lockOutDuration;
    int32_t adminLockOut;
    int32_t repeatLimit;   // 1: none
    int32_t sequenceLimit; // 1: none
    int32_t changed;       // 1: differs from the default policy
    int32_t reverseUserNameAllowed;
    char* userName; // NULL: the policy of the switch
    uint8_t reserved76[4];
    int32_t expire;        // 1: the passwords expire at once
    int32_t minDifference; // characters that differ from the old password
    int32_t adminLockOutConsole;
};

enum SecPwdCode : int32_t {
    SEC_PWD_UNREADABLE = -2,
    SEC_PWD_DEFAULT_ALREADY = -25,
    SEC_PWD_NO_ACCOUNT = -32,
    SEC_PWD_NO_USER_POLICY = -33,
    SEC_PWD_BAD_HASH = -40,
    SEC_PWD_NO_USER_POLICIES = -46,
};
char* secPwdCfgErrMsg(int code, char* text, int size);

[[nodiscard]] int secPwdCfgGetAll(SecPwdCfg*);
[[nodiscard]] int secPwdCfgSet(const SecPwdCfg*, int, int); // may wait for a child process
[[nodiscard]] int secPwdCfgSetDefault(void);

// The configuration key that holds the policies of single accounts, as a text.
constexpr char SEC_PWD_USER_POLICIES_KEY[] = "passwdcfg.perusercfg";

// Reads such a text and returns the number of policies. The caller frees the array and the names.
[[nodiscard]] int secPwdCfgParamGetAll(const char* text, SecPwdCfg** out);

// Reads the policy of one account, without userName. Negative when it has none.
[[nodiscard]] int secPwdCfgParamGetSingleUser(const char* name, SecPwdCfg*);

[[nodiscard]] int secUserPwdCfgDeleteAll(const SecPwdCfg*, int, int); // deletes the policy of userName, or all

// How new passwords are stored: "md5", "sha256" or "sha512".
struct SecPwdHashCfg {
    char* type;     // the caller frees it after secPwdHashCfgGet
    int32_t manual; // 0: a change of the type makes the passwords expire
};
[[nodiscard]] int secPwdHashCfgGet(SecPwdHashCfg*);
[[nodiscard]] int secPwdHashCfgSet(const SecPwdHashCfg*);

// How an account's password is stored.
struct SecUserPwdHash {
    char* userName; // from malloc, as the array is
    const char* type;
};

// NULL: all accounts; count may be NULL.
[[nodiscard]] int secUserPwdHashGet(const char* name, SecUserPwdHash** out, int* count);

[[nodiscard]] int secChkDefaultPasswd(const char* name); // not 0: the account still has its factory password
void secUserLogout(const char* name, int);

} // extern "C"
