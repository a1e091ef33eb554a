// What this switch is and can do: platform, blades, features and modes.
#pragma once

#include <cstdint>

namespace mox {

// The first drops the answers that are kept for the current logical switch. The second has nothing to release.
// MOX_Initialize and MOX_Cleanup call them.
void partInit_vyx_utils();
void partUnInit_vyx_utils();

// Whether the current logical switch runs in Access Gateway mode.
bool inAccessGatewayMode();

// Whether a REST class or leaf with this mask (MOX_PlatformMask) exists in the switch's current mode.
bool mox_rest_is_platform_supported(uint32_t platformMask);

// While an object of this class exists, the calling thread reads the switch's mode only once. Use it to go over all
// leaves of an object or a document.
class SteadyMode {
public:
    SteadyMode();
    ~SteadyMode();
    SteadyMode(const SteadyMode&) = delete;
    SteadyMode& operator=(const SteadyMode&) = delete;
};

// Blades are known by an id, which is a part of their type.
inline int32_t getBladeId(uint32_t bladeType)
{
    return bladeType >> 8 & 0xffff;
}
bool isBladeFCRCapable(int32_t bladeId);
bool isBladeFCOECapable(int32_t bladeId);

// Returns 0 when the slot is valid or nothing can be said of any slot, -1 when the number of slots is not known, -2
// when there is no such slot, and -3 when it is empty.
int32_t mox_switch_check_valid_slot(int32_t slot);

// Whether the FC router knows the current logical switch. Also true when the question fails, but not when no router
// runs.
bool hasFabricTag();

enum OperationMode : int32_t { TELCO_MODEL = 1, ACCESS_GATEWAY = 2, BOARD_157 = 4 };
int32_t getSwitchOperationMode(); // OperationMode bits; -1 when the platform did not answer

bool mox_getFwdlType();         // whether this control processor is downloading firmware
int32_t mox_tqGetDaemonState(); // of flow monitoring: 0 ready, -4 not ready yet, else why it is not supported

} // namespace mox
