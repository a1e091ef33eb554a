// Signed common-transport requests to the management agents of host bus adapters, and questions
// about what other switches can do.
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
    int32_t result;  // below
    CtUnitPtr reply; // of an accepted request, else empty
};

// The result is 0 or above with a reply; MOX_INVALID_PARAMETER: no such port in the fabric;
// MOX_NO_RESOURCES: no memory, or no signing key is set; MOX_NOT_FOUND: no usable answer; else
// reason << 16 | explanation of a rejected request.
HbaAnswer mox_HBASendCT(const uint8_t portWwn[8], uint16_t command, std::span<const uint8_t> payload,
                        uint32_t timeLimit);

} // namespace mox
