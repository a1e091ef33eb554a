// Error records and texts for the codes of the FC routing and zoning services.
#pragma once

#include <cstdint>

#include <mox/instance.h>

#include "platform/text/zoning_errors.h"
#include "tarix/zoning.h"

namespace mox {

mox_obj_err_t mox_get_fcr_errstr(int32_t code);

// The zoning service's error for an object, as a single line for REST clients.
mox_obj_err_t zoningError(const MOX_Session&, int32_t code, const ZoneRestStatus&);

// Reports the results of a bulk zoning call on the objects of the request, and frees the entries.
void zoneSetBulkStatus(MOX_Session*, ZoneBulkStatusEntry* entries, int32_t count);

} // namespace mox
