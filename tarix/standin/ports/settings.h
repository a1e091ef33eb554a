// The data of an FC port beside its shared record and its configuration bits.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "tarix/port_config.h"

namespace tarix {

// Part of an FC port.
struct PortSettings {
    bool persistentlyDisabled = false;
    std::string disableReason; // as a user has given it
    int32_t latency = 0;       // what the monitoring suite has found; 0: no latency

    int32_t speedCode = 0; // 0: negotiated
    int32_t speedLevel = 0;
    int32_t fillWord = 0;

    int32_t buffers = 0;
    int32_t eportCredits = 0;
    bool sharesCredits = false;

    int32_t distance = 0; // km
    int32_t frameSize = 0;
    int32_t distanceCredits = 0;
    int32_t vcLinkInit = 0;

    int32_t octetCombination = 0;
    int32_t loginLimit = 126;
    bool qos = true;
    bool withoutEqualizer = false;
    int32_t peerBeacon = 0;
};

// Part of an FC port: its cable, and what happened when the link came up.
struct PortLink {
    int32_t length = 0; // km
    int32_t segmentReason = 0;
    struct {
        int type = 0;
        int group = 0;
        int hash = 0;
    } authentication;
    int trunk = -1; // the trunk that it joins when possible, identified by its first master
};

// Part of an FC port.
struct PortBinding {
    std::optional<int> address; // set if a user has chosen it
    bool hasWholeArea = false;
};

// Part of the model.
struct AreaAddressing {
    bool isDynamic = false;
    bool has8Bits = false;
};

constexpr std::array<uint32_t, 4> wordsOf(std::initializer_list<PortBits> all)
{
    std::array<uint32_t, 4> words{};
    for (const PortBits bits : all)
        words[bits.word] |= bits.mask;
    return words;
}

// The configuration and the capabilities of a new port.
constexpr auto usualConfiguration = wordsOf({PortConfig::trunking, PortConfig::congestionSignal});
constexpr auto usualCapabilities = [] {
    using namespace PortCapability;
    return wordsOf({speed4, speed8, speed10InOctet, speed16, speed32, bufferCredits, creditSharing, broadcastReset,
                    npiv, mirror, qos, rateLimit, creditRecovery, csctl, congestionSignal, dport, errorCorrection});
}();

// To be called after a change. The port is then online if it has a cable, and its settings and its switch allow it. Its
// trunk is formed again.
void updateLink(int port);
uint32_t stateChangeOf(const PortRecord&); // the last change of state that the port has reported
void markLogin(PortRecord&);               // notes whether a device is logged in at the port

// The number of a port in its WWN: the second byte, and above it the low half of the first one.
inline int portNumberIn(const uint8_t wwn[8])
{
    return (wwn[0] & 0xf) << 8 | wwn[1];
}

} // namespace tarix
