// What the fabric traffic controller knows of a link, as lists: for a switch's devices and a gateway's ports alike.
#pragma once

#include <vector>

#include "core/kit/provider.h"
#include "platform/text/words.h"
#include "tarix/ftc.h"

namespace mox::ftc {

MapEntry numberEntry(std::string id, uint32_t value);

// An entry for each bit that is set, or the one entry "none".
std::vector<MapEntry> bitEntries(const char* id, std::span<const Word<uint32_t>> names, uint32_t bits);

std::vector<MapEntry> congestionEntries(uint32_t states); // of FtcDeviceEntry::Congestion

// How congestion is signalled; a port's own capabilities go on with its thresholds for a degraded link.
std::vector<MapEntry> capabilityEntries(const FtcSignals&, const FtcLinkFaults* = nullptr);

} // namespace mox::ftc
