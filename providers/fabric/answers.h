// Helpers for the answers of the fabric's services.
#pragma once

#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/wwn.h"

namespace mox {

// The code for refusals without a code of the switch OS. It is not 0, because a record with code 0 never reaches the
// client.
constexpr int32_t refused = -1;

// Whether a switch of this fabric can have the domain id.
inline bool isDomainId(int32_t domain)
{
    const auto* record = switchRecord();
    return record && domain >= (record->fabric.flags & FabricParameters::DOMAIN_ZERO_ALLOWED ? 0 : 1) &&
           domain < record->domainLimit;
}

} // namespace mox
