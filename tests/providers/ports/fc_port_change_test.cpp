/*
 * Changes Fibre Channel ports through the provider and checks the errors it returns, what the port
 * reads afterwards and what the switch model holds. Most tests send properties with change, which
 * gives the errors as one text, empty on success, and read them back with value; edit sends a
 * whole port with some values altered. Failures are planted with tarix::fail and are used up by
 * the calls that meet them. Ports keep their state from one statement to the next, so the order
 * within a test matters, and loops call tarix::reset where each round needs a fresh switch. Many
 * tests send a request twice, since a repeat must neither fail nor undo anything.
 */
#include "platform/switch/switch_records.h"
#include "platform/system/settle.h"
#include "tarix/port.h"
#include "tarix/port_config.h"
#include "tarix/port_state.h"
#include "tests/providers/ports/fc_port_test.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/standin/ports/settings.h"

using namespace mox;
using namespace mox::test;

namespace {

// Port 5 is an enabled F-port, 28 a disabled one.
class FcPortChangeTest : public FcPortTest {
protected:
    // Runs in the constructor so that it holds before the first request, in the chassis tests as
    // well.
    explicit FcPortChangeTest(tarix::Preset preset = tarix::Preset::FixedPort) : FcPortTest(preset) { settleAtOnce(); }

    static bool isDisabled(int port) { return record(port).flags & PortRecord::DISABLED; }
    static bool isSet(int port, PortBits bits)
    {
        // All bits of the mask must be set; a field of several bits that is only partly set counts
        // as not set.
        return (model(port).configuration[bits.word] & bits.mask) == bits.mask;
    }
    static tarix::PortSettings& settings(int port) { return model(port).part<tarix::PortSettings>(); }
    static Texts events() { return tarix::journal(tarix::Event::Raised); }
};

// The same helpers on a chassis, where the part before the slash is a real slot and
// fchassisUserPortNumber turns slot and port into the number that the model uses.
class FcPortChassisTest : public FcPortChangeTest {
protected:
    FcPortChassisTest() : FcPortChangeTest(tarix::Preset::Chassis) {}
};

TEST_F(FcPortChangeTest, ANameIsStoredOrItsLossReported)
{
    EXPECT_EQ(change("0/5", {{"PortName", "backup server"}}), "");
    EXPECT_EQ(value("0/5", "PortName"), "backup server");
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), 1u);
    tarix::fail("configUpdate", -1); // the name would be gone after a restart
    // The name is the one already stored, and it is still committed, or the failure would not
    // show. The error carries no property name because the commit belongs to the whole request.
    EXPECT_EQ(change("0/5", {{"PortName", "backup server"}}), "configcommit failed");
    // A name of 200 characters is refused as a whole. It is not cut, and the old name stays.
    EXPECT_EQ(change("0/5", {{"PortName", std::string(200, 'x')}}), "PortName: The port configuration was not changed");
    EXPECT_EQ(value("0/5", "PortName"), "backup server");
}

TEST_F(FcPortChangeTest, PortsAreDisabledAndEnabled)
{
    // For RequestedState, 6 disables and 2 enables, and 3 is refused. EnabledStateRest does the
    // same with 0 and 1.
    EXPECT_EQ(change("0/5", {{"RequestedState", "6"}}), "");
    EXPECT_TRUE(isDisabled(5));
    EXPECT_EQ(change("0/5", {{"RequestedState", "2"}}), "");
    EXPECT_FALSE(isDisabled(5));
    EXPECT_EQ(change("0/5", {{"RequestedState", "3"}}), "RequestedState: invalid parameter");

    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "0"}}), "");
    EXPECT_EQ(value("0/5", "EnabledStateRest"), "0");
    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "1"}}), "");
    EXPECT_EQ(value("0/5", "EnabledStateRest"), "1");

    // The code for "nothing to change" counts as success for only one of the two properties.
    tarix::fail("portEnableAudit", 1, 2);
    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "1"}}), "");
    EXPECT_EQ(change("0/5", {{"RequestedState", "2"}}), "RequestedState: Port Enable Failed");
    // One failure is enough here: the message is the same as for a failed enable through
    // EnabledStateRest, since both directions share it.
    tarix::fail("portDisableAudit", -1);
    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "0"}}),
              "EnabledStateRest: The port does not exist or is persistently disabled");
}

TEST_F(FcPortChangeTest, EnablingForgetsTheUsersReason)
{
    // Written straight into the model, so the text exists without a request that disabled the port
    // for it.
    settings(28).disableReason = "cable";
    EXPECT_EQ(change("0/28", {{"EnabledStateRest", "1"}}), "");
    EXPECT_EQ(settings(28).disableReason, "cable"); // the port was disabled for another reason
    EXPECT_EQ(change("0/28", {{"EnabledStateRest", "0"}}), "");
    record(28).disableReason = 228;
    // The text may go only once the port is really enabled: the failed attempt keeps "cable", and
    // the next one, which succeeds, empties it.
    tarix::fail("portEnableAudit", -1);
    EXPECT_EQ(change("0/28", {{"EnabledStateRest", "1"}}),
              "EnabledStateRest: The port does not exist or is persistently disabled");
    EXPECT_EQ(settings(28).disableReason, "cable");
    EXPECT_EQ(change("0/28", {{"EnabledStateRest", "1"}}), "");
    EXPECT_EQ(settings(28).disableReason, "");
}

TEST_F(FcPortChangeTest, APortThatStaysDisabledKeepsTheReasonThatIsSentWithIt)
{
    EXPECT_EQ(change("0/28", {{"portDisableReason", "broken HBA"}}), "");
    // Each request starts from the state that the one before has left, so the port goes back and
    // forth between persistently and plainly disabled. The reason comes before or after the state,
    // and both orders must store it.
    const Values requests[] = {
        {{"IsPersistentlyDisabled", "1"}, {"portDisableReason", "broken HBA"}},
        {{"IsPersistentlyDisabled", "0"}, {"EnabledStateRest", "0"}, {"portDisableReason", "broken HBA"}},
        {{"portDisableReason", "broken HBA"}, {"IsPersistentlyDisabled", "1"}},
        {{"portDisableReason", "moved"}, {"IsPersistentlyDisabled", "0"}, {"EnabledStateRest", "0"}},
        {{"IsPersistentlyDisabled", "1"}, {"portDisableReason", "spare"}},
    };
    for (const auto& request : requests) {
        EXPECT_EQ(change("0/28", request), "");
        for (const auto& [property, wanted] : request)
            EXPECT_EQ(value("0/28", property), wanted) << property;
    }
    // Without EnabledStateRest 0 beside it, ending the persistent disabling enables the port. The
    // reason "spare", sent back as it was read, is then no error although the port is no longer
    // disabled.
    EXPECT_EQ(change("0/28", {{"IsPersistentlyDisabled", "0"}, {"portDisableReason", "spare"}}), "");
    EXPECT_FALSE(isDisabled(28));
    EXPECT_EQ(change("0/28", {{"EnabledStateRest", "0"}}), "");
    // The old text must not come back when the port is disabled the next time.
    EXPECT_EQ(value("0/28", "portDisableReason"), "None");
}

TEST_F(FcPortChangeTest, WhatIsSetBesideAResetIsSetEachTime)
{
    const Value reset{"isPortCfgDefault", "1"};
    const Values requests[] = {
        {reset, {"RateLimit", "400"}},
        {reset, {"rscndisabled", "1"}},
        {reset, {"Octetspeedcombo", "1"}},
        {{"fportbuffers", "16"}, reset}, // whatever the order
        {{"NPIVLoginLimit", "50"}, reset, {"AutoSense", "1"}},
    };
    for (const auto& request : requests) {
        // The comparison gives 0 or 1 and picks the first pair that is not the reset: index 1 if
        // the reset comes first, otherwise index 0.
        const auto& [other, wanted] = request[request[0] == reset];
        for (int i = 0; i < 2; i++) {
            const auto errors = change("0/5", request);
            // In the second round the setting already has its value. It must still survive the
            // reset, and at most a warning is allowed.
            EXPECT_TRUE(errors.empty() || (i == 1 && errors.ends_with("(warning)"))) << errors; // it is so already
            EXPECT_EQ(value("0/5", other), wanted) << other;
        }
    }
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabled", "1"}}), "");
    EXPECT_EQ(change("0/5", {reset, {"IsPersistentlyDisabled", "0"}}), "");
    EXPECT_FALSE(isDisabled(5)) << "the 0 is an order, though the reset alone makes it read 0";

    // In a whole object, only the reset and what was edited beside it are orders.
    EXPECT_EQ(change("0/5", {{"lostovmode", "1"}, {"IsTrunkable", "0"}, {"Speed", "8000000000"}}), "");
    EXPECT_EQ(edit("0/5", {reset, {"NPIVLoginLimit", "50"}}), "");
    EXPECT_EQ(value("0/5", "lostovmode"), "0");
    EXPECT_EQ(value("0/5", "IsTrunkable"), "1");
    EXPECT_EQ(value("0/5", "AutoSense"), "1");
    EXPECT_EQ(value("0/5", "NPIVLoginLimit"), "50");
}

// Clients without REST send back what can be set, and `RequestedState`, which reads 5 but is never ordered so.
TEST_F(FcPortChassisTest, AResetHoldsBesideWhatWasOnlySentBack)
{
    const Values settings{{"NPIVLoginLimit", "50"}, {"PortCfgCompress", "1"}};
    const Values reset{{"RequestedState", "5"}, {"isPortCfgDefault", "1"}};
    EXPECT_EQ(change("1/3", settings), "");
    EXPECT_EQ(change("1/3", {{"RequestedState", "6"}}), "");
    const int port = fchassisUserPortNumber(1, 0, 3);
    // The login limit, the compression and the 0 all equal what the port reads, so none is an
    // order and the reset wins. The port was disabled by the 6 above and stays so.
    EXPECT_EQ(change("1/3", settings + Values{{"IsPersistentlyDisabled", "0"}} + reset), "");
    EXPECT_EQ(value("1/3", "NPIVLoginLimit"), "126");
    EXPECT_EQ(value("1/3", "PortCfgCompress"), "0");
    EXPECT_TRUE(isDisabled(port));

    // After the reset the port reads 126, so the same 50 that was ignored a moment ago is now an
    // edit.
    EXPECT_EQ(change("1/3", reset + Values{{"NPIVLoginLimit", "50"}}), "") << "what was edited counts";
    EXPECT_EQ(value("1/3", "NPIVLoginLimit"), "50");
}

TEST_F(FcPortChassisTest, WhatAPortLacksIsTakenBackAsItReads)
{
    // Neither port can take the property, but the value equals what it reads and another property
    // is sent along, so it passes silently.
    EXPECT_EQ(change("1/15", {{"IsNPIVEnabled", "0"}, {"PortName", "link"}}), "");
    EXPECT_EQ(change("1/2", {{"PortCfgCompress", "0"}, {"PortName", "server"}}), "");
    // The same value as above, but now it is all that the request contains, so it counts as an
    // order and is refused.
    EXPECT_EQ(change("1/15", {{"IsNPIVEnabled", "0"}}), "IsNPIVEnabled: Not Applicable for ICL ports");
    // A 1 is not what the port reads, so it cannot pass as a value that was only sent back.
    EXPECT_EQ(change("1/2", {{"PortCfgCompress", "1"}}), "PortCfgCompress: The port configuration was not changed");
}

TEST_F(FcPortChangeTest, PersistentDisablingLasts)
{
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabled", "1"}}), "");
    EXPECT_EQ(value("0/5", "IsPersistentlyDisabledV2"), "1");
    // An ordinary enable does not lift the persistent state; the request is refused.
    EXPECT_EQ(change("0/5", {{"RequestedState", "2"}}),
              "RequestedState: The port does not exist or is persistently disabled");
    // From here on changes of the persistent state are refused in both directions, but a value
    // that already holds is accepted, as the next line shows.
    tarix::currentSwitch()->part<tarix::Ficon>().managed = true;
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabled", "1"}}), "");
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabled", "0"}}),
              "IsPersistentlyDisabled: Persistent enable option is not allowed in FMS Mode.Please use Port enable "
              "option instead.");
    // In this mode the ordinary enable does lift the persistent state. Afterwards
    // IsPersistentlyDisabled 0 is accepted because it is already so.
    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "1"}}), "");
    EXPECT_FALSE(isDisabled(5));
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabled", "0"}}), "");
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabled", "1"}}),
              "IsPersistentlyDisabled: Persistent disable option is not allowed in FMS Mode.Please use Port Disable "
              "option instead.");
}

TEST_F(FcPortChangeTest, WholeRequestsAreRefused)
{
    // PortName is often the first property in these requests, yet the name must still be port5
    // after each refusal: the checks come before the first change.
    const auto refusal = [&](const Values& values) {
        const auto errors = change("0/5", values);
        EXPECT_EQ(value("0/5", "PortName"), "port5");
        return errors;
    };
    EXPECT_EQ(refusal({{"PortName", "x"},
                       {"creditrecovery", "0"},
                       {"CreditRecoveryV2", "1"},
                       {"portTdz", "1"},
                       {"portTdzV2", "0"}}),
              "object: Conflicting Target Driven Zoning configuration."); // comes first in the provider's table
    EXPECT_EQ(refusal({{"creditrecovery", "2"}, {"CreditRecoveryV2", "1"}}), "creditrecovery: Invalid range as input");
    tarix::fail("fportGetCfgBm", -1);
    EXPECT_EQ(refusal({{"PortName", "x"}}), "object: portGetCfgBm failed.");
    // The environment is shared by the whole test, so the Admin Domain is put back to 0 before the
    // next requests.
    tarix::environment().adminDomain = 7;
    EXPECT_EQ(refusal({{"PortName", "x"}}), "object: input parameters failed ad check.");
    tarix::environment().adminDomain = 0;

    // Without flags the port looks as if it did not exist. With force the name is set all the
    // same, but force cannot create a port: 9/9 is refused in both cases.
    record(5).flags = 0;
    EXPECT_EQ(change("0/5", {{"PortName", "x"}}), "object: invalid port number.");
    EXPECT_EQ(change("0/5", {{"PortName", "x"}, {"force", "1"}}), "");
    // Looks into the model, not at a read through the provider, since the record of the port has
    // no flags now.
    EXPECT_EQ(model(5).name, "x");
    EXPECT_EQ(change("9/9", {{"PortName", "x"}, {"force", "1"}}), "object: invalid port number.");
}

TEST_F(FcPortChassisTest, ForceStaysWithinTheLogicalSwitch)
{
    // A port that belongs to another logical switch. Force must neither rename nor disable it.
    const int foreign = fchassisUserPortNumber(2, 0, 0);
    const std::string name = model(foreign).name;
    EXPECT_EQ(change("2/0", {{"force", "1"}, {"PortName", "x"}, {"EnabledStateRest", "0"}}),
              "object: invalid port number.");
    EXPECT_EQ(model(foreign).name, name);
    EXPECT_FALSE(isDisabled(foreign));
}

TEST_F(FcPortChangeTest, WhatIsWrittenBackChangesNothing)
{
    session.flags = MOX_SESSION_REST;
    // Port 28 is disabled, but not persistently, and both values say so. The 0 for the persistent
    // state must not enable it as a side effect.
    EXPECT_EQ(change("0/28", {{"EnabledStateRest", "0"}, {"IsPersistentlyDisabledV2", "0"}}), "");
    EXPECT_TRUE(isDisabled(28));
    EXPECT_EQ(change("0/28", {{"IsPersistentlyDisabled", "1"}}), "");
    // Here the second 0 is a change, from persistently to plainly disabled, and EnabledStateRest
    // keeps the port from being enabled with it.
    EXPECT_EQ(change("0/28", {{"EnabledStateRest", "0"}, {"IsPersistentlyDisabledV2", "0"}}), "");
    EXPECT_EQ(value("0/28", "IsPersistentlyDisabledV2"), "0");
    EXPECT_TRUE(isDisabled(28)) << "no longer persistently, but still";

    // Both settings are sent with the value they already have. A real change of error correction
    // takes the port down and up again, which would count as two transitions.
    EXPECT_EQ(change("0/5", {{"isPortFEC10G16GV2", "1"}}), "");
    EXPECT_EQ(change("0/5", {{"isPortNonDFEEnabled", "0"}}), "");
    EXPECT_EQ(record(5).transitions, 0u); // the link stays up
}

// Clients read the whole port, edit some values and send it back.
TEST_F(FcPortChangeTest, OnlyEditedStatesCount)
{
    session.flags = MOX_SESSION_REST;
    // The port is enabled, so the 0 is the edited value. RequestedState 2 agrees with the port as
    // it was and must not enable it again.
    EXPECT_EQ(change("0/5", {{"RequestedState", "2"}, {"EnabledStateRest", "0"}}), "");
    EXPECT_TRUE(isDisabled(5));
    // The persistent state already reads 0, so only the name changes and the port stays disabled.
    // The same 0 enables the port at the end of this test, where the session has no REST flag.
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabledV2", "0"}, {"PortName", "x"}}), "");
    EXPECT_TRUE(isDisabled(5));
    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "1"}, {"portDisableReason", "None"}}), "");
    EXPECT_FALSE(isDisabled(5));
    // The port is enabled, so the two values that say so are not edits and the persistent
    // disabling wins.
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabledV2", "1"}, {"EnabledStateRest", "1"}, {"RequestedState", "2"}}),
              "");
    EXPECT_EQ(value("0/5", "IsPersistentlyDisabledV2"), "1");
    // The port was disabled, so the 6 merely repeats its state, while the first two values are
    // edits and enable it.
    EXPECT_EQ(change("0/5", {{"IsPersistentlyDisabledV2", "0"}, {"EnabledStateRest", "1"}, {"RequestedState", "6"}}),
              "");
    EXPECT_FALSE(isDisabled(5));
    session.flags = 0;
    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "0"}}), "");
    EXPECT_EQ(change("0/5", {{"force", "1"}, {"IsPersistentlyDisabled", "0"}}), ""); // `force` is no value of the port
    EXPECT_FALSE(isDisabled(5));
}

TEST_F(FcPortChangeTest, OneValueOfAWholePortIsEdited)
{
    const struct {
        std::string property;
        const char* wanted;
        // What is set on the fresh port before the edit. Most rows need nothing, and an empty
        // request must succeed as well.
        Values before = {};
    } edits[] = {
        {"RateLimit", "400"},
        {"RateLimitRest", "400"},
        {"NPIVLoginLimit", "100"},
        {"NPIVLoginLimitRest", "100"},
        {"CSCTLEnabled", "1"},
        {"EportDisable", "1"},
        {"EportCredits", "12"},
        {"isPortFECEnabled", "1", {{"isPortFEC10G16G", "0"}}},
        {"EnabledStateRest", "0"},
        {"AutoSense", "1", {{"Speed", "16000000000"}}},
        {"LinkDistance", "3"},
        {"LinkDistance", "3", {{"LinkDistance", "6"}, {"EstimatedDistance", "50"}}},
        {"EstimatedDistance", "60", {{"LinkDistance", "6"}, {"EstimatedDistance", "50"}, {"FrameSize", "1024"}}},
        {"LinkDistance", "5", {{"LinkDistance", "6"}, {"configuredDesiredBBCredits", "100"}}},
        {"FrameSize", "512", {{"LinkDistance", "6"}, {"EstimatedDistance", "50"}, {"FrameSize", "1024"}}},
        {"faultDelay", "0", {{"LinkDistance", "6"}, {"configuredDesiredBBCredits", "100"}}},
    };
    for (const auto& [property, wanted, before] : edits) {
        SCOPED_TRACE(property);
        tarix::reset();
        EXPECT_EQ(change("0/5", before), "");
        // Editing one value must not write the credits as a side effect, although the whole object
        // contains them. The same goes for the state of the port, which changes only in the row
        // that edits it.
        const auto distanceBefore = value("0/5", "configuredDesiredBBCredits");
        EXPECT_EQ(edit("0/5", {{property, wanted}}), "");
        EXPECT_EQ(value("0/5", property), wanted);
        EXPECT_EQ(value("0/5", "configuredDesiredBBCredits"), distanceBefore);
        EXPECT_EQ(value("0/5", "IsPersistentlyDisabled"), "0");
        EXPECT_EQ(isDisabled(5), property == "EnabledStateRest");
    }
}

// A client that gets no answer sends the same request again.
TEST_F(FcPortChangeTest, ARepeatedRequestChangesNothing)
{
    // In each request the two or three properties bear on each other, so a repeat could undo with
    // one what another has set.
    const Values changes[] = {
        {{"portPELKpersistentDisableReason", "1"}, {"IsPersistentlyDisabled", "0"}},
        {{"Speed", "16000000000"}, {"AutoSense", "1"}},
        {{"TRUNK_ENABLED", "0"}, {"IsTrunkable", "1"}},
        {{"fportbuffers", "16"}, {"BBCreditsEnabled", "0"}},
        {{"BBCreditsEnabled", "1"}, {"ResvBBCredits", "8"}, {"fportbuffers", "0"}},
        {{"EportCredits", "12"}, {"EportCreditState", "1"}},
        {{"EportDisable", "1"}, {"EPortFeatureStatus", "2"}},
    };
    // The first sending must change something, or the test would prove nothing. The second must
    // succeed and leave every value as it is. The reset comes at the end, so what a caller sets up
    // beforehand is still there for the first sending.
    const auto expectSameTwice = [&](const Values& request) {
        const auto before = read("SwitchFCPort", {{"SlotPort", "0/5"}});
        EXPECT_EQ(change("0/5", request), "");
        const auto after = read("SwitchFCPort", {{"SlotPort", "0/5"}});
        EXPECT_NE(after, before);
        EXPECT_EQ(change("0/5", request), "");
        EXPECT_EQ(read("SwitchFCPort", {{"SlotPort", "0/5"}}), after);
        tarix::reset();
    };
    for (const auto& request : changes) {
        SCOPED_TRACE(request[0].first);
        expectSameTwice(request);
    }

    // These are sent together with all values of a port on a fresh switch, so the repeat contains
    // old values that no longer match the port.
    const Values edits[] = {
        {{"EnabledStateRest", "0"}},
        {{"IsPersistentlyDisabled", "1"}, {"IsPersistentlyDisabledV2", "1"}},
        {{"portPELKDisableReason", "1"}},
        {{"portPELKpersistentDisableReason", "1"}},
        {{"PortDecom", "1"}},
        {{"AutoSense", "0"}},
        {{"Octetspeedcombo", "1"}},
        {{"lostovmode", "1"}},
        {{"EportDisable", "1"}},
        {{"EPortFeatureStatus", "1"}},
        {{"TRUNK_ENABLED", "0"}},
        {{"NPIVLoginLimit", "100"}},
        {{"CSCTLEnabled", "1"}},
        {{"IsMirrorPort", "1"}},
        {{"PortPeerBeacon", "1"}},
        {{"BBCreditsEnabled", "1"}},
        {{"fportbuffers", "16"}},
        {{"EportCredits", "12"}},
        {{"EportCreditState", "1"}},
        {{"LinkDistance", "3"}},
    };
    // Read once from the port as the last reset has left it. Each round starts from that same
    // state, so the values fit all of them.
    const auto whole = read("SwitchFCPort", {{"SlotPort", "0/5"}});
    for (const auto& edited : edits) {
        SCOPED_TRACE("a whole object with " + edited[0].first);
        expectSameTwice(Values(whole.begin(), whole.end()) + edited);
    }
    // Sets the credits before the helper runs. The object read next then contains 12 credits, and
    // the edited state 0 must win over them, also when the request is repeated.
    EXPECT_EQ(change("0/5", {{"EportCredits", "12"}}), "");
    const auto withCredits = read("SwitchFCPort", {{"SlotPort", "0/5"}});
    expectSameTwice(Values(withCredits.begin(), withCredits.end()) + Values{{"EportCreditState", "0"}});
}

TEST_F(FcPortChangeTest, ARepeatedRequestUndoesWhatSomethingElseHasChanged)
{
    session.flags = MOX_SESSION_REST;
    // Both values are sent each time, but after the first request only the state can differ, and
    // only because something else has changed it.
    const Values up{{"EnabledStateRest", "1"}, {"NPIVLoginLimitRest", "100"}};
    EXPECT_EQ(change("0/5", up), "");
    for (const int reason : {0, 1}) { // by a command, and by the monitoring suite
        // Disables the port directly on the switch, without the provider, so the port now reads 0
        // and the 1 in the repeated request is an order again.
        EXPECT_EQ(fportDoDisable(switchHandle(), 5, 2, reason), 0);
        EXPECT_TRUE(isDisabled(5));
        EXPECT_EQ(change("0/5", up), "");
        EXPECT_FALSE(isDisabled(5));
    }
    const Values combination{{"OctetspeedcomboRest", "1"}, {"NPIVLoginLimitRest", "100"}};
    EXPECT_EQ(change("0/8", combination), "");
    // The setting covers a group of ports to which both 8 and 9 belong, so the 3 given for port 9
    // takes effect on port 8 too. The repeat has to write the 1 again.
    EXPECT_EQ(change("0/9", {{"OctetspeedcomboRest", "3"}}), "");
    EXPECT_EQ(change("0/8", combination), "");
    EXPECT_EQ(value("0/8", "OctetspeedcomboRest"), "1");
}

// The first request, or something else since, has changed what the port shows.
TEST_F(FcPortChangeTest, AWholePortThatIsSentAgainHasTheSameEffect)
{
    // Returns a function for later use. It copies the reason, since the parameter is gone by the
    // time the function is called.
    const auto disable = [](int reason) { return [=] { EXPECT_EQ(fportDoDisable(switchHandle(), 5, 2, reason), 0); }; };
    const auto nothing = [] {};
    // In each case the port is first brought into a state by before and then read as a whole. That
    // object is sent twice with the edited values, happens runs after each sending, and shown must
    // hold after both.
    const struct {
        uint32_t flags;
        std::function<void()> before;
        Values edited;
        std::function<void()> happens;
        Values shown;
    } cases[] = {
        {0,
         disable(0),
         {{"portDisableReason", "moved"}},
         nothing,
         {{"portDisableReason", "moved"}, {"IsPersistentlyDisabled", "0"}, {"EnabledStateRest", "0"}}},
        {0,
         nothing,
         {{"NPIVLoginLimit", "100"}},
         disable(40), // by the monitoring suite
         {{"NPIVLoginLimit", "100"}, {"IsPersistentlyDisabled", "0"}, {"EnabledStateRest", "1"}}},
        {0,
         nothing,
         {{"PortName", "x"}},
         disable(0), // by a command
         {{"PortName", "x"}, {"IsPersistentlyDisabled", "0"}, {"EnabledStateRest", "1"}}},
        {0,
         [&] {
             // The port is read while it is disabled with a reason. Something else then enables
             // it, and the repeat must disable it again with that reason, although only the name
             // was edited.
             EXPECT_EQ(change("0/5", {{"EnabledStateRest", "0"}, {"portDisableReason", "moved"}}), "");
         },
         {{"PortName", "x"}},
         [] { EXPECT_EQ(fportDoEnable(switchHandle(), 5, 0), 0); },
         {{"portDisableReason", "moved"}, {"IsPersistentlyDisabled", "0"}, {"EnabledStateRest", "0"}}},
        {MOX_SESSION_REST,
         disable(40),
         {{"IsPersistentlyDisabled", "1"}, {"IsPersistentlyDisabledV2", "1"}},
         nothing,
         {{"IsPersistentlyDisabled", "1"}, {"EnabledStateRest", "0"}}},
    };
    // Gives the position of a property in its class. The values are sorted by it, so the order in
    // which the read returned them does not decide the outcome.
    const auto place = [](const Value& one) {
        return MOX_getPropertyIdByName(&ZORVANT_SWITCHFCPORT_ID, one.first.c_str())->index;
    };
    for (const auto& [flags, before, edited, happens, shown] : cases) {
        SCOPED_TRACE(edited[0].first);
        tarix::reset();
        session.flags = flags;
        before();
        // The local name hides the method of the fixture, also within its own initializer, hence
        // the this-> here and below.
        const auto read = this->read("SwitchFCPort", {{"SlotPort", "0/5"}});
        Values whole(read.begin(), read.end());
        std::ranges::sort(whole, {}, place);
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(change("0/5", whole + edited), "") << time;
            EXPECT_PRED_FORMAT2(hasValues, this->read("SwitchFCPort", {{"SlotPort", "0/5"}}), shown) << time;
            // Comes after the check, so the second sending meets the port as something else has
            // left it.
            happens();
        }
    }
}

TEST_F(FcPortChangeTest, AnObjectThatHasEnabledAPortDoesNotFenceItLater)
{
    // The port is disabled once by code 40 and once by code 0. Only the second round also gives a
    // reason, which the object read afterwards then contains.
    for (const bool isByUser : {false, true}) {
        tarix::reset();
        EXPECT_EQ(fportDoDisable(switchHandle(), 5, 2, isByUser ? 0 : 40), 0);
        EXPECT_EQ(isByUser ? change("0/5", {{"portDisableReason", "moved"}}) : "", "");
        EXPECT_EQ(run(MOX_OP_GET, "SwitchFCPort", {{"SlotPort", "0/5"}}), "");
        // The same object is set twice without being read again. In the second round it still
        // holds values from the time when the port was disabled, and setting the beacon must not
        // disable the port once more.
        for (const char* edited : {"EnabledStateRest", "PortBeacon"}) {
            fill(*last->find(edited), "1");
            EXPECT_RESULT(MOX_SetInstance(&session, last.get(), wwn), MOX_SUCCESS, "");
            EXPECT_FALSE(isDisabled(5)) << edited;
        }
    }
}

TEST_F(FcPortChangeTest, APortIsTakenOutOfServiceAgain)
{
    // Three orders for one state: disable, give the reason, make it persistent. On the repeat the
    // port is already persistently disabled, and none of the three may fail because of that.
    const Values request{
        {"RequestedState", "6"}, {"portDisableReason", "bad cable"}, {"IsPersistentlyDisabledV2", "1"}};
    for (const char* time : {"first", "again", "after somebody has enabled it"}) {
        EXPECT_EQ(change("0/5", request), "") << time;
        EXPECT_EQ(value("0/5", "IsPersistentlyDisabled"), "1") << time;
        EXPECT_EQ(value("0/5", "portDisableReason"), "bad cable") << time;
        // Compares the contents, not the pointers. The port is enabled behind the provider's back,
        // so the third round starts from an enabled port.
        if (time == std::string("again")) {
            EXPECT_EQ(portCfgPersistentEnableAudit(5), 0);
        }
    }
}

TEST_F(FcPortChangeTest, AUsersReasonStaysBesideWhatDisablesThePort)
{
    for (const char* reason : {"portPELKDisableReason", "portPELKpersistentDisableReason"}) {
        tarix::reset();
        // A 0 for either of these codes disables the port too, and the reason in words must be
        // stored beside the code.
        EXPECT_EQ(change("0/5", {{reason, "0"}, {"portDisableReason", "moved"}}), "");
        EXPECT_TRUE(isDisabled(5));
        EXPECT_EQ(value("0/5", "portDisableReason"), "moved");
    }
    tarix::reset();
    EXPECT_EQ(change("0/5", {{"EnabledStateRest", "0"}, {"portDisableReason", "moved"}}), "");
    // The reason equals what the port already shows, but making the disabling persistent must not
    // lose it.
    const Values request{{"IsPersistentlyDisabled", "1"}, {"portDisableReason", "moved"}};
    for (const char* time : {"first", "after a change by somebody else"}) {
        EXPECT_EQ(change("0/5", request), "");
        EXPECT_EQ(value("0/5", "portDisableReason"), "moved") << time;
        // Disables the port directly without giving a text, so the next round has to bring the
        // port back to the whole of what was asked.
        EXPECT_EQ(fportDoDisable(switchHandle(), 5, 2, 0), 0);
    }
}

TEST_F(FcPortChangeTest, ALockAsNPortIsTheSameWhenItIsSentAgain)
{
    for (const auto* port : {"0/5", "0/16"}) // port 16 was locked before
        for (const char* other : {"EportDisable", "EPortFeatureStatus", "IsGPortLocked"}) {
            tarix::reset(tarix::Preset::Gateway);
            for (const char* time : {"first", "again"}) {
                // The 0 releases another lock, and IsNPortEnabled sets this one. On the repeat the
                // port is already an N-port, and the 0 must not release it.
                EXPECT_EQ(change(port, {{other, "0"}, {"IsNPortEnabled", "1"}}), "") << other << time;
                EXPECT_EQ(value(port, "IsNPortEnabled"), "1") << port << other << time;
            }
        }
}

// A change that fails is reported, and the same request completes it later.
TEST_F(FcPortChangeTest, AFailureIsReportedAndItsRepeatDoesTheRest)
{
    const std::string noPersistentReason = "Unable to set port Pelk persistent disable reason";
    // In each row one call fails once with -7. The first request must name the property in its
    // error, and the second, unchanged, must finish what is missing.
    const struct {
        const char* call;
        std::string property;
        const char* wanted;
        std::string error;
        const char* port = "0/5";
        // Counts the changes of state over both requests together. A port that is taken down and
        // up again makes 2, so a failed first attempt must not add a second round.
        uint32_t transitions = 0;
    } cases[] = {
        {"fportPersistentlyDisabled", "IsPersistentlyDisabled", "1", "Port Persistent Disable option failed.", "0/5",
         1},
        {"fportPersistentlyDisabled", "IsPersistentlyDisabled", "0", "portCfgPersistentEnable failed", "0/28", 1},
        {"fportDisabled", "portPELKDisableReason", "40", "Unable to set port Pelk disable reason", "0/5", 1},
        {"fportDisabled", "portDisableReason", "moved", "unable to set port disable reason.", "0/28"},
        {"fportGetDisableReasonStr", "portDisableReason", "moved", "unable to set port disable reason.", "0/28"},
        {"fportDoDisable", "portPELKpersistentDisableReason", "41", noPersistentReason, "0/5", 1},
        {"fportCfgDoPersistentDisableReasonSet", "portPELKpersistentDisableReason", "41", noPersistentReason, "0/5", 1},
        {"portcfg_commit", "portPELKpersistentDisableReason", "41", noPersistentReason, "0/5", 1},
        {"fportDisabled", "isPortFEC10G16G", "0", "Port Disable Failed", "0/5", 2},
        {"fportDoDisable", "isPortFEC10G16G", "0", "Port Disable Failed", "0/5", 2},
        {"fportDoDisable", "isPortNonDFEEnabled", "1", "Port Disable Failed", "0/5", 2},
        {"fportDoDisable", "IsNPIVEnabled", "0", "Port Disable Failed", "0/5", 2},
        {"fportGetDistance", "LinkDistance", "2", "The port configuration was not changed"},
    };
    for (const auto& [call, property, wanted, error, port, transitions] : cases) {
        SCOPED_TRACE(property + ", " + call);
        tarix::reset();
        tarix::fail(call, -7);
        EXPECT_EQ(change(port, {{property, wanted}}), property + ": " + error);
        EXPECT_EQ(change(port, {{property, wanted}}), "");
        EXPECT_EQ(value(port, property), wanted);
        // Skips the "0/" and reads the port number, so "0/28" gives 28.
        EXPECT_EQ(record(std::atoi(port + 2)).transitions, transitions);
        // Read as: if the property is this reason, the port must also be persistently disabled.
        // Storing the reason alone would be half of the change.
        EXPECT_TRUE(property != "portPELKpersistentDisableReason" || value(port, "IsPersistentlyDisabled") == "1");
    }
    tarix::reset();
    tarix::fail("dport_enable_disable", -7);
    // Stands outside the table because this error names the failed call and not the property.
    EXPECT_EQ(change("0/5", {{"DPortCfg", "1"}}), "dport_enable_disable failed (opcode 0)");
    EXPECT_EQ(change("0/5", {{"DPortCfg", "1"}}), "");
    EXPECT_EQ(value("0/5", "DPortCfg"), "1");
}

TEST_F(FcPortChangeTest, OnePropertyDoesNotStopTheOthers)
{
    EXPECT_EQ(
        change("0/5", {{"PortType", "5"}, {"TRUNK_ENABLED", "2"}, {"OperationalStatus", "3"}, {"PortName", "renamed"}}),
        "PortType: Invalid value for port type; TRUNK_ENABLED: invalid parameter");
    // The name comes after two invalid properties and is still set. Their errors are collected in
    // one text, and OperationalStatus adds none.
    EXPECT_EQ(value("0/5", "PortName"), "renamed");
}

TEST_F(FcPortChangeTest, APortTakesOnlyTheTypesOfItsPlatform)
{
    EXPECT_EQ(change("0/5", {{"PortType", "1"}}), "PortType: Analytics port is not supported on this platform");
    tarix::model().chassis.boardModel = 157;
    EXPECT_EQ(change("0/5", {{"PortType", "1"}}), "");
    // The type is ordered as 1 but reads back as 22.
    EXPECT_EQ(value("0/5", "PortType"), "22");
    // Port 5 has the one analytics port now, so the limit and not the platform refuses port 6.
    EXPECT_EQ(change("0/6", {{"PortType", "1"}}), "PortType: Only one analytics port is supported");
    EXPECT_EQ(change("0/6", {{"PortType", "26"}}), "PortType: The protocol of this port cannot be changed");
    // Gives port 6 the capability whose lack caused the refusal just before; the same request then
    // succeeds.
    model(6).capabilities[PortCapability::flexPort.word] = PortCapability::flexPort.mask;
    EXPECT_EQ(change("0/6", {{"PortType", "26"}}), "");
    EXPECT_EQ(value("0/6", "PortType"), "26");
    session.flags = MOX_SESSION_REST;
    // In a REST session the type is ignored without an error, and the port keeps 26.
    EXPECT_EQ(change("0/6", {{"PortType", "27"}}), "");
    EXPECT_EQ(value("0/6", "PortType"), "26");
}

// ---- Settings that are applied after all properties

TEST_F(FcPortChangeTest, TheLastSpeedSettingCounts)
{
    const auto isNow = [&](int code, int level) {
        EXPECT_EQ(settings(5).speedCode, code);
        EXPECT_EQ(settings(5).speedLevel, level);
    };
    EXPECT_EQ(change("0/5", {{"Speed", "8000000000"}}), "");
    isNow(5, 0);
    // The event ends with the port number. A change of speed raises one, but only while the port
    // is online, as port 28 shows below.
    EXPECT_EQ(events(), Texts{"0x3f0004 5"});
    EXPECT_EQ(change("0/5", {{"Speed", "8000000000"}, {"ProtocolSpeed", "32-gfc"}}), "");
    isNow(17, 0);
    // Here the maximum decides: the code is 7 and level 1 marks it as a limit for negotiation,
    // while the fixed speeds above have level 0.
    EXPECT_EQ(change("0/5", {{"Speed", "98"}, {"MaxAutoNegSpeed", "7"}}), "");
    isNow(7, 1);
    EXPECT_EQ(change("0/5", {{"ProtocolSpeed", "auto-negotiated"}, {"MaxAutoNegSpeed", "0"}}), "");
    isNow(0, 0);
    EXPECT_EQ(change("0/28", {{"Speed", "8000000000"}}), ""); // offline: no event
    // One for each of the four successful requests to port 5, also for those with two speed
    // properties: they are applied once, after all properties have been seen.
    EXPECT_EQ(events().size(), 4u);

    EXPECT_EQ(change("0/5", {{"Speed", "3000000000"}}), "Speed: invalid parameter");
    const std::string notSupported = "Invalid speed or auto max level or Not supported";
    for (const char* speed : {"32-GFC", "3-gfc", "64-gfc"}) // invalid speeds, and one that the port does not have
        EXPECT_EQ(change("0/5", {{"ProtocolSpeed", speed}}), "ProtocolSpeed: " + notSupported);
    // A fixed speed and a maximum for negotiation exclude each other, although each is valid
    // alone.
    EXPECT_EQ(change("0/5", {{"Speed", "16000000000"}, {"MaxAutoNegSpeed", "7"}}), "Speed: " + notSupported);
    EXPECT_EQ(change("0/5", {{"MaxAutoNegSpeed", "8"}}), "MaxAutoNegSpeed: Invalid Request for Speed configuration");
    // The port still has the values from before the refused requests.
    isNow(0, 0);
}

TEST_F(FcPortChangeTest, LocksToAPortTypeReadBack)
{
    EXPECT_EQ(change("0/5", {{"IsEPortDisabled", "1"}, {"EPortFeatureStatus", "2"}}), "");
    EXPECT_EQ(value("0/5", "EPortFeatureStatus"), "2"); // the last one counts
    EXPECT_EQ(value("0/5", "IsEPortLocked"), "1");
    // Two properties, but a single event: the lock is written once, with the value that came last.
    EXPECT_EQ(events(), Texts{"0x3f0023 5"});
    // The values are not in order, and the 0 at the end removes the lock so that the next loop
    // starts without one.
    for (const char* lock : {"13", "3", "5", "9", "4", "0"}) {
        EXPECT_EQ(change("0/5", {{"IsLPortLocked", lock}}), "");
        EXPECT_EQ(value("0/5", "IsLPortLocked"), lock);
    }
    for (const char* lock : {"1", "0"}) {
        EXPECT_EQ(change("0/5", {{"IsGPortLocked", lock}, {"IsDelayedFlogi", lock}}), "");
        EXPECT_EQ(value("0/5", "IsGPortLocked"), lock);
        EXPECT_EQ(value("0/5", "IsDelayedFlogi"), lock);
        // Written under one name and read back under the other; both stand for the same lock.
        EXPECT_EQ(change("0/5", {{"IsNPortEnabledV2", lock}}), "");
        EXPECT_EQ(value("0/5", "IsNPortEnabled"), lock);
    }

    const struct {
        const char* property;
        const char* value;
        const char* call;
        int code;
        const char* error;
    } failures[] = {
        {"IsEPortDisabled", "1", "portCfgSetEport", -1, "IsEPortDisabled: The port does not exist"},
        {"IsEPortDisabled", "1", "portCfgSetEport", 2, "IsEPortDisabled: Eport configuration warning (warning)"},
        {"IsLPortLocked", "1", "portCfgLport", -1, "IsLPortLocked: Locking to L-port failed"},
        {"IsLPortLocked", "0", "portCfgLport", -1, "IsLPortLocked: portCfgLport failed"},
        {"IsGPortLocked", "1", "portCfgGportAudit", -1, "IsGPortLocked: Configuration failed"},
        {"IsGPortLocked", "0", "portCfgGportAudit", -16,
         "IsGPortLocked: This mode is not supported for the specified port."},
        {"IsNPortEnabled", "1", "agd_portcfgnport", -1,
         "IsNPortEnabled: The Access Gateway service refused the change (-1)"},
        {"IsNPortEnabled", "1", "agd_portcfgnport", -34, ""},
    };
    for (const auto& [property, value, call, code, error] : failures) {
        tarix::fail(call, code);
        EXPECT_EQ(change("0/5", {{property, value}}), error) << call;
    }
    tarix::fail("fportGetCfgBm", -1);
    // A failure while reading gives an error for the property, and value returns that instead of a
    // value.
    EXPECT_EQ(value("0/5", "IsEPortLocked"), "IsEPortLocked: portGetCfgBm failed");
}

TEST_F(FcPortChangeTest, ErrorCorrectionBouncesThePort)
{
    model(5).capabilities = {};
    // Without the capability the request ends in a warning and not in an error.
    EXPECT_EQ(change("0/5", {{"isPortFECEnabled", "2"}}),
              "isPortFECEnabled: FEC feature is not supported on this port (warning)");
    for (const int port : {5, 28})
        model(port).capabilities[PortCapability::errorCorrection.word] = PortCapability::errorCorrection.mask;

    // Sends what the port may show, so the link must not be interrupted.
    EXPECT_EQ(change("0/5", {{"isPortFECEnabled", "0"}}), "");
    EXPECT_EQ(record(5).transitions, 0u);
    // Both settings need the port to be down, but it is taken down and up only once: 2
    // transitions, not 4.
    EXPECT_EQ(change("0/5", {{"isPortFECEnabled", "2"}, {"isPortTTSEnabled", "2"}}), "");
    // The bit has the opposite sense: it is set when error correction is off.
    EXPECT_TRUE(isSet(5, PortConfig::noErrorCorrection));
    EXPECT_EQ(record(5).transitions, 2u);
    EXPECT_FALSE(isDisabled(5));
    EXPECT_EQ(change("0/28", {{"isPortFECEnabled", "2"}}), "");
    // A port that is already disabled is configured without being touched, and above all it is not
    // enabled afterwards.
    EXPECT_EQ(record(28).transitions, 0u);

    // Each of the two gets its own mode. What a Get shows, 0 for off, changes nothing.
    EXPECT_EQ(change("0/5", {{"isPortFECEnabled", "1"}, {"isPortTTSEnabled", "0"}}), "");
    EXPECT_FALSE(isSet(5, PortConfig::noErrorCorrection) || isSet(5, PortConfig::trainingSignal));
    EXPECT_EQ(change("0/5", {{"isPortFECEnabled", "2"}, {"isPortTTSEnabled", "1"}}), "");
    EXPECT_TRUE(isSet(5, PortConfig::noErrorCorrection) && isSet(5, PortConfig::trainingSignal));
    // 0, 1 and 2 are the values that are accepted; 3 is the first one beyond.
    EXPECT_EQ(change("0/5", {{"isPortFECEnabled", "3"}}), "isPortFECEnabled: Invalid range as input");

    // A port that does not come up again is no success.
    tarix::fail("fportDoEnable", -1);
    EXPECT_EQ(change("0/5", {{"isPortFECEnabled", "1"}}), "isPortFECEnabled: Port Enable Failed");
}

TEST_F(FcPortChangeTest, EachErrorHasItsOwnWords)
{
    // Two different failures in one request. Each must appear beside its own property: the 7 as a
    // warning, the -99 with the general text for codes that have none of their own.
    tarix::fail("portCfgFillWord", 7);
    tarix::fail("portCfgSetEport", -99);
    EXPECT_EQ(change("0/5", {{"FillWord", "1"}, {"IsEPortDisabled", "1"}}),
              "FillWord: The setting is not in effect yet (warning); "
              "IsEPortDisabled: The port configuration was not changed");
}

TEST_F(FcPortChangeTest, ADiagnosticPortKeepsItsParameter)
{
    // The name comes last, so it shows whether the Set has reached its end.
    const auto changeWith = [&](const char* port, const char* parameters) {
        return change(port, {{"DPortCfgParams", parameters}, {"DPortCfg", "1"}, {"PortName", "renamed"}});
    };
    // The key must be in upper case. A wrong key ends the request, while an empty text or a value
    // that is not understood, as used for port 6 below, is accepted without setting the bit.
    EXPECT_EQ(changeWith("0/5", "dwdm=1"), "object: invalid D port Parameter.");
    EXPECT_EQ(model(5).name, "port5");                  // the Set ended there
    EXPECT_EQ(changeWith("0/5", "DWDM=1|Speed=8"), ""); // only the first entry counts
    EXPECT_EQ(model(5).name, "renamed");
    EXPECT_TRUE(isSet(5, PortConfig::dportDwdm));
    EXPECT_TRUE(record(5).dportState & PortRecord::DPORT);
    EXPECT_EQ(change("0/5", {{"DPortCfg", "1"}}), "");
    EXPECT_TRUE(isSet(5, PortConfig::dportDwdm)); // stays without the parameter
    EXPECT_EQ(change("0/5", {{"DPortCfg", "0"}}), "");
    // Off and on again without the parameter: switching the mode off has cleared the bit, so it
    // does not return.
    EXPECT_EQ(change("0/5", {{"DPortCfg", "1"}}), "");
    EXPECT_FALSE(isSet(5, PortConfig::dportDwdm)); // until the port is no D_Port
    for (const char* parameters : {"", "DWDM=yes"}) {
        EXPECT_EQ(changeWith("0/6", parameters), "");
        EXPECT_FALSE(isSet(6, PortConfig::dportDwdm));
    }
    EXPECT_EQ(change("0/5", {{"DPortCfg", "2"}}), "DPortCfg: Invalid input parameter");
    tarix::fail("dport_enable_disable", -1);
    EXPECT_EQ(change("0/7", {{"DPortCfg", "1"}}), "dport_enable_disable failed (opcode 0)");

    // On this board port 31 cannot be a diagnostic port and port 32 can. Switching the mode off is
    // accepted on port 31 too, so a client may send back the 0 that it has read.
    tarix::model().chassis.boardModel = 175;
    EXPECT_EQ(change("0/31", {{"DPortCfg", "1"}}), "D-Port not supported on QSFP port on this platform");
    EXPECT_FALSE(isSet(31, PortConfig::dport));
    EXPECT_EQ(change("0/31", {{"DPortCfg", "0"}, {"PortName", "renamed"}}), "");
    EXPECT_EQ(change("0/31", {{"DPortCfg", "0"}, {"IsTrunkable", "1"}}), "");
    EXPECT_EQ(change("0/32", {{"DPortCfg", "1"}}), "");
    EXPECT_TRUE(isSet(32, PortConfig::dport));
}

TEST_F(FcPortChangeTest, ASettingThatNeedsAnotherIsIgnoredAlone)
{
    // Gives the port credits, so that the state 0 sent alone below would have something to remove
    // if it counted.
    EXPECT_EQ(change("0/16", {{"EportCredits", "12"}}), "");
    for (const Value& alone : Values{{"ResvBBCredits", "20"},
                                     {"EportCreditState", "0"},
                                     {"FrameSize", "1024"},
                                     {"configuredDesiredBBCredits", "20"}})
        EXPECT_EQ(change("0/16", {alone}), "") << alone.first;
    EXPECT_EQ(settings(16).eportCredits, 12);
    // The sum is compared with 0 to check three settings at once: none of the values sent alone
    // has been stored.
    EXPECT_EQ(settings(16).buffers + settings(16).frameSize + settings(16).distanceCredits, 0);
}

// A client that sends back a whole object changes only one of them.
TEST_F(FcPortChangeTest, OfTwoPropertiesForOneSettingTheChangedOneCounts)
{
    const struct {
        const char* number;
        const char* name;
        const char* newNumber;
        const char* newName;
    } settings[] = {
        {"OctetspeedcomboRest", "OctetspeedcomboRestStr", "3", "10g-16g-mode"},
        {"lostovmode", "lostovmodestr", "2", "enabled-all"},
        {"Speed", "ProtocolSpeed", "8000000000", "8-gfc"},
    };
    for (const auto& [number, name, newNumber, newName] : settings) {
        SCOPED_TRACE(name);
        const auto oldNumber = value("0/5", number);
        const Value asItWas{name, value("0/5", name)}, changed{number, newNumber};
        // The changed value comes first in one request and last in the other. It must win in both,
        // so it is the difference from the port that counts and not the order.
        for (const auto& request : {Values{changed, asItWas}, {asItWas, changed}}) {
            for (const char* time : {"first", "again"}) {
                EXPECT_EQ(change("0/5", request), "") << time;
                EXPECT_EQ(value("0/5", name), newName) << time;
            }
            // The reverse case, which also restores the port for the next round: the name repeats
            // what the port has now, and the old number is the change.
            EXPECT_EQ(change("0/5", {{number, oldNumber}, {name, newName}}), "");
            EXPECT_EQ(value("0/5", number), oldNumber);
        }
    }
    // Both values differ from the port and contradict each other, so neither can be taken for one
    // that was only sent back. The request is refused and the mode stays 0.
    EXPECT_EQ(change("0/5", {{"lostovmode", "1"}, {"lostovmodestr", "enabled-all"}}),
              "object: Conflicting LOS_TOV mode configuration.");
    EXPECT_EQ(value("0/5", "lostovmode"), "0");

    // A value that ends the Set leaves those before it in effect.
    EXPECT_EQ(change("0/5", {{"lostovmode", "2"}, {"OctetspeedcomboRest", "2"}, {"portDisableReason", "moved"}}),
              "portDisableReason: port not disabled.");
    // Joins two texts, so "22" means that each of the two settings reads 2.
    EXPECT_EQ(value("0/5", "lostovmode") + value("0/5", "OctetspeedcomboRest"), "22");
}

TEST_F(FcPortChangeTest, NoNumberIsCutOrTakenForOff)
{
    // 257 cut to one byte would be a valid 1. Such values must be refused and not reduced to
    // something that fits.
    for (const auto& [property, wanted] :
         Values{{"IsLPortLocked", "16"}, {"PortDecom", "0"}, {"EXPortNegotiateFabricParam", "257"}})
        EXPECT_EQ(change("0/5", {{property, wanted}}), property + ": invalid parameter");
}

TEST_F(FcPortChangeTest, CreditsReserveTheBuffersThatAreAskedFor)
{
    EXPECT_EQ(settings(5).buffers, 0);
    EXPECT_EQ(change("0/5", {{"BBCreditsEnabled", "1"}, {"ResvBBCredits", "20"}}), "");
    EXPECT_EQ(settings(5).buffers, 20);
    // Alone, a repeated order gives a warning that nothing is new. Beside another property, as in
    // the next line, the warning is left out.
    EXPECT_EQ(change("0/5", {{"BBCreditsEnabled", "1"}}), "object: Warning:Same configuration (warning)");
    EXPECT_EQ(change("0/5", {{"BBCreditsEnabled", "1"}, {"EnabledStateRest", "1"}}), "");

    EXPECT_EQ(change("0/7", {{"BBCreditsEnabled", "1"}}), "");
    // Reads 8 although no number was given and the model holds 0 buffers. Sending this 8 back must
    // not turn it into a reservation.
    EXPECT_EQ(value("0/7", "ResvBBCredits"), "8");
    EXPECT_EQ(change("0/7", {{"BBCreditsEnabled", "1"}, {"ResvBBCredits", "8"}}), "");
    EXPECT_EQ(settings(7).buffers, 0);
    EXPECT_EQ(change("0/8", {{"BBCreditsEnabled", "1"}, {"ResvBBCredits", "8"}}), "");
    EXPECT_EQ(settings(8).buffers, 8) << "as it was read, but the port had no credits";
    tarix::fail("fportBufferAlloc", -1);
    EXPECT_EQ(change("0/9", {{"BBCreditsEnabled", "1"}, {"ResvBBCredits", "65535"}}), "");
    EXPECT_EQ(settings(9).buffers, 0) << "65535 is how an unknown number reads";

    EXPECT_EQ(change("0/5", {{"IsCreditSharingEnabled", "1"}}), "");
    EXPECT_EQ(value("0/5", "IsCreditSharingEnabled"), "1");

    EXPECT_EQ(change("0/16", {{"EportCredits", "12"}}), "");
    EXPECT_EQ(settings(16).eportCredits, 12);
    // The 0 for the state outweighs the number sent beside it, so the 12 credits are removed and
    // 14 is never stored.
    EXPECT_EQ(change("0/16", {{"EportCredits", "14"}, {"EportCreditState", "0"}}), "");
    EXPECT_EQ(settings(16).eportCredits, 0);
    EXPECT_EQ(change("0/16", {{"EportCredits", "14"}, {"EportCreditState", "0"}}), "");
    EXPECT_EQ(settings(16).eportCredits, 0) << "the state is an order also as it was read";
    // One more than the largest 32-bit signed number. It must be refused, not wrapped to a
    // negative one.
    EXPECT_EQ(change("0/16", {{"EportCredits", "2147483648"}}), "EportCredits: Invalid Input Parameter");
    tarix::fail("portCfgCreditsUpdate", -161);
    EXPECT_EQ(change("0/16", {{"EportCredits", "9"}}), "EportCredits: The port configuration was not changed");

    // Writes the same setting of the port as ResvBBCredits does above. The fill word, sent along,
    // must be stored as well.
    EXPECT_EQ(change("0/6", {{"fportbuffers", "16"}, {"FillWord", "3"}}), "");
    EXPECT_EQ(settings(6).buffers, 16);
    EXPECT_EQ(settings(6).fillWord, 3);
    EXPECT_EQ(change("0/6", {{"fportbuffers", "-1"}}), "fportbuffers: Invalid Input Parameter");
}

TEST_F(FcPortChangeTest, SomeSettingsAreNotForRestClients)
{
    EXPECT_EQ(change("0/16", {{"LinkDistance", "2"}}), "");
    // The JSON session comes first, so "00" describes a port on which neither setting has been
    // made yet. The braces give both elements the type int, which the list needs.
    for (const uint32_t flags : {int{MOX_SESSION_JSON}, 0}) {
        session.flags = flags;
        EXPECT_EQ(change("0/16", {{"IsCreditSharingEnabled", "1"}, {"vcXltLinkInit", "1"}}), "");
        EXPECT_EQ(value("0/16", "IsCreditSharingEnabled") + value("0/16", "vcXltLinkInit"), flags ? "00" : "11");
    }
}

TEST_F(FcPortChangeTest, ARemarkOnNpivIsNoError)
{
    // A positive code from the switch is a warning and a negative one an error, each with its own
    // text.
    tarix::fail("portCfgSetNPIVPort", 2);
    EXPECT_EQ(change("0/5", {{"IsNPIVEnabled", "0"}}), "IsNPIVEnabled: The setting is not in effect yet (warning)");
    tarix::fail("portCfgSetNPIVPort", -3);
    EXPECT_EQ(change("0/5", {{"IsNPIVEnabled", "0"}}), "IsNPIVEnabled: The value is not valid");
}

TEST_F(FcPortChangeTest, ADistanceNeedsAModeThatTakesIt)
{
    const std::string tooShort = "Failed: desired distance should be 10 Km or more";
    const std::string fixed =
        "Failed: cannot set estimated long distance if extended fabric distance is not set to auto";
    const std::string refused = "0xff1002; ", together = "These settings cannot be given together";

    // Alone, the distance depends on the mode that the port already has, and at this point that is
    // not one that accepts a distance.
    EXPECT_EQ(change("0/16", {{"EstimatedDistance", "25"}}), "EstimatedDistance: " + fixed);
    EXPECT_EQ(change("0/16", {{"LinkDistance", "5"}, {"EstimatedDistance", "5"}}), "LinkDistance: " + tooShort);
    EXPECT_EQ(change("0/16", {{"LinkDistance", "2"}, {"EstimatedDistance", "25"}}), "LinkDistance: " + fixed);
    EXPECT_EQ(change("0/16", {{"LinkDistance", "5"}, {"EstimatedDistance", "25"}, {"FrameSize", "1024"}}), "");
    // The mode is stored as a number from bit 11 upwards, so mode 5 appears as 5 << 11.
    EXPECT_EQ(model(16).configuration[0] & PortConfig::distanceMode.mask, 5u << 11);
    EXPECT_EQ(settings(16).distance, 25);
    EXPECT_EQ(settings(16).frameSize, 1024);
    EXPECT_EQ(change("0/16", {{"EstimatedDistance", "5"}}), "EstimatedDistance: " + tooShort);
    // Now it works alone, because mode 5 is stored. The frame size is not part of the request and
    // must be kept when the distance is written.
    EXPECT_EQ(change("0/16", {{"EstimatedDistance", "30"}}), "");
    EXPECT_EQ(settings(16).frameSize, 1024);
    EXPECT_EQ(change("0/16", {{"vcXltLinkInit", "1"}}), "");
    // This setting is written together with the distance, so the 30 must be read and passed on, or
    // it would be lost.
    EXPECT_EQ(settings(16).distance, 30);

    // These change nothing without one of the others.
    EXPECT_EQ(change("0/16", {{"FrameSize", "512"}, {"configuredDesiredBBCredits", "40"}}), "");
    // The same 40 credits that were ignored a line earlier count now, because a mode that uses
    // them comes with them.
    EXPECT_EQ(change("0/16", {{"LinkDistance", "6"}, {"configuredDesiredBBCredits", "40"}}), "");
    EXPECT_EQ(settings(16).distanceCredits, 40);
    EXPECT_EQ(settings(16).frameSize, 1024);

    EXPECT_EQ(change("0/16", {{"LinkDistance", "5"}, {"FrameSize", "512"}}), refused + "FrameSize: " + together);
    EXPECT_EQ(change("0/16", {{"LinkDistance", "5"}, {"FrameSize", "512"}, {"configuredDesiredBBCredits", "4"}}),
              refused + "configuredDesiredBBCredits: " + together);
    EXPECT_EQ(change("0/16", {{"EstimatedDistance", "50"}, {"configuredDesiredBBCredits", "4"}}),
              refused + "EstimatedDistance: " + together);
    EXPECT_EQ(change("0/16", {{"LinkDistance", "9"}}), "LinkDistance: This port does not support the setting");
    // Still mode 6 from the last request that succeeded; none of the refused ones has changed it.
    EXPECT_EQ(model(16).configuration[0] & PortConfig::distanceMode.mask, 6u << 11);
}

TEST_F(FcPortChangeTest, AnExPortKeepsTheSettingsThatAreNotSent)
{
    auto& exPorts = tarix::model().part<tarix::RouterService>()->exPorts;

    // Makes port 5 an EX-port first. The later requests rely on that, and port 6, which is none,
    // reads "-" for its cost.
    EXPECT_EQ(change("0/5", {{"IsEXPortLocked", "1"}, {"EXPortEdgeFabricID", "30"}, {"EXPortRATOV", "9000"}}), "");
    EXPECT_EQ(value("0/5", "IsEXPortLocked"), "1");
    // Sends only the domain. The settings are written together, so the fabric ID and the timeout
    // must be taken from what the port has.
    EXPECT_EQ(change("0/5", {{"EXPortDomainID", "239"}}), "");
    EXPECT_EQ(exPorts[5].edgeFabricId, 30); // stays
    EXPECT_EQ(exPorts[5].resourceTimeout, 9000);
    EXPECT_EQ(exPorts[5].domain, 239);

    EXPECT_EQ(change("0/5", {{"FcRouterPortCost", "2000"}}),
              "FcRouterPortCost: Only 1000 and 10,000 are the valid router port costs.");
    EXPECT_EQ(change("0/5", {{"FcRouterPortCost", "1000"}}), "");
    EXPECT_EQ(value("0/5", "FCRRouterPortCost"), "1000");
    EXPECT_EQ(value("0/6", "FcRouterPortCost"), "-");

    const std::pair<const char*, const char*> refused[] = {
        {"EXPortEdgeFabricID", "EXPortEdgeFabricID: Invalid Fabric ID. Enter a valid Fabric ID in the range [1-128]"},
        {"EXPortDomainID", "EXPortDomainID: Invalid Domain ID. Enter a valid domain ID in the range [1-239]"},
    };
    for (const auto& [property, error] : refused) {
        // 240 lies outside both ranges, since fabric IDs end at 128 and domain IDs at 239.
        EXPECT_EQ(change("0/5", {{property, "240"}, {"PortName", "renamed"}}), error);
        EXPECT_EQ(model(5).name, "port5"); // the Set ended there
    }
    tarix::fail("isw_set_ex_cfg", -7);
    EXPECT_EQ(change("0/5", {{"EXPortEdgeFabricID", "31"}}), "object: FC router error -7");
    // The failure is set up again but never met: the ID equals the one that port 5 kept when the
    // 31 failed, so the router is not called.
    tarix::fail("isw_set_ex_cfg", -7);
    EXPECT_EQ(change("0/5", {{"EXPortEdgeFabricID", "30"}}), ""); // has this id already: not written
}

TEST_F(FcPortChassisTest, ExPortsBelongToTheBaseSwitch)
{
    EXPECT_EQ(change("1/3", {{"EXPortRATOV", "9000"}}), "");
    session.flags = MOX_SESSION_REST;
    // The same property that passed without REST is refused here, since the current switch is not
    // the base switch. The timeout must stay at 9000.
    EXPECT_EQ(change("1/3", {{"EXPortRATOV", "8000"}, {"IsEPortDisabled", "1"}}),
              "object: EX-Port related operations are allowed on base switch only, not on any other logical switch.");
    EXPECT_FALSE(isSet(3, PortConfig::eportDisabled)); // comes after the refused setting
    EXPECT_EQ(tarix::model().part<tarix::RouterService>()->exPorts[3].resourceTimeout, 9000);
}

TEST_F(FcPortChassisTest, PortsAreChangedByDocuments)
{
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    // The beginning that both documents share. It is left open, so each call of send adds its own
    // values and the closing braces.
    const std::string start = R"({"request": {"restFormat": 2, "restOperation": 32, "opcode": "SetInstance",
        "classname": "fibrechannel", "class": {"fibrechannel": {"name": "1/3", )";
    send(start + R"("user-friendly-name": "tape", "is-enabled-state": false, "speed": 16000000000}}}})");
    EXPECT_EQ(model(3).name, "tape");
    EXPECT_TRUE(isDisabled(3));
    // The speed in bits per second arrives as a number and is stored as the code 7.
    EXPECT_EQ(settings(3).speedCode, 7);
    // 0 is below the smallest limit, so the document is answered with the permitted range.
    EXPECT_HOLDS(send(start + R"("npiv-pp-limit": 0}}}})"), "1 to 255 logins");

    session.flags = 0;
    // Without the flags the request is an XML document. It names the port by its DeviceID instead
    // of slot and port, and the 2 enables the port that the JSON document has disabled.
    send(R"(<Request opcode="SetInstance" objectCount="1">
        <Class name="Zorvant_SwitchFCPort" majorVersion="1" minorVersion="3" propertyCount="2">
        <Property name="DeviceID" type="string"><Value>20:03:02:0a:0b:00:01:00</Value></Property>
        <Property name="RequestedState" type="uint16"><Value>2</Value></Property></Class></Request>)");
    EXPECT_FALSE(isDisabled(3));
}

} // namespace
