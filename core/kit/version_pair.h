// A setting that has an old and a new property, such as "failover-enabled" and "failover-enabled-v2". A request may
// give either, or both if they say the same.
#pragma once

#include "core/kit/provider.h"

namespace mox {

struct VersionPair {
    std::optional<int64_t> older; // both as numbers, even if one of them is a word in requests
    std::optional<int64_t> newer;

    bool differs() const { return older && newer && *older != *newer; }
    std::optional<int64_t> value() const { return newer ? newer : older; }

    // Returns the value. If the two differ, the request is refused with this error.
    std::optional<int64_t> agreed(const ObjectRequest& request, int32_t code, std::string_view conflict) const
    {
        if (differs())
            request.refuse(code, conflict);
        return value();
    }

    // Returns the value. If the two differ, the call fails with this error.
    std::optional<int64_t> agreedOrFail(int32_t code, std::string_view conflict) const
    {
        if (differs())
            fail(code, conflict);
        return value();
    }
};

inline VersionPair versionPair(const MOX_Instance& object, const MOX_PropertyDesc& older, const MOX_PropertyDesc& newer)
{
    return {findInteger(object, older), findInteger(object, newer)};
}

} // namespace mox
