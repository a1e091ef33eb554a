// The ports in quarantine because of a slow-draining device.
#pragma once

#include <vector>

#include "platform/allocated.h"
#include "tarix/md_dashboard.h"

namespace mox::monitoring {

// The quarantined ports, and those that can be released without force, with a bit for each user port.
struct QuarantineSets {
    QuarantineSets()
    {
        uint32_t *first = nullptr, *second = nullptr;
        areKnown = getQuarantGrpBmp(&first, &second, &bits) >= 0;
        quarantined.reset(first);
        releasable.reset(second);
        if (!areKnown || !first || !second || bits < 0)
            bits = 0;
    }

    static bool has(const Allocated<uint32_t>& set, int port) { return set.get()[port / 32] >> port % 32 & 1; }
    bool isQuarantined(int port) const { return port < bits && has(quarantined, port); }

    // Returns the answer of sddqClear.
    int release(int port, bool force) const
    {
        const std::vector<uint32_t> none(bits / 32 + 1);
        auto only = none;
        only[port / 32] = 1u << port % 32;
        return sddqClear(only.data(), none.data(), bits, force);
    }

    Allocated<uint32_t> quarantined;
    Allocated<uint32_t> releasable;
    int bits = 0; // 0 if there are no sets
    bool areKnown;
};

} // namespace mox::monitoring
