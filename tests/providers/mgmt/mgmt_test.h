// The base of the tests of management classes.
#pragma once

#include "platform/system/settle.h"
#include "platform/text/comma_lists.h"
#include "tests/objects.h"

namespace mox::test {

// Begins each test on the fixed-port preset in a REST session. A test that wants a plain session
// sets session.flags itself.
class MgmtTest : public ObjectTest {
protected:
    explicit MgmtTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset)
    {
        settleAtOnce();
        session.flags = MOX_SESSION_REST;
    }

    // Gives an empty string when no such event was recorded.
    static std::string journal(tarix::Event event) { return joinList(tarix::journal(event), "\n"); }
};

class MgmtChassisTest : public MgmtTest {
protected:
    MgmtChassisTest() : MgmtTest(tarix::Preset::Chassis) {}
};

} // namespace mox::test
