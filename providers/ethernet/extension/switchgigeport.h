// What reading and changing a GE port share.
#pragma once

#include "platform/ethernet_request.h"
#include "providers/ethernet/extension/support.h"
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

// The port that the object names, or the end of the request: with an error of Get, whatever the operation.
GigePort getSlotPort(MOX_Session*, MOX_Instance&);

// What the Ethernet configuration service keeps of a port; nothing when it does not say.
struct GeInterface {
    bool isComplete; // else the reply was cut short, and the rest means nothing
    bool lldpDisabled;
    std::string lldpProfile;
    std::vector<int32_t> vlans;
};
std::optional<GeInterface> mox_getGePortIfConfig(const std::string& interfaceName);

} // namespace mox
