// Helpers for the functions that change and read the settings of an FC port.
#pragma once

#include <algorithm>
#include <bit>
#include <utility>

#include "tarix/port_config.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ports/settings.h"

namespace tarix::ports {

constexpr int unchanged = 1;
constexpr int noSuchPort = -1;
constexpr int invalidValue = -3;
constexpr int notSupported = -16;
constexpr int notTogether = -26;

// Runs a function of the switch OS on a port that exists.
template <typename Change>
int configure(const char* function, int port, Change change)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    const auto found = model().ports.find(port);
    return found != model().ports.end() ? change(found->second) : noSuchPort;
}

inline PortSettings& settingsOf(const Port& port)
{
    return port.part<PortSettings>();
}

inline PortRecord& recordOf(int port)
{
    return model().records.ports[port];
}

inline void setDport(int port, bool runs)
{
    uint32_t& state = recordOf(port).dportState;
    state = (state & ~PortRecord::DPORT) | (runs ? PortRecord::DPORT & -PortRecord::DPORT : 0);
}

inline bool isOnline(int port)
{
    return recordOf(port).state == PortRecord::ONLINE;
}

inline bool has(const Port& port, PortBits setting)
{
    return (port.configuration[setting.word] & setting.mask) == setting.mask;
}

inline bool can(const Port& port, PortBits capability)
{
    return (port.capabilities[capability.word] & capability.mask) == capability.mask;
}

template <typename Value>
int store(Value& to, Value value)
{
    return std::exchange(to, value) == value ? unchanged : 0;
}

inline int setBits(Port& port, PortBits bits, uint32_t value)
{
    uint32_t& word = port.configuration[bits.word];
    return store(word, (word & ~bits.mask) | (value & bits.mask));
}

inline int setBits(Port& port, PortBits bits, bool on)
{
    return setBits(port, bits, on ? bits.mask : 0);
}

// Whether a port negotiates its speed. With a speed level it always does, and the speed code is the highest speed.
constexpr bool isNegotiated(int speedCode, int level)
{
    constexpr int modes[] = {0, 9, 11};
    return level != 0 || std::ranges::count(modes, speedCode) != 0;
}

// Stores a number in a group of bits.
inline int setNumber(Port& port, PortBits bits, int number)
{
    return setBits(port, bits, uint32_t(number) << std::countr_zero(bits.mask));
}

// Returns 0 if any of the calls has changed something.
template <typename... Codes>
int anyChange(Codes... codes)
{
    return ((codes == unchanged) && ...) ? unchanged : 0;
}

// Reads a setting as it was stored.
inline int readBack(const char* function, int port, int32_t PortSettings::*setting, int* out)
{
    return configure(function, port, [&](const Port& found) {
        *out = settingsOf(found).*setting;
        return 0;
    });
}

} // namespace tarix::ports
