// The extension manager's IP interfaces and routes. Calls return 0 or a code for esm_lasterr.
#pragma once

#include <cstdint>

#include "tarix/ip_address.h"

extern "C" {

[[nodiscard]] int esm_get_node(int slot, int dp, uint32_t* node); // the node number of a data processor
constexpr uint32_t esmAllNodes = UINT32_MAX;
constexpr int esmAllPorts = -1;

enum EsmIpField : uint32_t {
    ESM_IP_PORT = 0x1,
    ESM_IP_DP = 0x2,
    ESM_IP_ADDRESS = 0x4,
    ESM_IP_MASK = 0x8,
    ESM_IP_MTU = 0x10, // this and the next two belong to an interface
    ESM_IP_VLAN = 0x20,
    ESM_IP_SPECIAL_MTU = 0x40,
    ESM_IP_GATEWAY = 0x10, // belongs to a route
};

struct esm_ipaddr_rec {
    enum Flag : uint8_t { LAN = 0x20, SPECIAL_MTU = 0x80 };

    char name[32];
    int32_t uport;
    uint8_t reserved36[2];
    int16_t unassigned; // -1 in requests
    uint16_t dp;
    uint8_t reserved42[2];
    uint16_t vlan;
    uint8_t reserved46[2];
    uint16_t mtu;
    uint8_t family;
    uint8_t ifFlags;
    uint32_t status;
    uint32_t validMask;  // EsmIpField bits of the fields that hold a value
    uint32_t changeMask; // EsmIpField bits of the fields that a request sets
    uint8_t address[16];
    uint8_t mask[16];
    uint8_t reserved96[8];
};

struct esm_iproute_rec {
    int32_t uport;
    uint8_t reserved4[4];
    uint32_t unassigned; // 0xffff in requests
    uint8_t family;
    uint8_t reserved13;
    uint16_t dp;
    uint8_t reserved16[8];
    uint32_t status;
    uint32_t validMask;
    uint32_t changeMask;
    uint8_t reserved36[4];
    uint8_t address[16]; // the destination
    uint8_t mask[16];
    uint8_t gateway[16]; // zeros: none
};

// The caller frees the arrays. NULL means that there are no entries.
[[nodiscard]] int esm_ipaddr_get(int application, uint32_t node, int port, int, esm_ipaddr_rec** out, uint32_t* count);
[[nodiscard]] int esm_ipaddr_add(int application, const esm_ipaddr_rec*);
[[nodiscard]] int esm_ipaddr_mod(int application, const esm_ipaddr_rec*);
[[nodiscard]] int esm_ipaddr_del(int application, const esm_ipaddr_rec*);

[[nodiscard]] int esm_iproute_get(int application, uint32_t node, int port, int, esm_iproute_rec** out,
                                  uint32_t* count);
[[nodiscard]] int esm_iproute_add(int application, const esm_iproute_rec*);
[[nodiscard]] int esm_iproute_mod(int application, const esm_iproute_rec*);
[[nodiscard]] int esm_iproute_del(int application, const esm_iproute_rec*);

constexpr int esmFlagsTextSize = 128;
void esm_ipaddr_flags_ntos(char text[esmFlagsTextSize], uint32_t status);
void esm_iproute_flags_ntos(char text[esmFlagsTextSize], uint32_t status);

// Finds the largest packet that reaches a destination.
constexpr uint16_t esmSmallestProbe = 64;
struct EsmPathProbe {
    enum Tool : uint32_t { PATH_MTU = 3 };
    enum Limit : uint32_t { USUAL_LIMIT = 32000 };
    enum Option : uint16_t { WITH_L2COS = 0x8 };

    uint32_t tool;
    uint8_t reserved4[4];
    uint16_t node;
    uint8_t reserved10[2];
    uint32_t uport;
    uint8_t source[16];
    uint8_t destination[16];
    uint16_t family;
    uint8_t reserved50[2];
    uint16_t size; // esmSmallestProbe
    uint16_t typeOfService;
    uint8_t reserved56[2];
    uint16_t l2cos;
    uint32_t limit;
    uint8_t reserved64[48];
    uint16_t options;
    uint8_t reserved114[62];
};
struct EsmPathReply {
    enum Attempt : uint8_t { PEER_SEEN = 0x40 };

    uint8_t reserved0[116];
    uint8_t attempts[3];
    uint8_t reserved119[45];
    uint32_t mtu; // esmSmallestProbe when no answer came
};
constexpr int esmPortNotOnline = -102;
[[nodiscard]] int esm_iptool_pmtu(int application, const EsmPathProbe*, EsmPathReply** out); // from malloc

} // extern "C"
