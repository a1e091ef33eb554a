// The GE ports of extension blades, their counters, and ports that change their protocol.
#include "tests/documents.h"
#include "tests/providers/ethernet/ethernet_test.h"

namespace mox::test {
namespace {

// Changes GE ports through requests, reads them back and compares values and error texts. readPort
// and changePort name the port by its SlotPort key, while some steps act directly on the simulated
// switch: they make a named call fail, move a port or shorten replies. asRest and asPlain switch
// the session for everything that follows, and the state of a port carries over from one step to
// the next, so the order of lines within a test matters. Port 3/2 belongs to no port channel, and
// 3/16 starts as a member of lan-uplink.
constexpr char ports[] = "SwitchGigEPort", counters[] = "GigEStats";

// Most helpers return what the object tests compare: an object, an error text that is empty after
// success, or rows of text.
struct GePortTest : EthernetTest {
    // Named properties are read alone.
    Object readPort(const std::string& port, const Values& named = {})
    {
        return read(ports, Values{{"SlotPort", port}} + named);
    }
    std::string changePort(const std::string& port, const Values& values)
    {
        return change(ports, Values{{"SlotPort", port}} + values);
    }
    Texts associated(const char* association, const char* properties)
    {
        // Associations are followed from port 3/2, named by slot and port number instead of
        // SlotPort.
        return columns(follow(ports, {{"SlotNumber", "3"}, {"GigEPortNumber", "2"}}, association), properties);
    }
};

TEST_F(GePortTest, EachPortShowsItsOwnValues)
{
    EXPECT_VALUES(readPort("3/2"), {"Enabled", "1"}, {"Speed", "10000000000"}, {"ProtocolSpeed", "10-ge"},
                  {"MaxSpeed", "10000000000"}, {"MACAddress", "02:0a:0b:00:01:02"}, {"PortName", "ge2"},
                  {"OperationalStatus", "1"}, {"InBandMgmtEnabled", "No supported"}, {"GEFec", "N/A"});
    EXPECT_VALUES(readPort("3/0"), {"MaxSpeed", "40000000000"}, {"OperationalStatus", "2"}, {"GEProtocol", "WAN"},
                  {"AutoNegotiation", "-"});
    asRest();
    // Without a port channel the name is empty but the timeout is "-"; 3/16 shows both, as it is a
    // member of one.
    EXPECT_VALUES(readPort("3/2"), {"lagName", ""}, {"lagMbrTimeout", "-"});
    EXPECT_VALUES(readPort("3/16"), {"lagName", "lan-uplink"}, {"lagMbrTimeout", "long"}, {"GEProtocol", "LAN"},
                  {"extensionVlans", "vlan=1|vlan=100"});
}

// In a REST list a value that cannot be fetched must not cost the port its row, whereas a plain
// read that names the value reports the failure.
TEST_F(GePortTest, APortIsListedWhateverCannotBeRead)
{
    asRest();
    for (const char* failing : {"fportGetGeCapBm", "fgeGetportSpeed", "fgetGeMac", "fgePortCfgGet", "esm_portcfg_get",
                                "ucid_make_vyx_ipc_call"}) {
        tarix::fail(failing, -4);
        auto listed = columns(list(ports), "SlotPort");
        // The first three rows are enough for the comparison. A shorter list would be padded with
        // empty texts and so fail it.
        listed.resize(3);
        EXPECT_EQ(listed, (Texts{"3/0", "3/1", "3/2"})) << failing;
    }
    asPlain();
    tarix::fail("fgeGetportSpeed", -4);
    EXPECT_EQ(readPort("3/2", {{"Speed", ""}})["error"], "Speed: Error getting gige speed (-4)");
    // The -4 of the call does not reach the client here: this property reports 0xff1003, while
    // Speed above passes the -4 on.
    tarix::fail("fgePortCfgGet", -4);
    EXPECT_EQ(readPort("3/2", {{"IsPersistentlyDisabled", ""}})["error"],
              "IsPersistentlyDisabled: Error retrieving port attributes (0xff1003)");
    // After the move, 3/2 no longer exists, and both reading the port and clearing its counters
    // must say so.
    tarix::moveGePort(2, 1);
    EXPECT_EQ(readPort("3/2", {{"Speed", ""}})["error"], "GE port 3/2 is not present in the system (0xff1002)");
    EXPECT_EQ(change(counters, {{"SlotPort", "3/2"}, {"ClearStats", "1"}}),
              "GE port 3/2 is not present in the system (0xff1002)");
}

TEST_F(GePortTest, ChangesReadBack)
{
    asRest();
    // The profile must exist before a step below assigns it, otherwise the change is refused.
    service().lldpProfiles.push_back({"edge"});
    // Pairs of a request and what the port shows afterwards. The steps build on each other, so
    // their order matters. Where two values compete, the one that differs from the current state
    // counts: at 1000000000, a request with that Speed and "10-ge" gives 10-ge; then, at
    // 10000000000, that Speed with "1-ge" gives 1000000000. Lifting the persistent disable alone
    // enables the port, but with EnabledV2 at 0 in the same request it stays disabled.
    const std::pair<Values, Values> steps[] = {
        {{{"EnabledV1", "0"}, {"EnabledV2", "0"}},
         {{"EnabledV2", "0"}, {"OperationalStatus", "2"}, {"IsPersistentlyDisabledV2", "0"}}},
        {{{"EnabledV2", "1"}}, {{"EnabledV1", "1"}, {"OperationalStatus", "1"}}},
        {{{"IsPersistentlyDisabledV1", "1"}, {"EnabledV2", "1"}},
         {{"EnabledV2", "0"}, {"IsPersistentlyDisabledV2", "1"}}}, // it was enabled
        {{{"IsPersistentlyDisabledV2", "0"}, {"EnabledV2", "0"}},
         {{"EnabledV2", "0"}, {"IsPersistentlyDisabledV2", "0"}}}, // it stays disabled
        {{{"IsPersistentlyDisabledV2", "1"}}, {{"EnabledV2", "0"}, {"IsPersistentlyDisabledV2", "1"}}},
        {{{"IsPersistentlyDisabledV2", "0"}}, {{"EnabledV2", "1"}, {"IsPersistentlyDisabledV1", "0"}}},
        {{{"Speed", "1000000000"}, {"ProtocolSpeed", "1-ge"}, {"AutoNegotiation", "1"}},
         {{"Speed", "1000000000"}, {"AutoNegotiation", "1"}}},
        {{{"Speed", "1000000000"}, {"ProtocolSpeed", "10-ge"}}, {{"ProtocolSpeed", "10-ge"}}},
        {{{"Speed", "10000000000"}, {"ProtocolSpeed", "1-ge"}, {"GEFec", "N/A"}},
         {{"Speed", "1000000000"}, {"GEFec", "N/A"}}},
        {{{"GEFec", "cl91"}, {"GEProtocol", "LAN"}}, {{"GEFec", "cl91"}, {"GEProtocol", "LAN"}}},
        {{{"lldpProfile", "edge"}, {"lldpEnabledState", "0"}}, {{"lldpProfile", "edge"}, {"lldpEnabledState", "0"}}},
        {{{"lldpProfile", ""}, {"lldpEnabledState", "1"}}, {{"lldpProfile", ""}, {"lldpEnabledState", "1"}}},
        {{{"lagMbrTimeout", "short"}}, {{"lagMbrTimeout", "short"}}},
    };
    for (const auto& [changes, shown] : steps) {
        // The request is printed on failure, since a wrong step may also upset the steps after it.
        EXPECT_EQ(changePort("3/16", changes), "") << ::testing::PrintToString(changes);
        EXPECT_VALUES(readPort("3/16"), shown) << ::testing::PrintToString(changes);
    }
    asPlain();
    EXPECT_EQ(edit(ports, {{"SlotPort", "3/16"}}, {{"lldpEnabledState", "0"}}), "");
    EXPECT_VALUES(readPort("3/16"), {"lldpEnabledState", "0"});
    // The port is enabled at this point, so Enabled=1 says nothing new and EnabledV1=0 is taken as
    // the edit.
    EXPECT_EQ(changePort("3/16", {{"Enabled", "1"}, {"EnabledV1", "0"}, {"IsPersistentlyDisabled", "0"}}), "");
    EXPECT_VALUES(readPort("3/16"), {"Enabled", "0"}) << "the value that was edited counts";
    // Now the port is disabled, so the same rule turns round: EnabledV1=0 matches the state, and
    // the two values of 1 count.
    EXPECT_EQ(changePort("3/16", {{"Enabled", "1"}, {"EnabledV1", "0"}, {"EnabledV2", "1"}}), "");
    EXPECT_VALUES(readPort("3/16"), {"Enabled", "1"});
}

// Whatever the request itself or a command has made of the port since.
TEST_F(GePortTest, ARepeatedRequestHasTheSameEffect)
{
    constexpr uint32_t rest = MOX_SESSION_REST, plain = 0;
    // These actions return 0 for success, so the loop can check them all alike; enable and disable
    // reach port 2 without a request.
    const auto nothing = [] { return 0; };
    const auto enable = [] { return fgePortDoEnable({}, 2, 0); };
    const auto disable = [] { return fgePortDoDisable({}, 2, 0, 0); };
    // Each case prepares the port with `before`, sends `request` twice with `happens` in between,
    // and expects `shown` both times. The first case shows why that is hard: at 10000000000 the
    // "1-ge" is the value that differs, but on the second pass the port already runs at 1-ge and
    // Speed is the one that differs. The outcome must still be 1-ge.
    const struct {
        uint32_t flags;
        Values before, request;
        std::function<int()> happens;
        Values shown;
    } cases[] = {
        {rest, {}, {{"Speed", "10000000000"}, {"ProtocolSpeed", "1-ge"}}, nothing, {{"ProtocolSpeed", "1-ge"}}},
        {rest, {}, {{"ProtocolSpeed", "1-ge"}, {"Speed", "10000000000"}}, nothing, {{"ProtocolSpeed", "1-ge"}}},
        {rest,
         {},
         {{"isPortCfgDefault", "1"}, {"Speed", "1000000000"}, {"ProtocolSpeed", "10-ge"}},
         nothing,
         {{"ProtocolSpeed", "1-ge"}}},
        {rest, {}, {{"EnabledV2", "1"}, {"IsPersistentlyDisabledV2", "1"}}, nothing, {{"EnabledV2", "0"}}},
        {plain, {{"Enabled", "0"}}, {{"Enabled", "1"}, {"IsPersistentlyDisabled", "1"}}, nothing, {{"Enabled", "0"}}},
        {plain,
         {},
         {{"Enabled", "1"}, {"IsPersistentlyDisabled", "0"}, {"IsPersistentlyDisabledV1", "1"}},
         nothing,
         {{"IsPersistentlyDisabled", "1"}}},
        {plain,
         {{"IsPersistentlyDisabled", "1"}},
         {{"Enabled", "0"}, {"IsPersistentlyDisabled", "0"}},
         enable,
         {{"Enabled", "0"}, {"IsPersistentlyDisabled", "0"}}},
        {plain, {{"Enabled", "0"}}, {{"Enabled", "1"}, {"IsPersistentlyDisabled", "0"}}, disable, {{"Enabled", "1"}}},
    };
    for (const auto& [flags, before, request, happens, shown] : cases) {
        SCOPED_TRACE(::testing::PrintToString(request));
        // The case before may have left a REST session, and the preparation uses a plain one.
        asPlain();
        // The reset and Enabled=1 undo what the previous case did, including its last action, so
        // the cases do not depend on each other.
        EXPECT_EQ(changePort("3/2", {{"isPortCfgDefault", "1"}, {"Enabled", "1"}}), "");
        // An empty `before` is not sent at all.
        EXPECT_TRUE(before.empty() || changePort("3/2", before).empty());
        session.flags = flags;
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(changePort("3/2", request), "") << time;
            EXPECT_VALUES(readPort("3/2"), shown) << time;
            // The action runs after the check, so the first one changes what the second request
            // finds. For example, `enable` switches the port on behind a request for Enabled=0,
            // which must then switch it off again.
            EXPECT_EQ(happens(), 0);
        }
    }
}

TEST_F(GePortTest, AResetComesBeforeTheOtherValues)
{
    asRest();
    EXPECT_EQ(changePort("3/16", {{"ProtocolSpeed", "1-ge"}, {"GEFec", "cl91"}}), "");
    EXPECT_VALUES(readPort("3/16"), {"ProtocolSpeed", "1-ge"}, {"GEFec", "cl91"});
    // Changing speed and FEC leaves the port in its channel, so its absence further down is due to
    // the reset.
    EXPECT_TRUE(service().channels["lan-uplink"].members.contains("3/16"));
    asPlain();
    // The request succeeds, yet 40-ge does not show afterwards: the port is back at 10-ge without
    // FEC and has left the channel.
    EXPECT_EQ(changePort("3/16", {{"isPortCfgDefault", "1"}, {"ProtocolSpeed", "40-ge"}}), "");
    EXPECT_VALUES(readPort("3/16"), {"ProtocolSpeed", "10-ge"}, {"GEFec", "N/A"});
    EXPECT_FALSE(service().channels["lan-uplink"].members.contains("3/16"));
    // The second pass starts from a port that is already persistently disabled, so it shows that
    // the flag outlives a reset in the same request.
    for (int i = 0; i < 2; i++) {
        EXPECT_EQ(changePort("3/16", {{"isPortCfgDefault", "1"}, {"IsPersistentlyDisabled", "1"}}), "");
        EXPECT_VALUES(readPort("3/16"), {"IsPersistentlyDisabled", "1"});
    }
}

TEST_F(GePortTest, RefusalsDropWhatWasCollected)
{
    asRest();
    // Most cases put an acceptable value beside a bad one, to show that the good one is not
    // applied on its own. Values are matched by case: "CL91" and "lan" are refused, though "cl91"
    // and "LAN" are accepted elsewhere. The port runs at 10000000000, so both 1000000000 and
    // "25-ge" differ from its state, neither can be taken as the edit, and the request is refused
    // as contradictory.
    const Refused cases[] = {
        {{{"ProtocolSpeed", "1-ge"}, {"Speed", "5"}}, "Speed: Invalid speed value specified in request (-1)"},
        {{{"ProtocolSpeed", "1-ge"}, {"GEFec", "CL91"}}, "Incorrect FEC value \"CL91\" given for GE port (0xff1002)"},
        {{{"ProtocolSpeed", "1-ge"}, {"GEProtocol", "lan"}}, "Incorrect protocol \"lan\" used for GE port (0xff1002)"},
        {{{"ProtocolSpeed", "1-ge"}, {"lldpProfile", "none"}},
         "lldpProfile: Profile not found. Please create the profile first (-119)"},
        {{{"MACAddress", "x"}, {"EnabledV2", "0"}}, "Invalid read-only attribute specified in request (0xff1002)"},
        {{{"Speed", "1000000000"}, {"ProtocolSpeed", "25-ge"}},
         "The values of speed and protocol-speed differ (0xff1002)"},
        {{{"ProtocolSpeed", "100-ge"}}, "The port cannot run at that speed. Failed to set speed. (-22)"},
        {{{"lagMbrTimeout", "short"}}, "Port is not member of a portchannel (-124)"},
        {{{"PortName", "x"}}, "Nothing to modify. (0xff1002)"},
        {{{"EnabledV1", "0"}, {"EnabledV2", "1"}},
         "Invalid inputs used for deprecated leaf 'enabled-state' and new leaf 'enabled-state-v2' with conflicting "
         "value. (0xff1002)"},
    };
    for (const auto& [values, errors] : cases)
        EXPECT_EQ(changePort("3/2", values), errors);
    // The refusal depends on the channel: 3/16 is still a member here.
    EXPECT_EQ(changePort("3/16", {{"GEProtocol", "WAN"}}), "The port is a member of a port channel. (-22)");
    // Had one refused request kept its ProtocolSpeed or EnabledV2, it would show here.
    EXPECT_VALUES(readPort("3/2"), {"ProtocolSpeed", "10-ge"}, {"EnabledV2", "1"});
}

TEST_F(GePortTest, FailuresOfTheServicesAreReported)
{
    const Values lldpState = {{"lldpEnabledState", ""}};
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    EXPECT_EQ(changePort("3/2", {{"lldpEnabledState", "0"}}),
              "lldpEnabledState: Error -7 of the Ethernet service (-7)");
    // The failure is set again because the request before has used it up.
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    EXPECT_EQ(readPort("3/2", lldpState)["error"],
              "lldpEnabledState: Error retrieving port attributes (0xff1003)"); // not false
    asRest();
    tarix::fail("ucid_make_vyx_ipc_call", -7);
    // The same failure that is an error in a plain session shows as "-" in a REST session.
    EXPECT_VALUES(readPort("3/2", lldpState), {"lldpEnabledState", "-"});
    asPlain();
    tarix::fail("fgePortDoDisable", -9);
    EXPECT_EQ(changePort("3/2", {{"IsPersistentlyDisabled", "1"}}),
              "IsPersistentlyDisabled: 3/ge2: Unknown error (-9)");
    // The failed change must not be recorded, or the identical request that follows would find
    // nothing to do.
    EXPECT_VALUES(readPort("3/2"), {"IsPersistentlyDisabled", "0"}) << "a repeated request makes the change";
    EXPECT_EQ(changePort("3/2", {{"IsPersistentlyDisabled", "1"}}), "");
    // With the settings unreadable as well, the request cannot learn the earlier state. The port
    // was persistently disabled before, and the failure must not lift that.
    tarix::fail("fgePortCfgGet", -4);
    tarix::fail("fgePortDoDisable", -9);
    EXPECT_EQ(changePort("3/2", {{"IsPersistentlyDisabled", "1"}}),
              "IsPersistentlyDisabled: 3/ge2: Unknown error (-9)");
    EXPECT_VALUES(readPort("3/2"), {"IsPersistentlyDisabled", "1"}) << "it was so before";

    service().lldpProfiles.push_back({"edge"});
    EXPECT_EQ(changePort("3/2", {{"lldpProfile", "edge"}}), "");
    // Forcing the check to succeed lets a profile that does not exist get as far as the change.
    // The text therefore differs from that of the check, "Profile not found", though the code is
    // -119 in both.
    tarix::fail("mox_is_lldp_profile_exists", 0); // the profile is deleted between the check and the change
    EXPECT_EQ(changePort("3/2", {{"lldpProfile", "gone"}}), "lldpProfile: No such profile (-119)");
    EXPECT_VALUES(readPort("3/2"), {"lldpProfile", "edge"});

    // A reply cut at 200 must count as a failure, not be read as far as it goes. The limit stays
    // set, so this comes last.
    cutRepliesAt(200);
    EXPECT_EQ(readPort("3/2", lldpState)["error"], "lldpEnabledState: Error retrieving port attributes (0xff1003)");
}

TEST_F(GePortTest, APortLeadsToItsInterfacesAndRoutes)
{
    EXPECT_EQ(associated("ipinterface_in_port", "IPAddress flags"), Texts{"192.0.2.65/26 U R"});
    EXPECT_EQ(associated("IPRoute_In_Port", "IPAddress Gateway"),
              (Texts{"198.51.100.0/24 192.0.2.126", "192.0.2.64/26 *"}));
    // Three different outcomes: a known association without results gives no rows, one whose class
    // is not found gives an error, and an unknown name gives another error.
    EXPECT_EQ(associated("FCPort_In_Port", ""), Texts{});
    EXPECT_EQ(associated("iSCSIPort_In_Port", ""), Texts{"0xff1002 MOX_getClassByName failed"});
    EXPECT_EQ(associated("Other", ""), Texts{"0xff1002 Unrecognized association name unspecified"});
}

TEST_F(GePortTest, CountersAreReadAndCleared)
{
    const Values port = {{"Slot", "3"}, {"GigEPort", "16"}};
    // In a plain session 0 is accepted and clears nothing, as the counters read next show; a REST
    // session refuses it further down.
    EXPECT_EQ(change(counters, port + Values{{"ClearStats", "0"}}), "");
    EXPECT_VALUES(read(counters, port), {"BytesTransmitted", "22400000000"}, {"FramesReceived", "8000030"},
                  {"ErrorCrc", "16"});
    EXPECT_EQ(change(counters, port + Values{{"ClearStats", "1"}}), "");
    EXPECT_VALUES(read(counters, port), {"BytesTransmitted", "0"}, {"FramesReceived", "0"}, {"ErrorCrc", "0"});
    asRest();
    auto listed = columns(list(counters), "SlotPort ErrorCrc");
    listed.resize(3);
    EXPECT_EQ(listed, (Texts{"3/0 0", "3/1 0", "3/2 2"}));
    EXPECT_EQ(change(counters, {{"SlotPort", "3/2"}, {"ClearStats", "0"}}),
              "Invalid value for reset statistics attribute specified in request. Set the value of this attribute to 1 "
              "to reset port statistics. (0xff1002)");
    // When the bulk call fails, the list is one error row and not ports with counters of zero.
    tarix::fail("fchassisGetBulkGEPortStats", -1);
    EXPECT_EQ(columns(list(counters), ""), Texts{"Cannot retrieve GIGE stats information (0xff1003)"});
    EXPECT_EQ(read("IPPortStats", {{"Slot", "3"}})["error"], "Not supported on this platform (0xff1010)");
}

TEST_F(GePortTest, WrappersListPortsAndCounters)
{
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    // The leaf is a value that port 3/16 shows, its channel or its transmitted bytes, so finding
    // it proves that the wrapper contains the ports and not just an empty frame.
    for (const auto& [name, leaf] :
         {std::pair("Zorvant_VFAllSwitchGigEPort", "lan-uplink"), std::pair("Zorvant_VFAllGigEStats", "22400000000")}) {
        const auto request = requestFor(*MOX_getClassByName(name), Form::Json, "EnumerateInstances");
        EXPECT_HOLDS(answerTo(session, wwn, request).reply, leaf);
    }
}

TEST_F(GePortTest, OnlyFlexPortsChangeTheirProtocol)
{
    // Upper and lower case do not matter for the protocol, and it is shown in lower case.
    // Abbreviations such as "fc" are refused.
    EXPECT_EQ(change("flexport", {{"slotport", "1/12"}, {"protocol", "EtherNet"}}), "");
    EXPECT_EQ(columns(list("flexport"), "slotport protocol"), (Texts{"1/12 ethernet", "1/13 fibrechannel"}));
    EXPECT_EQ(change("flexport", {{"slotport", "1/12"}, {"protocol", "fc"}}), "0xff1002 Invalid protocol");
    EXPECT_EQ(change("flexport", {{"slotport", "1/2"}, {"protocol", "ethernet"}}),
              "protocol: The protocol of this port cannot be changed (-1)");
    // Port 1/2 exists but is no flexport, while 1/70 is no valid port number, and the messages
    // keep the two apart.
    EXPECT_EQ(read("flexport", {{"slotport", "1/2"}})["error"], "0xff100c; object: Port is not a flexport. (0xff1007)");
    EXPECT_EQ(read("flexport", {{"slotport", "1/70"}})["error"], "object: invalid port number. (0xff1007)");
}

} // namespace
} // namespace mox::test
