// The monitoring suite and its daemon, which watches how healthy the switch is.
#pragma once

#include <cstdint>

extern "C" {

struct SwitchHealth {
    int32_t state; // 1 down, 2 marginal, 3 healthy
    char status[1025];
    char contributors[9603]; // what made it so
};

[[nodiscard]] int is_pelk_enabled(void); // not 0: the suite is on
[[nodiscard]] int md_get_SSP_data(SwitchHealth*);

// How long frames wait at the FC ports, as states of the suite.
struct PortLatencies {
    int32_t count;
    struct {
        int32_t port; // user port
        int32_t state;
    } ports[1800];
};
static_assert(sizeof(PortLatencies) == 14404);
[[nodiscard]] int md_get_ports_latency(PortLatencies*); // 0 ok

// The text of one of the suite's codes; a few of them tell more with a context.
void mapCliErrToStr(int code, char* text, int size, const void* context = nullptr);

} // extern "C"
