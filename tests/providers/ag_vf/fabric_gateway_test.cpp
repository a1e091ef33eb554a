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

    InstancePtr shown(const char* name) { return read(keyed(ZORVANT_AG_ID, ZORVANT_AG_NODENAME_ID, name)); }

    std::vector<tarix::KnownGateway>& known = tarix::currentSwitch()->part<tarix::FabricGateways>().gateways;
};

TEST_F(FabricGatewayTest, ListsEachGatewayOnce)
{
    known.push_back(known[0]);
    known.back().edge = true;
    known[1].ipv4.clear();
    const auto listed = all(ZORVANT_AG_ID);
    EXPECT_EQ(listed.get()[2], nullptr);

    const auto reply = rest(ZORVANT_AG_ID, "EnumerateInstances");
    EXPECT_HOLDS(reply, "'gateway1','ip-addresses':{'ip-address':['192.0.2.80']}");
    EXPECT_HOLDS(reply, "'gateway2','ip-addresses':{'ip-address':['2001:db8::81']}");
    EXPECT_HOLDS(reply, "'is-edge-ag':true");

    tarix::fail("msag_get_gaginfo", -3);
    EXPECT_HOLDS(rest(ZORVANT_AG_ID, "EnumerateInstances"), "msag_get_gaginfo api failed.");
}

TEST_F(FabricGatewayTest, ShowsTheDevicesBehindAGateway)
{
    auto& devices = tarix::currentSwitch()->part<tarix::Fabric>().devices;
    std::erase_if(devices, [](const auto& device) { return device.portId & 0xff; });
    known[0].attachedAt = {6};
    devices.push_back({0x010601, tarix::wwnOf(0x10, 0, 0x20001), {}, "", 6});

    const auto gateway = shown("10:00:02:0a:0b:00:02:80");
    const auto texts = [&](const MOX_PropertyDesc& descriptor) { return listedTexts(*find(*gateway, descriptor)); };
    EXPECT_EQ(texts(ZORVANT_AG_NPORTIDS_ID), Texts{"0x010600"});
    EXPECT_EQ(texts(ZORVANT_AG_ATTACHEDFPORTINFO_ID), Texts{"0x010601,10:00:02:0a:0b:02:00:01"});
    EXPECT_EQ(texts(ZORVANT_AG_AGFPORTLIST_ID), Texts{"0, 0x010601, 10:00:02:0a:0b:02:00:01"});
    EXPECT_EQ(texts(ZORVANT_AG_TOPOLOGY_ID), Texts{"gateway2,10:00:02:0a:0b:00:02:81,0:16"});
    EXPECT_EQ(findInteger(*gateway, ZORVANT_AG_SWITCHTYPE_ID), 170);

    EXPECT_EQ(findText(*shown("10:00:02:0a:0b:00:02:81"), ZORVANT_AG_CONNECTIVITY_ID), "remote");
    EXPECT_EQ(errorsOf(*shown("10:00:02:0A:0B:00:02:80")), "object: No such node name present in AG object db.");
    EXPECT_EQ(errorsOf(*shown("gateway1")), "NodeName: Invalid wwn value");
}

TEST_F(FabricGatewayTest, ASwitchThatBecomesAGatewayKeepsItsDevices)
{
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    agd_mode_set(1);
    tarix::setSwitchEnabled(*tarix::currentSwitch(), true);
    const auto reply = rest(ZORVANT_DEVICELIST_ID, "EnumerateInstances");
    EXPECT_HOLDS(reply, "'f-port':'0/0','n-port':'0/16'");
    EXPECT_LACKS(reply, "error");
    agd_mode_set(0);
    EXPECT_HOLDS(rest(ZORVANT_DEVICELIST_ID, "EnumerateInstances"), "'device-list':[]");
}

} // namespace
} // namespace mox::test
