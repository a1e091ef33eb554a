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
std::optional<int32_t> process_slot_str(std::string_view text); // ignores a "/" and what follows it

// Returns 0 when the text has only decimal digits or is empty, else -1.
int32_t check_integer_param(std::string_view text);

// Returns the items that MOXQMTPortListParser puts into its list.
std::vector<std::string> portListItems(std::string_view text, int32_t objectType, bool isRest);

} // namespace mox
