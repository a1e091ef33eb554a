#include "platform/ports/port_speeds.h"

#include <algorithm>
#include <atomic>
#include <iterator>

#include <mox/agents.h>

#include "tarix/flow.h"

namespace mox {

namespace {

std::atomic<int32_t> flowMonitoringStatus = -1;

// MB/s, indexed by the platform's speed code.
constexpr int32_t speeds[] = {0,    200,  400,  600,  800,  1000,  1500,  2000,  2500,  3000,  3500,  4000,
                              5000, 6000, 7000, 8000, 9000, 10000, 11000, 12000, 13000, 14000, 15000, 16000};

constexpr uint32_t bit(int number)
{
    return uint32_t{1} << number;
}

// How one of the platform's capability words shows a feature: by bits that are set, and others that are clear.
struct Ability {
    int word;
    uint32_t set;
    uint32_t clear = 0;

    bool isIn(const uint32_t* capabilities) const { return (capabilities[word] & (set | clear)) == set; }
};

struct Feature {
    uint32_t feature;
    Ability ability;
};
constexpr Feature features[] = {
    {0x1, {0, bit(14)}},
    {0x2, {0, bit(24)}},
    {0x4, {0, bit(25)}},
    {0x8, {0, 0, bit(30)}},
    {0x10, {0, bit(31)}},
    {0x20, {1, bit(18)}},
    {0x40, {2, bit(2)}},
    {0x80, {2, bit(0)}},
    // 0x100 to 0x400: flow monitoring
    {0x800, {2, bit(9), bit(27)}},
    {0x1000, {2, bit(11)}},
    {0x2000, {2, bit(12)}},
    {0x4000, {2, bit(27)}},
    {0x8000, {2, bit(26)}},
    {0x10000, {1, bit(28)}},
};
constexpr int flowMonitoringShift = 8;
constexpr uint32_t flowMonitoringBits = 0x7;

} // namespace

int32_t mox_convertMBtoSpeed(int32_t megabytesPerSecond)
{
    const auto* speed = std::find(std::begin(speeds), std::end(speeds), megabytesPerSecond);
    return speed == std::end(speeds) ? -1 : static_cast<int32_t>(speed - speeds);
}

int32_t mox_convertSpeedtoMB(int32_t code)
{
    return code >= 0 && code < static_cast<int32_t>(std::size(speeds)) ? speeds[code] : -1;
}

// Returns what flow monitoring can do at the port, or 0 while it is not available (mox/agents.h).
static uint32_t mox_tqGetPortCapability(int32_t port)
{
    return mox_get_TQ_status() == 0 ? std::max(tqGetPortCapability(port), 0) : 0;
}

uint32_t getPortCapSupported(const uint32_t* capabilities, int32_t port)
{
    if (!capabilities)
        return 0;
    uint32_t supported = (mox_tqGetPortCapability(port) & flowMonitoringBits) << flowMonitoringShift;
    for (const auto& [feature, ability] : features)
        if (ability.isIn(capabilities))
            supported |= feature;
    return supported;
}

} // namespace mox

void mox_set_TQ_status(int32_t status)
{
    mox::flowMonitoringStatus = status;
}

int32_t mox_get_TQ_status()
{
    return mox::flowMonitoringStatus;
}
