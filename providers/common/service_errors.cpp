#include "providers/common/service_errors.h"

#include "platform/result.h"
#include "tarix/isw.h"

namespace mox {

namespace {

// A code of the FC routing service, and the result of this library that it stands for.
struct RouterCode {
    int32_t code;
    int32_t result;
};
constexpr RouterCode routerCodes[] = {
    {ISW_NOT_RUNNING, MOX_NOT_ON_PLATFORM},
    {ISW_NO_MEMORY, MOX_NO_RESOURCES},
    {-13, MOX_ROUTER_REFUSES},
    {ISW_BUSY, 0x50000},
};

} // namespace

mox_obj_err_t mox_get_fcr_errstr(int32_t code)
{
    char text[1024] = "";
    bestEffort(isw_get_err_string(code, text, sizeof text));
    for (const auto& known : routerCodes)
        if (known.code == code)
            return libraryError(known.result, text);
    return platformError(code, text, MOX_ERROR, MOX_AREA_FC_ROUTE);
}

} // namespace mox
