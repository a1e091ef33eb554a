// Shared by the code that reads and changes blades.
#pragma once

#include "platform/text/words.h"
#include "providers/chassis/blades/classes.h"
#include "providers/chassis/hardware.h"
#include "tarix/blades.h"

namespace mox {

constexpr char invalidSlot[] = "Invalid  Slot"; // clients expect the two blanks

// Whether the slot exists. Slots of a chassis are counted from 1; a fixed-port switch has slot 0.
bool isValidSlot(int32_t slot);

inline bool isProcessorType(const EmInventory& blade)
{
    return blade.type == EM_CP_BLADE || blade.type == EM_CP_BLADE_2;
}

// Whether the blade is present and has power.
inline bool isUsable(const EmInventory& blade)
{
    return blade.state != -1 && blade.state != EM_VACANT && blade.state != EM_INSERTED;
}

inline bool isEnabled(const EmInventory& blade)
{
    return blade.state == EM_ON && em_get_hil_led_blade_disabled(&blade) == 0;
}

// Whether the blade is a control processor with power.
inline bool check_CpState(const EmInventory& blade)
{
    return isProcessorType(blade) && isUsable(blade);
}

// Returns the number of the control processor in a slot.
int32_t getcp_number(int32_t slot);

// Returns the power that a blade uses, in watts: 0 without a blade, -1 if the monitor does not answer.
int32_t getbladePwrRT(int32_t slot);

// The modes of an extension blade.
constexpr Word<> appModes[] = {{"FCIP", ESM_APP_FCIP}, {"hybrid", ESM_APP_HYBRID}};
constexpr Word<> geModes[] = {
    {"not applicable", ESM_GE_NOT_APPLICABLE}, {"copper", ESM_GE_COPPER}, {"optical", ESM_GE_OPTICAL}};
constexpr Word<> veModes[] = {
    {"10VE", ESM_10VE}, {"20VE", ESM_20VE}, {"not applicable", ESM_VE_NOT_APPLICABLE},
    {"6VE", ESM_6VE},   {"18VE", ESM_18VE},
};

struct VePorts {
    int32_t mode;
    int32_t ports;
};
constexpr VePorts vePorts[] = {{ESM_10VE, 10}, {ESM_20VE, 20}, {ESM_6VE, 6}, {ESM_18VE, 18}};

} // namespace mox
