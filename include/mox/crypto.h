// Crypto settings, and the templates that change several of them at once, for the switch's command line.
#pragma once

#include <cstdint>

#include <mox/operation.h>
#include <mox/request.h>

#pragma GCC visibility push(default)
extern "C" {

// ---- Settings

// The settings that a template can contain.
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

// Reads or writes the setting of an option (CryptoConfigOperation, CryptoOption).
// A read stores a text for the caller to free, or NULL. The FIPS settings give "yes" or "no" and cannot be written.
// A write takes the text in *value, which stays the caller's, and sets *value to NULL.
// Returns 0, or -1 for an unknown option or a failed write.
int32_t secCryptoSystemConfig(int32_t operation, int32_t option, char** value);

// Counts the entries of a list. They are separated by commas, in the first line of the text only, or by colons.
int32_t countAlg(const char* list, int32_t byCommas);

// ---- Templates

struct TemplateOption {
    char name[64];
    int32_t code; // CryptoOption
    char* value;  // NULL: not set
};

// A group of options in a template. The callbacks return 0 on success. `validate` and `verify` store a text that names
// the failing options, for the caller to free.
struct TemplateGroup {
    const char* name;
    int32_t present; // 1 when the template contains this group
    int32_t (*validate)(TemplateGroup*, char** message);
    int32_t (*apply)(TemplateGroup*, char** unused);
    int32_t (*verify)(TemplateGroup*, char** message);
    TemplateOption options[10]; // up to OPT_END
};

// Every group, with `present` 0. To make a template, copy them and fill in what it sets.
enum { TEMPLATE_GROUP_COUNT = 7 };
extern const TemplateGroup TDefGrps[TEMPLATE_GROUP_COUNT];

// The index of a group, and of the first option in it that begins with the given name; -1 when there is none.
int32_t IS_GRP_VALID(const char* group);
int32_t IS_OPT_VALID(const char* group, const char* option);

// Applies every group that is present. 0 when all succeeded. Call cryptoFinal afterwards: it restarts the services.
int32_t cryptoCfgApplyData(TemplateGroup* groups);

// Compares the switch with the groups. 0 when it agrees with them, 1 with messages when it does not, -1 when memory is
// short. The stored count is the number of messages plus one.
int32_t cryptoCfgVerifyData(TemplateGroup* groups, char*** messages, int32_t* count);
void cryptoErrMsgDisplay(char** messages, int32_t count); // on standard output
void cryptoErrMsgFree(char** messages, int32_t count);

enum CryptoRestartFlag : uint32_t {
    RESTART_SSH = 0x1,
    RESTART_HTTPS = 0x2,
    RESTART_SYSLOG = 0x4,
    RESTART_HTTPS_CERT_CLEANUP = 0x8, // delete the web server's certificates, which also restarts it
    RESTART_TERMINATE_SESSIONS = 0x10,
};
enum TemplateRequestFlag : uint32_t {
    TMPL_FLAG_HTTPS_NOTIFY = 0x1, // the web server is told before the change
    TMPL_FLAG_HTTPS_APPLY_FAILED = 0x2,
};
void cryptoFinal(uint32_t restartFlags, uint32_t requestFlags);

// Validates and applies one option, without restarting a service, and frees the three texts. Returns 0, -1 when the
// option was refused or failed, or -18 when the web server could not be told.
int32_t cryptoCfgChange(char* group, char* option, char* value);

// 1 or 0.
int32_t isValidTemplateName(const char* name);
int32_t isUserTempName(const char* name); // 0 for the name of a built-in template

struct TemplateTransferArgs {
    int32_t protocol; // 1 scp, 2 sftp, 3 ftp
    const char* templateName;
    const char* password; // NULL: none
    const char* remotePath;
    const char* host;
    const char* user;
};

// Returns 0, or the code of the first invalid argument: -7 the template name, -17 the remote path, -16 the host, -18
// the user.
int32_t isValidInputArgs(const TemplateTransferArgs* arguments);

// Makes an object of Zorvant_SecCryptoTemplateShow with the template's name as its key, or without a key for NULL.
MOX_Result mox_CreateSecCryptoTemplateObjectKeys(MOX_Session* session, const char* name, MOX_Instance** out);

// ---- Compliance

struct SelfTestName {
    const char* name;
    int32_t code;
};
extern const SelfTestName paramLookUp[20];

// An action of the compliance operation, and the template option of the group "Compliance" that does it.
struct ComplianceAction {
    const char* action;
    const char* option;
    const char* value;
};
extern const ComplianceAction optLookUp[25];

// Runs the action of the first input object, a Zorvant_securityComplianceOperation. Request documents cannot call it.
MOX_Result mox_SecurityComplianceOperation(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation);

// ---- Certificates

extern const char certEntities[4][16];
extern const char certTypes[7][16];

} // extern "C"
#pragma GCC visibility pop
