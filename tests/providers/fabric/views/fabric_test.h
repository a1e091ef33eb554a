// A fabric with devices, as the classes that show it see it.
#pragma once

#include "tarix/standin/fabric/links.h"
#include "tests/objects.h"

namespace mox::test {

// Fixtures that give the tests of the fabric's classes access to the simulated fabric and the
// names of known switches and devices; ChassisFabricTest differs in starting from the chassis
// preset.
class FabricTest : public ObjectTest {
protected:
    using ObjectTest::ObjectTest;

    // Looked up anew at each call, because the part belongs to whichever switch is current then.
    static tarix::Fabric& fabric() { return tarix::currentSwitch()->part<tarix::Fabric>(); }

    static constexpr char core[] = "10:00:02:0a:0b:00:01:00";
    static constexpr char edge2[] = "10:00:02:0a:0b:00:02:02";
    static constexpr char array0[] = "10:00:02:0a:0b:01:00:00";
    static constexpr char host1[] = "10:00:02:0a:0b:01:00:01";
    static constexpr char stranger[] = "10:00:00:00:00:00:00:99";
    static constexpr char zero[] = "00:00:00:00:00:00:00:00";
};

class ChassisFabricTest : public FabricTest {
protected:
    ChassisFabricTest() : FabricTest(tarix::Preset::Chassis) {}
};

} // namespace mox::test
