// The extension service manager: ports that carry Fibre Channel over IP.
#pragma once

#include <cstdint>

extern "C" {

struct EsmPortConfig {
    int32_t port; // user port
    uint16_t kind; // 2: GE port
    int32_t speed; // 2 1G, 3 10G, 8 25G, 4 40G, 7 100G
    int32_t autoNegotiation;
    uint8_t fecMode;
    uint16_t protocol; // 0xc000, either bit: the port runs in LAN mode
};

// Ports of one kind; port -1: all of them. The array comes from malloc.
int esm_portcfg_get(int application, int port, int kind, EsmPortConfig** out, int* count);

// The first and last port of a kind in a slot; negative when there is none.
int esm_get_min_port(int slot, int, int, int kind);
int esm_get_max_port(int slot, int, int, int kind);

int esm_get_uport(int slot, int portInSlot, int kind); // user port; negative: none
int esm_port_present(int port, int kind);

const char* esm_lasterr(int code); // what the code of a call means; 0: the last failure

} // extern "C"
