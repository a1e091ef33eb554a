// The key of the older classes of link authentication: the switch's WWN, as the caller's Admin Domain sees it.
#pragma once

#include "core/kit/required.h"
#include "platform/switch/system_name.h"
#include "providers/identity/request_checks.h"

namespace mox {

inline void checkSystemName(const ObjectRequest& request, const MOX_PropertyDesc& key,
                            int32_t codeIfMissing = MOX_MISSING_KEY,
                            const char* missing = "Missing key property: SystemName")
{
    const auto name = findText(request.instance, key);
    if (!name)
        request.refuse(codeIfMissing, missing);
    if (*name != systemName())
        refuseProperty(request, key, invalidValue("WWN is invalid"));
}

} // namespace mox
