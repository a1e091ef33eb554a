// Codes of the extension service.
#pragma once

#include <cstdint>
#include <string>

namespace mox {

// Converts the return code of one of the extension manager's set calls. 32 also means success.
int32_t mox_esm_get_set_error(int32_t rc);

// Returns the extension service's latest error text for a return code, on one line.
std::string mox_esm_lasterr(int32_t code);

} // namespace mox
