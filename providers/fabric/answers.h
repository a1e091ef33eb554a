// Helpers for the answers of the fabric's services.
#pragma once

#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/wwn.h"

namespace mox {

// The code for refusals without a code of the switch OS. It is not 0, because a record with code 0 never reaches the
// client.
constexpr int32_t refused = -1;

} // namespace mox
