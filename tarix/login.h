// Remote login: the servers that check it, the authentication mode, and the roles of LDAP users.
#pragma once

#include <cstdint>

#include "tarix/list.h"

extern "C" {

// ---- Servers

enum SecServerKind : int32_t { SEC_RADIUS = 0, SEC_LDAP = 1, SEC_TACACS = 2 };
enum SecProtocol : uint8_t { SEC_CHAP = 0, SEC_PAP = 1, SEC_PEAP = 2 };
enum SecEncryption : uint8_t { SEC_NOT_ENCRYPTED = 0, SEC_AES256 = 1 };
enum SecTlsMode : int32_t { SEC_STARTTLS = 0, SEC_LDAPS = 1 };
enum { SEC_SERVER_TEXT_SIZE = 256 };

struct secRadConf_t {
    char* server;
    char* secret;
    char* storedSecret; // the secret as it is stored, encrypted if `encryption` says so
    int32_t timeout;    // seconds
    int32_t attempts;   // for TACACS+ only
    int32_t port;
    uint8_t protocol;
    uint8_t encryption;
};
using secTacacsConf_t = secRadConf_t;

struct secLdapConf_t {
    char* server;
    char* domain;
    int32_t timeout;
    int32_t port;
    uint8_t reserved16[8];
    char* reserved[3]; // texts that belong to the record; NULL in a new one
    int32_t tlsMode;
};

struct secAuthconfReq_t {
    void* record; // a record of this kind
    int32_t kind;
};

enum SecLoginCode : int32_t {
    SEC_NO_SERVERS = -13,
    SEC_LOCAL_ALREADY = -14,
    SEC_SERVER_UNCHANGED = -16,
    SEC_MODE_ALREADY = -17,
    SEC_TACACS_NOT_MOVED = -23, // the server already has this position
    SEC_RADIUS_NOT_MOVED = -24,
    SEC_LDAP_NOT_MOVED = -29,
};

// The text of a code is at the index of its absolute value.
enum { SEC_LOGIN_MESSAGES = 30 };
extern const char* const secRadiusErrMsg[];
extern const char* const secLdapErrMsg[];
extern const char* const secTacacsErrMsg[];
extern const char* const secAuthErrMsg[];

// These return negative codes on failure. The caller frees a list and the texts in its records. The first position
// is 1.
[[nodiscard]] int secRadiusGet(secRadConf_t** list, int* count);
[[nodiscard]] int secRadiusAdd(secRadConf_t*);
[[nodiscard]] int secRadiusChange(secRadConf_t*);
[[nodiscard]] int secRadiusRemove(secRadConf_t*);
[[nodiscard]] int secRadiusMove(secRadConf_t*, int position);

[[nodiscard]] int secTacacsGet(secTacacsConf_t** list, int* count);
[[nodiscard]] int secTacacsAdd(secTacacsConf_t*);
[[nodiscard]] int secTacacsChange(secTacacsConf_t*);
[[nodiscard]] int secTacacsRemove(secTacacsConf_t*);
[[nodiscard]] int secTacacsMove(secTacacsConf_t*, int position);

[[nodiscard]] int secLdapGet(secLdapConf_t** list, int* count);
[[nodiscard]] int secLdapAdd(secLdapConf_t*);
[[nodiscard]] int secLdapChange(secLdapConf_t*);
[[nodiscard]] int secLdapRemove(secLdapConf_t*);

// The same for a server of any kind.
[[nodiscard]] int secAuthconfGet(int kind, void** list, int* count);
[[nodiscard]] int secAuthconfAdd(const secAuthconfReq_t*);
[[nodiscard]] int secAuthconfChange(const secAuthconfReq_t*);
[[nodiscard]] int secAuthconfRemove(const secAuthconfReq_t*);
[[nodiscard]] int secAuthconfMove(const secAuthconfReq_t*, int position);

[[nodiscard]] int encryptPassword(const char* secret, char encrypted[SEC_SERVER_TEXT_SIZE]);

// ---- The mode

// With LOCAL, the accounts of the switch are valid as well. With BACKUP, they are valid only while no server answers.
enum SecAuthMode : int32_t {
    SEC_AUTH_LOCAL = 0,
    SEC_AUTH_RADIUS = 1,
    SEC_AUTH_RADIUS_BACKUP = 3,
    SEC_AUTH_RADIUS_LOCAL = 5,
    SEC_AUTH_LDAP = 6,
    SEC_AUTH_LDAP_LOCAL = 7,
    SEC_AUTH_LDAP_BACKUP = 8,
    SEC_AUTH_TACACS = 13,
    SEC_AUTH_TACACS_LOCAL = 14,
    SEC_AUTH_TACACS_BACKUP = 15,
    SEC_AUTH_RSA = 16,
    SEC_AUTH_RSA_LOCAL = 17,
    SEC_AUTH_RSA_BACKUP = 18,
};

[[nodiscard]] int secAuthGetSpec(void);
[[nodiscard]] int secIsAuthTypeEnabled(int mode);
[[nodiscard]] int secEnableAuthType(int mode, int keepSessions); // 0, or a code

[[nodiscard]] int secAuthLocal(void);
[[nodiscard]] int secAuthRadius(void); // changes nothing when a RADIUS mode is already on
[[nodiscard]] int secAuthRadiusLocal(void);
[[nodiscard]] int secAuthRadiusLocalBkp(void);
[[nodiscard]] int secRadiusDisableLocal(void);

// The first function of each group of three also returns true in the modes of the other two.
[[nodiscard]] int secIsRadiusEnabled(void);
[[nodiscard]] int secIsRadiusLocalEnabled(void);
[[nodiscard]] int secIsRadiusLocalBkupEnabled(void);
[[nodiscard]] int secIsTacacsEnabled(void);
[[nodiscard]] int secIsTacacsLocalEnabled(void);
[[nodiscard]] int secIsTacacsLocalBkupEnabled(void);
[[nodiscard]] int secIsLdapEnabled(void);
[[nodiscard]] int secIsLdapLocalEnabled(void);
[[nodiscard]] int secIsLdapLocalBkupEnabled(void);
[[nodiscard]] int secIsRSAEnabled(void);
[[nodiscard]] int secIsRSALocalEnabled(void);
[[nodiscard]] int secIsRSALocalBkupEnabled(void);

// Whether replies of the servers are logged: "Yes" or "No".
enum { SEC_LOG_TEXT_SIZE = 10 };
[[nodiscard]] int secLogMsgSet(const char* text);
void secLogMsgGet(char** text); // takes a buffer from malloc, and may replace it by a new one

// ---- The roles of LDAP users

struct LdapRoleEntry {
    ListNode node;
    char* ldapRole;
    char* switchRole; // "admin", or "admin=1-5;user=7;"
    uint8_t reserved16[4];
    char* homeFabric;  // this and the next begin with "(null)" when there is none
    char* chassisRole; // may end with a line end
};

// A NULL leaves the attribute as it is. The library may write to the texts: the first three need LDAP_ROLES_SIZE bytes,
// the last two LDAP_ATTRIBUTE_SIZE.
enum { LDAP_ROLES_SIZE = 2049, LDAP_ATTRIBUTE_SIZE = 65 };
struct LdapRoleAttributes {
    char* ldapRole;
    char* switchRole;
    char* fabricRoles; // "admin=1-5;user=7"
    char* homeFabric;
    char* chassisRole;
};

enum LdapRoleCode : int32_t { LDAP_ROLE_FAILED = -1, LDAP_ROLE_UNKNOWN = -4, LDAP_ROLE_MAP_EMPTY = -10 };

[[nodiscard]] int moxReadLdapConfig(List*); // the number of entries, or a negative code
void secLdapRoleConfigListClean(List*);
void secLdapConfigListClean(List*);

// Replaces its mapping; waits for a child process.
[[nodiscard]] int secLdapMapRole(const char* ldapRole, const char* switchRole);

[[nodiscard]] int secLdapMapAttr(const LdapRoleAttributes*);
[[nodiscard]] int secLdapUnmapRole(const char* ldapRole);
const char* secLdapRoleMapErrCodeToMsgFunc(int code);
[[nodiscard]] int getgroupgid(const char* role); // 0 or -1: no assignable role

} // extern "C"
