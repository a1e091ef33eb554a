// Error records for the codes of the FC routing service.
#pragma once

#include <cstdint>

#include <mox/instance.h>

namespace mox {

mox_obj_err_t mox_get_fcr_errstr(int32_t code);

} // namespace mox
