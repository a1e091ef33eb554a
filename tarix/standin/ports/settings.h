// What the switch remembers of an FC port beside its shared record and its configuration bits.
#pragma once

#include <cstdint>
#include <string>

namespace tarix {

// Part of an FC port.
struct PortSettings {
    bool persistentlyDisabled = false;
    std::string disableReason; // a user's words
    int32_t latency = 0;       // state of the monitoring suite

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
};

} // namespace tarix
