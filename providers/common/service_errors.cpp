#include "providers/common/service_errors.h"

#include <cstdlib>

#include "core/kit/provider.h"
#include "platform/log.h"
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

mox_obj_err_t zoningError(const MOX_Session& session, int32_t code, const ZoneRestStatus& status)
{
    std::string message(status.message, strnlen(status.message, sizeof status.message));
    if (isRestSession(session))
        message = REST_errorTagFormat(message, sizeof status.message);
    return platformError(code, message, MOX_ERROR, MOX_AREA_ZONE);
}

void zoneSetBulkStatus(MOX_Session* session, ZoneBulkStatusEntry* entries, int32_t count)
{
    MOX_LOG(Trace, "nEntries %d, status %p", count, static_cast<void*>(entries));
    if (!entries)
        return;
    for (const ZoneBulkStatusEntry& entry : std::span(entries, std::max(count, 0))) {
        const auto error = zoningError(*session, entry.status.rc, entry.status);
        MOX_LOG(Trace, "object %p err %s", static_cast<void*>(entry.object), error.platform.desc);
        if (entry.object)
            addOperationError(session, *entry.object, MOX_OP_SET, error);
    }
    free(entries);
}

} // namespace mox
