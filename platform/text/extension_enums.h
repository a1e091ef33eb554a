// Codes of the extension service.
#pragma once

#include <cstdint>

namespace mox {

// Return codes of the extension manager's set calls: 32 means success as well.
int32_t mox_esm_get_set_error(int32_t rc);

} // namespace mox
