// Rules, policies and groups of the monitoring suite. Unless stated otherwise, functions return 0 or an MdCode. A
// change also stores the code to report in `status`. Lists are texts such as "a,b". The caller frees returned lists,
// which may be NULL.
#pragma once

#include "tarix/md_settings.h"

extern "C" {

extern int32_t md_globals[]; // the first word is the limit of user-defined groups

// ---- Rules

constexpr char MD_UNCHANGED[] = "none_empty"; // marks a field that a change leaves alone; an empty text is a new value

struct QMTRuleRecord {
    enum Kind : uint32_t { POLICY_RULE = 0, THRESHOLD = 4 }; // the group of a THRESHOLD is a collection

    uint32_t kind;
    uint8_t reserved4[4];
    uint16_t marker;
    uint16_t thresholdMarker; // 1 or 0, for thresholds only
    char isRuleOnRule[5];     // "1": the rule watches another rule, whose name is in `monitor`
    char name[73];
    char cloneName[73];
    char actions[MD_ACTION_TEXT_SIZE];
    char group[33];
    char monitor[73];
    char timeBase[17];
    char threshold[33];
    char logicalOperator[17];
    uint8_t reserved477[513];
    char libraryText[13];
    uint8_t reserved1003[77];
    uint32_t isPredefined;
    uint8_t reserved1084[4];
    uint16_t leavesPolicy;  // 1: the threshold is removed from the policy of its collection
    uint16_t changesPolicy; // 1 or 0, for thresholds only
    char toggleTime[13];
    char quietTime[13];
    char severity[16];
    uint8_t reserved1134[198];
    char unquarantineTimeout[13]; // seconds
    char defaultSeverity[16];
    char defaultActions[MD_ACTION_TEXT_SIZE];
};
[[nodiscard]] int md_rule_add(const QMTRuleRecord*, int* status);
[[nodiscard]] int md_rule_add_validate(const QMTRuleRecord*, int* status, int);
[[nodiscard]] int md_rule_config(const QMTRuleRecord*, int* status);
[[nodiscard]] int md_rule_clone(const QMTRuleRecord*, int* status);
[[nodiscard]] int md_rule_delete(const QMTRuleRecord*, int* status);
[[nodiscard]] int md_get_rule(const char* name, QMTRuleRecord*); // not 0 on failure

// The limit for rules of the record's kind.
[[nodiscard]] int md_config_get_rule_limit(int32_t* limit, const QMTRuleRecord*);

char* md_get_all_rule_list(int kind);
[[nodiscard]] int isItValidQuietTimeout(const char* seconds);        // not 0: valid, as the empty text is
[[nodiscard]] int isItValidUnQuarantineTimeout(const char* seconds); // the same
[[nodiscard]] int isRuleROR(const char* name, int* status);

// ---- Policies

constexpr int MD_RULE_LIST_SIZE = 40151;
constexpr char MD_NO_RULES[] = "none";
constexpr char MD_ALWAYS_ACTIVE_POLICY[] = "dflt_always_active_policy";

struct QMTPolicyRecord {
    enum Operation : uint32_t { ADD_RULES = 0, REMOVE_RULES = 1, REPLACE_RULES = 2 };

    uint8_t reserved0[4];
    char name[33];
    char rules[MD_RULE_LIST_SIZE];
    uint32_t operation;
    char source[33]; // of a clone
    uint8_t reserved40225[99];
};
struct QMTActiveRuleLists {
    uint32_t reserved0[10047];
    char unmonitored[MD_RULE_LIST_SIZE];
    char system[MD_RULE_LIST_SIZE];
};
[[nodiscard]] int md_config_is_policy_present(const char* name, const QMTPolicyRecord*); // not 0: it is
[[nodiscard]] int md_policy_create(const QMTPolicyRecord*, int* status);
[[nodiscard]] int md_policy_config(const QMTPolicyRecord*, int* status);
[[nodiscard]] int md_policy_enable(const QMTPolicyRecord*, int* status);
[[nodiscard]] int md_policy_clone(const QMTPolicyRecord*, int* status);
[[nodiscard]] int md_policy_delete(const QMTPolicyRecord*, int* status);
char* md_config_get_active_policy(int* word);
[[nodiscard]] int md_policy_get_active_rl(QMTActiveRuleLists*);
char* md_get_policy_rule_list(const char* name, int word); // NULL: no such policy
char* md_config_get_deleted_rule_list_per_dflt_policy(const char* name, int* word);
[[nodiscard]] int md_is_dflt_policy(const char* name, int word);
char* md_get_all_policies(int);

// Restores predefined rules and policies to their original state.
constexpr char MD_RESTORE_ALL[] = "-all";
struct MdRestoreRequest {
    int32_t unused;
    char name[MD_RULE_LIST_SIZE + 1];
};
[[nodiscard]] int md_dflt_rule_restore(const MdRestoreRequest*, int size, int* status);
[[nodiscard]] int md_dflt_policy_restore(const MdRestoreRequest*, int size, int* status);

// ---- Groups

enum MdGroupType : int32_t {
    MD_ALL_TYPES = -2, // for pausing
    MD_NO_TYPE = 0,
    MD_PORTS = 3,
    MD_CIRCUITS = 4,
    MD_SFPS = 7,
    MD_FLOWS = 14,
    MD_BACK_END_PORTS = 17,
    MD_GE_PORTS = 19,
    MD_ETHERNET_PORTS = 22,
    MD_PIDS = 23,
    MD_GROUP_TYPES = 26,
};
struct MdGroupTypeName {
    char name[32];
    char restName[32];
    int32_t type;
    uint8_t reserved68[8];
};
extern const MdGroupTypeName g_typeKeyMap[MD_GROUP_TYPES];
[[nodiscard]] int mapGetGroupTypeSize(void);
const char* mapGetGroupType(int type); // NULL: none
const char* mapGetRestGroupType(int type);
[[nodiscard]] int validateRestGroupType(const char* restName); // the type, or MD_NO_TYPE
[[nodiscard]] int isItValidRestKeyType(const char* name);      // the same, by either name

constexpr int MD_MEMBER_LIST_SIZE = 12289;

// Members of MD_PORTS and MD_SFPS are port indexes.
struct QMTGroupRecord {
    enum Feature : int32_t { STATIC = 0, PREDEFINED = 1, PORT_NAME = 2, NODE_WWN = 3 };

    uint8_t reserved0[4];
    int32_t type;
    int32_t force;
    uint8_t reserved12[8];
    int32_t feature;
    char name[33];
    char source[33]; // of a clone
    char members[MD_MEMBER_LIST_SIZE];
    char pattern[MD_MEMBER_LIST_SIZE];
    char added[MD_MEMBER_LIST_SIZE];
    char removed[MD_MEMBER_LIST_SIZE];
    uint8_t reserved49246[13318];
    int32_t isModifiable;
    uint8_t reserved62568[4];
};
[[nodiscard]] int md_get_group(const char* name, int isPredefined, QMTGroupRecord*);
[[nodiscard]] int mdConfigGetGroup(const char* name, int, QMTGroupRecord*);
[[nodiscard]] int mdConfigGetGrpFeature(const char* name); // 0: there is no such group
char* md_get_default_group_list(int);
char* md_get_ud_group_list(int);
[[nodiscard]] int md_group_create(const QMTGroupRecord*, int* status);
[[nodiscard]] int md_group_clone(const QMTGroupRecord*, int* status);
[[nodiscard]] int md_group_delete(const QMTGroupRecord*, int* status);
[[nodiscard]] int md_group_member_add(const QMTGroupRecord*, int* status);
[[nodiscard]] int md_group_member_delete(const QMTGroupRecord*, int* status);
[[nodiscard]] int md_group_member_restore(const QMTGroupRecord*, int* status); // the members, or "-all"
[[nodiscard]] int md_group_member_update(const QMTGroupRecord*, int* status);
[[nodiscard]] int md_group_pattern_update(const QMTGroupRecord*, int* status);
[[nodiscard]] int md_convert_to_portindex(const char* members, char** out);
[[nodiscard]] int md_convert_to_slot(const char* members, char** out);

// ---- Pausing

struct QMTPauseRecord {
    enum Action : int32_t { PAUSE = 1, CONTINUE = 2 };

    uint8_t reserved0[4];
    int32_t action;
    int32_t type;
    char members[MD_MEMBER_LIST_SIZE]; // or "all"
    uint8_t reserved12301[1031];
};
[[nodiscard]] int isTypeValidForPauseContinue(int type);
[[nodiscard]] int isMembersRequired(int type);
char* mdConfigGetGroupPauseList(int type, int* status);
[[nodiscard]] int md_config_apply(const QMTPauseRecord*, int* status);

} // extern "C"
