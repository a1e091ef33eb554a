// The name server, nodes, virtual ports, and host bus adapters.
#include <mox/classes/fabric_devices.h>
#include <mox/classes/fabric_fdmi.h>

#include "platform/big_endian.h"
#include "platform/ports/ports.h"
#include "platform/system/paths.h"
#include "providers/fabric/fabric.h"
#include "tarix/standin/fabric/hba_agents.h"
#include "tests/providers/fabric/views/fabric_test.h"

namespace mox::test {
namespace {

TEST_F(FabricTest, NameServerShowsWhoIsLoggedIn)
{
    const auto entry = [&](const char* portId) {
        return get(with(ZORVANT_NSINFO_ID, {{"pid", portId}}),
                   {"PERM_PORT_NAME", "NODE_SYMBOLIC_NAME", "DEV_TYPE", "portNumber", "FC4_FEAT", "SCR", "PORT_TYPE",
                    "AG_CONNECT", "LSAN", "PROTOCOL_SPEED"});
    };
    EXPECT_EQ(entry("0x010000"),
              "10:00:02:0a:0b:01:00:00|array 0 controller|Physical Target|0|FCP-Target|None|n-port|No|No|32-gfc");
    fabric().devices[0].flags = nsEntryInternal::LSAN | nsEntryInternal::THROUGH_GATEWAY | nsEntryInternal::FCOE;
    EXPECT_TRUE(entry("0X010000").ends_with("|Unknown|n-port|Yes|unknown|32-ge"));
    EXPECT_TRUE(entry("0x010702").starts_with("10:00:02:0a:0b:01:00:07||NPIV Initiator|7|"));
    for (const char* bad : {"0x019900", "010000", "0x01000", "0x01000g"})
        EXPECT_EQ(entry(bad), "invalid port-identifier property") << bad;

    const auto count = all(ZORVANT_NSINFO_ID, {"pid"}).size();
    tarix::model().records.ports[7].state = PortRecord::OFFLINE;
    fabric().switches.at(2).reachable = false;
    EXPECT_EQ(all(ZORVANT_NSINFO_ID, {"pid"}).size(), count - 4);
    tarix::fail("nsGetAllEntriesInternal", -3);
    EXPECT_EQ(all(ZORVANT_NSINFO_ID, {"pid"}), Texts{"ns error"});
}

TEST_F(FabricTest, StreamedRowsKeepNothingOfEachOther)
{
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

TEST_F(FabricTest, NameServerQueries)
{
    struct Case {
        std::string name, value;
        Texts rows;
    } cases[] = {
        {"port-id", "0x020400", {"0x020400"}},
        {"port-id", "0x029900", {}},
        {"port-id", "020400", {"Invalid port-id property"}},
        {"port-name", host1, {"0x010100"}},
        {"port-name", stranger, {}},
        {"port-name", "10:00", {"Invalid port-name property"}},
        {"node-name", "20:00:02:0a:0b:01:00:02", {"0x010200"}},
        {"node-name", "20:00:02:0a:0b:01:00:2", {"Invalid node-name property"}},
    };
    MOX_QueryParameter queries[2]{};
    session.queries = queries;
    session.queryCount = 1;
    for (auto& [name, value, rows] : cases) {
        queries[0] = {name.data(), value.data()};
        EXPECT_EQ(all(ZORVANT_NSINFO_ID, {"pid"}), rows) << name << '=' << value;
    }
    queries[0] = {cases[0].name.data(), cases[0].value.data()};
    tarix::fail("nsGetEntryInternalByPid", -3);
    EXPECT_EQ(all(ZORVANT_NSINFO_ID, {"pid"}), Texts{"ns error"});
    queries[0].name = cases[0].value.data();
    MOX_InstanceList list = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_NSINFO_ID, wwn, &list), 0xff150c, "");
    session.queryCount = 2;
    EXPECT_EQ(all(ZORVANT_NSINFO_ID, {"pid"}), Texts{"Multi-parameter queries not supported"});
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
        EXPECT_NE(devices.find(portId), devices.npos) << devices;
    for (const char* name : {"edge2", "production"})
        EXPECT_NE(switches.find(name), switches.npos) << switches;
}

TEST_F(FabricTest, NodesAndTheirDevices)
{
    const auto node = [&](const char* name) { return with(ZORVANT_NODE_ID, {{"portWwn", name}}); };
    const auto read = [&](const char* name) {
        return get(node(name), {"pid", "domain", "destinationType", "physical", "tag", "fc4Type", "LunIdList"});
    };
    EXPECT_EQ(read(array0), "010000|1|Target|Physical|N/A|FCP|unknown");
    EXPECT_EQ(read("10:01:02:0a:0b:01:00:07"), "010701|1|Initiator|Physical|NPIV|FCP|unknown");
    EXPECT_EQ(read(zero), "Failed to parse port wwn");
    EXPECT_EQ(read(stranger), "Failed to extract Id from port wwn");

    MOX_InstanceList list = nullptr;
    tarix::fail("nsWwnToId", -1);
    MOX_EnumerateSelectedInstances(&session, &ZORVANT_NODE_ID, wwn, &list, with(ZORVANT_NODE_ID, {{"pid", ""}}).get());
    EXPECT_EQ(rowsOf(list, {"portWwn", "pid", "cos"}).at(0), host1 + std::string("|010100|-"));
    freeList(list);

    const auto device = [&](const char* name) {
        return associated(node(name), "ConnectedDevice",
                          {"SupportedFC4Types", "Speed", "SupportedMaximumTransmissionUnit"});
    };
    EXPECT_EQ(device(host1), Texts{"FCP|64|2112"});
    EXPECT_EQ(device(stranger), Texts{});
    tarix::fail("fdmix_getOnePort", -2, 1000);
    EXPECT_EQ(device(host1), Texts{"FDMI Operation failed."});
}

TEST_F(FabricTest, WhatIsConnectedToAPort)
{
    const auto connectedTo = [&](const Wwn& port) {
        const auto portObject = object(ZORVANT_NODE_ID);
        MOX_InstanceList list = nullptr;
        EXPECT_EQ(mox_GetConnectedNode(&session, wwn, portObject.get(), port.data(), &list).code, 0);
        auto rows = rowsOf(list, {"pid", "domain", "ipaddress", "nodeSymbolicName"});
        freeList(list);
        if (*portObject->operationError->platform.desc)
            rows.push_back(portObject->operationError->platform.desc);
        return rows;
    };
    const auto connected = [&](int port) { return connectedTo(portWwn(port)); };
    EXPECT_EQ(connectedTo(tarix::model().ports.at(16).neighbourPort), Texts{"Port is offline"});
    EXPECT_EQ(connected(16), Texts{"-|2|203.0.113.2|edge2"});
    EXPECT_EQ(connected(30), Texts{"Port is offline"});
    tarix::fail("nsIdToWwn", -1);
    EXPECT_EQ(connected(7), (Texts{"010701|1|0.0.0.0|", "010702|1|0.0.0.0|", "No connected device found"}));
    fabric().switches.erase(2);
    EXPECT_TRUE(connected(16).at(0).ends_with("|0.0.0.0|unresolved"));
}

TEST_F(ChassisFabricTest, VirtualPortsLeadToTheirEntities)
{
    EXPECT_EQ(all(ZORVANT_VIRTUALSWITCHFCPORT_ID, {"portWwn", "slotNumber"}), Texts{"2f:f0:02:0a:0b:00:01:00|3"});
    const auto behind = [&](const char* port) {
        return associated(with(ZORVANT_VIRTUALSWITCHFCPORT_ID, {{"portWwn", port}}), "ConnectedNode",
                          {"destinationType", "tag"});
    };
    EXPECT_EQ(behind("2f:f0:02:0a:0b:00:01:00"), (Texts{"Initiator|Virtual", "Target|Virtual"}));
    EXPECT_EQ(behind("20:00:02:0a:0b:00:01:00"), Texts{"No such virtual port present"});
}

TEST_F(FabricTest, CountersComeFromAdaptersThatAnswer)
{
    const auto rows = all(ZORVANT_HBAFCPORTSTATS_ID, {"PortName", "TxFrames"});
    ASSERT_EQ(rows.size(), 5u); // only hosts have counters
    EXPECT_EQ(rows[0], host1 + std::string("|90001"));
    tarix::fail("fdmix_getNextNHba", -9);
    EXPECT_EQ(all(ZORVANT_HBAFCPORTSTATS_ID, {"PortName"}), Texts{"could not get the list of HBAs"});

    const auto read = [&](const char* hba) {
        return get(with(ZORVANT_HBAFCPORTSTATS_ID, {{"HBAName", hba}, {"PortName", host1}}),
                   {"SecondsSinceLastReset", "InvalidCRCCount", "RxPBSY", "TxFrames"});
    };
    EXPECT_EQ(read(array0), "could not get hba stats");
    EXPECT_EQ(read("x"), "invalid HBANAME property");
    // A reply with a longer preamble, counters that are not shown, a short one, and fewer counters than it announces.
    tarix::model().part<tarix::HbaAgents>().answer = [](const CtUnit&) {
        RecordWriter reply;
        reply.at(6).u8(0x20).at(8).u16(0x8002).at(16 + 88).u32(1000);
        for (const int type : {21, 22, 25, 900})
            reply.u16(type).u16(8).u64(type);
        reply.u16(1).u16(4).u32(5);
        return reply.u16(6).u16(8).u32(7).str();
    };
    EXPECT_EQ(read(host1), "5|21|25|0");
}

std::string word(uint32_t value)
{
    return RecordWriter().u32(value).str();
}

TEST_F(FabricTest, RegisteredAttributesAreDecoded)
{
    const auto port = [&](const char* name) {
        return get(with(ZORVANT_FDMIPORT_ID, {{"PortWwn", name}}),
                   {"DomainID", "SupportedProtocolSpeeds", "CurrentProtocolSpeed", "PortID", "HostName", "VsaGUID",
                    "VsaStorageArrayNodes"});
    };
    EXPECT_EQ(port(array0), "1|8-gfc 16-gfc 32-gfc|32-gfc|0x010000|array 0|-|left right");
    auto& attributes = fabric().hbas[0].ports[0].attributes.emplace();
    attributes = {{0xf10d, "early"}, {0x0002, word(0xa)}, {0x0003, word(0)},
                  {0x0103, "\1"},    {0x0006, "a\n\xff"}, {0xf101, "\x01\xab"}};
    EXPECT_EQ(port(array0), "1|2-gfc 4-gfc||-|a..|0x01ab|-");
    attributes = {{0xf10c, word(3)}, {0xf10d, "a b c d"}};
    EXPECT_EQ(port(array0), "1|-|-|-|-|-|a b c");
    EXPECT_EQ(port("00:00:02:0a:0b:01:00:00"), "Invalid WWN");
    EXPECT_EQ(port(stranger), "No such entry in the FDMI database");
    tarix::fail("fdmix_getPortAttributes", -9);
    EXPECT_EQ(port(array0), "FDMI server does not answer, rc -9");

    fabric().hbas[0].attributes = {{0x0012, "?"}, {0x000d, word(0xab)}, {0x0011, "\1"}};
    const auto hbas = all(ZORVANT_FDMIHBAINFO_ID, {"HbaPortList", "Manufacturer", "VendorInfo", "BiosStateV2"});
    EXPECT_EQ(hbas.at(0), array0 + std::string("|-|0x000000ab|1"));
    EXPECT_EQ(hbas.at(1), host1 + std::string("|Zorvant|-|0"));
}

TEST_F(FabricTest, DamagedDumpsAreRefusedAndRemoved)
{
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
        return all(ZORVANT_FDMIHBAINFO_ID, {"ModelNumber"});
    };
    const auto head = [](int32_t ports) { return RecordWriter().u64(1).u32(1).i32(ports); };
    const auto block = head(0).u32(1).u16(4).u16(8).bytes("ZH-1");
    const auto whole = dumpOf(block);
    const Texts truncated{"FDMI data are truncated"};
    EXPECT_EQ(read(whole), Texts{"ZH-1"});
    EXPECT_EQ(read(word(0)), Texts{});
    for (size_t size = 0; size < whole.size(); ++size)
        EXPECT_EQ(read(whole.substr(0, size)), truncated) << size;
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
    ASSERT_NE(first.find(host1), first.npos) << first;
    tarix::fail("fdmix_getBulkFdmiInfo", -1);
    EXPECT_EQ(send(document), first);

    MOX_AuthInfo guest = senderWith(role::unknown);
    char* reply = nullptr;
    int32_t length = 0;
    EXPECT_EQ(
        mox_xmlHandler(&session, document.data(), document.size(), &reply, &length, wwn, &guest, nullptr, nullptr).code,
        MOX_NOT_AUTHORIZED);
    EXPECT_FALSE(reply && strstr(reply, host1));
    free(reply);

    tarix::model().records.ports[1].state = PortRecord::OFFLINE;
    EXPECT_NE(send(document).find("does not answer"), first.npos); // not cached any more, so the failure shows
    const auto after = send(document);
    EXPECT_EQ(after.find(host1), after.npos);
    EXPECT_NE(after.find(array0), after.npos);
}

} // namespace
} // namespace mox::test
