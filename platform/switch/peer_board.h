// Asks the other control processor for what only it knows.
#pragma once

#include <cstdint>
#include <optional>

namespace mox {

// Returns nothing when there is no other control processor, or when it does not answer within a few seconds.
std::optional<int32_t> peerBoardModel();

} // namespace mox
