/*
 * Checks what a fabric switch reports about the Access Gateways attached to it, and what becomes
 * of its devices when it turns into a gateway itself. The tests edit the gateways and devices of
 * the model directly, then read them back through the AG and Devicelist classes. Gateways are
 * selected by their node WWN.
 */
#include "providers/ag_vf/ag_vf.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/presets.h"
#include "tests/providers/ag_vf/ag_vf_test.h"

namespace mox::test {
namespace {

class FabricGatewayTest : public AgVfTest {
protected:
    FabricGatewayTest() : AgVfTest(tarix::Preset::FixedPort) {}

    Object named(const char* wwn) { return read("AG", {{"NodeName", wwn}}); }

    // Bound after the base constructor has reset the model, so it refers to the list of this
    // test's switch, and edits to it show in the next request.
    std::vector<tarix::KnownGateway>& known = tarix::currentSwitch()->part<tarix::FabricGateways>().gateways;
};

TEST_F(FabricGatewayTest, ListsEachGatewayOnce)
{
    // The copy shares its WWN with gateway1 and differs only in edge. The list keeps the first of
    // the two, hence the 0 for gateway1.
    known.push_back(known[0]);
    known.back().edge = true;
    // Without an IPv4 address, the IPv6 address is shown.
    known[1].ipv4.clear();
    known.push_back({"gateway3", tarix::wwnOf(0x10, 0, 0x283), "192.0.2.83", "", {}, false, {}});
    EXPECT_EQ(columns(list("AG"), "Name IPAddress IsEdgeAG"),
              (Texts{"gateway1 ip-address=192.0.2.80 0", "gateway3 ip-address=192.0.2.83 0",
                     "gateway2 ip-address=2001:db8::81 1"}));

    tarix::fail("msag_get_gaginfo", -3);
    EXPECT_EQ(columns(list("AG"), ""), Texts{"msag_get_gaginfo api failed."});
}

TEST_F(FabricGatewayTest, ShowsTheDevicesBehindAGateway)
{
    session.flags = 0;
    auto& devices = tarix::currentSwitch()->part<tarix::Fabric>().devices;
    // Keeps only port ids whose low byte is 0, such as 0x010600. The device added below, 0x010601,
    // is then the one expected behind the gateway.
    std::erase_if(devices, [](const auto& device) { return device.portId & 0xff; });
    known[0].attachedAt = {6};
    devices.push_back({0x010601, tarix::wwnOf(0x10, 0, 0x20001), {}, "", 6});

    EXPECT_VALUES(named("10:00:02:0a:0b:00:02:80"), {"NPortIds", "0x010600"},
                  {"AttachedFPortInfo", "0x010601,10:00:02:0a:0b:02:00:01"},
                  {"AGFPortList", "0, 0x010601, 10:00:02:0a:0b:02:00:01"},
                  {"Topology", "AG=gateway2,10:00:02:0a:0b:00:02:81,0:16"}, {"SwitchType", "170"});
    EXPECT_VALUES(named("10:00:02:0a:0b:00:02:81"), {"Connectivity", "remote"});
    // The lookup minds the case of the digits: the same WWN in capitals is well formed but not
    // found.
    EXPECT_EQ(named("10:00:02:0A:0B:00:02:80")["error"], "object: No such node name present in AG object db.");
    EXPECT_EQ(named("gateway1")["error"], "NodeName: Invalid wwn value");
}

TEST_F(FabricGatewayTest, ASwitchThatBecomesAGatewayKeepsItsDevices)
{
    // The mode is changed while the switch is disabled, and enabling it again brings the devices
    // back, now with an N-port each.
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    agd_mode_set(1);
    tarix::setSwitchEnabled(*tarix::currentSwitch(), true);
    EXPECT_VALUES(list("Devicelist").at(0), {"Devicefport", "0/0"}, {"Devicenport", "0/16"});
    agd_mode_set(0);
    EXPECT_EQ(list("Devicelist"), std::vector<Object>());
}

} // namespace
} // namespace mox::test
