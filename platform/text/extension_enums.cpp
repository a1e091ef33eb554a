#include "platform/text/extension_enums.h"

#include "platform/log.h"

namespace mox {

int32_t mox_esm_get_set_error(int32_t rc)
{
    constexpr int32_t alsoSuccess = 0x20;
    if (rc & ~alsoSuccess)
        return rc;
    MOX_LOG(Trace, "ESM RC Adjusted (%d->%d)", rc, 0);
    return 0;
}

} // namespace mox
