// The base of the tests of Access Gateway and logical switches. They ask as REST clients do, unless they say otherwise.
#pragma once

#include "platform/system/settle.h"
#include "tests/objects.h"

namespace mox::test {

class AgVfTest : public ObjectTest {
protected:
    explicit AgVfTest(tarix::Preset preset) : ObjectTest(preset)
    {
        settleAtOnce();
        copyText(session.appName, "moxd"); // keeps requests from being passed to the daemon
        session.flags = restClient;
    }

    static constexpr uint32_t restClient = MOX_SESSION_REST | MOX_SESSION_JSON;
};

} // namespace mox::test
