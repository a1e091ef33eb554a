// Codes of the extension service.
#pragma once

#include <cstdint>

namespace mox {

// Converts the return code of one of the extension manager's set calls. 32 also means success.
int32_t mox_esm_get_set_error(int32_t rc);

} // namespace mox
