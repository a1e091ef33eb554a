// The value of the key SystemName: a switch's WWN, as the caller's Admin Domain sees it.
#pragma once

#include <string>

#include "platform/switch/switch_records.h"
#include "platform/switch/wwn.h"

namespace mox {

inline std::string systemName(const Wwn& owner = switchWwn())
{
    return wwnText(seenByAdminDomain(owner).data());
}

} // namespace mox
