// What reading and changing a blade share.
#pragma once

#include "platform/text/words.h"
#include "providers/chassis/blades/classes.h"
#include "providers/chassis/hardware.h"
#include "tarix/blades.h"

namespace mox {

constexpr char invalidSlot[] = "Invalid  Slot"; // clients know it with its two blanks

// From 1 in a chassis; 0 on a fixed-port switch.
bool isValidSlot(int32_t slot);

inline bool isProcessorType(const EmInventory& blade)
{
    return blade.type == EM_CP_BLADE || blade.type == EM_CP_BLADE_2;
}

// It is there and has power.
inline bool isUsable(const EmInventory& blade)
{
    return blade.state != -1 && blade.state != EM_VACANT && blade.state != EM_INSERTED;
}

// A control processor that can be asked.
inline bool check_CpState(const EmInventory& blade)
{
    return isProcessorType(blade) && isUsable(blade);
}

// The number of the control processor in a slot.
int32_t getcp_number(int32_t slot);

// The watts that a blade uses; 0 when there is none, -1 when the monitor does not answer.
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
