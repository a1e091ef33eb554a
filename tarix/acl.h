// Security policies: those of a secure fabric, and the access control lists (ACL) of any other fabric.
#pragma once

#include <cstdint>

extern "C" {

// Transactions. Negative results are failures; -115: none is open, -22: the open one must not be aborted.
[[nodiscard]] int secTransBegin(void);
[[nodiscard]] int secTransEnd(void); // without saving
[[nodiscard]] int secPolicySave(void);

[[nodiscard]] int acltransBegin(void); // the new transaction's id
[[nodiscard]] int acltransAbort(int id);
[[nodiscard]] int aclPolicySave(void);

struct AclTransaction {
    int32_t id;
    int32_t owner; // 0: it must not be aborted
    uint8_t reserved8[248];
};
// The second argument is the place of `owner` in the record.
[[nodiscard]] int aclgetActiveTransaction(AclTransaction*, int32_t* owner);

// The id of the transaction that the process owns, 0 for none, or ACL_NO_TRANSACTION_FREE.
[[nodiscard]] int acltransCheck(int process);

// Unless stated otherwise, the functions below return 0 or one of these codes. Distributions (distribution.h) use them,
// too.
enum AclCode : int32_t {
    ACL_NO_MEMORY = -1,
    ACL_BAD_VALUE = -3,
    ACL_CONFIGURATION_FAILED = -4,
    ACL_NOT_PRIMARY = -7, // fddSetFabwide returns it on success, too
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

// Call the first two before reading the databases and the last one afterwards. The code names the reader.
void sec_dft_init(void);
void sec_update_dft_enable(int reader);
void sec_dft_uninit(void);

// Returns the name of each policy, followed by its members. Each text ends with a NUL. The caller frees the block.
// `status` may be NULL.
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

// The same for a secure fabric.
[[nodiscard]] int secPolicyCreate(const char* name, const char* members);
[[nodiscard]] int secPolicyAdd(const char* name, const char* members);
[[nodiscard]] int secPolicyRemove(const char* name, const char* members);
[[nodiscard]] int secPolicyDelete(const char* name);
[[nodiscard]] int secPolicyActivate(void);

[[nodiscard]] int secCheckDupMember(const char* members, const char* member); // not 0: it is in the list
char* secGetInputWwn(const char* member, int32_t* status);                    // from malloc, or NULL

// Fabric configuration servers (FCS). If there is an FCS policy, only the primary server may do certain operations.
[[nodiscard]] int aclIsFCSPolicyPresent(void);
[[nodiscard]] int secIsThisSwitchFCSPrimary(int policyIsPresent); // 1 for the primary server, also from the next
[[nodiscard]] int secIsSwitchPrimary(const uint8_t wwn[8]);
enum FcsOperation : int32_t { FCS_CONFIGURE_DISTRIBUTION = 3, FCS_MOVE = 21, FCS_DISTRIBUTE = 98 };
[[nodiscard]] int secValidFCSRule(int operation); // both return 0 when this switch may do the operation
[[nodiscard]] int aclValidFCSRule(int operation, int);

// Counters of security violations. A domain is a decimal text; NULL or "" stands for this switch. "*" stands for all
// counters.
enum { SEC_COUNTERS = 8, SEC_COUNT_ILLEGAL_COMMAND = 21 };

// The counters stay unchanged when the domain does not answer.
[[nodiscard]] int secStatsShow(int, const char* domain, int32_t counters[SEC_COUNTERS]);

[[nodiscard]] int secStatsReset(const char* counter, const char* domain);
void secStatsValIncr(int counter);

} // extern "C"
