#include "platform/system/files.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tests/providers/operations/diagnostics/diagnostics_test.h"

namespace mox::test {
namespace {

class Slots : public DiagnosticsTest {
protected:
    Slots() : DiagnosticsTest(tarix::Preset::Chassis) {}

    std::string configure(const Values& values) { return call("slotconfig", {values}); }
    std::string power(const char* slot, const char* state)
    {
        return configure({{"Slotnumber", slot}, {"SlotCfgAction", "power"}, {"Powerstate", state}});
    }
    std::string extension(const Values& values) { return call("ExtnCfgParams", {values}); }
    // Returns a text for each slot that was tested, or the errors.
    Texts testSlot(const char* slot)
    {
        const auto errors = call("PcieHealth", {{{"SlotID", slot}}});
        return errors.empty() ? columns(answers, "SlotID PCILinkStatus") : Texts{errors};
    }
};

TEST_F(Slots, PowerGoesOffAndOn)
{
    const auto& byHand = tarix::model().part<tarix::Diagnostics>().slotsPoweredOffByHand;
    EXPECT_EQ(power("1", "off"), "");
    EXPECT_EQ(tarix::model().records.ports[0].state, PortRecord::OFFLINE);
    EXPECT_TRUE(byHand.contains(1));

    EXPECT_EQ(power("2", "on"), "Powerstate: slot is already powered on");
    tarix::fail("em_SlotPowerOn", -104);
    EXPECT_EQ(power("1", "on"), "Powerstate: unable to power on slot");
    EXPECT_TRUE(byHand.contains(1));

    session.flags = 0;
    EXPECT_EQ(power("1", "on"), "");
    EXPECT_EQ(tarix::model().records.ports[0].state, PortRecord::ONLINE);
    EXPECT_TRUE(byHand.empty());
}

TEST_F(Slots, WrongRequestsChangeNothing)
{
    const char* mixed = "object: use reset with default action and power-state with power action type";
    const std::pair<Values, const char*> cases[] = {
        {{{"Slotnumber", "0"}, {"SlotCfgAction", "default"}}, "Slotnumber: invalid slot number"},
        {{{"Slotnumber", "1"}}, "object: action is missing from the input"},
        {{{"Slotnumber", "1"}, {"SlotCfgAction", "Default"}},
         "object: invalid inputs provided for action.Valid values are default or power"},
        {{{"Slotnumber", "1"}, {"SlotCfgAction", "default"}, {"Reset", "0"}}, "object: operation not supported"},
        {{{"Slotnumber", "1"}, {"SlotCfgAction", "default"}, {"Powerstate", "on"}}, mixed},
        {{{"Slotnumber", "1"}, {"SlotCfgAction", "power"}, {"Reset", "1"}}, mixed},
        {{{"Slotnumber", "1"}, {"SlotCfgAction", "power"}, {"Powerstate", "OFF"}}, "incorrect mode \"OFF\" provided."},
        {{{"Slotnumber", "6"}, {"SlotCfgAction", "default"}}, "object: not supported on core and cp blades."},
        {{{"Slotnumber", "12"}, {"SlotCfgAction", "default"}, {"Reset", "1"}},
         "object: not supported on vacant or inserted slots."},
        {{{"Slotnumber", "12"}, {"SlotCfgAction", "power"}, {"Powerstate", "on"}},
         "Powerstate: unable to power on vacant slot"},
        {{{"Slotnumber", "6"}, {"SlotCfgAction", "power"}, {"Powerstate", "off"}},
         "Powerstate: this operation is not supported on this slot"},
    };
    for (const auto& [values, error] : cases)
        EXPECT_EQ(configure(values), error);
    tarix::fail("em_GetOneInventory", -1); // it may be a core or CP blade
    EXPECT_EQ(configure({{"Slotnumber", "2"}, {"SlotCfgAction", "default"}}),
              "object: unable to retrieve the type of the blade");
    EXPECT_EQ(sent(), Texts{});
}

TEST_F(Slots, OnlyAResetReturnsPortsToTheDefaultSwitch)
{
    EXPECT_EQ(configure({{"Slotnumber", "2"}, {"SlotCfgAction", "default"}}), "");
    EXPECT_EQ(sent(), Texts{"esm clear 6 slot 2"});
    EXPECT_EQ(tarix::ownerOf(48), 2);
    EXPECT_EQ(configure({{"Slotnumber", "2"}, {"SlotCfgAction", "default"}, {"Reset", "1"}}), "");
    EXPECT_EQ(tarix::ownerOf(48), 0);
    EXPECT_EQ(tarix::ownerOf(16), 1);
    EXPECT_EQ(sent().back(), "hasm slot 2 blade 178");
}

TEST_F(Slots, ExtensionFaultsAreAlsoWrittenToTheirFile)
{
    const std::string file = "/tmp/rest_extncfg_validation_err";
    EXPECT_EQ(extension({{"Slot", "3"}, {"ResetLanStats", "1"}}),
              "object: Missing DP id, The Global LAN statistics reset option needs additional DP ID.");
    EXPECT_EQ(readFile(file), "Missing DP id, The Global LAN statistics reset option needs DP processor ID.");
    const std::pair<Values, const char*> cases[] = {
        {{{"Slot", "3"}, {"ConfigClear", "1"}, {"ConfigDefault", "1"}},
         "object: Incorrect inputs, only one of global LAN reset, configuration clear and configuration default "
         "must be provided."},
        {{{"Slot", "3"}, {"Dp", "0"}, {"ConfigClear", "1"}},
         "object: Incorrect DP id in the request, its only supported for Global LAN statistics."},
        {{{"Slot", "3"}, {"ConfigClear", "0"}}, "object: No configuration option specified in the request."},
        {{{"Slot", "3"}, {"Dp", "2"}, {"ResetLanStats", "1"}}, "object: Incorrect input value for DP id specified."},
    };
    for (const auto& [values, error] : cases)
        EXPECT_EQ(extension(values), error);
    EXPECT_EQ(call("ExtnTnlCfgParams", {{{"Action", "reset"}}}),
              "object: Invalid inputs provided for action leaf for the extension-tunnel operation.");
    EXPECT_EQ(readFile(file), std::nullopt);
    EXPECT_EQ(extension({{"Slot", "1"}, {"ConfigClear", "1"}}), "Slot 1 has no extension blade");
    EXPECT_EQ(sent(), Texts{});
}

TEST_F(Slots, ExtensionOperationsReachTheService)
{
    const auto& interfaces = tarix::model().part<tarix::Extension>().interfaces;
    session.flags = 0;
    EXPECT_EQ(extension({{"Slot", "3"}, {"Dp", "1"}, {"ResetLanStats", "1"}}), "");
    EXPECT_EQ(columns(answers, "StatusMessage"), Texts{"Operation succeeded"});
    EXPECT_EQ(call("ExtnTnlCfgParams", {{{"Action", "interval-statistics-reset"}}}), "");
    EXPECT_FALSE(interfaces.empty());
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(extension({{"Slot", "3"}, {"ConfigDefault", "1"}}), "");
    EXPECT_EQ(columns(answers, "StatusMessage"), Texts{"Operation succeeded"});
    EXPECT_TRUE(interfaces.empty());
    EXPECT_TRUE(tarix::model().part<tarix::EthernetInterfaces>().channels.at("lan-uplink").members.empty());
    EXPECT_EQ(sent(), (Texts{"esm reset lan 3/1", "esm reset intervals", "esm clear 4 slot 3"}));
}

TEST_F(Slots, PcieTestsLeaveOutWhatCannotBeTestedUnlessItIsNamed)
{
    EXPECT_EQ(testSlot("255"),
              (Texts{"1 SUCCESS.", "2 SUCCESS.", "3 SUCCESS.", "4 FAILURE.", "5 SUCCESS.", "8 SUCCESS."}));
    tarix::fail("fchassisGetNumSlots", -1);
    EXPECT_EQ(testSlot("255"), Texts{"SlotID: Unable to retrieve slot count information"});
    session.flags = 0;
    EXPECT_EQ(testSlot("12"), Texts{"12 This test cannot be run on vacant slots."});
    session.flags = MOX_SESSION_REST;
    tarix::fail("em_syshealth_slotpcitest", 3);
    const auto answered = testSlot("255");
    ASSERT_EQ(answered.size(), 6u);
    EXPECT_EQ(answered[5], "8 This test cannot be run on Single CP switch or Non-redundant chassis.");

    tarix::reset();
    EXPECT_EQ(testSlot("1"), Texts{"SlotID: Test can only be executed on chassis platforms."});
}

} // namespace
} // namespace mox::test
