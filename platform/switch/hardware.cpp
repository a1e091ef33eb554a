#include "platform/switch/hardware.h"

#include <iterator>

#include "tarix/chassis.h"
#include "tarix/em.h"

namespace mox {

namespace {

struct Input {
    int32_t code;
    const char* name;
};
constexpr Input inputs[] = {{4, "AC"}, {8, "DC"}, {48, "HVAC"}, {80, "HVDC"}, {84, "AC"}, {100, "AC"}};

constexpr const char* ledStates[] = {
    "STEADY_BLACK", "STEADY_YELLOW", "SLOW_YELLOW",  "FAST_YELLOW",       "STEADY_GREEN",        "SLOW_GREEN",
    "FAST_GREEN",   "FLICKERING",    "YELLOW_GREEN", "SLOW_YELLOW_GREEN", "MEDIUM_YELLOW_GREEN",
};

} // namespace

bool isEmbeddedSwitch()
{
    return sysconIsEmbeddedPlatform() != 0;
}

int32_t mox_getNumOfSlots()
{
    int slots = 0;
    return em_get_slot_count(&slots) == 0 ? slots : -1;
}

const char* getPSFanstring(int32_t code, bool quiet)
{
    const bool namesDirection = (code == 1 || code == 2) && sysconIs16GFCSwitch();
    if (code == 1)
        return namesDirection ? "forward (non-portside exhaust)" : "non-portside exhaust";
    if (code == 2)
        return namesDirection ? "reverse (non-portside intake)" : "non-portside intake";
    for (const auto& input : inputs)
        if (input.code == code)
            return input.name;
    return quiet ? nullptr : "not available";
}

const char* getPortLedStateInString(uint32_t code)
{
    return ledStates[code < std::size(ledStates) ? code : 0];
}

} // namespace mox
