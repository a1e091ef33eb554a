// What the operations of Zorvant_SwitchGigEPort share.
#pragma once

#include "providers/ethernet/cee/interface_requests.h"
#include "providers/ethernet/extension/extension_ports.h"
#include "tarix/esm.h"
#include "tarix/ge_state.h"

namespace mox {

struct GePortSpeed {
    const char* word;
    int64_t bitsPerSecond;
    GeSpeed portCode;
    EsmSpeed esmCode;
};

constexpr int64_t gigabit = 1'000'000'000;

constexpr GePortSpeed gePortSpeeds[] = {
    {"1-ge", gigabit, GE_SPEED_1G, ESM_SPEED_1G},
    {"10-ge", 10 * gigabit, GE_SPEED_10G, ESM_SPEED_10G},
    {"10-ge", 10 * gigabit, GE_SPEED_10G_FIXED, ESM_SPEED_10G},
    {"25-ge", 25 * gigabit, GE_SPEED_25G, ESM_SPEED_25G},
    {"40-ge", 40 * gigabit, GE_SPEED_40G, ESM_SPEED_40G},
    {"100-ge", 100 * gigabit, GE_SPEED_100G, ESM_SPEED_100G},
};

// The port that the object names. Refuses the request when there is none; the error has the opcode of a Get in every
// operation.
GigePort getSlotPort(MOX_Session*, MOX_Instance&);

// A port's settings in the extension manager.
struct GePortConfigReply {
    int status;
    std::optional<EsmPortConfig> config;
};
GePortConfigReply askConfig(int application, int32_t port);

// Nothing when the setting cannot be read.
std::optional<bool> isPersistentlyDisabled(int32_t gePort);

// What a Get shows where there is no setting.
constexpr char noMode[] = "Mode configuration not supported";
constexpr char noFec[] = "N/A";
bool hasFec(const EsmPortConfig&);

} // namespace mox
