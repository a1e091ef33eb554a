// The classes for the settings of the switch and the chassis.
#include "platform/system/files.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/switch/settings.h"
#include "tests/providers/switch/switch_object_test.h"
#include <mox/classes/switch_settings.h>

using namespace mox;
using namespace mox::test;

namespace {

// Changes settings of the switch, its ports, logins, zoning and the chassis, and checks the
// errors, the values read back, the events and whether the configuration was committed. A test
// first puts the class name into about, which the inherited helpers use for their requests. The
// order of the steps matters, since values, the disabled state and failures set with tarix::fail()
// carry over to the next step. Rows of expectChanges() are likewise sent in order, one property at
// a time.
const std::string mustBeDisabled = "Switch must be disabled to modify this property";

// The object also has the error of its last property.
std::string twice(const std::string& property, const std::string& error)
{
    // For EdgeHoldTime and Invalid Input this gives "object: Invalid Input; EdgeHoldTime: Invalid
    // Input".
    return "object: " + error + "; " + property + ": " + error;
}
std::string invalid(const std::string& property)
{
    return twice(property, "Invalid Input");
}

using ConfigurationTest = SwitchObjectTest;
using ChassisConfigurationTest = ChassisObjectTest;

TEST_F(ChassisConfigurationTest, TheDefaultSwitchHasItsOwnLimits)
{
    about = "ConfigureSwitch";
    EXPECT_EQ(value("WWNBasedPID"), "-");
    // The switch is still enabled here. AreaMode 0 passes because it is the present mode, while a
    // change to 1 is refused.
    expectChanges({
        {"EdgeHoldTime", "220"},
        {"EdgeHoldTime", "300"},
        {"EdgeHoldTime", "501", invalid("EdgeHoldTime")},
        {"xislEnabled", "1", twice("xislEnabled", "ERROR! XISL cannot be enabled on default switch in chassis")},
        {"AreaMode", "0"},
        {"AreaMode", "1", "object: " + mustBeDisabled},
        {"AreaModeString", "10-bit-addressing-mode", "object: " + mustBeDisabled},
    });
    // The same addressing mode was refused when sent alone. Beside another property, a value equal
    // to the present one passes as part of an object that was read and sent back.
    EXPECT_EQ(change({{"AreaModeString", "10-bit-addressing-mode"}, {"EdgeHoldTime", "300"}}), "");
    // From here on the addressing mode can be changed, so the errors below are about the values
    // themselves.
    disable();
    expectChanges({
        {"AreaMode", "2", "object: Invalid Input"},
        {"AreaModeString", "Zero",
         "object: Invalid Input; AreaModeString: Invalid input for area mode string attribute"},
        {"AreaModeString", "zero-based-area-assignment"},
        {"WWNBasedPID", "1"},
    });
    // Mode 1 goes with zero-based-area-assignment, so the number and the text contradict each
    // other and neither is taken.
    EXPECT_HOLDS(change({{"AreaMode", "1"}, {"AreaModeString", "10-bit-addressing-mode"}}),
                 "object: The area-mode and");
    // Refused changes and repeated values leave no event. The mode 1 here was set through its text
    // form.
    EXPECT_EQ(events(), (Texts{"0x18000e Edge hold time 300", "0x180012 Addressing mode 1"}));
}

TEST_F(ChassisConfigurationTest, APlainListShowsAnAddressingModeThatCannotBeChanged)
{
    about = "ConfigureSwitch";
    disable();
    EXPECT_EQ(change({{"AreaMode", "1"}}), "");
    // Set after the change, because a dynamic mode can no longer be changed. A REST client then
    // gets no value, while a plain one still sees the stored mode.
    tarix::model().part<tarix::AreaAddressing>().isDynamic = true;
    const std::string modes = "AreaMode AreaModeString";
    EXPECT_EQ(columns(list(about), modes), Texts{"1 zero-based-area-assignment"});
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(columns(list(about), modes), Texts{"- -"});
}

TEST_F(ChassisConfigurationTest, OtherLogicalSwitchesMayUseXisls)
{
    about = "ConfigureSwitch";
    enter(1);
    // Without the key the edge hold time reads as 0, which the first row then sends back without
    // an error.
    tarix::currentSwitch()->config.erase("switch.edgeHoldTime");
    expectChanges({{"EdgeHoldTime", "0"}, {"EdgeHoldTime", "220", "", "0"}});
    tarix::fail("fswitchSetEdgeHoldTime", -5);
    // The time 80 gets as far as the failing library call. The time 300 is refused earlier, as a
    // user-defined one that only the default switch can have. XISL ends up disabled, so that the
    // requests to enable it below are real changes.
    expectChanges({
        {"EdgeHoldTime", "80", twice("EdgeHoldTime", "Error in setEdgeHoldTime")},
        {"EdgeHoldTime", "300", twice("EdgeHoldTime", "User Defined Edge Time not supported in Non-default Switch")},
        {"xislEnabled", "0"},
        {"xislEnabled", "1"},
        {"xislEnabled", "0"},
    });
    // Front domains mark the switch as part of an edge fabric.
    tarix::currentSwitch()->part<tarix::SwitchSettings>().frontDomains = {11};
    expectChanges(
        {{"xislEnabled", "1",
          twice("xislEnabled", "ERROR! This logical switch is part of edge fabric and is not allowed to use XISL.")}});
    // The front domains are still set, so this error also shows that the ports are checked before
    // the edge fabric.
    tarix::ports::setBits(tarix::model().ports.at(20), PortConfig::applicationHeader, true);
    expectChanges({{"xislEnabled", "1",
                    twice("xislEnabled", "Application-Header is enabled on one or more ports of this switch")}});
    // Logical switch 3 is the base switch, which refuses XISL for a reason of its own.
    enter(3);
    expectChanges(
        {{"xislEnabled", "1", twice("xislEnabled", "ERROR! XISL configuration is not allowed in base switch.")}});
}

TEST_F(ConfigurationTest, TrunkingAndFailuresLeaveNothingUncommitted)
{
    about = "ConfigureSwitch";
    // Port 16 serves as the sample for all ports, as trunking is a bit in the settings of each
    // port.
    const auto trunks = [] { return tarix::ports::has(tarix::model().ports.at(16), PortConfig::trunking); };
    // Sent alone, this property answers with a success text and not with an empty one.
    EXPECT_EQ(change({{"TrunkEnabled", "1"}}), "0 Success");
    EXPECT_TRUE(trunks());
    // A trunk area on ports 4 and 5 blocks the end of trunking. It has to be cleared before the
    // next request can get past this check.
    tarix::formTrunkArea(4, {4, 5});
    EXPECT_HOLDS(change({{"TrunkEnabled", "0"}}), "Detected port trunk area enabled on ");
    tarix::currentSwitch()->part<tarix::Trunks>().areas.clear();
    // The last property fails, but trunking and the hold time before it are kept and committed, as
    // the next checks show.
    EXPECT_EQ(change({{"TrunkEnabled", "0"}, {"EdgeHoldTime", "80"}, {"xislEnabled", "1"}}),
              twice("xislEnabled", "ERROR! VF is disabled on the switch."));
    EXPECT_FALSE(trunks());
    EXPECT_EQ(value("EdgeHoldTime"), "80");
    EXPECT_TRUE(isCommitted());
    // Even the present value is refused when it is sent alone, since that is taken as a wish to
    // set it. Together with a changed hold time it passes.
    EXPECT_EQ(change({{"xislEnabled", "0"}}), twice("xislEnabled", "ERROR! VF is disabled on the switch."));
    EXPECT_EQ(change({{"EdgeHoldTime", "90"}, {"xislEnabled", "0"}}), "") << "as it was read";
}

TEST_F(ConfigurationTest, AWholePlainObjectEndsNoTrunks)
{
    about = "ConfigureSwitch";
    // All the properties as a Get returns them. A plain client that changes one of them sends the
    // rest back too, including a TrunkEnabled of 0 that says nothing about the real state.
    const Values whole = {{"AreaMode", "0"},     {"WWNBasedPID", "0"}, {"EdgeHoldTime", "300"},
                          {"TrunkEnabled", "0"}, {"xislEnabled", "0"}, {"AreaModeString", "10-bit-addressing-mode"}};
    const std::string staysOn = "TrunkEnabled: Trunking stays as it is, since a Get cannot tell whether it is on. To "
                                "change it, send it alone. (warning)";
    const Value noMode{"AreaModeString", "-"}; // it is empty on switches without slots
    // The rows build on each other: those that expect trunks after sending 0 need the 1 of an
    // earlier row. A value added to whole prevails over the one already in it.
    const struct {
        uint32_t flags;
        Values sent;
        std::string errors;
        // Whether port 16 still has trunking after the request, not what the request asked for.
        bool trunks;
    } rows[] = {
        {0, whole + Values{{"TrunkEnabled", "1"}}, "", true},
        {0, whole, staysOn, true},
        {0, whole + Values{noMode}, staysOn, true},
        {0, whole + Values{{"xislEnabled", "-"}}, "", false},
        {0, whole + Values{noMode, {"TrunkEnabled", "1"}}, "", true},
        {0, whole + Values{noMode, {"AreaMode", "-"}}, "", false},
        {0, whole + Values{{"TrunkEnabled", "1"}}, "", true},
        {MOX_SESSION_JSON, whole, "", false},
    };
    // The hold time must read 300 in each row, so a warning about trunking does not stop the rest
    // of the object.
    for (const auto& [flags, sent, errors, trunks] : rows) {
        session.flags = flags;
        EXPECT_EQ(change(sent), errors);
        EXPECT_EQ(tarix::ports::has(tarix::model().ports.at(16), PortConfig::trunking), trunks);
        EXPECT_EQ(value("EdgeHoldTime"), "300");
    }
}

TEST_F(ConfigurationTest, LoginLimitsNeedADisabledSwitch)
{
    about = "ConfigureLogin";
    EXPECT_EQ(value("MaxLogins"), "1024");
    // The failures concern reading, so the error takes the place of the value. They must be used
    // up before the changes below.
    tarix::fail("configGet", -1, 3);
    EXPECT_EQ(value("MaxLogins"), "0xffffffe5 Error Loading the configured parameter");
    expectChanges({{"MaxFlogis", "100", twice("MaxFlogis", mustBeDisabled)}});
    disable();
    // Pairs of rows mark the upper limits: 8064 is accepted and 8065 is not, likewise 64 and 65,
    // or 255 and 256. MaxLogins also refuses 0.
    expectChanges({
        {"MaxLogins", "8064"},
        {"MaxLogins", "8065", invalid("MaxLogins")},
        {"MaxLogins", "0", invalid("MaxLogins")},
        {"LoginsPersec", "64"},
        {"LoginsPersec", "65", invalid("LoginsPersec")},
        {"StageInterval", "10000"},
        {"FreeFdiscs", "255"},
        {"FreeFdiscs", "256", invalid("FreeFdiscs")},
        {"MaxFlogis", "50"},
        {"EnforceLogin", "2"},
        {"EnforceLogin", "3", "object: Invalid Input"},
        {"EnforceLoginString", "first", "EnforceLoginString: Invalid input for enforce login string attribute"},
        {"EnforceLoginString", "second-flogi-or-second-fdisc-precedence"},
    });
    // The text for second FLOGI or second FDISC is stored as 1. The refused pair below must leave
    // that 1 in place.
    EXPECT_EQ(events().back(), "0x180012 F-Port login parameters enforce FLOGI/FDISC login 1");
    EXPECT_HOLDS(change({{"EnforceLogin", "2"}, {"EnforceLoginString", "first-flogi-or-first-fdisc-precedence"}}),
                 "object: The enforce-login and");
    EXPECT_EQ(value("EnforceLogin"), "1");

    MOX_InstanceList list = nullptr;
    // The settings have no keys to list, so this call has its own result and the list stays null.
    EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, &ZORVANT_CONFIGURELOGIN_ID, wwn, &list), MOX_NO_RESOURCES, "");
}

TEST_F(ConfigurationTest, PortsAreNamedInOneWayAtATime)
{
    about = "ConfigurePort";
    expectChanges({{"PortnameMode", "fdmi"}, {"PortnameMode", "default"}});
    // Two changes make four events, because a mode consists of separate settings. The default name
    // is turned off before FDMI is turned on, and going back runs in the opposite order.
    EXPECT_EQ(events(),
              (Texts{"0x18000f Disable Default PortName Enabled", "0x18000f Display FDMI Host Name Enabled",
                     "0x18000f Display FDMI Host Name Disabled", "0x18000f Disable Default PortName Disabled"}));
    tarix::fail("configSet", -1);
    expectChanges({{"PortnameMode", "off", "PortnameMode: Error in configSet"}});
    // The failed configSet must not be reported as a change, so the count is still four.
    EXPECT_EQ(events().size(), 4u);
    expectChanges({
        {"PortnameMode", "dynamic"},
        {"PortnameMode", "fdmi"},
        {"PortnameMode", "off"},
        {"DynamicPortnameFormat", "S-T"},
        {"OnDemandDportMode", "1"},
    });
    // The presence of this file puts the switch in Access Gateway mode, even though it is empty.
    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    // The D-Port mode comes first and is kept and committed, although the port name mode after it
    // is refused.
    EXPECT_EQ(change({{"DynamicDportMode", "1"}, {"PortnameMode", "fdmi"}}),
              "PortnameMode: Mode not supported in Access Gateway mode");
    EXPECT_EQ(value("DynamicDportMode"), "1");
    EXPECT_TRUE(isCommitted());
}

TEST_F(ConfigurationTest, UnknownWaysToNamePortsAreRefusedWithTheReason)
{
    about = "ConfigurePort";
    // Modes are compared with their case: off is a known mode elsewhere in these tests, but Off is
    // not.
    expectChanges({
        {"PortnameMode", "Off", "PortnameMode: Unknown mode"},
        {"DynamicPortnameFormat", "%s", "DynamicPortnameFormat: Invalid port name format"},
    });
}

TEST_F(ConfigurationTest, TheTimeoutOfTheFabricLockIsStored)
{
    about = "ConfigureZone";
    // The failure meets the first row and is then used up, so 30 succeeds. The value 31 is one
    // above the limit and gets the range error.
    tarix::fail("zoneFabLock_set", 1);
    expectChanges({
        {"FabricLockTimeout", "9", "FabricLockTimeout: Unknown error code"},
        {"FabricLockTimeout", "30"},
        {"FabricLockTimeout", "31", "FabricLockTimeout: The fabric lock timeout is from 0 to 30 minutes"},
    });
}

TEST_F(ConfigurationTest, ZoningByNodeNameNeedsADisabledSwitch)
{
    about = "ConfigureZone";
    // The present value is 1, yet both values are refused when sent alone on an enabled switch.
    expectChanges({
        {"NodeNameZoningEnabled", "0", "NodeNameZoningEnabled: " + mustBeDisabled},
        {"NodeNameZoningEnabled", "1", "NodeNameZoningEnabled: " + mustBeDisabled},
    });
    EXPECT_EQ(change({{"NodeNameZoningEnabled", "1"}, {"FabricLockTimeout", "20"}}), "") << "as it was read";
    disable();
    // The first row sends the present value and so does not reach configSet. The failure waits for
    // the second row, and the third repeats the change with success.
    tarix::fail("configSet", -1);
    expectChanges({{"NodeNameZoningEnabled", "1"},
                   {"NodeNameZoningEnabled", "0", "NodeNameZoningEnabled: Error in configSet"},
                   {"NodeNameZoningEnabled", "0"}});
    tarix::fail("configGet", -1); // the change is not taken for done when the present value cannot be read
    EXPECT_EQ(change({{"NodeNameZoningEnabled", "1"}}), "");
    EXPECT_EQ(value("NodeNameZoningEnabled"), "1");
    // The stored setting is the opposite of the property: switching zoning by node name off writes
    // disabled 1, and switching it on writes disabled 0.
    EXPECT_EQ(events(), (Texts{"0x180012 Zoning parameter disabled node name 1",
                               "0x180012 Zoning parameter disabled node name 0"}));
}

TEST_F(ChassisConfigurationTest, ChassisSettingsFailAtTheFirstBadOne)
{
    about = "ConfigureConfig";
    const std::string outOfRange = "0xff1002 Invalid Input";
    // The properties are handled in order. FirmSync is stored, 59 is below the range for
    // Sessionttl, and Index is not reached.
    EXPECT_EQ(change({{"FirmSync", "1"}, {"Sessionttl", "59"}, {"Index", "5"}}), outOfRange);
    // The two values are joined as text, so 10 means FirmSync 1 and Index 0.
    EXPECT_EQ(value("FirmSync") + value("Index"), "10");
    // Without the key the session time reads as 0. That is below the range, but sending it back
    // unchanged must not fail.
    tarix::findSwitch(0)->config.erase("lantrex.session.ttl");
    EXPECT_EQ(change({{"Sessionttl", "0"}}), ""); // as it reads
    // Needed for the last row, where FIPS mode keeps secure upload and download from being turned
    // off.
    tarix::model().part<tarix::ChassisSettings>().fipsMode = true;
    // The session time 4294967295 is the largest 32-bit number and fails in parsing, not in the
    // range check that stops 33 for SddqLimit.
    expectChanges({
        {"FirmSync", "1"},
        {"Sessionttl", "432000"},
        {"Sessionttl", "4294967295", "0xff1002 Error in parsing values"},
        {"SddqLimit", "32"},
        {"SddqLimit", "33", outOfRange},
        {"Index", "1000"},
        {"VtapQosCompMode", "1"},
        {"CsCtlMode", "auto-mode"},
        {"CsCtlMode", "auto",
         "0xff1002 Error in parsing values; Invalid CSCTL-MOde parameter specified in the request."},
        {"FileSuffix", "1"},
        {"SecureMode", "1"},
        {"SecureMode", "0", "0xff1002 Secure config Upload/Download cannot be disabled when FIPS mode is enabled.\n"},
    });
    // Only some of the accepted settings have an event, so the list is shorter than the rows.
    EXPECT_EQ(events(), (Texts{"0x180018 enabled", "0x180017 enabled", "0x180016 enabled"}));
    // The index set from the default switch reads the same from another logical switch, as it
    // belongs to the chassis.
    enter(1);
    EXPECT_EQ(value("Index"), "1000");
    tarix::fail("configInit", -1);
    EXPECT_EQ(value("Index"), "Failed to initialize config");
}

// After a failed commit the new value already reads as the present one. A request that skipped
// equal values altogether would leave it uncommitted for good.
TEST_F(ConfigurationTest, TheRepeatOfAChangeIsCommitted)
{
    const struct {
        const char* about;
        Values change;
    } cases[] = {
        {"ConfigureConfig", {{"Index", "7"}}},
        {"ConfigureLogin", {{"MaxFlogis", "50"}}},
        {"ConfigureSwitch", {{"EdgeHoldTime", "80"}}},
        {"ConfigureZone", {{"NodeNameZoningEnabled", "0"}}},
    };
    // The login and zoning changes need a disabled switch, and one call covers all the cases.
    disable();
    for (const auto& [name, values] : cases) {
        SCOPED_TRACE(name);
        about = name;
        // Set anew for each class, as the first request uses it up and the repeat must succeed.
        tarix::fail("configUpdate", -1);
        EXPECT_EQ(change(values), "configcommit failed");
        EXPECT_FALSE(isCommitted());
        EXPECT_EQ(change(values), "");
        EXPECT_TRUE(isCommitted());
    }
}

TEST_F(ConfigurationTest, PortLogEventsHaveTheirOwnNumbers)
{
    about = "ConfigurePortLog";
    // Five kinds of events are turned off and Tx is turned on again, so four numbers are left in
    // the set.
    expectChanges({{"Rx", "0"}, {"Tx", "0"}, {"state", "0"}, {"pstate", "0"}, {"routing", "0"}, {"Tx", "1"}});
    EXPECT_EQ(tarix::currentSwitch()->part<tarix::PortLog>().disabledEvents, (std::set{9, 15, 38, 53}));
    // Tx is on at this point, so turning it off really reaches the failing call.
    tarix::fail("portLogSetDisable", -1);
    expectChanges({{"Tx", "0", "Tx: portLogSetDisable failed"}});
    // Without the device file even reading fails, and the error takes the place of the value.
    ASSERT_TRUE(removeFile("/dev/portlog"));
    EXPECT_EQ(value("Tx"), "portlog open failed");
}

} // namespace
