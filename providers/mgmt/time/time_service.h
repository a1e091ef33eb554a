// Shared by the classes of the time service.
#pragma once

#include "core/kit/provider.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "providers/mgmt/time/classes.h"
#include "tarix/ts.h"

namespace mox {

inline mox_obj_err_t timeError(int32_t code, std::string_view text)
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_TIME_SERVER);
}

// Makes an error record with the time service's message for the code.
inline mox_obj_err_t timeServiceError(int32_t code, int32_t area = MOX_AREA_SECURITY)
{
    char text[256] = "";
    tsPrintErrMessage(code, text);
    return platformError(code, textOfField(text), MOX_ERROR, area);
}

} // namespace mox
