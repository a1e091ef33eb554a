// What only the other control processor knows of itself.
#pragma once

#include <cstdint>
#include <optional>

namespace mox {

// Nothing when there is no other one, or it does not answer within a few seconds.
std::optional<int32_t> peerBoardModel();

} // namespace mox
