// Reads ports as requests name them: "slot/port", or only a slot. Lists of ports are in mox/platform.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <mox/platform.h>

namespace mox {

struct SlotPort {
    int32_t slot = 0;
    int32_t port = 0;
};

std::optional<SlotPort> process_slotport_str(std::string_view text);
int32_t userPortOf(const std::optional<SlotPort>&);             // negative when there is no such port
SlotPort placeOf(int32_t port);                                 // {-1, -1} when there is no such user port
std::optional<int32_t> process_slot_str(std::string_view text); // ignores a "/" and what follows it

// Returns the items that MOXQMTPortListParser puts into its list.
std::vector<std::string> portListItems(std::string_view text, int32_t objectType, bool isRest);

} // namespace mox
