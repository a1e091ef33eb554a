// User ports that run as Ethernet (CEE) ports.
#pragma once

#include "tarix/port_config.h"

// Positions in the words that portcfg_get returns.
namespace EthernetConfig {
constexpr PortBits persistentlyDisabled{0, 0x8040}; // either
constexpr PortBits speed{2, 0x3e0};                 // an EthernetSpeed
constexpr PortBits breakout{2, 0xc00};              // 1: the port is split into four
} // namespace EthernetConfig

extern "C" {

const char* dce_api_err_code2str(int code);

[[nodiscard]] int get_ifname(const char* slotPort, char** interface); // 0 ok; the name comes from malloc
void convert_ifname_to_slotport(const char* interface, char slotPort[64]);
void get_fcoe_prio_bmap(char* text, int size, uint8_t priorities, int); // writes the numbers of the priorities

[[nodiscard]] int portcfg_get(int port, uint32_t words[5], int); // 0 ok, as all below unless said

enum EthernetSpeed : int32_t { ETHERNET_10G = 6, ETHERNET_25G = 19, ETHERNET_40G = 20 };

// See port_config.h for result and text.
[[nodiscard]] int portCfgSetEthSpeed(int port, int speed, int, PortConfigText*, int);

enum BreakoutMode : int32_t { BREAKOUT_ENABLED = 0, BREAKOUT_DISABLED = 1 };
[[nodiscard]] int fportGetBreakoutMode(SwitchHandle, int port); // another value for a port without breakout
[[nodiscard]] int fportValidateBreakoutPort(SwitchHandle, int port, int enable, char* text, int size);
[[nodiscard]] int fportBreakoutPort(SwitchHandle, int port, int enable, char* text, int size);

struct EthernetCounters {
    uint32_t frames[26];    // by size, error and kind
    uint32_t pauseTimes[8]; // by priority
    uint8_t reserved136[120];
};
enum PortAdminCommand : int32_t { PORT_READ_ETHERNET_COUNTERS = 96 };
[[nodiscard]] int fportAdmin(SwitchHandle, int port, int command, void* record);

} // extern "C"
