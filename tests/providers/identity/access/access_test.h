// Requests of the classes of identity and access.
#pragma once

#include "platform/text/comma_lists.h"
#include "tests/objects.h"

namespace mox::test {

class AccessTest : public ObjectTest {
protected:
    explicit AccessTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset)
    {
        session.flags = MOX_SESSION_REST;
    }
};

class ChassisAccessTest : public AccessTest {
protected:
    ChassisAccessTest() : AccessTest(tarix::Preset::Chassis) {}
};

constexpr char extra[] = "Invalid or extra parameters in input request";

} // namespace mox::test
