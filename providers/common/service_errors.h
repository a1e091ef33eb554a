// Error records and texts for the codes of the FC routing and zoning services.
#pragma once

#include <cstdint>
#include <string>

#include <mox/instance.h>

#include "platform/text/zoning_errors.h"
#include "tarix/zoning.h"

namespace mox {

mox_obj_err_t mox_get_fcr_errstr(int32_t code);

// What the zoning service says of an object, in one line for REST clients.
mox_obj_err_t zoningError(const MOX_Session&, int32_t code, const ZoneRestStatus&);

// Puts the outcome of a bulk zoning call on the objects of the request, and frees the entries.
void zoneSetBulkStatus(MOX_Session*, ZoneBulkStatusEntry* entries, int32_t count);

} // namespace mox
