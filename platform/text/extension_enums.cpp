#include "platform/text/extension_enums.h"

#include <iterator>

#include "platform/log.h"

namespace mox {

const char* mox_esm_cir_admin_status_ntos(uint32_t code)
{
    static constexpr const char* adminStates[] = {"disabled", "enabled", "config", "ha-disabled", "fenced", "test"};
    MOX_LOG(6, "mox_esm_cir_admin_status_ntos %d\n", code);
    return code < std::size(adminStates) ? adminStates[code] : nullptr;
}

int32_t mox_esm_get_set_error(int32_t rc)
{
    constexpr int32_t alsoSuccess = 0x20;
    if (rc & ~alsoSuccess)
        return rc;
    MOX_LOG(6, "ESM RC Adjusted (%d->%d)\n", rc, 0);
    return 0;
}

} // namespace mox
