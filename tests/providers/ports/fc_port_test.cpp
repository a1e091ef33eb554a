/*
 * Drives the SwitchFCPort class through MOX requests and compares the replies with the state of a
 * simulated 64-port switch. A test first shapes a port through model() and record(), or arms a
 * failing library call with tarix::fail(), and then reads it by value(), read(), list() or a
 * direct MOX call. session.flags decides how the provider answers: several texts and numbers
 * differ for REST clients, and the flags stay as set until the test changes them. On the fixed
 * switch port n is named 0/n, and its DeviceID carries n in hex as the second byte.
 */
#include <mox/agents.h>

#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tarix/md.h"
#include "tarix/port.h"
#include "tarix/port_config.h"
#include "tests/documents.h"
#include "tests/providers/ports/fc_port_test.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/ports/settings.h"

using namespace mox;
using namespace mox::test;

namespace {

using FixedPortTest = FcPortTest;

// Runs the tests on the chassis preset, where port 3 is named 1/3 and not 0/3 as on the fixed
// switch.
class ChassisPortTest : public FcPortTest {
protected:
    ChassisPortTest() : FcPortTest(tarix::Preset::Chassis) {}
};

// The helpers take the class name without its prefix; the XML request and CreationClassName spell
// out Zorvant_SwitchFCPort.
constexpr char fcPort[] = "SwitchFCPort";

// DeviceID is looked at before SlotPort: a valid 0/3 beside an unknown or empty DeviceID does not
// rescue the request. 0/64 is refused because the last port is 0/63.
TEST_F(FixedPortTest, KeysThatNameNoPortAreRefused)
{
    const std::string noPort = "object: invalid port number.", noKey = "object: missing key property";
    const struct {
        Values keys;
        // The text expected with no session flags, then the one for a REST session. They differ
        // where SlotPort is empty or malformed, and where DeviceID is empty.
        std::string errors, restErrors;
    } cases[] = {
        {{{"DeviceID", ""}, {"SlotPort", "0/3"}}, "object: DEVICEID property is empty", noPort},
        {{{"SlotPort", ""}}, "object: SLOTPORT property is empty", "object: key resource is empty"},
        {{{"SlotPort", "3/"}}, "object: SLOTPORT incorrect format", "object: key resource is in incorrect format"},
        {{{"SlotPort", "a/1"}}, "object: SLOTPORT incorrect format", "object: key resource is in incorrect format"},
        {{}, noKey, noKey},
        {{{"SlotPort", "0/64"}}, noPort, noPort},
        {{{"DeviceID", "20:00:00:00:00:00:00:09"}, {"SlotPort", "0/3"}}, noPort, noPort},
        {{{"DeviceID", "no WWN"}}, noPort, noPort},
    };
    for (const auto& [keys, errors, restErrors] : cases) {
        session.flags = 0;
        EXPECT_EQ(run(MOX_OP_GET, fcPort, keys), errors);
        session.flags = MOX_SESSION_REST;
        EXPECT_EQ(run(MOX_OP_GET, fcPort, keys), restErrors);
    }
    // The session is still a REST one from the last pass of the loop. This DeviceID has the form
    // of port 3's, yet with this restOperation it is not enough as a key. The call itself returns
    // MOX_SUCCESS; the error travels on the request object.
    auto request = make(fcPort, {{"DeviceID", "20:03:02:0a:0b:00:01:00"}});
    request->restOperation = 16;
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, request.get()), MOX_SUCCESS, "");
    EXPECT_EQ(errorsOf(*request), "object: missing key resource");
}

// The library lookup resolves the WWN at the far end of the link to local port 16. The provider
// must not trust that answer, or a change meant for the neighbour would hit the local port.
TEST_F(FixedPortTest, ANeighboursPortIsNotTheOneOfItsNumber)
{
    const auto farEnd = model(16).neighbourPort;
    ASSERT_EQ(getPortByPWWN(farEnd.data()), 16);
    EXPECT_EQ(ObjectTest::change(fcPort, {{"DeviceID", wwnText(farEnd.data())}, {"RequestedState", "6"}}),
              "object: invalid port number.");
    // The refused change must also have left port 16 as it was.
    EXPECT_EQ(value("0/16", "OperationalStatusStr"), "online");
}

TEST_F(FixedPortTest, BothNamesMeanOnePort)
{
    // 0x0A is 10, so this names port 0/10. Its capital A comes back unchanged, since the reply
    // keeps a key as the client gave it.
    const Value deviceId{"DeviceID", "20:0A:02:0A:0B:00:01:00"};
    EXPECT_EQ(read(fcPort, {deviceId, {"SlotPort", ""}, {"PortNumber", ""}}),
              (Object{deviceId, {"SlotPort", "0/10"}, {"PortNumber", "10"}}));

    // With SlotPort as the key, DeviceID is filled in by the provider and so appears in lower
    // case.
    session.flags = MOX_SESSION_REST;
    const auto port = make(fcPort, {{"SlotPort", "0/10"}});
    property(&session, *port, ZORVANT_SWITCHFCPORT_DEVICEID_ID); // asked for, so without a text
    property(&session, *port, ZORVANT_SWITCHFCPORT_SYSTEMNAME_ID);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, port.get()), MOX_SUCCESS, "");
    EXPECT_VALUES(shown(*port), {"DeviceID", "20:0a:02:0a:0b:00:01:00"}, {"SystemName", "10:00:02:0a:0b:00:01:00"});
}

// An instance from the key enumeration must serve as the input of a GetInstance call once a
// further property is added to it. Index 17 is expected to be port 0/17, so the order of the list
// matters too.
TEST_F(FixedPortTest, KeysCanBeUsedForRequests)
{
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out), MOX_SUCCESS, "");
    const auto ports = owned(out);
    ASSERT_EQ(ports.size(), 64u);
    property(&session, *ports[17], ZORVANT_SWITCHFCPORT_SLOTPORT_ID);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, ports[17].get()), MOX_SUCCESS, "");
    EXPECT_VALUES(shown(*ports[17]), {"SlotPort", "0/17"});
}

// The first call reports the one port with a latency set, and a second call with nothing changed
// in between returns -1. The caller releases the list with free().
TEST_F(FixedPortTest, PortsWhereFramesWaitAreListed)
{
    PortLatencies* latencies = nullptr;
    model(5).part<tarix::PortSettings>().latency = 2;
    EXPECT_EQ(getFPIState(&latencies), 0);
    EXPECT_EQ(latencies->count, 1);
    EXPECT_EQ(latencies->ports[0].port, 5);
    EXPECT_EQ(getFPIState(&latencies), -1);
    free(latencies);
}

// Ports 0 and 1 are given opposite values, so that anything carried over from one row to the next
// shows up: port 1 has no name, no ICL attribute and no failure of its own. The streamed,
// collected and REST listings are all tried.
TEST_F(FixedPortTest, EveryRowShowsItsOwnPort)
{
    model(0).name = "first";
    record(0).attributes = PortRecord::ICL;
    model(1).name.clear();
    record(1).attributes = 0;
    tarix::fail("portGetName", 2); // for the first port; the others must not show it
    session.flags = MOX_SESSION_STREAM;
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out), MOX_SUCCESS, "");
    // A streamed enumeration leaves the output list null; the rows are in the reply, up to the
    // last port 0/63.
    EXPECT_EQ(out, nullptr);
    EXPECT_HOLDS(takeStreamedReply(), "0/63");

    session.flags = MOX_SESSION_STREAM | MOX_SESSION_COLLECT;
    tarix::fail("portGetName", 2);
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out), MOX_SUCCESS, "");
    const auto collected = shown(takeCollected(session));

    // The failure is armed again for this listing. list() runs while the loop's initializer list
    // is built, before the first pass checks anything.
    session.flags = MOX_SESSION_REST;
    tarix::fail("portGetName", 2);
    for (const auto& ports : {collected, list(fcPort)}) {
        ASSERT_EQ(ports.size(), 64u);
        EXPECT_VALUES(ports[0], {"PortTypeStr", "icl-port"},
                      {"error", "PortName: The setting is not in effect yet (warning)"});
        EXPECT_VALUES(ports[1], {"PortTypeStr", "f-port"}, {"PortName", ""}, {"DeviceID", "20:01:02:0a:0b:00:01:00"},
                      {"portDisableReason", "-"});
    }
}

// An EX port needs the router for its type. When the router cannot be reached, the port must stay
// in the list with its keys and an error, and the other 63 must not be lost.
TEST_F(FixedPortTest, APortThatCannotBeReadIsListedByItsKeys)
{
    record(5).kind = PortRecord::EX_PORT;
    const auto selection = make(fcPort, {{"PortTypeStr", ""}});
    session.flags = MOX_SESSION_REST;
    for (const bool isSelected : {false, true}) {
        tarix::fail("isw_get_routes", -5);
        MOX_InstanceList out = nullptr;
        const auto* id = &ZORVANT_SWITCHFCPORT_ID;
        EXPECT_RESULT(isSelected ? MOX_EnumerateSelectedInstances(&session, id, wwn, &out, selection.get())
                                 : MOX_EnumerateInstances(&session, id, wwn, &out),
                      MOX_SUCCESS, "");
        const auto ports = shown(owned(out));
        ASSERT_EQ(ports.size(), 64u);
        // SlotPort was not among the selected properties in the second pass, so there it reads
        // "-".
        EXPECT_VALUES(ports[5], {"DeviceID", "20:05:02:0a:0b:00:01:00"}, {"SlotPort", isSelected ? "-" : "0/5"},
                      {"error", "FC Router daemon is not running"});
    }
}

// With every port moved away, the JSON reply must still hold an empty array under the class's key.
TEST_F(FixedPortTest, ASwitchWithoutPortsHasAnEmptyList)
{
    for (int port = 0; port < 64; ++port)
        tarix::movePort(port, -1);
    EXPECT_HOLDS(json(fcPort, "EnumerateInstances"), "'fibrechannel':[]");
}

TEST_F(FixedPortTest, ASelectedEnumerationShowsNoOtherProperties)
{
    const auto selection = make(fcPort, {{"PortTypeStr", ""}});
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out, selection.get()),
                  MOX_SUCCESS, "");
    const auto ports = shown(owned(out));
    ASSERT_EQ(ports.size(), 64u);
    // The whole object is compared, so one property too many fails the test. The keys come along
    // although only PortTypeStr was selected; SlotPort does not. Port 16 is 0x10, hence 20:10 in
    // the DeviceID.
    EXPECT_EQ(ports[16], (Object{{"SystemCreationClassName", "Zorvant_Switch"},
                                 {"SystemName", "10:00:02:0a:0b:00:01:00"},
                                 {"CreationClassName", "Zorvant_SwitchFCPort"},
                                 {"DeviceID", "20:10:02:0a:0b:00:01:00"},
                                 {"PortTypeStr", "e-port"}}));
}

// The table pins which source wins. Attributes and configuration bits refine or override the kind,
// EX beats E and L beats F. NOT_F_PORT turns an F port into an unknown one unless it is a trunk
// member. Without ACTIVE an F port reads as universal-port, but a dport setting still shows.
TEST_F(FixedPortTest, EachKindOfPortHasItsOwnType)
{
    using Record = PortRecord;
    constexpr uint32_t active = Record::VALID | Record::ACTIVE;
    const struct {
        uint32_t flags;
        uint32_t kind;
        uint32_t attributes;
        PortBits setting;
        const char* type;
    } cases[] = {
        {active, Record::E_PORT, 0, {}, "e-port"},
        {active, Record::E_PORT, Record::VE_PORT, {}, "ve-port"},
        {active, Record::E_PORT, 0x1000, {}, "ve-port"},
        {active, Record::E_PORT, Record::ICL, {}, "icl-port"},
        {active, Record::E_PORT, 0, PortConfig::mirror, "mirror-port"},
        {active, Record::E_PORT, 0, PortConfig::dport, "d-port"},
        {active, Record::E_PORT, 0, PortConfig::analytics, "af-port"},
        {active, Record::F_PORT, 0, {}, "f-port"},
        {active, Record::F_PORT, 0, PortConfig::sim, "sim-port"},
        {active | Record::NOT_F_PORT, Record::F_PORT, 0, {}, "unknown-port"},
        {active | Record::NOT_F_PORT, Record::F_PORT | Record::F_TRUNK_MEMBER, 0, {}, "f-port"},
        {active, Record::EX_PORT | Record::E_PORT, 0, {}, "ex-port"},
        {active, Record::L_PORT | Record::F_PORT, 0, {}, "l-port"},
        {active, Record::G_PORT, 0, {}, "g-port"},
        {active, Record::U_PORT, 0, {}, "universal-port"},
        {active, Record::AE_PORT, 0, {}, "ae-port"},
        {active, Record::ETHERNET, 0, {}, "ethernet-port"},
        {active, 0, 0, {}, "unknown-port"},
        {Record::VALID, Record::F_PORT, 0, {}, "universal-port"},
        {Record::VALID, Record::F_PORT, 0, PortConfig::dport, "d-port"},
        {Record::VALID, Record::ENCRYPTION_RESERVED, 0, {}, "encryption-support-port"},
    };
    for (const auto& [flags, kind, attributes, setting, type] : cases) {
        record(5).flags = flags;
        record(5).kind = kind;
        record(5).attributes = attributes;
        // Cleared for each row, because a bit set by an earlier row in another configuration word
        // would otherwise remain and change the type.
        model(5).configuration = {};
        model(5).configuration[setting.word] = setting.mask;
        EXPECT_EQ(value("0/5", "PortTypeStr"), type) << std::hex << kind;
    }
    model(5).configuration = {};
    record(5).flags = active;
    record(5).kind = PortRecord::E_PORT;
    model(5).loopback = true;
    EXPECT_EQ(value("0/5", "PortType"), "32768");

    // The nport bit alone does not displace loopback. Only once the platform file exists, even
    // empty, does the port read as n-port.
    model(5).configuration[PortConfig::nport.word] = PortConfig::nport.mask;
    EXPECT_EQ(value("0/5", "PortTypeStr"), "loopback-port");
    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    EXPECT_EQ(value("0/5", "PortTypeStr"), "n-port");

    // A port channel is shown to REST clients only.
    tarix::addFcLag("channel1", {"0/5", "0/6"});
    EXPECT_EQ(value("0/5", "PortTypeStr"), "n-port");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("0/5", "PortTypeStr"), "fc-lag-port");
}

// The limit is 128 bytes and never splits a character. In the second case 127 letters leave one
// byte, but the accented letter takes two in UTF-8, so it is dropped whole.
TEST_F(FixedPortTest, NamesAreCutAndEscapedOnce)
{
    const struct {
        std::string name;
        std::string read;
    } cases[] = {
        {std::string(200, 'x'), std::string(128, 'x')},
        {std::string(127, 'x') + "\u00e9t\u00e9", std::string(127, 'x')},
        {"a<b & c", "a<b & c"},
    };
    for (const auto& [name, read] : cases) {
        model(5).name = name;
        EXPECT_EQ(value("0/5", "PortName"), read);
    }
    // Port 5 still has the name of the last row. XML must escape it exactly once, and JSON must
    // show it with no XML escapes.
    const std::string xml = R"(<Request opcode="GetInstance" objectCount="1">
        <Class name="Zorvant_SwitchFCPort" majorVersion="1" minorVersion="3" propertyCount="2">
        <Property name="SlotPort" type="string"><Value>0/5</Value></Property>
        <Property name="PortName" type="string"><Value/></Property></Class></Request>)";
    EXPECT_HOLDS(send(xml), "<Value>a&lt;b &amp; c</Value>");
    EXPECT_HOLDS(json(fcPort, "GetInstance", "'name': '0/5', 'user-friendly-name': ''"),
                 "'user-friendly-name':'a<b & c'");

    session.flags = MOX_SESSION_REST;
    tarix::fail("portGetName", -1);
    EXPECT_VALUES(read(fcPort, {{"SlotPort", "0/5"}, {"PortName", ""}}), {"PortName", ""},
                  {"error", "PortName: The port does not exist"});
}

// States 1, 2, 4 and 8 have numbers of their own. 3 is none of these, so status and enabled state
// fall back to 0 while the physical state is 5.
TEST_F(FixedPortTest, EachStateOfAPortHasItsOwnNumbers)
{
    const struct {
        uint8_t state;
        const char* status;
        const char* enabledState;
        const char* physicalState;
    } cases[] = {{1, "2", "2", "7"}, {2, "3", "6", "5"}, {4, "6", "7", "5"}, {8, "5", "20", "8"}, {3, "0", "0", "5"}};
    for (const auto& [state, status, enabledState, physicalState] : cases) {
        record(5).state = state;
        EXPECT_EQ(value("0/5", "OperationalStatus"), status);
        EXPECT_EQ(value("0/5", "EnabledState"), enabledState);
        EXPECT_EQ(value("0/5", "PhysicalState"), physicalState);
    }
    // The checks below expect port 5 to be online again.
    record(5).state = PortRecord::ONLINE;

    EXPECT_EQ(value("0/28", "RequestedState"), "5");
    EXPECT_EQ(value("0/5", "PhysicalStateString"), "Online");
    EXPECT_EQ(value("0/24", "PhysicalStateString"), "No_Light");
    // Port 17 reports 16 as its master; port 5 gives 65535 in place of a port number.
    EXPECT_EQ(value("0/17", "TrunkMaster"), "16");
    EXPECT_EQ(value("0/5", "TrunkMaster"), "65535");
    tarix::fail("fportGetTMaster", -3);
    EXPECT_EQ(value("0/17", "TrunkMaster"), "TrunkMaster: portGetTMaster failed");
    // The same disabled port 28 that read 5 above reads 6 for a REST client, and the physical
    // state is written in lower case.
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("0/28", "RequestedState"), "6");
    EXPECT_EQ(value("0/5", "RequestedState"), "2");
    EXPECT_EQ(value("0/24", "PhysicalStateString"), "no_light");
}

TEST_F(FixedPortTest, ExPortsAreReadWithTheirRouter)
{
    record(5).kind = PortRecord::EX_PORT;
    EXPECT_EQ(value("0/5", "PortTypeStr"), "ex-port");
    const Values type{{"SlotPort", "0/5"}, {"PortTypeStr", ""}};
    const struct {
        const char* call;
        int code;
        const char* error;
    } cases[] = {
        {"isw_get_routes", -5, "FC Router daemon is not running"},
        {"isw_get_routes", -7, "Error retrieving routers information"},
    };
    for (const auto& [call, code, error] : cases) {
        tarix::fail(call, code);
        EXPECT_VALUES(read(fcPort, type), {"PortTypeStr", ""}, {"error", error});
    }
    // Here the routes can be read and only the port's own router configuration fails, so the type
    // is still known and the error is added beside it.
    tarix::fail("isw_get_ex_cfg", -7);
    EXPECT_VALUES(read(fcPort, type), {"PortTypeStr", "ex-port"}, {"error", "object: FC router error -7"});

    tarix::fail("isw_get_routes", -5);
    EXPECT_EQ(value("0/6", "PortTypeStr"), "f-port"); // needs no router
}

// A refused plan stops the read, so PortTypeStr stays empty; an empty plan is no plan and is
// accepted.
TEST_F(FixedPortTest, PlansForBuffersHaveToBePossible)
{
    const auto plan = [&](const char* buffers) {
        return read(fcPort, {{"SlotPort", "0/5"}, {"portBuffers", buffers}, {"PortTypeStr", ""}});
    };
    const Value refused{"error", "portBuffers: These settings cannot be given together"};
    EXPECT_VALUES(plan("portBufDistance=100000"), {"PortTypeStr", ""}, refused);
    // 4294967304 is 2^32 + 8. Cut to 32 bits it would become 8, a speed the next plan shows to be
    // accepted, so the number has to be checked at its full width.
    EXPECT_VALUES(plan("portBufDistance=100|portBufSpeed=4294967304"), refused);
    const char possible[] = "portBufDistance=100|portBufSpeed=8";
    EXPECT_VALUES(plan(possible), {"PortTypeStr", "f-port"}, {"portBuffers", possible});
    EXPECT_VALUES(plan(""), {"PortTypeStr", "f-port"});
}

// On this chassis model the mark on port 40 closes ports 44 to 47, though none of those four
// carries it. Ports 43 and 48 check both edges of the range, and a session that is not REST still
// reads port 44.
TEST_F(FixedPortTest, EncryptionKeepsItsPortsFromRestClients)
{
    tarix::model().chassis.model = 162;
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("0/44", "PortTypeStr"), "universal-port");
    record(40).kind |= PortRecord::ENCRYPTION_RESERVED;
    EXPECT_EQ(value("0/44", "PortTypeStr"),
              "object: This request is not allowed on ports 44-47 reserved for Encryption Support");
    EXPECT_EQ(value("0/43", "PortTypeStr"), "universal-port");
    EXPECT_EQ(value("0/48", "PortTypeStr"), "universal-port");
    session.flags = 0;
    EXPECT_EQ(value("0/44", "PortTypeStr"), "universal-port");
}

TEST_F(ChassisPortTest, PortsOutsideTheLogicalSwitchAreNotShown)
{
    EXPECT_EQ(value("1/3", "PortTypeStr"), "universal-port");
    EXPECT_EQ(value("2/3", "PortTypeStr"), "object: invalid port number.");
    // A hidden port gives the same error as one that does not exist in the switch.
    record(3).attributes = PortRecord::HIDDEN;
    EXPECT_EQ(value("1/3", "PortTypeStr"), "object: invalid port number.");
}

} // namespace
