// Ports as requests name them: "slot/port", or a slot alone. Lists of ports: mox/platform.h.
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
std::optional<int32_t> process_slot_str(std::string_view text); // what follows a "/" does not count

// 0 when the text has decimal digits only, even none; else -1.
int32_t check_integer_param(std::string_view text);

// What MOXQMTPortListParser puts into its list.
std::vector<std::string> portListItems(std::string_view text, int32_t objectType, bool isRest);

} // namespace mox
