// The name server, nodes, virtual ports, and host bus adapters.
#include "platform/big_endian.h"
#include "platform/ports/ports.h"
#include "platform/system/paths.h"
#include "providers/fabric/fabric.h"
#include "tarix/standin/fabric/hba_agents.h"
#include "tests/documents.h"
#include "tests/providers/fabric/views/fabric_test.h"

namespace mox::test {
namespace {

// Checks the objects that show the devices of a fabric: name server entries, nodes, virtual ports,
// adapter counters and FDMI data. A test changes the simulated switch through fabric() or
// tarix::model(), or arms an error with tarix::fail, then asks and compares rows or error texts.
// An armed failure waits until the named call is made, so the order of arming and asking matters.
// A list that cannot be built comes back as one row with the error text, so errors are compared
// the same way as values.
TEST_F(FabricTest, NameServerShowsWhoIsLoggedIn)
{
    const auto entry = [&](const char* portId) { return read("NsInfo", {{"pid", portId}}); };
    EXPECT_VALUES(entry("0x010000"), {"PERM_PORT_NAME", array0}, {"NODE_SYMBOLIC_NAME", "array 0 controller"},
                  {"DEV_TYPE", "Physical Target"}, {"portNumber", "0"}, {"FC4_FEAT", "FCP-Target"}, {"SCR", "None"},
                  {"PORT_TYPE", "n-port"}, {"AG_CONNECT", "No"}, {"LSAN", "No"}, {"PROTOCOL_SPEED", "32-gfc"});
    // The assignment replaces all earlier flags. AG_CONNECT turns to Yes, SCR and LSAN become
    // unknown, and the speed changes from 32-gfc to 32-ge. The next read also has a capital 0X,
    // which is accepted.
    fabric().devices[0].flags = nsEntryInternal::LSAN | nsEntryInternal::THROUGH_GATEWAY | nsEntryInternal::FCOE;
    EXPECT_VALUES(entry("0X010000"), {"SCR", "Unknown"}, {"PORT_TYPE", "n-port"}, {"AG_CONNECT", "Yes"},
                  {"LSAN", "unknown"}, {"PROTOCOL_SPEED", "32-ge"});
    // A virtual port on port 7: the middle byte of 0x010702 is the port number. Its permanent name
    // begins with 10:00, unlike the 10:01 of the virtual port in the node test.
    EXPECT_VALUES(entry("0x010702"), {"PERM_PORT_NAME", "10:00:02:0a:0b:01:00:07"}, {"NODE_SYMBOLIC_NAME", ""},
                  {"DEV_TYPE", "NPIV Initiator"}, {"portNumber", "7"});
    for (const char* bad : {"0x019900", "010000", "0x01000", "0x01000g"})
        EXPECT_EQ(entry(bad)["error"], "invalid port-identifier property") << bad;

    // Taken first because the expected loss is relative: port 7 going offline and switch 2
    // becoming unreachable together cost four rows.
    const auto count = list("NsInfo").size();
    tarix::model().records.ports[7].state = PortRecord::OFFLINE;
    fabric().switches.at(2).reachable = false;
    EXPECT_EQ(list("NsInfo").size(), count - 4);
    tarix::fail("nsGetAllEntriesInternal", -3);
    EXPECT_EQ(columns(list("NsInfo"), "pid"), Texts{"ns error"});
}

TEST_F(FabricTest, StreamedRowsKeepNothingOfEachOther)
{
    // A value left over from the row before would raise one of the counts below, for example if a
    // host that follows a storage array in the stream kept its vsa-storage-array-name.
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_STREAM;
    const auto count = [&](const char* name, const std::string& text) {
        const auto document = requestFor(classByName(name)->entry, Form::Json, "EnumerateInstances");
        const auto reply = answerTo(session, wwn, document).reply;
        int found = 0;
        for (size_t place = 0; (place = reply.find(text, place)) != reply.npos; ++place)
            ++found;
        return found;
    };
    EXPECT_EQ(count("Zorvant_NsInfo", "\"n-port\""), 12);
    EXPECT_EQ(count("Zorvant_FdmiPort", "\"vsa-storage-array-name\""), 5); // only ports of storage arrays
}

TEST_F(FabricTest, AQueryFindsTheDeviceOfOneIdOrName)
{
    const auto found = [&](const Values& query) { return columns(list("NsInfo", query), "pid"); };
    // A well-formed key that matches nothing gives no rows, while a malformed one gives a row with
    // an error: 0x029900 is merely unused, 020400 lacks its prefix, and the last node name is one
    // digit short.
    const std::pair<Value, Texts> cases[] = {
        {{"port-id", "0x020400"}, {"0x020400"}},
        {{"port-id", "0x029900"}, {}},
        {{"port-id", "020400"}, {"Invalid port-id property"}},
        {{"port-name", host1}, {"0x010100"}},
        {{"port-name", stranger}, {}},
        {{"port-name", "10:00"}, {"Invalid port-name property"}},
        {{"node-name", "20:00:02:0a:0b:01:00:02"}, {"0x010200"}},
        {{"node-name", "20:00:02:0a:0b:01:00:2"}, {"Invalid node-name property"}},
    };
    for (const auto& [query, rows] : cases)
        EXPECT_EQ(found({query}), rows) << query.first << '=' << query.second;
    tarix::fail("nsGetEntryInternalByPWWN", -1); // so it says that there is none
    EXPECT_EQ(found({{"port-name", host1}}), Texts{});
    tarix::fail("nsGetEntryInternalByPid", -3);
    EXPECT_EQ(found({cases[0].first}), Texts{"ns error"});
    EXPECT_EQ(found({{"0x020400", "0x020400"}}), Texts{"0xff150c"});
    EXPECT_EQ(found({cases[0].first, cases[0].first}), Texts{"Multi-parameter queries not supported"});
}

TEST_F(ChassisFabricTest, WrappersListEachFabric)
{
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_ALL_FABRICS;
    session.fabricIds[0] = 128;
    session.fabricIds[1] = 10;
    const auto read = [&](const char* name) {
        return send(requestFor(classByName(name)->entry, Form::Json, "EnumerateInstances"));
    };
    const auto devices = read("Zorvant_VFAllNsInfo");
    const auto switches = read("Zorvant_VFAllFabricView");
    for (const char* portId : {"0x010100", "0x0b1100"})
        EXPECT_HOLDS(devices, portId);
    for (const char* name : {"edge2", "production"})
        EXPECT_HOLDS(switches, name);
}

TEST_F(FabricTest, ANodeShowsItsOwnAddressAndDevice)
{
    const auto node = [&](const char* name) { return read("Node", {{"portWwn", name}}); };
    EXPECT_VALUES(node(array0), {"pid", "010000"}, {"domain", "1"}, {"destinationType", "Target"},
                  {"physical", "Physical"}, {"tag", "N/A"}, {"fc4Type", "FCP"}, {"LunIdList", "unknown"});
    EXPECT_VALUES(node("10:01:02:0a:0b:01:00:07"), {"pid", "010701"}, {"domain", "1"}, {"destinationType", "Initiator"},
                  {"physical", "Physical"}, {"tag", "NPIV"}, {"fc4Type", "FCP"}, {"LunIdList", "unknown"});
    EXPECT_EQ(node(zero)["error"], "Failed to parse port wwn");
    EXPECT_EQ(node(stranger)["error"], "Failed to extract Id from port wwn");

    MOX_InstanceList selected = nullptr;
    // One failed lookup does not end the enumeration; rows still follow. The template names pid
    // alone: the key portWwn is filled as well, while cos, which was not asked for, shows as a
    // dash.
    tarix::fail("nsWwnToId", -1);
    const auto wanted = make("Node", {{"pid", ""}});
    MOX_EnumerateSelectedInstances(&session, &wanted->classId, wwn, &selected, wanted.get());
    EXPECT_EQ(columns(shown(owned(selected)), "portWwn pid cos").at(0), host1 + std::string(" 010100 -"));

    const auto device = [&](const char* name) {
        return columns(follow("Node", {{"portWwn", name}}, "ConnectedDevice"),
                       "SupportedFC4Types Speed SupportedMaximumTransmissionUnit");
    };
    EXPECT_EQ(device(host1), Texts{"FCP 64 2112"});
    EXPECT_EQ(device(stranger), Texts{});
    tarix::fail("fdmix_getOnePort", -2, 1000);
    EXPECT_EQ(device(host1), Texts{"FDMI Operation failed."});
}

TEST_F(FabricTest, APortShowsWhatIsConnectedToIt)
{
    const auto connectedTo = [&](const Wwn& port) {
        const auto asked = make("Node");
        MOX_InstanceList list = nullptr;
        // The call succeeds even for an offline port or a failed lookup. What went wrong is put on
        // the asked object, so nodes and an error text can come from the same call.
        EXPECT_EQ(mox_GetConnectedNode(&session, wwn, asked.get(), port.data(), &list).code, 0);
        auto rows = columns(shown(owned(list)), "pid domain ipaddress nodeSymbolicName");
        if (*asked->operationError->platform.desc) // also one without a code
            rows.push_back(asked->operationError->platform.desc);
        return rows;
    };
    const auto connected = [&](int port) { return connectedTo(portWwn(port)); };
    EXPECT_EQ(connectedTo(tarix::model().ports.at(16).neighbourPort), Texts{"Port is offline"});
    EXPECT_EQ(connected(16), Texts{"- 2 203.0.113.2 edge2"});
    EXPECT_EQ(connected(30), Texts{"Port is offline"});
    tarix::fail("nsIdToWwn", -1);
    EXPECT_EQ(connected(7), (Texts{"010701 1 0.0.0.0 ", "010702 1 0.0.0.0 ", "No connected device found"}));
    fabric().switches.erase(2);
    EXPECT_TRUE(connected(16).at(0).ends_with(" 0.0.0.0 unresolved"));
}

TEST_F(ChassisFabricTest, VirtualPortsLeadToTheirEntities)
{
    EXPECT_EQ(columns(list("VirtualSwitchFCPort"), "portWwn slotNumber"), Texts{"2f:f0:02:0a:0b:00:01:00 3"});
    const auto behind = [&](const char* port) {
        return columns(follow("VirtualSwitchFCPort", {{"portWwn", port}}, "ConnectedNode"), "destinationType tag");
    };
    EXPECT_EQ(behind("2f:f0:02:0a:0b:00:01:00"), (Texts{"Initiator Virtual", "Target Virtual"}));
    EXPECT_EQ(behind("20:00:02:0a:0b:00:01:00"), Texts{"No such virtual port present"});
}

TEST_F(FabricTest, CountersComeFromAdaptersThatAnswer)
{
    const auto rows = columns(list("HBAFCPortStats"), "PortName TxFrames");
    ASSERT_EQ(rows.size(), 5u); // only hosts have counters
    EXPECT_EQ(rows[0], host1 + std::string(" 90001"));
    tarix::fail("fdmix_getNextNHba", -9);
    EXPECT_EQ(columns(list("HBAFCPortStats"), "PortName"), Texts{"0xff1003 could not get the list of HBAs"});

    const auto counters = [&](const char* hba) {
        return read("HBAFCPortStats", {{"HBAName", hba}, {"PortName", host1}});
    };
    EXPECT_EQ(counters(array0)["error"], "object: could not get hba stats");
    EXPECT_EQ(counters("x")["error"], "object: invalid HBANAME property");
    // A reply with a longer preamble, counters that are not shown, a short one, and fewer counters than it announces.
    tarix::model().part<tarix::HbaAgents>().answer = [](const CtUnit&) {
        RecordWriter reply;
        // The number of counters stands 88 bytes after the first 16, at offset 104. It announces
        // 1000 but six follow, so reading has to stop at the end of the data, not at the count.
        reply.at(6).u8(0x20).at(8).u16(0x8002).at(16 + 88).u32(1000);
        // Each of these counters has its own type as its value, so InvalidCRCCount 21 and RxPBSY
        // 25 show which record they came from. The length of 8 covers the value alone, unlike the
        // lengths in the FDMI dumps below, which include the header.
        for (const int type : {21, 22, 25, 900})
            reply.u16(type).u16(8).u64(type);
        // A counter of four bytes is accepted and read as 5 seconds. The last one claims 8 bytes
        // with 4 left; TxFrames reads 0, since no complete record gives it.
        reply.u16(1).u16(4).u32(5);
        return reply.u16(6).u16(8).u32(7).str();
    };
    EXPECT_VALUES(counters(host1), {"SecondsSinceLastReset", "5"}, {"InvalidCRCCount", "21"}, {"RxPBSY", "25"},
                  {"TxFrames", "0"});
}

std::string word(uint32_t value)
{
    return RecordWriter().u32(value).str();
}

TEST_F(FabricTest, RegisteredAttributesAreDecoded)
{
    const auto port = [&](const char* name) { return read("FdmiPort", {{"PortWwn", name}}); };
    EXPECT_VALUES(port(array0), {"DomainID", "1"},
                  {"SupportedProtocolSpeeds", entries("supported-protocol-speed", {"8-gfc", "16-gfc", "32-gfc"})},
                  {"CurrentProtocolSpeed", "32-gfc"}, {"PortID", "0x010000"}, {"HostName", "array 0"}, {"VsaGUID", "-"},
                  {"VsaStorageArrayNodes", entries("nodes", {"left", "right"})});
    auto& attributes = fabric().hbas[0].ports[0].attributes.emplace();
    // Replaces everything the port had registered. 0xa is 2 + 8, which gives 2-gfc and 4-gfc. A
    // current speed of zero shows as empty text, not as the dash of a missing one. The single byte
    // under 0x0103 is too short to give a PortID, and characters that cannot be printed become
    // dots, so HostName is "a..".
    attributes = {{0xf10d, "early"}, {0x0002, word(0xa)}, {0x0003, word(0)},
                  {0x0103, "\1"},    {0x0006, "a\n\xff"}, {0xf101, "\x01\xab"}};
    EXPECT_VALUES(port(array0), {"DomainID", "1"},
                  {"SupportedProtocolSpeeds", entries("supported-protocol-speed", {"2-gfc", "4-gfc"})},
                  {"CurrentProtocolSpeed", ""}, {"PortID", "-"}, {"HostName", "a.."}, {"VsaGUID", "0x01ab"},
                  {"VsaStorageArrayNodes", "-"});
    // 0xf10c holds the number of nodes and comes before the names in 0xf10d. With 3, the fourth
    // name d is dropped; in the set above the names came without a number and no nodes were shown.
    // DomainID stays 1, so it does not come from the attributes.
    attributes = {{0xf10c, word(3)}, {0xf10d, "a b c d"}};
    EXPECT_VALUES(port(array0), {"DomainID", "1"}, {"SupportedProtocolSpeeds", "-"}, {"CurrentProtocolSpeed", "-"},
                  {"PortID", "-"}, {"HostName", "-"}, {"VsaGUID", "-"},
                  {"VsaStorageArrayNodes", entries("nodes", {"a", "b", "c"})});
    EXPECT_EQ(port("00:00:02:0a:0b:01:00:00")["error"], "Invalid WWN");
    EXPECT_EQ(port(stranger)["error"], "No such entry in the FDMI database");
    tarix::fail("fdmix_getPortAttributes", -9);
    EXPECT_EQ(port(array0)["error"], "FDMI server does not answer, rc -9");

    fabric().hbas[0].attributes = {{0x0012, "?"}, {0x000d, word(0xab)}, {0x0011, "\1"}};
    const auto hbas = list("FdmiHBAInfo");
    EXPECT_VALUES(hbas.at(0), {"HbaPortList", std::string("wwn=") + array0}, {"Manufacturer", "-"},
                  {"VendorInfo", "0x000000ab"}, {"BiosStateV2", "1"});
    EXPECT_VALUES(hbas.at(1), {"HbaPortList", std::string("wwn=") + host1}, {"Manufacturer", "Zorvant"},
                  {"VendorInfo", "-"}, {"BiosStateV2", "0"});
}

TEST_F(FabricTest, DamagedDumpsAreRefusedAndRemoved)
{
    // Lays out a dump with one adapter. The fields before the block take 4 + 4 + 8 + 2 + 2 = 20
    // bytes, which the outer length includes; the inner length adds 4 for the type and itself.
    // Count and type can be set wrong on purpose.
    const auto dumpOf = [](const RecordWriter& block, int count = 1, uint16_t type = 0xafff) {
        return RecordWriter()
            .i32(count)
            .u32(20 + block.size())
            .u64(1)
            .u16(type)
            .u16(4 + block.size())
            .record(block)
            .str();
    };
    const auto read = [&](const std::string& dump) {
        fabric().fdmiDump = dump;
        return columns(list("FdmiHBAInfo"), "ModelNumber");
    };
    const auto head = [](int32_t ports) { return RecordWriter().u64(1).u32(1).i32(ports); };
    // One attribute of type 4, whose length of 8 includes its own four-byte header. The block has
    // 16 + 4 + 8 = 28 bytes, so the whole dump has 48.
    const auto block = head(0).u32(1).u16(4).u16(8).bytes("ZH-1");
    const auto whole = dumpOf(block);
    const Texts truncated{"FDMI data are truncated"};
    EXPECT_EQ(read(whole), Texts{"ZH-1"});
    EXPECT_EQ(read(word(0)), Texts{});
    for (size_t size = 0; size < whole.size(); ++size)
        EXPECT_EQ(read(whole.substr(0, size)), truncated) << size;
    // Sizes that contradict the data: two adapters announced and one given, far more ports than
    // bytes, nine attributes and none there, an attribute length of 3 that is below its own
    // header, one of 9 with 4 value bytes left, and a block length of 3. The 18 bytes kept in the
    // last case end just after the type.
    for (const auto& dump : {dumpOf(block, 2), dumpOf(head(INT32_MAX).u64(2).u32(0)), dumpOf(head(0).u32(9)),
                             dumpOf(head(0).u32(1).u16(4).u16(3)), dumpOf(head(0).u32(1).u16(4).u16(9).u32(0)),
                             whole.substr(0, 18) + std::string("\0\3", 2)})
        EXPECT_EQ(read(dump), truncated);
    EXPECT_EQ(read(dumpOf(block, 1, 0xbfff)), Texts{"FDMI data are invalid"});
    for (const auto& file : std::filesystem::directory_iterator(path("/tmp")))
        EXPECT_FALSE(file.path().filename().string().starts_with("fdmi")) << file.path();
}

TEST_F(FabricTest, AdaptersAreCachedUntilTheFabricChanges)
{
    ASSERT_EQ(mox_initCache(), 0);
    session.flags = MOX_SESSION_JSON;
    const auto document = requestFor(classByName("Zorvant_FdmiPort")->entry, Form::RestXml, "EnumerateInstances");
    const auto first = send(document);
    ASSERT_PRED_FORMAT2(::testing::IsSubstring, host1, first);
    // The next request does not use this failure up: its equal reply shows that the adapters were
    // not asked again. The failure is still waiting when the cached data are given up below.
    tarix::fail("fdmix_getBulkFdmiInfo", -1);
    EXPECT_EQ(send(document), first);

    // A cached reply does not replace the check of rights, so a sender with an unknown role gets
    // nothing of it.
    MOX_AuthInfo guest = senderWith(role::unknown);
    const auto refused = replyTo(session, wwn, document, &guest);
    EXPECT_EQ(refused.result.code, MOX_NOT_AUTHORIZED);
    EXPECT_LACKS(refused.reply, host1);

    // Port 1 carries host1. Taking it offline changes the fabric, so the next request asks again
    // and meets the waiting failure. The one after it gets fresh data, which shows that the error
    // was not cached.
    tarix::model().records.ports[1].state = PortRecord::OFFLINE;
    EXPECT_HOLDS(send(document), "does not answer") << "not cached any more, so the failure shows";
    const auto after = send(document);
    EXPECT_LACKS(after, host1);
    EXPECT_HOLDS(after, array0);
}

} // namespace
} // namespace mox::test
