// The domain name of the switch and its name servers.
#pragma once

#include <cstdint>

extern "C" {

struct NameServers {
    char domain[64];
    char servers[2][64]; // addresses; empty: none
    int32_t stored;      // 1 in a record that is to be stored
};

[[nodiscard]] int domNsGet(NameServers*); // not 0: nothing is configured
[[nodiscard]] int domNsSet(const NameServers*);
[[nodiscard]] int domNsReset(void);

} // extern "C"
