// Sends signed common-transport requests to the management agents of host bus adapters.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "tarix/ct.h"

namespace mox {

using Sha1Digest = std::array<uint8_t, 20>;
std::optional<Sha1Digest> HmacSha1(std::span<const uint8_t> data, std::span<const uint8_t> key);

struct CtUnitDeleter {
    void operator()(CtUnit* unit) const { iu_free(unit); }
};
using CtUnitPtr = std::unique_ptr<CtUnit, CtUnitDeleter>;

struct HbaAnswer {
    int32_t result;  // see mox_HBASendCT
    CtUnitPtr reply; // only for an accepted request
};

// Sends a request and waits for the reply. The result is 0 or above when there is a reply. Failures are
// MOX_INVALID_PARAMETER (the fabric has no such port), MOX_NO_RESOURCES (no memory, or no signing key), MOX_NOT_FOUND
// (no usable reply), and reason << 16 | explanation when the agent has rejected the request.
HbaAnswer mox_HBASendCT(const uint8_t portWwn[8], uint16_t command, std::span<const uint8_t> payload,
                        uint32_t timeLimit);

} // namespace mox
