// A session on a switch of the stand-in, for every document of a run.
#pragma once

#include <mox/api.h>

#include "tarix/standin/control.h"

namespace mox::test {

struct FuzzedSwitch {
    FuzzedSwitch()
    {
        tarix::reset();
        MOX_Initialize("fuzz", &session, nullptr, wwn);
    }

    MOX_Session session{};
    uint8_t wwn[8]{};
};

inline FuzzedSwitch& fuzzedSwitch()
{
    static FuzzedSwitch instance;
    return instance;
}

inline void freeAttributes(MOX_RequestAttributes& attributes)
{
    free(attributes.className);
    free(attributes.opname);
    free(attributes.responseUrl);
    attributes = {};
}

} // namespace mox::test
