// The monitoring suite: the health of the switch and the latency of its ports.
#pragma once

#include <cstdint>

extern "C" {

struct SwitchHealth {
    uint8_t reserved0[4];
    int32_t state; // 1 down, 2 marginal, 3 healthy
    char status[1025];
    char contributors[9603]; // the components that caused the state
};

[[nodiscard]] int is_pelk_enabled(void); // not 0: the suite is on
[[nodiscard]] int md_get_SSP_data(SwitchHealth*);

// The latency state of each FC port.
struct PortLatencies {
    int32_t count;
    struct {
        int32_t port; // user port
        int32_t state;
    } ports[1800];
};
static_assert(sizeof(PortLatencies) == 14404);
[[nodiscard]] int md_get_ports_latency(PortLatencies*); // 0 ok

// The text for a code of the suite (md_codes.h).
void mapCliErrToStr(int code, char* text, int size);

} // extern "C"
