// What this switch is and can do: platform, blades, features and modes.
#pragma once

#include <cstdint>

namespace mox {

// Answers that are asked once and kept for each logical switch. Called by MOX_Initialize and
// MOX_Cleanup.
void partInit_vyx_utils();
void partUnInit_vyx_utils();

// Whether the current logical switch runs in Access Gateway mode.
bool inAccessGatewayMode();

// Whether a REST class or leaf with that mask (MOX_PlatformMask) exists in the switch's mode.
bool mox_rest_is_platform_supported(uint32_t platformMask);

// While one exists, the calling thread looks at the switch's mode once and goes by that: for walks
// over all leaves of an object or a document.
class SteadyMode {
public:
    SteadyMode();
    ~SteadyMode();
    SteadyMode(const SteadyMode&) = delete;
    SteadyMode& operator=(const SteadyMode&) = delete;
};

int32_t isCorvidORHalden(int32_t model); // 1 or 2, the class of a chassis; 0: any other switch

// Blades, by the id that their blade type holds.
inline int32_t getBladeId(uint32_t bladeType)
{
    return bladeType >> 8 & 0xffff;
}
bool isBladeFCRCapable(int32_t bladeId);
bool isBladeFCOECapable(int32_t bladeId);

// 0 valid, or nothing can be said of any slot; -1 the number of slots is not known, -2 there is no such
// slot, -3 it is empty.
int32_t mox_switch_check_valid_slot(int32_t slot);

bool hasFabricTag(); // the FC router knows the current logical switch

enum OperationMode : int32_t { TELCO_MODEL = 1, ACCESS_GATEWAY = 2, BOARD_157 = 4 };
int32_t getSwitchOperationMode(); // OperationMode bits; -1 when the platform did not answer

bool mox_getFwdlType();         // a firmware download runs on this control processor
int32_t mox_tqGetDaemonState(); // flow monitoring: 0 ready, -4 not yet, else why it is not supported

} // namespace mox
