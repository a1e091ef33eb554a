// The other control processor: its address, and what only it knows.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace mox {

// Returns its IPv4 address inside the chassis, or an empty text when there is no other control processor.
std::string peerAddress();

// Returns nothing when there is no other control processor, or when it does not answer within a few seconds.
std::optional<int32_t> peerBoardModel();

} // namespace mox
