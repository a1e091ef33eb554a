// Tests of ports, slots and paths, which send most of their work to services of the switch.
#pragma once

#include "tests/objects.h"

namespace mox::test {

class DiagnosticsTest : public ObjectTest {
protected:
    explicit DiagnosticsTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset)
    {
        session.flags = MOX_SESSION_REST;
    }

    static Texts sent() { return tarix::journal(tarix::Event::Sent); }
};

} // namespace mox::test
