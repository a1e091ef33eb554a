// Texts for the codes of the zoning service.
#pragma once

#include "platform/result.h"
#include "tarix/zoning.h"

namespace mox {

inline std::string zn_error_wrapper(int32_t code)
{
    const char* text = zn_strError(code);
    return text ? text : format("Operation failed with error code = %d\n", code);
}

} // namespace mox
