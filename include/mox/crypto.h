// Crypto settings and security templates, for the commands of the switch.
#pragma once

#include <cstdint>

#include <mox/operation.h>
#include <mox/request.h>

#pragma GCC visibility push(default)
extern "C" {

// ---- Settings

// What a template can set.
enum CryptoOption : int32_t {
    OPT_SSH_KEX = 0,
    OPT_SSH_ENC = 1,
    OPT_SSH_MAC = 2,
    OPT_HTTPS_CIPHERS = 4,
    OPT_HTTPS_PROTOCOL = 5,
    OPT_RADIUS_CIPHERS = 6,
    OPT_LDAP_CIPHERS = 7,
    OPT_RADIUS_PROTOCOL = 8,
    OPT_LDAP_PROTOCOL = 9,
    OPT_FIPS_SELFTESTS = 10,
    OPT_FIPS_BOOTPROM = 11,
    OPT_FIPS_ZEROIZE = 12,
    OPT_FIPS_INSIDE = 13,
    OPT_SYSLOG_CIPHERS = 14,
    OPT_SYSLOG_PROTOCOL = 15,
    OPT_X509_VALIDATION = 16,
    OPT_HTTPS_TLS13_CIPHERS = 17,
    OPT_COMPLIANCE_BOOTUP_SELFTESTS = 18,
    OPT_COMPLIANCE_BOOTPROM = 19,
    OPT_COMPLIANCE_ZEROIZE = 20,
    OPT_COMPLIANCE_FIPS_INSIDE = 21,
    OPT_COMPLIANCE_SELFTESTS = 22,
    OPT_COMPLIANCE_INTEGRITY_TEST = 23,
    OPT_COMPLIANCE_FIPS_EXTENSION = 24,
    OPT_COMPLIANCE_ZEROIZE_EXTENSION = 25,
    OPT_END = 26,
};

enum CryptoConfigOperation : int32_t {
    CRYPTO_CFG_GET = 0,
    CRYPTO_CFG_SET = 1,
    CRYPTO_CFG_GET_DEFAULT = 2,
    CRYPTO_CFG_SET_DEFAULT = 3,
};

// Reads or writes the chassis setting behind an option. The Gets give a text from malloc, or NULL when there is none;
// the FIPS settings read "yes" or "no", and cannot be written. The Sets leave NULL in *value, whose text stays the
// caller's. 0; -1 for an option without a setting and for a write that failed.
int32_t secCryptoSystemConfig(int32_t operation, int32_t option, char** value);

// The number of entries of a list: between commas up to the end of its line, or else between colons.
int32_t countAlg(const char* list, int32_t byCommas);

// ---- Templates

struct TemplateOption {
    char name[64];
    int32_t code; // CryptoOption
    char* value;  // NULL: not set
};

// The callbacks give 0 on success. Those that validate and verify name the options that failed in a text from malloc.
struct TemplateGroup {
    const char* name;
    int32_t present; // the template has this group
    int32_t (*validate)(TemplateGroup*, char** message);
    int32_t (*apply)(TemplateGroup*, char** unused);
    int32_t (*verify)(TemplateGroup*, char** message);
    TemplateOption options[10]; // up to OPT_END
};

// All groups, none present; a template is a copy of them.
enum { TEMPLATE_GROUP_COUNT = 7 };
extern const TemplateGroup TDefGrps[TEMPLATE_GROUP_COUNT];

// The place of a group, and of the first of its options that begins with the name; -1: none.
int32_t IS_GRP_VALID(const char* group);
int32_t IS_OPT_VALID(const char* group, const char* option);

// 0 when all present groups were applied; cryptoFinal then restarts the services.
int32_t cryptoCfgApplyData(TemplateGroup* groups);

// 0: the switch is as the groups say; 1: it is not, and there are messages; -1: no memory. The count of a list of
// messages is one more than their number.
int32_t cryptoCfgVerifyData(TemplateGroup* groups, char*** messages, int32_t* count);
void cryptoErrMsgDisplay(char** messages, int32_t count); // on standard output
void cryptoErrMsgFree(char** messages, int32_t count);

enum CryptoRestartFlag : uint32_t {
    RESTART_SSH = 0x1,
    RESTART_HTTPS = 0x2,
    RESTART_SYSLOG = 0x4,
    RESTART_HTTPS_CERT_CLEANUP = 0x8, // delete its certificates, which restarts it
    RESTART_TERMINATE_SESSIONS = 0x10,
};
enum TemplateRequestFlag : uint32_t {
    TMPL_FLAG_HTTPS_NOTIFY = 0x1, // the web server is told before the change
    TMPL_FLAG_HTTPS_APPLY_FAILED = 0x2,
};
void cryptoFinal(uint32_t restartFlags, uint32_t requestFlags);

// Validates and applies one option, and restarts nothing. Frees the three texts. 0; -1: refused or failed; -18: the
// web server could not be told.
int32_t cryptoCfgChange(char* group, char* option, char* value);

// 1 or 0.
int32_t isValidTemplateName(const char* name);
int32_t isUserTempName(const char* name); // none of the built-in ones

struct TemplateTransferArgs {
    int32_t protocol; // 1 scp, 2 sftp, 3 ftp
    const char* templateName;
    const char* password; // NULL: none
    const char* remotePath;
    const char* host;
    const char* user;
};

// 0, or what is not valid: -7 the template name, -17 the remote path, -16 the host, -18 the user.
int32_t isValidInputArgs(const TemplateTransferArgs* arguments);

// An object of Zorvant_SecCryptoTemplateShow, with its key unless the name is NULL.
MOX_Result mox_CreateSecCryptoTemplateObjectKeys(MOX_Session* session, const char* name, MOX_Instance** out);

// ---- Compliance

struct SelfTestName {
    const char* name;
    int32_t code;
};
extern const SelfTestName paramLookUp[20];

// An action of the compliance operation, as an option of the group "Compliance".
struct ComplianceAction {
    const char* action;
    const char* option;
    const char* value;
};
extern const ComplianceAction optLookUp[25];

// Takes one object of Zorvant_securityComplianceOperation. No request document reaches it.
MOX_Result mox_SecurityComplianceOperation(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation);

// ---- Certificates

extern const char certEntities[4][16];
extern const char certTypes[7][16];

} // extern "C"
#pragma GCC visibility pop
