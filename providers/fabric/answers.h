// Answers of the fabric's services on their way into properties.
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

// The code of a refusal that the switch OS has no code for. A record with code 0 would not reach the client.
constexpr int32_t refused = -1;

// Whether a switch of this fabric can have that domain id.
inline bool isDomainId(int32_t domain)
{
    const auto* record = switchRecord();
    return record && domain >= (record->fabric.flags & FabricParameters::DOMAIN_ZERO_ALLOWED ? 0 : 1) &&
           domain < record->domainLimit;
}

} // namespace mox
