// Security policies: of a secure fabric, and the access control lists of other ones.
#pragma once

#include <cstdint>

extern "C" {

// Negative on failure; -115: none is open, -22: it must not be aborted.
[[nodiscard]] int secTransBegin(void);
[[nodiscard]] int secTransEnd(void); // without saving
[[nodiscard]] int secPolicySave(void);

[[nodiscard]] int acltransBegin(void); // the new transaction's id
[[nodiscard]] int acltransAbort(int id);
[[nodiscard]] int aclPolicySave(void);
[[nodiscard]] int aclgetActiveTransaction(int32_t* id, int32_t* owner); // owner 0: must not be aborted

[[nodiscard]] int
acltransCheck(int process); // the id of the transaction that it owns, 0 for none, or ACL_NO_TRANSACTION_FREE

// The rest give 0 or a negative code, unless they say otherwise. The codes of distributions are among these.
enum AclCode : int32_t {
    ACL_NO_MEMORY = -1,
    ACL_BAD_VALUE = -3,
    ACL_CONFIGURATION_FAILED = -4,
    ACL_NOT_PRIMARY = -7, // of fddSetFabwide: a success as well
    ACL_TOO_MANY_MEMBERS = -34,
    ACL_DATABASE_FULL = -53,
    ACL_BAD_WWN = -69,
    ACL_UNREACHABLE = -70,
    ACL_ZERO_WWN = -72,
    ACL_NO_SUCH_FABRIC = -78,
    ACL_NO_SUCH_DATABASE = -101,
    ACL_FABRIC_NOT_READY = -103,
    ACL_HELD_FABRIC_WIDE = -107,
    ACL_BAD_FABRIC_WIDE = -108,
    ACL_NO_TRANSACTION = -115,
    ACL_NO_TRANSACTION_FREE = -116,
    ACL_NOT_OF_CHASSIS = -126,
    ACL_UNCHANGED = -127,
    ACL_FCS_FORBIDS = -134,
    ACL_ONLY_OWN_STATISTICS = -155,
    ACL_NO_CAPABLE_DOMAIN = -156,
    ACL_BUSY = -157,
};
const char* aclMapError(int code); // NULL for a code without a text
char* SecErrorToString_r(int code, char* text, int size);

// Around reads of the databases; the code names the reader.
void sec_dft_init(void);
void sec_update_dft_enable(int reader);
void sec_dft_uninit(void);

// From malloc: for each policy its name and its members, each with a NUL. The status may be NULL.
enum AclDatabase : int32_t { ACL_DEFINED = 0, ACL_ACTIVE = 1 };
char* secGetAllPolicyMembers(int database, int32_t* size, int32_t* status);
[[nodiscard]] int aclGetPolicySize(int32_t* defined, int32_t* active, int32_t* maximum);

// Changes of the defined database of the current logical switch. Members have ";" between them, and may be NULL.
// A DCC member "switch[ports]" is stored as "switch(ports)", with the devices of those ports behind it.
[[nodiscard]] int aclPolicyCreate(const char* name, const char* members);
[[nodiscard]] int aclPolicyAdd(const char* name, const char* members);
[[nodiscard]] int aclPolicyRemove(const char* name, const char* members);
[[nodiscard]] int aclPolicyDelete(const char* name);
[[nodiscard]] int aclPolicyActivate(void);
[[nodiscard]] int aclPolicyClear(int transaction);    // both databases, at once
[[nodiscard]] int aclPolicyFCSMove(int from, int to); // positions count from 1
[[nodiscard]] int aclPolicyFCSMoveRest(const char* member, int to);

// The same in a secure fabric.
[[nodiscard]] int secPolicyCreate(const char* name, const char* members);
[[nodiscard]] int secPolicyAdd(const char* name, const char* members);
[[nodiscard]] int secPolicyRemove(const char* name, const char* members);
[[nodiscard]] int secPolicyDelete(const char* name);
[[nodiscard]] int secPolicyActivate(void);

[[nodiscard]] int secCheckDupMember(const char* members, const char* member); // not 0: it is among them
char* secGetInputWwn(const char* member, int32_t* status);                    // from malloc, or NULL

// The fabric configuration servers: with an FCS policy, some operations are the primary one's alone.
[[nodiscard]] int aclIsFCSPolicyPresent(void);
[[nodiscard]] int secIsThisSwitchFCSPrimary(int policyIsPresent); // both: 1 when it is
[[nodiscard]] int secIsSwitchPrimary(const uint8_t wwn[8]);
enum FcsOperation : int32_t { FCS_CONFIGURE_DISTRIBUTION = 3, FCS_MOVE = 21, FCS_DISTRIBUTE = 98 };
[[nodiscard]] int secValidFCSRule(int operation); // both: 0 when this switch may
[[nodiscard]] int aclValidFCSRule(int operation, int);

// Violations. A domain is a decimal text; none, or the empty one, is this switch. The counter "*" is all of them.
enum { SEC_COUNTERS = 8, SEC_COUNT_ILLEGAL_COMMAND = 21 };
[[nodiscard]] int secStatsShow(int, const char* domain,
                               int32_t counters[SEC_COUNTERS]); // leaves them alone without an answer
[[nodiscard]] int secStatsReset(const char* counter, const char* domain);
void secStatsValIncr(int counter);

} // extern "C"
