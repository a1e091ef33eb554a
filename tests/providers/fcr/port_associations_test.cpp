/*
 * Checks what a client reaches from a switch port: the phantom port behind an EX port, the
 * attached node, or the N or F port role on a gateway. The fixture narrows follow to ports, so a
 * test gives just the port's keys and the association. The gateway tests use another preset and so
 * do not enter the base switch.
 */
#include "platform/ports/ports.h"
#include "tests/providers/fcr/router_test.h"

namespace mox::test {
namespace {

class PortAssociations : public RouterTest {
protected:
    using RouterTest::RouterTest;

    static Values port(int32_t number) { return {{"DeviceID", wwnText(portWwn(number).data())}}; }

    std::vector<Object> follow(const Values& port, const char* association)
    {
        // The qualifier is needed because the follow above hides the inherited one with three
        // arguments.
        return RouterTest::follow("SwitchFCPort", port, association);
    }
};

TEST_F(PortAssociations, AnExPortLeadsToItsPhantomPort)
{
    const auto found = follow(port(68), "VirtualOutPort");
    ASSERT_EQ(found.size(), 1u);
    // One failed property does not lose the object: the trunk master is not set here, and the
    // error stands beside the other values.
    EXPECT_VALUES(found[0], {"SystemName", frontIn50}, {"PortNumber", "68"}, {"PortType", "E Port"},
                  {"IsGPortLocked", "-"}, {"error", "TrunkMaster: portGetTMaster failed"});

    EXPECT_EQ(columns(follow(port(64), "VirtualOutPort"), ""), Texts{"object: Specified port is not an EX port"});
    tarix::fail("isw_get_Gpl", -7);
    EXPECT_EQ(columns(follow(port(68), "VirtualOutPort"), ""), Texts{"FC router error -7"});
    router().exPorts[68].frontState = 0;
    EXPECT_EQ(follow(port(68), "VirtualOutPort"), std::vector<Object>());
}

TEST_F(PortAssociations, APortLeadsToWhatIsAttached)
{
    enter(0);
    EXPECT_EQ(columns(follow(port(1), "connected_node"), "portWwn"), Texts{"10:00:02:0a:0b:01:00:01"});
    // The port is found by the WWN in DeviceID, so a slot and port number alone are not enough.
    EXPECT_EQ(columns(follow({{"SlotPort", "1/1"}}, "Connected_Node"), ""), Texts{"object: Failed to parse port wwn"});
    EXPECT_EQ(columns(follow(port(1), "Other"), ""), Texts{"Unrecognized association name"});

    const MOX_ClassId name{-1, "Connected_Node", ""};
    MOX_InstanceList out = nullptr;
    // Called directly because followKeys expects success.
    EXPECT_RESULT(MOX_EnumerateAssociatedInstanceKeys(&session, wwn, &name, make("SwitchFCPort", port(1)).get(), &out),
                  MOX_NOT_SUPPORTED, "Method not supported");
}

class GatewayPortAssociations : public PortAssociations {
protected:
    GatewayPortAssociations() : PortAssociations(tarix::Preset::Gateway) {}
};

TEST_F(GatewayPortAssociations, ReadAndChangeThePortInItsRole)
{
    EXPECT_EQ(columns(follow(port(16), "AGNPortEntity"), "IsFailOverEnabled"), Texts{"1"});
    EXPECT_EQ(columns(follow(port(1), "AGFPortEntity"), "Fport"), Texts{"1"});
    EXPECT_EQ(columns(follow(port(1), "AGNPortEntity"), ""), Texts{"object: The port is not an N port"});

    const MOX_ClassId name{-1, "AGNPortEntity", ""};
    // Joins the errors of the port, those of the N port and the resulting value, so "invalid port
    // number.1" ends in the untouched input 1.
    const auto failover = [&](auto* operation, const Values& port, const char* value) {
        const auto source = make("SwitchFCPort", port);
        const auto nPort = make("AGNPort", {{"IsFailOverEnabled", value}});
        MOX_Instance* objects[] = {nPort.get(), nullptr};
        EXPECT_RESULT(operation(&session, wwn, source.get(), &name, objects), MOX_SUCCESS, "");
        return errorsOf(*source) + errorsOf(*nPort) + shown(*nPort)["IsFailOverEnabled"];
    };
    // A Get overwrites the 0 passed in with the real value.
    EXPECT_EQ(failover(MOX_GetAssociatedInstance, port(16), "0"), "1");
    EXPECT_EQ(failover(MOX_SetAssociatedInstance, port(16), "0"), "0");
    EXPECT_EQ(failover(MOX_GetAssociatedInstance, port(16), "1"), "0");
    EXPECT_EQ(failover(MOX_SetAssociatedInstance, {{"DeviceID", host}}, "1"), "object: invalid port number.1");
    tarix::fail("ad_has_port_ctrl_by_area", 0);
    EXPECT_EQ(failover(MOX_SetAssociatedInstance, port(16), "1"), "object: input parameters failed ad check.1");
    // Still 0, so the refused Set changed nothing.
    EXPECT_EQ(failover(MOX_GetAssociatedInstance, port(16), "1"), "0");
}

} // namespace
} // namespace mox::test
