// The classes for the settings of the switch and the chassis.
#include "platform/system/files.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/switch/settings.h"
#include "tests/providers/switch/values_test.h"
#include <mox/classes/switch_settings.h>

using namespace mox;
using namespace mox::test;
using tarix::Event;

#define SWITCH(name) ZORVANT_CONFIGURESWITCH_##name##_ID
#define LOGIN(name) ZORVANT_CONFIGURELOGIN_##name##_ID
#define PORT(name) ZORVANT_CONFIGUREPORT_##name##_ID
#define ZONE(name) ZORVANT_CONFIGUREZONE_##name##_ID
#define CHASSIS(name) ZORVANT_CONFIGURECONFIG_##name##_ID
#define LOG(name) ZORVANT_CONFIGUREPORTLOG_##name##_ID

namespace {

const std::string mustBeDisabled = "Switch must be disabled to modify this property";

// The object also has the error of the last property.
std::string twice(const std::string& error)
{
    return error + "; object: " + error;
}

class ConfigurationTest : public ValuesTest<SwitchTest> {};
class ChassisConfigurationTest : public ValuesTest<ChassisTest> {};

TEST_F(ChassisConfigurationTest, TheDefaultSwitchHasItsOwnLimits)
{
    id = &ZORVANT_CONFIGURESWITCH_ID;
    EXPECT_EQ(read(SWITCH(WWNBASEDPID)), "unsupported");
    expectChanges({
        {SWITCH(EDGEHOLDTIME), "220"},
        {SWITCH(EDGEHOLDTIME), "300"},
        {SWITCH(EDGEHOLDTIME), "501", twice("Invalid Input")},
        {SWITCH(XISLENABLED), "1", twice("ERROR! XISL cannot be enabled on default switch in chassis")},
        {SWITCH(AREAMODE), "0"},
        {SWITCH(AREAMODE), "1", "object: " + mustBeDisabled},
        {SWITCH(AREAMODESTRING), "10-bit-addressing-mode", "object: " + mustBeDisabled},
    });
    EXPECT_EQ(change({{SWITCH(AREAMODESTRING), "10-bit-addressing-mode"}, {SWITCH(EDGEHOLDTIME), "300"}}), "");
    disable();
    expectChanges({
        {SWITCH(AREAMODE), "2", "object: Invalid Input"},
        {SWITCH(AREAMODESTRING), "Zero", "Invalid input for area mode string attribute; object: Invalid Input"},
        {SWITCH(AREAMODESTRING), "zero-based-area-assignment"},
        {SWITCH(WWNBASEDPID), "1"},
    });
    EXPECT_TRUE(change({{SWITCH(AREAMODE), "1"}, {SWITCH(AREAMODESTRING), "10-bit-addressing-mode"}})
                    .starts_with("object: The area-mode and"));
    EXPECT_EQ(events(), (Texts{"0x18000e Edge hold time 300", "0x180012 Addressing mode 1"}));
}

TEST_F(ChassisConfigurationTest, OtherLogicalSwitchesMayUseXisls)
{
    id = &ZORVANT_CONFIGURESWITCH_ID;
    const auto& xisl = SWITCH(XISLENABLED);
    enter(1);
    tarix::currentSwitch()->config.erase("switch.edgeHoldTime");
    expectChanges({{SWITCH(EDGEHOLDTIME), "0"}, {SWITCH(EDGEHOLDTIME), "220", "", "0"}});
    tarix::fail("fswitchSetEdgeHoldTime", -5);
    expectChanges({
        {SWITCH(EDGEHOLDTIME), "80", twice("Error in setEdgeHoldTime")},
        {SWITCH(EDGEHOLDTIME), "300", twice("User Defined Edge Time not supported in Non-default Switch")},
        {xisl, "0"},
        {xisl, "1"},
        {xisl, "0"},
    });
    tarix::currentSwitch()->part<tarix::SwitchSettings>().frontDomains = {11};
    expectChanges(
        {{xisl, "1", twice("ERROR! This logical switch is part of edge fabric and is not allowed to use XISL.")}});
    tarix::ports::setBits(tarix::model().ports.at(20), PortConfig::applicationHeader, true);
    expectChanges({{xisl, "1", twice("Application-Header is enabled on one or more ports of this switch")}});
    enter(3);
    expectChanges({{xisl, "1", twice("ERROR! XISL configuration is not allowed in base switch.")}});
}

TEST_F(ConfigurationTest, TrunkingAndFailuresLeaveNothingUncommitted)
{
    id = &ZORVANT_CONFIGURESWITCH_ID;
    const auto trunks = [] { return tarix::ports::has(tarix::model().ports.at(16), PortConfig::trunking); };
    EXPECT_EQ(change({{SWITCH(TRUNKENABLED), "1"}}), "result: Success");
    EXPECT_TRUE(trunks());
    tarix::formTrunkArea(4, {4, 5});
    EXPECT_TRUE(change({{SWITCH(TRUNKENABLED), "0"}}).starts_with("Detected port trunk area enabled on "));
    tarix::currentSwitch()->part<tarix::Trunks>().areas.clear();
    EXPECT_EQ(change({{SWITCH(TRUNKENABLED), "0"}, {SWITCH(EDGEHOLDTIME), "80"}, {SWITCH(XISLENABLED), "1"}}),
              twice("ERROR! VF is disabled on the switch."));
    EXPECT_FALSE(trunks());
    EXPECT_EQ(read(SWITCH(EDGEHOLDTIME)), "80");
    EXPECT_TRUE(isCommitted());
    EXPECT_EQ(change({{SWITCH(XISLENABLED), "0"}}), twice("ERROR! VF is disabled on the switch."));
    EXPECT_EQ(change({{SWITCH(EDGEHOLDTIME), "90"}, {SWITCH(XISLENABLED), "0"}}), "") << "as it was read";
}

TEST_F(ConfigurationTest, LoginLimitsNeedADisabledSwitch)
{
    id = &ZORVANT_CONFIGURELOGIN_ID;
    EXPECT_EQ(read(LOGIN(MAXLOGINS)), "1024");
    tarix::fail("configGet", -1, 3);
    EXPECT_EQ(read(LOGIN(MAXLOGINS)), "!result: Error Loading the configured parameter");
    expectChanges({{LOGIN(MAXFLOGIS), "100", twice(mustBeDisabled)}});
    disable();
    const auto invalid = twice("Invalid Input");
    expectChanges({
        {LOGIN(MAXLOGINS), "8064"},
        {LOGIN(MAXLOGINS), "8065", invalid},
        {LOGIN(MAXLOGINS), "0", invalid},
        {LOGIN(LOGINSPERSEC), "64"},
        {LOGIN(LOGINSPERSEC), "65", invalid},
        {LOGIN(STAGEINTERVAL), "10000"},
        {LOGIN(FREEFDISCS), "255"},
        {LOGIN(FREEFDISCS), "256", invalid},
        {LOGIN(MAXFLOGIS), "50"},
        {LOGIN(ENFORCELOGIN), "2"},
        {LOGIN(ENFORCELOGIN), "3", "object: Invalid Input"},
        {LOGIN(ENFORCELOGINSTRING), "first", "Invalid input for enforce login string attribute"},
        {LOGIN(ENFORCELOGINSTRING), "second-flogi-or-second-fdisc-precedence"},
    });
    EXPECT_EQ(events().back(), "0x180012 F-Port login parameters enforce FLOGI/FDISC login 1");
    EXPECT_TRUE(
        change({{LOGIN(ENFORCELOGIN), "2"}, {LOGIN(ENFORCELOGINSTRING), "first-flogi-or-first-fdisc-precedence"}})
            .starts_with("object: The enforce-login and"));
    EXPECT_EQ(read(LOGIN(ENFORCELOGIN)), "1");

    MOX_InstanceList list = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, id, wwn, &list), MOX_NO_RESOURCES, "");
}

TEST_F(ConfigurationTest, PortsAreNamedInOneWayAtATime)
{
    id = &ZORVANT_CONFIGUREPORT_ID;
    const auto& mode = PORT(PORTNAMEMODE);
    expectChanges({{mode, "fdmi"}, {mode, "default"}});
    EXPECT_EQ(events(),
              (Texts{"0x18000f Disable Default PortName Enabled", "0x18000f Display FDMI Host Name Enabled",
                     "0x18000f Display FDMI Host Name Disabled", "0x18000f Disable Default PortName Disabled"}));
    tarix::fail("configSet", -1);
    expectChanges({{mode, "off", "Error in configSet"}});
    EXPECT_EQ(events().size(), 4u);
    expectChanges({
        {mode, "dynamic"},
        {mode, "fdmi"},
        {mode, "off"},
        {mode, "Off", "Unknown mode"},
        {PORT(DYNAMICPORTNAMEFORMAT), "S-T"},
        {PORT(DYNAMICPORTNAMEFORMAT), "%s", "Invalid port name format"},
        {PORT(ONDEMANDDPORTMODE), "1"},
    });
    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    EXPECT_EQ(change({{PORT(DYNAMICDPORTMODE), "1"}, {mode, "fdmi"}}), "Mode not supported in Access Gateway mode");
    EXPECT_EQ(read(PORT(DYNAMICDPORTMODE)), "1");
    EXPECT_TRUE(isCommitted());
}

TEST_F(ConfigurationTest, ZoningSettings)
{
    id = &ZORVANT_CONFIGUREZONE_ID;
    const auto& timeout = ZONE(FABRICLOCKTIMEOUT);
    const auto& nodeNames = ZONE(NODENAMEZONINGENABLED);
    tarix::fail("zoneFabLock_set", 1);
    expectChanges({
        {timeout, "9", "Unknown error code"},
        {timeout, "30"},
        {timeout, "31", "The fabric lock timeout is from 0 to 30 minutes"},
        {nodeNames, "0", mustBeDisabled},
        {nodeNames, "1", mustBeDisabled},
    });
    EXPECT_EQ(change({{nodeNames, "1"}, {timeout, "20"}}), "") << "as it was read";
    disable();
    tarix::fail("configSet", -1);
    expectChanges({{nodeNames, "1"}, {nodeNames, "0", "Error in configSet"}, {nodeNames, "0"}});
    tarix::fail("configGet", -1); // the change is not taken for done when the present value cannot be read
    EXPECT_EQ(change({{nodeNames, "1"}}), "");
    EXPECT_EQ(read(nodeNames), "1");
    EXPECT_EQ(events(), (Texts{"0x180012 Zoning parameter disabled node name 1",
                               "0x180012 Zoning parameter disabled node name 0"}));
}

TEST_F(ChassisConfigurationTest, ChassisSettingsFailAtTheFirstBadOne)
{
    id = &ZORVANT_CONFIGURECONFIG_ID;
    const std::string invalid = "result: Invalid Input";
    EXPECT_EQ(change({{CHASSIS(FIRMSYNC), "1"}, {CHASSIS(SESSIONTTL), "59"}, {CHASSIS(INDEX), "5"}}), invalid);
    EXPECT_EQ(read(CHASSIS(FIRMSYNC)) + read(CHASSIS(INDEX)), "10");
    tarix::findSwitch(0)->config.erase("lantrex.session.ttl");
    EXPECT_EQ(change({{CHASSIS(SESSIONTTL), "0"}}), ""); // as it reads
    tarix::model().part<tarix::ChassisSettings>().fipsMode = true;
    expectChanges({
        {CHASSIS(FIRMSYNC), "1"},
        {CHASSIS(SESSIONTTL), "432000"},
        {CHASSIS(SESSIONTTL), "4294967295", "result: Error in parsing values"},
        {CHASSIS(SDDQLIMIT), "32"},
        {CHASSIS(SDDQLIMIT), "33", invalid},
        {CHASSIS(INDEX), "1000"},
        {CHASSIS(VTAPQOSCOMPMODE), "1"},
        {CHASSIS(CSCTLMODE), "auto-mode"},
        {CHASSIS(CSCTLMODE), "auto",
         "operation: Invalid CSCTL-MOde parameter specified in the request.; result: Error in parsing values"},
        {CHASSIS(FILESUFFIX), "1"},
        {CHASSIS(SECUREMODE), "1"},
        {CHASSIS(SECUREMODE), "0",
         "result: Secure config Upload/Download cannot be disabled when FIPS mode is enabled.\n"},
    });
    EXPECT_EQ(events(), (Texts{"0x180018 enabled", "0x180017 enabled", "0x180016 enabled"}));
    enter(1);
    EXPECT_EQ(read(CHASSIS(INDEX)), "1000");
    tarix::fail("configInit", -1);
    EXPECT_EQ(read(CHASSIS(INDEX)), "!operation: Failed to initialize config");
}

TEST_F(ConfigurationTest, TheRepeatOfAChangeIsCommitted)
{
    const struct {
        const MOX_ClassId& id;
        Given change;
    } cases[] = {
        {ZORVANT_CONFIGURECONFIG_ID, {CHASSIS(INDEX), "7"}},
        {ZORVANT_CONFIGURELOGIN_ID, {LOGIN(MAXFLOGIS), "50"}},
        {ZORVANT_CONFIGURESWITCH_ID, {SWITCH(EDGEHOLDTIME), "80"}},
        {ZORVANT_CONFIGUREZONE_ID, {ZONE(NODENAMEZONINGENABLED), "0"}},
    };
    disable();
    for (const auto& one : cases) {
        SCOPED_TRACE(one.change.descriptor.name);
        id = &one.id;
        tarix::fail("configUpdate", -1);
        EXPECT_NE(change({one.change}), "");
        EXPECT_FALSE(isCommitted());
        EXPECT_EQ(change({one.change}), "");
        EXPECT_TRUE(isCommitted());
    }
}

TEST_F(ConfigurationTest, PortLogEventsHaveTheirOwnNumbers)
{
    id = &ZORVANT_CONFIGUREPORTLOG_ID;
    expectChanges(
        {{LOG(RX), "0"}, {LOG(TX), "0"}, {LOG(STATE), "0"}, {LOG(PSTATE), "0"}, {LOG(ROUTING), "0"}, {LOG(TX), "1"}});
    EXPECT_EQ(tarix::currentSwitch()->part<tarix::PortLog>().disabledEvents, (std::set{9, 15, 38, 53}));
    tarix::fail("portLogSetDisable", -1);
    expectChanges({{LOG(TX), "0", "portLogSetDisable failed"}});
    ASSERT_TRUE(removeFile("/dev/portlog"));
    EXPECT_EQ(read(LOG(TX)), "!operation: portlog open failed");
}

} // namespace
