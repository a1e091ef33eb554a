// The extension service manager: ports that carry Fibre Channel over IP.
#pragma once

#include <cstdint>

extern "C" {

enum EsmSpeed : int32_t {
    ESM_SPEED_1G = 2,
    ESM_SPEED_10G = 3,
    ESM_SPEED_40G = 4,
    ESM_SPEED_100G = 7,
    ESM_SPEED_25G = 8
};
enum EsmProtocol : uint16_t { ESM_LAN_MODE = 0x4000, ESM_ANY_LAN_MODE = 0xc000 };
enum EsmPortField : uint16_t { ESM_PORT_AUTO_NEGOTIATION = 0x1, ESM_PORT_SPEED = 0x2, ESM_PORT_FEC = 0x20 };

struct EsmPortConfig {
    int32_t port; // user port
    uint8_t reserved4[4];
    uint16_t kind; // 2: GE port
    uint8_t reserved10[10];
    int32_t speed; // EsmSpeed
    int32_t autoNegotiation;
    int32_t unassigned; // -1 in requests
    uint8_t reserved32[35];
    uint8_t fecMode;
    uint8_t reserved68[16];
    uint16_t protocol;
    uint8_t reserved86[34];
    uint16_t validMask; // in a request, both hold the EsmPortField bits of the changed fields
    uint16_t changeMask;
    uint8_t reserved124[4];
};

// The settings of a port, or for -1 of all ports of the kind. The caller frees the array.
[[nodiscard]] int esm_portcfg_get(int application, int port, int kind, EsmPortConfig** out, int* count);
enum EsmPortOperation : int32_t { ESM_PORT_MODIFY = 1, ESM_PORT_TO_LAN = 15, ESM_PORT_TO_WAN = 16 };
[[nodiscard]] int esm_portcfg_set(int application, const EsmPortConfig*, int operation);

const char* esm_portfec2str(int mode);
[[nodiscard]] int esm_str2portfec(const char* text); // 0 or less: no mode

// The first and last port of a kind in a slot; negative when there is none.
[[nodiscard]] int esm_get_min_port(int slot, int, int, int kind);
[[nodiscard]] int esm_get_max_port(int slot, int, int, int kind);

[[nodiscard]] int esm_get_uport(int slot, int portInSlot, int kind); // user port; negative: none
[[nodiscard]] int esm_port_present(int port, int kind);
[[nodiscard]] int esm_get_port_type(int port); // its kind

const char* esm_lasterr(int code); // explains a code; 0 stands for the last failure

} // extern "C"
