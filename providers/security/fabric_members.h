// The switches of the current fabric, as policies name them.
#pragma once

#include <optional>
#include <string>

#include "platform/switch/switch_records.h"
#include "platform/switch/wwn.h"
#include "tarix/fabric.h"

namespace mox::policy {

// Reads a WWN. Returns a WWN of zeros for any other text.
inline Wwn wwnOfMember(const std::string& text)
{
    Wwn parsed{};
    return wwnscanf(text.c_str(), parsed.data()) >= 0 ? parsed : Wwn{};
}

// The domain id of a switch; 0 or less when it is not in the fabric.
inline int domainOf(const Wwn& name)
{
    return ffabGetSwitchID(switchHandle(), name.data());
}

inline std::optional<std::string> nameOfDomain(int number)
{
    std::string name(32, '\0');
    if (fabGetName(number, name.data(), name.size()) < 0)
        return std::nullopt;
    return name.c_str();
}

inline int domainLimit()
{
    return switchRecord() ? switchRecord()->domainLimit : 0;
}

} // namespace mox::policy
