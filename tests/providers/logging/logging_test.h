// Requests to the logging classes, as REST clients make them.
#pragma once

#include "platform/system/settle.h"
#include "tests/objects.h"

namespace mox::test {

class LoggingTest : public ObjectTest {
protected:
    explicit LoggingTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset)
    {
        session.flags = MOX_SESSION_REST;
        settleAtOnce();
    }
};

class ChassisLoggingTest : public LoggingTest {
protected:
    ChassisLoggingTest() : LoggingTest(tarix::Preset::Chassis) {}
};

} // namespace mox::test
