// Checks that precede a change of the FCoE settings.
#pragma once

#include <cstdint>

extern "C" {

const char* fcoed_err_msg(int code);

enum FcoeCode : int32_t {
    FCOE_PROVISIONED = -12,
    FCOE_MEMBERS_CONFLICT = -13,
    FCOE_CHANNEL_PROVISIONED = -14,
    FCOE_NO_MEMBERS = -15,
    FCOE_GE_MEMBER = -16,
    FCOE_STATIC_CHANNEL = -22,
    FCOE_NAME_TOO_LONG = -23,
    FCOE_NAME_CHARACTERS = -24,
};
enum FcoeMode : int32_t { FCOE_DEFAULT_MODE = 1, FCOE_UCS_MODE = 3 };
enum FcoeCarrier : int32_t { FCOE_ON_INTERFACE = 1, FCOE_ON_CHANNEL = 2 };

[[nodiscard]] int validate_fcoe_provision(const char* name, int carrier);      // FCOE_PROVISIONED or 0
[[nodiscard]] int validate_fcoe_provision_on_lag_members(const char* channel); // FCOE_PROVISIONED, FCOE_NO_MEMBERS or 0
[[nodiscard]] int validate_lag_having_ge_port(const char* channel);            // FCOE_GE_MEMBER or 0

// 0 ok, else the text gives the reason. Pass -1 for a value that the request does not set.
[[nodiscard]] int mox_validate_fcoe_mode(const char* name, int carrier, int mode, char* text, int size);
[[nodiscard]] int mox_validate_fcoe_provision_parameters(int enable, int mode, int, char* text, int size);
[[nodiscard]] int mox_validate_slot_port_param(const char* interface, char text[256]);

// Converts a MAC address to the form in which requests to the FCoE service have it. Negative: the text is none.
constexpr int fcoeMacSize = 52;
[[nodiscard]] int validate_and_convert_mac(const char* text, uint8_t address[fcoeMacSize]);

struct FcoeFabricMapConfig {
    enum Change : uint32_t {
        CREATE = 0x2,
        DELETE = 0x4,
        VLAN = 0x8,
        FC_MAP = 0x20,
        FABRIC_ID = 0x40,
        PRIORITY = 0x80,
        KEEP_ALIVE_TIMEOUT = 0x100,
        KEEP_ALIVE_INTERVAL = 0x200,
    };
    uint32_t changes;
    char name[32];
    uint32_t vlan;
    uint32_t fabricId;
    uint32_t fcMap;
    uint32_t priority;
    uint32_t keepAliveInterval;
    uint32_t keepAliveTimeout;
    uint8_t reserved60[12];
};

[[nodiscard]] int validate_fab_map_name(const char* name); // 0, or a FCOE_NAME code
[[nodiscard]] int verify_fab_map_exists(const char* name, int* exists, int*);
[[nodiscard]] int convert_fcmap_to_int(const char* text);

// These return 0, or append the reason for the refusal to the text.
[[nodiscard]] int mox_validate_Fabricmap_Parameters(uint32_t changes, const FcoeFabricMapConfig*, char text[256]);
[[nodiscard]] int mox_validate_Fabricmap_Create_Parameters(uint32_t changes, const FcoeFabricMapConfig*,
                                                           char text[256]);
[[nodiscard]] int mox_validate_Fabricmap_Delete_Parameters(uint32_t changes, const FcoeFabricMapConfig*,
                                                           char text[256]);

} // extern "C"
