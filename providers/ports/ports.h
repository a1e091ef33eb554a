// What the ports family offers to the others.
#pragma once

#include <span>

#include <mox/ports.h>
#include <mox/statistics.h>

#include "core/kit/provider.h"

namespace mox {

using DumpStatus = MOX_DumpStatus;

struct DumpFailure {
    DumpStatus status;
    const char* text;
    int32_t code = 0xff1509;
};

// The answer of an enumeration whose dump came to that status: no list, the empty list, or an error. `ownWords`
// are the failures that the class reports otherwise than the history of the port counters does.
MOX_Result answerToDump(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out, DumpStatus,
                        std::span<const DumpFailure> ownWords = {});

} // namespace mox
