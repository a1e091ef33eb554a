#include <mox/classes/ag_vf_gateway.h>
#include <mox/classes/ports_fc_port.h>

#include "platform/ports/ports.h"
#include "tests/providers/fcr/router_test.h"

namespace mox::test {
namespace {

class PortAssociations : public RouterTest {
protected:
    using RouterTest::RouterTest;

    InstancePtr port(int32_t number)
    {
        return make(ZORVANT_SWITCHFCPORT_ID, {{"DeviceID", wwnText(portWwn(number).data()).c_str()}});
    }

    std::string errorOfFollowing(InstancePtr source, const char* name)
    {
        EXPECT_TRUE(follow(*source, name).empty());
        return errorOf(*source);
    }
};

TEST_F(PortAssociations, AnExPortLeadsToItsPhantomPort)
{
    const auto found = follow(*port(68), "VirtualOutPort");
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(valueOf(*found[0], "SystemName"), frontIn50);
    EXPECT_EQ(valueOf(*found[0], "PortNumber"), "68");
    EXPECT_EQ(valueOf(*found[0], "PortType"), "E Port");
    EXPECT_EQ(found[0]->properties.size(), 20u);

    EXPECT_EQ(errorOfFollowing(port(64), "VirtualOutPort"), "Specified port is not an EX port");
    tarix::fail("isw_get_Gpl", -7);
    EXPECT_EQ(errorOfFollowing(port(68), "VirtualOutPort"), "FC router error -7");
    router().exPorts[68].frontState = 0;
    EXPECT_EQ(errorOfFollowing(port(68), "VirtualOutPort"), "");
}

TEST_F(PortAssociations, APortLeadsToWhatIsAttached)
{
    enter(0);
    EXPECT_EQ(valueOf(*follow(*port(1), "connected_node").at(0), "PortWWN"), "10:00:02:0a:0b:01:00:01");
    EXPECT_EQ(errorOfFollowing(make(ZORVANT_SWITCHFCPORT_ID, {{"SlotPort", "1/1"}}), "Connected_Node"),
              "Failed to parse port wwn");
    EXPECT_EQ(errorOfFollowing(port(1), "Other"), "Unrecognized association name");
    const auto name = association("Connected_Node");
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(MOX_EnumerateAssociatedInstanceKeys(&session, wwn, &name, port(1).get(), &out), MOX_NOT_SUPPORTED,
                  "Method not supported");
}

class GatewayPortAssociations : public PortAssociations {
protected:
    GatewayPortAssociations() : PortAssociations(tarix::Preset::Gateway) {}
};

TEST_F(GatewayPortAssociations, ReadAndChangeThePortInItsRole)
{
    EXPECT_STREQ(follow(*port(16), "AGNPortEntity").at(0)->classId.name, "Zorvant_AGNPort");
    EXPECT_STREQ(follow(*port(1), "AGFPortEntity").at(0)->classId.name, "Zorvant_AGFPort");
    EXPECT_EQ(errorOfFollowing(port(1), "AGNPortEntity"), "The port is not an N port");

    const auto name = association("AGNPortEntity");
    const auto failover = [&](auto* operation, InstancePtr source, int64_t value) {
        const auto nPort = make(ZORVANT_AGNPORT_ID, {{"IsFailOverEnabled", value}});
        MOX_Instance* objects[] = {nPort.get(), nullptr};
        EXPECT_RESULT(operation(&session, wwn, source.get(), &name, objects), MOX_SUCCESS, "");
        return errorOf(*source) + errorOf(*nPort) + line(*nPort);
    };
    EXPECT_EQ(failover(MOX_GetAssociatedInstance, port(16), 0), "1");
    EXPECT_EQ(failover(MOX_SetAssociatedInstance, port(16), 0), "0");
    EXPECT_EQ(failover(MOX_GetAssociatedInstance, port(16), 1), "0");
    EXPECT_EQ(failover(MOX_SetAssociatedInstance, make(ZORVANT_SWITCHFCPORT_ID, {{"DeviceID", host}}), 1),
              "invalid port number.1");
    tarix::fail("ad_has_port_ctrl_by_area", 0);
    EXPECT_EQ(failover(MOX_SetAssociatedInstance, port(16), 1), "input parameters failed ad check.1");
    EXPECT_EQ(failover(MOX_GetAssociatedInstance, port(16), 1), "0");
}

} // namespace
} // namespace mox::test
