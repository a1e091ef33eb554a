// Switch-wide settings of the monitoring suite, and its profiles. Unless stated otherwise, functions return 0 or an
// MdCode. The caller frees returned texts, which may be NULL.
#pragma once

#include "tarix/md_codes.h"

extern "C" {

// ---- Actions, as one text: "RASLOG,EMAIL"

constexpr int MD_ACTION_TEXT_SIZE = 141;

struct MdAction {
    char word[33];
    char restWord[35];
    int32_t bit; // -1 ends the table
};
const MdAction* md_get_action_bmap(void);
[[nodiscard]] int md_get_actions(char text[MD_ACTION_TEXT_SIZE]);
[[nodiscard]] int md_set_actions(const char* text);
void mdGetActionsString(uint32_t bits, char* text, int size);
[[nodiscard]] int md_config_get_supported_actions(uint32_t* bits, int* status);
const char* mdGetActionSeverityStr(int severity); // 1 to 4

// ---- Mail

// An empty field is left as it is; "NONE" clears it.
struct MdMailRecord {
    enum Operation : int32_t { SET = 2, CLEAR_RELAY = 3 };

    uint8_t reserved0[4];
    int32_t operation;
    char recipients[646]; // "a,b"
    char relayHost[41];
    char domain[257];
    char subject[257];
    char body[513];
    char sender[129];
};

// Settings of logical switch 0.
[[nodiscard]] int md_config_get_relay_ip_dname(char** relayHost, char** domain, int* status);

char* md_config_get_email_address(int* status);
char* md_config_get_from_address(int* status);
[[nodiscard]] int validateEmailAddress(const char* addresses, int most);
[[nodiscard]] int md_cfg_email_update(const MdMailRecord*); // recipients and sender
[[nodiscard]] int relayHostConfig(const MdMailRecord*);
[[nodiscard]] int mdWelcomeMail(const MdMailRecord*);

// ---- Modes

enum MdDecommissionMode : int32_t { MD_DECOMMISSION_WITH_DISABLE = 0, MD_DECOMMISSION_IMPAIR = 1 };
[[nodiscard]] int md_config_get_effective_decom_mode(int* mode, int* status);
[[nodiscard]] int md_set_decom_behavior(int mode);
void mdGetGlobalQtConfig(uint32_t* seconds);
[[nodiscard]] int mdSetGlobalQtConfig(int, const char* seconds);
[[nodiscard]] int mdGetPelkNotifyMode(int* mode);
const char* getPelkNotifModeStr(int mode);
[[nodiscard]] int mdProcessPelkNotifyMode(const char* mode);

// ---- Profiles of fabric performance impact (FPI)

constexpr uint32_t FPI_NOT_GIVEN = 0xffffffff;

struct FpiState {
    enum Threshold {
        IMPACT_LATENCY,
        LOSS_LATENCY,
        CREDIT_ZERO_1_SEC,
        CREDIT_ZERO_5_SEC,
        CREDIT_ZERO_10_SEC,
        TRANSMIT_PERCENTAGE = 20, // the ones before it are for internal use
    };

    char name[33];
    uint32_t thresholds[TRANSMIT_PERCENTAGE + 1];
};

struct FpiProfile {
    enum PortKind : uint32_t { F_PORTS = 2, E_PORTS = 4 };
    enum Flag : uint32_t { ACTIVE = 1, PREDEFINED = 2 };

    char name[33];
    uint32_t portKinds;
    uint8_t reserved40[4];
    uint32_t flags;
    char action[33];
    char actionParam[33]; // the name of a clone
    uint8_t reserved114[482];
    FpiState oversubscription;
    FpiState performanceImpact;
    FpiState frameLoss;
};

struct FpiProfileList {
    uint8_t reserved0[4];
    int32_t count;
    FpiProfile profiles[16]; // the list of all profiles can have more
};
[[nodiscard]] int md_get_fpi_policy(const char* name, FpiProfile*);
void md_get_fpi_state_thresh(const char* name, FpiProfile*);          // only the thresholds
[[nodiscard]] int md_get_fpi_all_policies(FpiProfileList** out, int); // from malloc
[[nodiscard]] int md_fpi_policy_present(const FpiProfile*);           // 0: it is
[[nodiscard]] int md_create_fpi_policy(const FpiProfileList*);
[[nodiscard]] int md_update_fpi_policy(const FpiProfileList*);
[[nodiscard]] int md_clone_fpi_policy(const FpiProfileList*);
[[nodiscard]] int md_delete_fpi_policy(const FpiProfileList*);
[[nodiscard]] int md_enable_fpi_policy(const FpiProfileList*); // each profile for the ports in its portKinds
[[nodiscard]] int md_config_get_fpi_act_f_port_pl(const FpiProfileList*, FpiProfileList* out);
[[nodiscard]] int md_config_get_fpi_act_e_port_pl(const FpiProfileList*, FpiProfileList* out);
void fpipl_set_thesh_invalid_fltr(FpiProfile*); // every threshold becomes FPI_NOT_GIVEN
void fpi_process_md_errs(int code, const FpiProfile* context, char* text, int size);

// ---- Flow profiles

struct QMTProfile {
    uint8_t reserved0[4];
    char name[33];
    uint32_t threshold;
    char description[81];
    uint8_t reserved125[7];
};
struct QMTProfileList {
    uint8_t reserved0[4];
    int32_t count;
    QMTProfile profiles[144];
    uint8_t reserved19016[4];
};
[[nodiscard]] int md_get_all_profiles(QMTProfileList*);
[[nodiscard]] int validateProfileThreshold(const char* name, uint32_t threshold);
[[nodiscard]] int md_profile_ipc_reset(void);
[[nodiscard]] int md_profile_ipc_activate(void);
[[nodiscard]] int md_profile_ipc_deactivate(void);

} // extern "C"
