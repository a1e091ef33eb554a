#include "platform/port_speeds.h"

#include <algorithm>
#include <atomic>
#include <iterator>

#include <mox/agents.h>

#include "tarix/flow.h"

namespace mox {

namespace {

std::atomic<int32_t> flowMonitoringStatus = -1;

// MB/s by speed code.
constexpr int32_t speeds[] = {0,    200,  400,  600,  800,  1000,  1500,  2000,  2500,  3000,  3500,  4000,
                              5000, 6000, 7000, 8000, 9000, 10000, 11000, 12000, 13000, 14000, 15000, 16000};

struct CapabilityBit {
    int word;
    int bit;

    bool isIn(const uint32_t* capabilities) const { return capabilities[word] >> bit & 1; }
};

struct CapabilitySpeed {
    CapabilityBit bit;
    int32_t gigabits;
};
// The first one that a port has is its highest. 40 Gbit/s ports have no other speed.
constexpr CapabilitySpeed capabilitySpeeds[] = {
    {{1, 29}, 64}, {{1, 30}, 50}, {{2, 10}, 32}, {{1, 15}, 16}, {{0, 7}, 10},
    {{0, 12}, 8},  {{0, 6}, 4},   {{0, 4}, 2},   {{0, 3}, 1},   {{1, 24}, 40},
};

struct Feature {
    uint32_t feature;
    CapabilityBit bit;
};
constexpr Feature features[] = {
    {0x1, {0, 14}}, {0x2, {0, 24}},    {0x4, {0, 25}},    {0x10, {0, 31}},   {0x20, {1, 18}},   {0x40, {2, 2}},
    {0x80, {2, 0}}, {0x1000, {2, 11}}, {0x2000, {2, 12}}, {0x4000, {2, 27}}, {0x8000, {2, 26}}, {0x10000, {1, 28}},
};
// Features that depend on more than one bit being set.
constexpr uint32_t withoutBit30 = 0x8;
constexpr CapabilityBit bit30{0, 30};
constexpr uint32_t withoutBit27 = 0x800;
constexpr CapabilityBit bit9{2, 9};
constexpr CapabilityBit bit27{2, 27};
constexpr int flowMonitoringShift = 8;
constexpr uint32_t flowMonitoringBits = 0x7;

struct SpeedName {
    int bit;
    const char* name;
};
constexpr SpeedName speedNames[] = {
    {0, "1,"}, {1, "2,"}, {3, "4,"}, {4, "8,"}, {2, "10,"}, {5, "16,"}, {6, "32,"}, {7, "20,"}, {8, "40,"}, {15, "n/a"},
};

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

int32_t getPortSpeedFromCap(const uint32_t* capabilities)
{
    if (capabilities)
        for (const auto& speed : capabilitySpeeds)
            if (speed.bit.isIn(capabilities))
                return speed.gigabits;
    return -1;
}

uint32_t mox_tqGetPortCapability(int32_t port)
{
    return mox_get_TQ_status() == 0 ? std::max(tqGetPortCapability(port), 0) : 0;
}

uint32_t getPortCapSupported(const uint32_t* capabilities, int32_t port)
{
    if (!capabilities)
        return 0;
    uint32_t supported = (mox_tqGetPortCapability(port) & flowMonitoringBits) << flowMonitoringShift;
    for (const auto& [feature, bit] : features)
        if (bit.isIn(capabilities))
            supported |= feature;
    if (!bit30.isIn(capabilities))
        supported |= withoutBit30;
    if (bit9.isIn(capabilities) && !bit27.isIn(capabilities))
        supported |= withoutBit27;
    return supported;
}

bool isValidEE(const int32_t* monitor)
{
    return monitor && monitor[4] == 1 && monitor[1] == 0 && monitor[3] != 0;
}

std::string portsupspeed(uint32_t speeds)
{
    std::string text;
    for (const auto& [bit, name] : speedNames)
        if (speeds >> bit & 1)
            text += name;
    return text.empty() ? text : text + "Gb/s";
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
