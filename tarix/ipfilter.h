// IP filter policies, which belong to the chassis: call with logical switch 0.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int ipfTransBegin(void); // the new transaction's id, or negative
[[nodiscard]] int ipfTransAbort(int id);
[[nodiscard]] int ipfTransEnd(int id);

struct IpfTransaction {
    int32_t abortable;
    uint8_t reserved4[252];
};
[[nodiscard]] int ipfTransGet(IpfTransaction*); // 0: none is open, else the id, or negative

// Saves one policy, or for NULL all activations and deletions. Not 0 on failure.
[[nodiscard]] int ipfPolicySave(const char* name, char* errorText = nullptr, int length = 0);

enum { IPF_MOST_POLICIES = 8, IPF_MOST_RULES = 256, IPF_NAME_SIZE = 48, IPF_ADDRESS_SIZE = 50 };
enum IpfVersion : int32_t { IPF_IPV4 = 0, IPF_IPV6 = 1 };
enum IpfState : int32_t { IPF_ACTIVE = 1, IPF_DEFAULT = 2, IPF_STATES = 4 }; // bits; a default policy is read-only
enum IpfAction : int32_t { IPF_PERMIT = 0, IPF_DENY = 1, IPF_REJECT = 2 };
enum IpfProtocol : int32_t { IPF_TCP = 6, IPF_UDP = 17 };
extern const char* const ipfStateName[IPF_STATES];

struct IpfPolicy {
    char name[IPF_NAME_SIZE];
    uint8_t version;
    uint8_t state;
    int32_t ruleCount;
};

struct IpfRule {
    uint8_t action;
    uint8_t reserved1[1];
    uint16_t protocol;
    char source[IPF_ADDRESS_SIZE];
    uint16_t firstPort;
    uint16_t lastPort;
    uint8_t reserved58[2];
    char destination[IPF_ADDRESS_SIZE];
};

// The functions below return 0 or a code. `count` is the size of the array on entry.
enum { IPF_NOTHING_TO_CLONE = -25 };
const char* ipfErrorMsg(int code); // NULL for a code without a text

[[nodiscard]] int ipfAllPolicyGet(IpfPolicy*, int* count);
[[nodiscard]] int ipfPolicyGet(const char* name, IpfPolicy*);
[[nodiscard]] int ipfPolicyRuleGet(const char* name, IpfRule*, int* count);

// Changes in a transaction that are neither saved nor activated are lost at its end. The first rule has number 1.
[[nodiscard]] int ipfPolicyCreate(const char* name, int version);
[[nodiscard]] int ipfPolicyDelete(const char* name);
[[nodiscard]] int ipfPolicyClone(const char* name, const char* source);
[[nodiscard]] int ipfPolicyActivate(const char* name);

// The destination may be NULL.
[[nodiscard]] int ipfPolicyRuleAdd(const char* name, int number, const char* source, int firstPort, int lastPort,
                                   int protocol, int action, int flag, const char* destination);

[[nodiscard]] int ipfPolicyRuleDelete(const char* name, int number);
[[nodiscard]] int ipfDefault(void); // only the default policies remain

enum { IPF_ALL_POLICIES = 4, IPF_HAS_FORWARD_RULES = 2 }; // a scope and a state of ipfRuleForwardCheck
[[nodiscard]] int ipfRuleForwardCheck(int* state, int scope);

} // extern "C"
