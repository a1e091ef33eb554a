// Functions of the ports family that other families use.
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
    int32_t code = MOX_NO_DATA;
};

// The answer to an enumeration after the statistics daemon was asked to write its reply: no list when it has written
// one, else an empty list or an error. `ownWords` has the failures for which a class does not use the common texts.
MOX_Result answerToDump(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out, DumpStatus,
                        std::span<const DumpFailure> ownWords = {});

} // namespace mox
