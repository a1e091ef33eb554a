// What other switches of the fabric can do.
#include <mox/platform.h>
#include <mox/plugin_kit/switch.h>

#include "platform/log.h"
#include "tarix/fabric.h"

namespace mox {
namespace {

// Returns 0, or the platform's status; the value is then unchanged.
int queryCapability(int domain, int command, int item, int option, int32_t& value)
{
    constexpr int vendor = 0xe0;
    int32_t answer = 0;
    int length = sizeof answer;
    const int status = essQueryVendUniqCap(domain, vendor, command, item, &answer, &length, option);
    if (status == 0)
        value = answer;
    return status;
}

} // namespace
} // namespace mox

int32_t MOX_GetRemoteCapability(int32_t domain, int32_t option)
{
    constexpr int noSuchCapability = -1002;
    int32_t value = 0;
    const int status = mox::queryCapability(domain, 40, 10, option, value);
    return status == 0 ? value : status == noSuchCapability ? 0 : -1;
}

int32_t MOX_essGetIsFeatureSupported(uint8_t domain, uint32_t mask, int32_t option)
{
    int32_t features = 0;
    const int status = mox::queryCapability(domain, 48, 41, option, features);
    MOX_LOG(Notice, "domainid:%d, mode:%x, rc:%d, fab_misc:%x", domain, mask, status, features);
    return status == 0 && (static_cast<uint32_t>(features) & mask) ? 4 : 0;
}
