// The bases of the tests of chassis hardware: a director with its slots, and a switch with fixed ports.
#pragma once

#include "moxd/inventory.h"
#include "platform/system/settle.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/chassis/settings.h"
#include "tests/objects.h"

namespace mox::test {

class HardwareTest : public ObjectTest {
protected:
    explicit HardwareTest(tarix::Preset preset) : ObjectTest(preset)
    {
        local_moxdGetAllEmObj = moxd::copyObjects;
        local_moxdGetEmChassisObject = moxd::copyChassis;
        settleAtOnce();
    }

    void asRest() { session.flags = MOX_SESSION_JSON; }
    void asPlain() { session.flags = 0; }

    static tarix::Inventory& inventory() { return tarix::model().part<tarix::Inventory>(); }
};

class Director : public HardwareTest {
protected:
    Director() : HardwareTest(tarix::Preset::Chassis) {}
};

class FixedPort : public HardwareTest {
protected:
    FixedPort() : HardwareTest(tarix::Preset::FixedPort) {}
};

} // namespace mox::test
