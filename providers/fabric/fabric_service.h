// The platform's fabric service: principal selection and fabric building.
#pragma once

#include <cstdint>
#include <optional>

namespace mox {

enum class FabricCommand : int32_t {
    DisablePrincipalSelection = 0,
    EnablePrincipalSelection = 1, // takes the switch's priority
    Query = 3,
    BuildFabric = 4,
};

struct FabricReply {
    int32_t status; // in the reply to Query: not 0 while principal selection is on
    int32_t value;  // in the reply to Query: the priority
};

// Sends a command to the fabric service. Gives no reply when the service cannot be reached or refuses.
std::optional<FabricReply> fabricProcessPrincipalSelection(FabricCommand, int32_t value = 0);

} // namespace mox
