#pragma once

#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "providers/operations/diagnostics.h"

namespace mox::diagnostics {

// Refuses the request unless the code of esm_config_clear is 0.
inline void requireCleared(const ObjectRequest& request, int32_t code)
{
    if (code != 0)
        refuseAs(request, MOX_OP_SET,
                 platformError(code, mox_esm_lasterr(code), MOX_ERROR, MOX_AREA_EXTENSION_SERVICE));
}

} // namespace mox::diagnostics
