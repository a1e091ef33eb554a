// Converts what the fabric traffic controller knows about a link to lists of entries, for the devices of a switch and
// the ports of a gateway.
#pragma once

#include <vector>

#include "core/kit/provider.h"
#include "platform/text/words.h"
#include "tarix/ftc.h"

namespace mox::ftc {

MapEntry numberEntry(std::string id, uint32_t value);

// Returns an entry for each bit that is set, or a single entry "none".
std::vector<MapEntry> bitEntries(const char* id, std::span<const Word<uint32_t>> names, uint32_t bits);

std::vector<MapEntry> congestionEntries(uint32_t states); // bits of FtcDeviceEntry::Congestion

// The signalling capabilities of a link. With the link's faults, its thresholds for a degraded link follow.
std::vector<MapEntry> capabilityEntries(const FtcSignals&, const FtcLinkFaults* = nullptr);

} // namespace mox::ftc
