#include "platform/text/extension_codes.h"

#include "platform/log.h"
#include "platform/result.h"
#include "tarix/esm.h"

namespace mox {

int32_t mox_esm_get_set_error(int32_t rc)
{
    constexpr int32_t alsoSuccess = 0x20;
    if (rc & ~alsoSuccess)
        return rc;
    MOX_LOG(Trace, "ESM RC Adjusted (%d->%d)", rc, 0);
    return 0;
}

std::string mox_esm_lasterr(int32_t code)
{
    constexpr size_t bufferSize = 255;
    const char* text = esm_lasterr(code);
    return REST_errorTagFormat(text ? text : "", bufferSize);
}

} // namespace mox
