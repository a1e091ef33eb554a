#include "platform/system/files.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tests/providers/operations/diagnostics/documents.h"

namespace mox::test {
namespace {

class Slots : public ChassisDocuments {
protected:
    std::string configure(const std::string& leaves)
    {
        return json("slotconfig", "slot-configuration-parameters", '{' + leaves + '}');
    }
    std::string extension(const std::string& leaves)
    {
        return json("ExtnCfgParams", "extension-operation-parameters", '{' + leaves + '}');
    }
};

TEST_F(Slots, PowerGoesOffAndOn)
{
    const auto& byHand = tarix::model().part<tarix::Diagnostics>().slotsPoweredOffByHand;
    configure("'slot-number': 1, 'action': 'power', 'power-state': 'off'");
    EXPECT_EQ(tarix::model().records.ports[0].state, PortRecord::OFFLINE);
    EXPECT_TRUE(byHand.contains(1));

    EXPECT_TRUE(
        holds(configure("'slot-number': 2, 'action': 'power', 'power-state': 'on'"), {"slot is already powered on"}));
    tarix::fail("em_SlotPowerOn", -104);
    EXPECT_TRUE(
        holds(configure("'slot-number': 1, 'action': 'power', 'power-state': 'on'"), {"unable to power on slot"}));
    EXPECT_TRUE(byHand.contains(1));

    xml("slotconfig", "slotconfig",
        {given("Slotnumber", "1", "uint16") + given("SlotCfgAction", "power") + given("Powerstate", "on")});
    EXPECT_EQ(tarix::model().records.ports[0].state, PortRecord::ONLINE);
    EXPECT_TRUE(byHand.empty());
}

TEST_F(Slots, WrongRequestsChangeNothing)
{
    const std::pair<const char*, const char*> cases[] = {
        {"'slot-number': 0, 'action': 'default'", "invalid slot number"},
        {"'slot-number': 1", "action is missing from the input"},
        {"'slot-number': 1, 'action': 'Default'", "Valid values are default or power"},
        {"'slot-number': 1, 'action': 'default', 'reset': false", "operation not supported"},
        {"'slot-number': 1, 'action': 'default', 'power-state': 'on'", "use reset with default action"},
        {"'slot-number': 1, 'action': 'power', 'reset': true", "use reset with default action"},
        {"'slot-number': 1, 'action': 'power', 'power-state': 'OFF'", "incorrect mode"},
        {"'slot-number': 6, 'action': 'default'", "not supported on core and cp blades."},
        {"'slot-number': 12, 'action': 'default', 'reset': true", "not supported on vacant or inserted slots."},
        {"'slot-number': 12, 'action': 'power', 'power-state': 'on'", "unable to power on vacant slot"},
        {"'slot-number': 6, 'action': 'power', 'power-state': 'off'", "this operation is not supported on this slot"},
    };
    for (const auto& [leaves, error] : cases)
        EXPECT_TRUE(holds(configure(leaves), {error}));
    tarix::fail("em_GetOneInventory", -1); // it may be a core or CP blade
    EXPECT_TRUE(holds(configure("'slot-number': 2, 'action': 'default'"), {"unable to retrieve the type"}));
    EXPECT_EQ(sent(), Texts{});
}

TEST_F(Slots, OnlyAResetReturnsPortsToTheDefaultSwitch)
{
    configure("'slot-number': 2, 'action': 'default'");
    EXPECT_EQ(sent(), Texts{"esm clear 6 slot 2"});
    EXPECT_EQ(tarix::ownerOf(48), 2);
    configure("'slot-number': 2, 'action': 'default', 'reset': true");
    EXPECT_EQ(tarix::ownerOf(48), 0);
    EXPECT_EQ(tarix::ownerOf(16), 1);
    EXPECT_EQ(sent().back(), "hasm slot 2 blade 178");
}

TEST_F(Slots, ExtensionFaultsAreAlsoWrittenToTheirFile)
{
    const std::string file = "/tmp/rest_extncfg_validation_err";
    EXPECT_TRUE(holds(extension("'slot': 3, 'global-lan-statistics-reset': true"), {"needs additional DP ID."}));
    EXPECT_EQ(readFile(file), "Missing DP id, The Global LAN statistics reset option needs DP processor ID.");
    EXPECT_TRUE(holds(extension("'slot': 3, 'config-clear': true, 'config-default': true"), {"only one of"}));
    EXPECT_TRUE(holds(extension("'slot': 3, 'dp-id': 0, 'config-clear': true"), {"its only supported for"}));
    EXPECT_TRUE(holds(extension("'slot': 3, 'config-clear': false"), {"No configuration option"}));
    EXPECT_TRUE(holds(extension("'slot': 3, 'dp-id': 2, 'global-lan-statistics-reset': true"), {"value for DP id"}));
    EXPECT_TRUE(holds(json("ExtnTnlCfgParams", "extension-tunnel-operation-parameters", "{'action': 'reset'}"),
                      {"Invalid inputs provided for action leaf"}));
    EXPECT_EQ(readFile(file), std::nullopt);
    EXPECT_TRUE(holds(extension("'slot': 1, 'config-clear': true"), {"Slot 1 has no extension blade"}));
    EXPECT_EQ(sent(), Texts{});
}

TEST_F(Slots, ExtensionOperationsReachTheService)
{
    const auto& interfaces = tarix::model().part<tarix::Extension>().interfaces;
    EXPECT_TRUE(holds(
        xml("ExtnCfgParams", "ExtnCfgParams",
            {given("Slot", "3", "uint16") + given("Dp", "1", "uint16") + given("ResetLanStats", "true", "boolean_v2")}),
        {"Operation succeeded"}));
    xml("ExtnTnlCfgParams", "ExtnTnlCfgParams", {given("Action", "interval-statistics-reset")});
    EXPECT_FALSE(interfaces.empty());
    EXPECT_TRUE(holds(extension("'slot': 3, 'config-default': true"), {"'status-message':'Operation succeeded"}));
    EXPECT_TRUE(interfaces.empty());
    EXPECT_TRUE(tarix::model().part<tarix::EthernetInterfaces>().channels.at("lan-uplink").members.empty());
    EXPECT_EQ(sent(), (Texts{"esm reset lan 3/1", "esm reset intervals", "esm clear 4 slot 3"}));
}

TEST_F(Slots, PcieTestsLeaveOutWhatCannotBeTestedUnlessItIsNamed)
{
    const auto all = json("PcieHealth", "slot-test", "{'slot-id': 255}");
    EXPECT_TRUE(holds(all, {"'slot-id':1,'status':'SUCCESS.'", "'slot-id':4,'status':'FAILURE.'", "'slot-id':8"}));
    EXPECT_TRUE(lacks(all, "cannot be run"));
    tarix::fail("fchassisGetNumSlots", -1);
    EXPECT_TRUE(holds(json("PcieHealth", "slot-test", "{'slot-id': 255}"), {"Unable to retrieve slot count"}));
    EXPECT_TRUE(holds(xml("PcieHealth", "pciehealth", {given("SlotID", "12", "uint8")}), {"on vacant slots."}));
    tarix::fail("em_syshealth_slotpcitest", 3);
    EXPECT_TRUE(holds(json("PcieHealth", "slot-test", "{'slot-id': 255}"),
                      {"'slot-id':1,'status':'This test cannot be run on Single CP",
                       "'slot-id':8,'status':'This test cannot be run on Single CP"}));

    tarix::reset();
    EXPECT_TRUE(holds(json("PcieHealth", "slot-test", "{'slot-id': 1}"), {"only be executed on chassis platforms."}));
}

} // namespace
} // namespace mox::test
