// LLDP: settings, profiles, neighbours and counters.
#include <mox/ethernet.h>

#include "tarix/em_units.h"
#include "tarix/ham.h"
#include "tarix/port_state.h"
#include "tarix/standin/chassis/processors.h"
#include "tests/daemon_process.h"
#include "tests/documents.h"
#include "tests/providers/ethernet/ethernet_test.h"

namespace mox::test {
namespace {

// The global settings and the profiles must refuse these TLVs with the same words.
constexpr char needsDcbx[] = "The 'dcbx' tlv is required to configure 'fcoe-app' or 'fcoe-lls' (-115)";

// A list of TLVs, as requests and replies have it.
std::string tlvs(const Texts& names)
{
    // The order of the names is kept, so an expected list must have them in the order of the
    // reply, not of the request.
    return entries("tlv", names);
}

// Shared by the fixtures below: requests in the REST form, and access to the LLDP state of the
// whole switch for what a request cannot set up or show.
class Lldp : public EthernetTest {
protected:
    Lldp() { asRest(); }
    static auto& global() { return tarix::model().part<tarix::LldpSwitch>(); }
};

// ---- Global settings

class LldpSwitch : public Lldp {
protected:
    // Reads the optional TLVs as text; the overload below builds the property for a request, so
    // what was sent and what is shown can be compared.
    std::string optional() { return read("LLDPSwitch")["lldpOptionalTLVs"]; }
    static Value optional(const Texts& names) { return {"lldpOptionalTLVs", tlvs(names)}; }
};

TEST_F(LldpSwitch, SettingsReadBackAndStayAfterARefusal)
{
    const std::string description(255, 'd');
    // 10 and 4 are the ends of their ranges, and both are accepted. The TLV list of a change
    // replaces the old one, while the create and the delete that follow add mgmt-addr and take out
    // dot3.
    EXPECT_EQ(change("LLDPSwitch", {{"Multiplier", "10"},
                                    {"txInterval", "4"},
                                    {"SystemName", "core"},
                                    {"lldpState", "0"},
                                    {"SystemDescription", description},
                                    optional({"dot3", "port-desc", "iscsi-app"})}),
              "");
    EXPECT_EQ(create("LLDPSwitch", {optional({"mgmt-addr"})}), "");
    EXPECT_EQ(remove("LLDPSwitch", {optional({"dot3"})}), "");
    // The valid interval 9 comes with the invalid multiplier 11 and must not be stored; the read
    // below still shows 4. Likewise dot1 must not be enabled by a list that also names chassis-id,
    // which is mandatory and so not an optional TLV.
    EXPECT_REFUSALS(
        change, "LLDPSwitch",
        {{{"txInterval", "9"}, {"Multiplier", "11"}}, "Multiplier should be in range 2-10 (-109)"},
        {{{"txInterval", "181"}}, "Tx-interval value should be in range 4-180 (-110)"},
        {{{"SystemName", std::string(33, 'n')}}, "System name length should be between 1-32 characters (-107)"},
        {{{"SystemName", "a b"}}, "Only alphanumeric characters and underscore(_) is allowed (-118)"},
        {{optional({"dot1", "chassis-id"})}, "Invalid TLV specified in the input (-111)"},
        {{optional({"fcoe-app"})}, needsDcbx},
        {{{"lldpOptionalTLVs", "name=dot1"}}, "Invalid Mapped ID received in the request (-112)"});
    // A create adds TLVs and nothing else. Other settings, an empty request and a TLV that is
    // already enabled are errors.
    EXPECT_REFUSALS(create, "LLDPSwitch", {{{"Multiplier", "3"}}, "Invalid elements in the request body (-121)"},
                    {{}, "The Requested operation is not Permitted (-117)"},
                    {{optional({"port-desc"})}, "One or more TLVs in the request body is already enabled. (-122)"},
                    {{optional({"fcoe-app"})}, needsDcbx});
    EXPECT_EQ(remove("LLDPSwitch", {optional({"dot1"})}), "One or more TLVs in the request body is not enabled (-123)");
    // iscsi-app was accepted in the first change but is not shown, since dcbx is not enabled.
    EXPECT_VALUES(read("LLDPSwitch"), {"Multiplier", "10"}, {"txInterval", "4"}, {"SystemName", "core"},
                  {"lldpState", "0"}, {"lldpMandatoryTLVs", tlvs({"chassis-id", "port-id", "time-to-live"})},
                  optional({"port-desc", "mgmt-addr"}), {"SystemDescription", description});
    // The settings exist once, so a list has one entry, equal to the read.
    EXPECT_EQ(list("LLDPSwitch"), std::vector{read("LLDPSwitch")});

    // A reply too short for the settings must give an error and not partly filled values.
    cutRepliesAt(100);
    EXPECT_EQ(read("LLDPSwitch")["error"], "Failed to retrive LLDP global profile details (-1)");
    asPlain();
    EXPECT_EQ(create("LLDPSwitch", {optional({"dot1"})}), "method not supported (0xb0001)");
}

TEST_F(LldpSwitch, TlvsThatNeedDcbxAreHiddenWithoutIt)
{
    // The change succeeds and iscsi-app is stored, although the read does not show it yet.
    EXPECT_EQ(change("LLDPSwitch", {optional({"port-desc", "mgmt-addr", "iscsi-app"})}), "");
    EXPECT_EQ(optional(), tlvs({"port-desc", "mgmt-addr"}));
    // Adding dcbx brings the stored iscsi-app into view, without it being requested again.
    EXPECT_EQ(create("LLDPSwitch", {optional({"dcbx"})}), "");
    EXPECT_EQ(optional(), tlvs({"port-desc", "mgmt-addr", "dcbx", "iscsi-app"}));
    EXPECT_EQ(remove("LLDPSwitch", {optional({"dcbx"})}), "");
    // The new list drops mgmt-addr, which the client could see, but must not drop a TLV that it
    // could not see. Enabling dcbx again shows that iscsi-app survived.
    EXPECT_EQ(change("LLDPSwitch", {optional({"port-desc"})}), ""); // iscsi-app is hidden at present
    EXPECT_EQ(create("LLDPSwitch", {optional({"dcbx"})}), "");
    EXPECT_EQ(optional(), tlvs({"port-desc", "dcbx", "iscsi-app"}));
    EXPECT_EQ(remove("LLDPSwitch", {optional({"dcbx"})}), "");
    // This list has dcbx itself, so leaving out iscsi-app now means disabling it, even though it
    // was hidden when the first of the two requests arrived.
    for (int i = 0; i < 2; ++i) { // sent again, the same list changes nothing more
        EXPECT_EQ(change("LLDPSwitch", {optional({"port-desc", "dcbx"})}), "");
        EXPECT_EQ(optional(), tlvs({"port-desc", "dcbx"}));
    }
}

// ---- Profiles

class LldpProfiles : public Lldp {
protected:
    // A multiplier or interval that the profile does not set shows as -1, which leaves it distinct
    // from any value in range.
    Texts profiles() { return columns(list("LLDPProfile"), "ProfileName Multiplier txInterval lldpEnabledTLVS"); }
    static Value enabled(const Texts& names) { return {"lldpEnabledTLVS", tlvs(names)}; }

    // The profile that exists before each test. Refusals compare the whole list with it, so a
    // profile created by mistake is noticed too.
    const std::string preset = "storage -1 10 " + tlvs({"dcbx", "fcoe-app", "fcoe-lls"});
};

TEST_F(LldpProfiles, AreCreatedChangedListedAndDeleted)
{
    const Value edge = {"ProfileName", "edge"};
    EXPECT_EQ(create("LLDPProfile", {edge, {"Multiplier", "2"}, enabled({"sys-name", "dot1"})}), "");
    // The profile exists already, so this create adds to its TLVs. After dot1 is taken out, dcbx,
    // fcoe-lls and sys-name remain, and the multiplier of 2 is kept.
    EXPECT_EQ(create("LLDPProfile", {edge, enabled({"dcbx", "fcoe-lls"})}), "");
    EXPECT_EQ(remove("LLDPProfile", {edge, enabled({"dot1"})}), "");
    EXPECT_EQ(profiles(), (Texts{preset, "edge 2 -1 " + tlvs({"dcbx", "fcoe-lls", "sys-name"})}));
    // Sending -1 takes the multiplier back to unset, and 180 is the longest interval allowed. The
    // TLV list replaces the three from before.
    EXPECT_EQ(
        change("LLDPProfile", {edge, {"Multiplier", "-1"}, {"txInterval", "180"}, enabled({"sys-cap", "sys-desc"})}),
        "");
    EXPECT_VALUES(read("LLDPProfile", {edge}), {"Multiplier", "-1"}, {"txInterval", "180"},
                  enabled({"sys-cap", "sys-desc"}));
    // Without a TLV list the delete takes the profile itself.
    EXPECT_EQ(remove("LLDPProfile", {edge}), "");
    EXPECT_EQ(read("LLDPProfile", {edge})["error"], "LLDP profile edge doesn't exist (-1)");
}

TEST_F(LldpProfiles, StayAsTheyWereAfterARefusal)
{
    const Value old = {"ProfileName", "storage"}, fresh = {"ProfileName", "a"};
    // The name has 33 characters, one too many. For an existing profile a create may bring TLVs to
    // add, but neither the name alone nor another setting such as the multiplier.
    EXPECT_REFUSALS(
        create, "LLDPProfile",
        {{{"ProfileName", std::string(33, 'p')}}, "Profile name length should be between 1-32 characters (-106)"},
        {{old}, "LLDP profile storage already exists (-1)"},
        {{old, {"Multiplier", "3"}}, "Invalid elements in the request body (-121)"},
        {{fresh, enabled({"fcoe-lls"})}, needsDcbx},
        {{fresh, enabled({"dot2"})}, "Invalid TLV specified in the input (-111)"});
    // The interval of 20 is valid, but comes with a mandatory TLV, so it must not be stored: the
    // profile keeps its 10.
    EXPECT_EQ(change("LLDPProfile", {old, {"txInterval", "20"}, enabled({"port-id"})}),
              "The chassis-id, port-id and time-to-live tlvs are mandatory TLVs and cannot be modified (-120)");
    // An empty list must be an error, since a delete without a list would remove the profile.
    EXPECT_EQ(remove("LLDPProfile", {old, enabled({})}), "Invalid Mapped ID received in the request (-112)");
    tarix::fail("ucid_make_vyx_ipc_call", -3);
    EXPECT_EQ(change("LLDPProfile", {old, enabled({"dot1"})}),
              "Failed while processing the IPC request to backend (-113)");
    EXPECT_EQ(profiles(), Texts{preset});

    // With 512 entries the table is full, the preset profile included, so the next create is
    // refused.
    service().lldpProfiles.resize(512);
    EXPECT_EQ(create("LLDPProfile", {fresh}), "Error: Maximum number of profiles (512) are already created. (-1)");
    // The profiles that the shortened reply no longer holds are left out, and the first is still
    // shown whole.
    cutRepliesAt(700);
    EXPECT_EQ(profiles(), Texts{preset});
    tarix::model().chassis.boardModel = 170;
    EXPECT_EQ(failedList("LLDPProfile"), "Error: LLDP profile is not supported on this platform (-1) (opcode 4)");
}

TEST_F(LldpProfiles, PlainRequestsAlsoReachTheGlobalSettings)
{
    asPlain();
    constexpr char profile[] = "LLDPProfile";
    // In the plain form one class serves two kinds of object: type 1 addresses the global settings
    // and type 2 the profile with the given name. These keys are put before the settings in each
    // request below.
    const Values all = {{"lldpProfileType", "1"}, {"lldpProfileName", ""}},
                 edge = {{"lldpProfileType", "2"}, {"lldpProfileName", "edge"}};
    // A plain create with a setting fails as long as the profile does not exist. It must be
    // created by its keys first and changed afterwards.
    EXPECT_EQ(create(profile, edge + Values{{"Multiplier", "3"}}), "LLDP profile edge doesn't exists (-1)");
    EXPECT_EQ(create(profile, edge), "");
    EXPECT_EQ(change(profile, edge + Values{{"Multiplier", "3"}, {"lldpEnableTLV", "33032"}, {"Mode", "8"}}), "");
    EXPECT_EQ(
        change(profile,
               all +
                   Values{{"lldpState", "Disabled"}, {"Description", "lab"}, {"Mode", "2"}, {"lldpEnableTLV", "1024"}}),
        "");
    const std::string longest(255, 'x');
    // Texts here are one character over their limits: 33, 51 and 256. The first request also has a
    // valid TLV value of 0, which must not take effect; the list below still shows 33032 for
    // `edge`.
    EXPECT_REFUSALS(change, profile,
                    {edge + Values{{"lldpEnableTLV", "0"}, {"txInterval", "3"}},
                     "LLDP Config failed - the interval must be in the range 4-180 (-1)"},
                    {all + Values{{"SystemName", longest.substr(0, 33)}},
                     "System name length should be between 1-32 characters (-107)"},
                    {all + Values{{"Description", longest.substr(0, 51)}},
                     "Description length should be between 1-50 characters (-1)"},
                    {all + Values{{"SystemDescription", 'x' + longest}},
                     "System description length should be between 1-255 characters (-108)"},
                    {{{"lldpProfileType", "7"}}, "Invalid LLDPPROFILE Type (0xff1002)"});
    // 32 and 255 characters are just within the limits and must come back uncut.
    const Values texts = {{"SystemName", longest.substr(0, 32)}, {"SystemDescription", longest}};
    EXPECT_EQ(change(profile, all + texts), "");
    EXPECT_VALUES(read(profile, all), texts);
    EXPECT_EQ(remove(profile, all), "Global config can't be removed (-1)");
    // The global 1031 is the 1024 that was sent plus 7, so three low bits are shown that the
    // request did not name. An unset multiplier is 0 here, not the -1 of the REST form.
    EXPECT_EQ(columns(list(profile), "lldpProfileType lldpProfileName Description Multiplier lldpEnableTLV"),
              (Texts{"1  lab 4 1031", "2 storage desc 0 7168", "2 edge desc 3 33032"}));
    // An empty description is a value like others and clears the old one; it is not taken as
    // absent.
    EXPECT_EQ(change(profile, all + Values{{"Description", ""}}), "");
    EXPECT_VALUES(read(profile, all), {"Description", ""});
    // A read with an unknown type falls back to the global settings, while a change with the same
    // type is refused.
    EXPECT_VALUES(read(profile, {{"lldpProfileType", "7"}}), {"lldpState", "Disabled"}, {"Mode", "2"});
}

TEST_F(LldpProfiles, APlainDeleteTakesTheObjectThatCreatedIt)
{
    asPlain();
    const Values edge = {{"lldpProfileType", "2"}, {"lldpProfileName", "edge"}};
    EXPECT_EQ(create("LLDPProfile", edge), "");
    // 33032 is 32768 + 256 + 8, three bits for the three TLVs named in the delete that succeeds
    // below.
    EXPECT_EQ(change("LLDPProfile", edge + Values{{"lldpEnableTLV", "33032"}}), "");
    // dot1 is one of three enabled TLVs. A plain delete cannot take it out alone, and must not
    // delete the profile for it either, whichever case the name is written in.
    for (const char* tlv : {"dot1", "DOT1"})
        EXPECT_EQ(remove("LLDPProfile", edge + Values{enabled({tlv})}),
                  "The Requested operation is not Permitted (-117)");
    // The list names exactly the enabled TLVs, so it describes the whole profile, which is then
    // deleted.
    EXPECT_EQ(remove("LLDPProfile", edge + Values{enabled({"port-desc", "dot1", "iscsi-app"})}), "");
    EXPECT_EQ(read("LLDPProfile", edge)["error"], "LLDP profile edge doesn't exist (-1)");
    // The same values must serve to create a profile and to delete it again.
    const auto created = edge + Values{enabled({"dot1"})};
    EXPECT_EQ(create("LLDPProfile", created), "");
    EXPECT_EQ(remove("LLDPProfile", created), "");
}

// ---- Neighbours and counters

TEST_F(Lldp, OnlyPortsThatAreUpHaveNeighbours)
{
    const auto ports = [&] { return columns(list("LLDPNbr"), "portName"); };
    EXPECT_EQ(columns(list("LLDPNbr"), "portName SystemName"),
              (Texts{"1/10 rack1", "1/11 rack1", "1/14 rack1", "3/16 lan1", "3/17 lan1"}));
    EXPECT_VALUES(read("LLDPNbr", {{"portName", "1/11"}}), {"DeadInterval", "120"}, {"RemainingLife", "97"},
                  {"RemoteInterface", "Eth1/11"}, {"ChassisId", "020a.0bf0.0001"});
    // A port that has no neighbour entry is an error when read by name, though a list just leaves
    // it out. eth0 has a text of its own because management interfaces belong to another class.
    EXPECT_EQ(read("LLDPNbr", {{"portName", "3/2"}})["error"], "object: Error: Interface not found. (-1)");
    EXPECT_EQ(read("LLDPNbr", {{"portName", "eth0"}})["error"],
              "Error: Management interface is not supported in this request. (-1)");
    // The reply has room for the entry of 1/10 and only part of the next one, which must not be
    // shown.
    cutRepliesAt(13 + 1077 + 40 + 500);
    EXPECT_EQ(ports(), Texts{"1/10"});
    // Three ways to lose neighbours: 1/10 is disabled, LLDP is switched off on 1/11, and the slot
    // of 3/16 and 3/17 loses power. 1/14 is what remains.
    portDisableAudit(10);
    service().interfaces["1/11"].lldpDisabled = true;
    EXPECT_EQ(em_SlotPowerOff(0, 3), 0);
    EXPECT_EQ(ports(), Texts{"1/14"});
}

TEST_F(Lldp, CountersAreThoseOfTheInterfaceInTheIndex)
{
    asPlain();
    // The index is a list of entries, of which the interface number is used. Other entries are
    // skipped and the key may be in any case; the reply has it in its own spelling, with the port
    // name added.
    EXPECT_VALUES(read("LLDPStats", {{"Index", "other=x|IFID=65806"}}), {"Index", "ifId=65806|ifName=1/14"},
                  {"FramesTransmitted", "1400"}, {"TlvUnrecognized", "1406"});
    // A port name cannot replace the index, which is the key here.
    EXPECT_EQ(read("LLDPStats", {{"portName", "1/14"}})["error"],
              "object: Key property index is not provided (0xff1500)");
    tarix::fail("ucid_make_vyx_ipc_call", -3);
    EXPECT_EQ(failedList("LLDPStats"), "Error: Backend is not able to process the request. (0xff1003) (opcode 5)");
}

TEST_F(Lldp, ManagementInterfacesOfBothProcessorsAreShown)
{
    EXPECT_EQ(columns(list("LLDPStatsMgmt"), "CpName PhysicalInterface ReceivedFrames"),
              (Texts{"cp0 eth0 104", "cp0 eth3 0", "cp1 eth0 204", "cp1 eth3 0"}));
    // The counters of cp1 must still be found when the standby's reply takes up the whole buffer.
    tarix::model().part<tarix::EthernetSwitch>().standbyFillsBuffer = true;
    EXPECT_VALUES(read("LLDPStatsMgmt", {{"CpName", "cp1"}, {"PhysicalInterface", "eth0"}}), {"ReceivedFrames", "204"});
    EXPECT_VALUES(read("LLDPNbrMgmt", {{"CpName", "cp1"}, {"PhysicalInterface", "eth0"}}),
                  {"RemoteInterface", "Eth1/2"}); // from a cut reply
    EXPECT_EQ(read("LLDPNbrMgmt", {{"CpName", "cp2"}, {"PhysicalInterface", "eth0"}})["error"],
              "object: Invalid CP name. Valid names are cp0 and cp1 for chassis switch (0xff1002)");
    // Index 0 is cp0. Having no neighbours there must not hide those of cp1.
    global().management[0].clear();
    EXPECT_EQ(columns(list("LLDPNbrMgmt"), "CpName RemoteInterface"), Texts{"cp1 Eth1/2"});
    // A failed request to the standby makes the list an error, so that a client does not take
    // missing rows for missing neighbours.
    tarix::fail("isc_send_request", -1);
    EXPECT_EQ(failedList("LLDPNbrMgmt"), "Failed to fetch from standby backend (0xff1003) (opcode 5)");
    // A standby that is not synchronized is a known state, not a failure: the list leaves it out,
    // and only a read that names cp1 reports it.
    tarix::model().part<tarix::HighAvailability>().status &= ~HAM_SYNCHRONIZED;
    EXPECT_EQ(read("LLDPNbrMgmt", {{"CpName", "cp1"}, {"PhysicalInterface", "eth0"}})["error"],
              "Error: Input CP is not up (0xff1003)");
    EXPECT_EQ(columns(list("LLDPNbrMgmt"), "CpName"), Texts{});
}

TEST_F(Lldp, OperationsClearWhatTheyName)
{
    const auto operate = [&](const Values& parameters) { return call("LLDPOperations", {parameters}); };
    // Requests with their errors, of which a part of the text is enough. Several have no action,
    // yet the port is what they complain of, so the port is checked first. The action is compared
    // with its case, and 1//10 fails as an unknown interface.
    const std::pair<Values, const char*> cases[] = {
        {{{"Action", "clear-neighbor"}}, "Port name is missing from the input"},
        {{{"PortName", "1/10"}, {"CpName", "cp0"}}, "CP name cannot be used with slot/port"},
        {{{"PortName", "1/x"}}, "should be of slot/port format"},
        {{{"PortName", "1/-2"}}, "non-negavtive"},
        {{{"PortName", "1/99"}}, "Port not found"},
        {{{"PortName", "1/3"}}, "not allowed on FC port"},
        {{{"PortName", "1/10"}}, "Action is missing"},
        {{{"PortName", "1/10"}, {"Action", "Clear-neighbor"}}, "Invalid action"},
        {{{"PortName", "1//10"}, {"Action", "clear-neighbor"}}, "Interface not found"},
        {{{"CpName", "cp0"}, {"PhysicalInterface", "eth1"}}, "Valid names are eth0 and eth3"},
    };
    for (const auto& [parameters, error] : cases)
        EXPECT_HOLDS(operate(parameters), error);
    // None of the refused requests may have cleared the neighbour of 1/10. It must also exist for
    // the check after the operations to mean anything.
    ASSERT_TRUE(service().interfaces["1/10"].lldp.neighbour);
    const auto operateInJson = [&](const char* parameters) {
        return json("LLDPOperations", "Extrinsic", parameters, "LLDPOperations");
    };
    // In JSON, success is answered with the parameters sent; the other form gives an empty text.
    EXPECT_EQ(operateInJson("'slot-port': '1/10', 'action': 'clear-neighbor'"),
              "{'Response':{'lldp-operations':{'slot-port':'1/10','action':'clear-neighbor'}}}");
    EXPECT_EQ(operate({{"PortName", "3/16"}, {"Action", "clear-neighbor"}}), "");
    EXPECT_FALSE(service().interfaces["1/10"].lldp.neighbour || service().interfaces["3/16"].lldp.neighbour);
    // Names the counters of eth0 on cp1, so those of cp0, at index 0, must keep their 100.
    operateInJson("'cp-name': 'cp1', 'physical-interface': 'eth0', 'action': 'reset-statistics'");
    EXPECT_EQ(global().management[0]["eth0"].counters[0], 100u);
    EXPECT_EQ(global().management[1]["eth0"].counters[0], 0u);
}

TEST_F(Lldp, XmlRequestsAreAnsweredByTheDaemon)
{
    DaemonProcess daemon;
    // From here on the requests are handled by a process with its own state, so the service of the
    // test cannot be used to check the result.
    daemon.start("chassis");
    asPlain();
    const auto& profile = *MOX_getClassByName("Zorvant_LLDPProfile");
    const auto keys =
        R"(<Property name="lldpProfileType" type="uint32" encoding="No Encoding"><Value>2</Value></Property>
        <Property name="lldpProfileName" type="string" encoding="No Encoding"><Value>remote</Value></Property>)";
    // The profile is created by one request and looked for by another, which shows that the daemon
    // keeps it in between.
    send(requestFor(profile, Form::PlainXml, "CreateInstance", keys));
    const auto reply = send(requestFor(profile, Form::PlainXml, "EnumerateInstances"));
    EXPECT_HOLDS(reply, "<Value>storage</Value>");
    EXPECT_HOLDS(reply, "<Value>remote</Value>");
    EXPECT_EQ(service().lldpProfiles.size(), 1u); // the change was made in the daemon's process, not in this one

    // The daemon has no interfaces of its own, and requests for them fail.
    void* interfaces = nullptr;
    // The call must fail and leave the pointer null, so that a caller has nothing to read or
    // release.
    EXPECT_NE(getAllCEEPhyTEInterface(&interfaces), 0);
    EXPECT_EQ(interfaces, nullptr);
    EXPECT_EQ(moxd_ipi_send_req(1, 2), -1);
    daemon.stop(SIGTERM);
}

} // namespace
} // namespace mox::test
