/*
 * Checks what clients read about routers, fabrics, routes, zones, devices and phantom switches
 * while the calls run against a model of the router. A test may first edit that model through
 * router() or tarix::model(), then lists, reads or follows objects and compares the text of chosen
 * columns. Errors arrive as text on the objects, so they are compared in the same way as values.
 * The expected texts rest on the preset, with fabric 40 as the backbone and 50 and 60 as edges, so
 * a change to the preset touches many tests.
 */
#include "tests/providers/fcr/router_test.h"

namespace mox::test {
namespace {

using Backbone = RouterTest;

TEST_F(Backbone, ListsRoutersAndFindsThemByDomain)
{
    // The last byte 0x2a is 42, the number that the domain, both IP addresses and the switch name
    // of this router carry too.
    const auto other = "10:00:02:0a:0b:00:02:2a";
    EXPECT_VALUES(list("FCRouter").at(1), {"RouterDid", "42"}, {"RouterWWN", other}, {"BackboneFid", "40"},
                  {"IPAddresses", "IPv6=2001:db8::2a|IPv4=203.0.113.42"}, {"SwitchName", "edge42"});

    const char *const name = "FibrechannelRouter", *const values =
                                                       "DomainId RouterWwn Ipv4Address Ipv6Address SwitchName";
    router().otherRouters.push_back(77); // this router has left the fabric
    EXPECT_EQ(columns(list(name), values).at(2), "77  0.0.0.0  ");
    EXPECT_EQ(columns(list(name, {{"domain-id", "42"}}), values),
              Texts{format("42 %s 203.0.113.42 2001:db8::2a edge42", other)});
    router().state = ISW_DISABLED;
    EXPECT_EQ(list(name, {{"domain-id", "42"}}), std::vector<Object>());
    // The router is still disabled here, so these errors show that the filter is checked even when
    // the list would be empty. Fibre Channel domains run from 1 to 239, which puts 0 and 240 just
    // outside.
    for (const char* wrong : {"0", "240", "5x"})
        EXPECT_EQ(columns(list(name, {{"domain-id", wrong}}), values), Texts{"Invalid domain-id property"});
}

TEST_F(Backbone, StatisticsNeedARouterOnTheBaseSwitch)
{
    constexpr char all[] = "RouterStatistics", ports[] = "FCRouterPortStats";
    const std::vector<Object> inUse{{{"LsanZones", "2"},
                                     {"MaxLsanDevices", "15000"},
                                     {"LsanDevices", "5"},
                                     {"MaxProxyDeviceSlots", "15000"},
                                     {"ProxyDeviceSlots", "3"},
                                     {"MaxProxyDevices", "4000"},
                                     {"MaxNRPorts", "1000"}}};
    EXPECT_EQ(list(all), inUse);
    EXPECT_EQ(columns(list(ports), "ExPortIndex ProxyDeviceCount NrPortCount"), (Texts{"68 1 1", "72 1 1"}));
    // Port 64 exists but is not an EX port. 4294967295 is the largest unsigned 32-bit number and
    // would become -1 in a signed index.
    for (const char* index : {"64", "1216", "4294967295"})
        EXPECT_EQ(read(ports, {{"ExPortIndex", index}})["error"], "Invalid ex-port-index property.");
    enter(0);
    EXPECT_EQ(read(all)["error"], "Should be performed only on a base switch");
    // The session is still on logical switch 0, so this answer also shows that the state of the
    // router is checked before the kind of switch.
    router().state = ISW_BEING_DISABLED;
    for (const char* name : {all, ports})
        EXPECT_EQ(columns(list(name), ""), Texts{"Please enable FC Router to perform required operation"});
}

TEST_F(Backbone, ListsEachFabricOnceAndItselfLast)
{
    EXPECT_EQ(
        columns(list("Fabric"), "FabricID RequestedFabricID PrincWWN Type"),
        (Texts{"50 0 10:00:02:0a:0b:00:03:32 1", "60 0 10:00:02:0a:0b:00:03:3c 1", "40 0 10:00:02:0a:0b:00:01:03 0"}));
    // Adds ports 207, 240 and 250. Fabric 7 is new, 40 is the backbone itself and 50 already has a
    // port, so just one more fabric may appear. It comes first although its port number is high,
    // because the edges are sorted by fabric.
    for (const uint16_t fabric : {7, 40, 50}) {
        const int port = 200 + fabric;
        tarix::model().records.ports[port].kind = PortRecord::EX_PORT;
        tarix::model().records.ports[port].state = PortRecord::ONLINE;
        router().exPorts[port].edgeFabricId = fabric;
        router().routes.emplace_back().port = port;
    }
    EXPECT_EQ(columns(listKeys("Fabric"), "FabricID"), (Texts{"7", "50", "60", "40"}));
    // The properties present in this object select what is returned and their values do not
    // filter: Type 9 matches no fabric, yet all four come back. FabricID is shown as the key, and
    // PrincWWN was not asked for.
    const auto selected = make("Fabric", {{"Type", "9"}});
    MOX_InstanceList out = nullptr;
    MOX_EnumerateSelectedInstances(&session, &selected->classId, wwn, &out, selected.get());
    EXPECT_EQ(columns(shown(owned(out)), "FabricID Type PrincWWN"), (Texts{"7 1 -", "50 1 -", "60 1 -", "40 0 -"}));

    // 129 is above the range of 1 to 128, while 8 is a valid number that no fabric has.
    EXPECT_EQ(read("Fabric", {{"FabricID", "129"}})["error"], "Invalid FabricId Property");
    EXPECT_EQ(read("Fabric", {{"FabricID", "8"}})["error"], "FabricID: fabric ID not found");
    const auto renumber = [](const char* from, const char* to) {
        return Values{{"FabricID", from}, {"RequestedFabricID", to}};
    };
    expectChanges(
        "Fabric",
        {
            {MOX_OP_SET, renumber("50", "8"), "FabricID: Cannot set fabric ID for a non-backbone fabric"},
            {MOX_OP_SET, renumber("40", "8"), "RequestedFabricID: BB Fabric ID cannot be changed since VF is enabled"},
            {MOX_OP_SET, renumber("40", "0"), ""}, // as a Get shows it
        });
}

TEST_F(Backbone, LeadsToSwitchesRoutesZonesAndDevices)
{
    const Values backbone{{"FabricID", "40"}}, edge{{"FabricID", "60"}};
    // The name is in lower case on purpose, since association names match in either case.
    EXPECT_EQ(followKeys("Fabric", backbone, "switch_in_fabric").size(), 2u);
    // The routerPID is an address of three bytes, domain, area and port: 0x294800 is domain 41,
    // area 72 and port 0, and 72 is the EX port that leads to fabric 60.
    EXPECT_EQ(columns(follow("Fabric", edge, "First_Route"),
                      "routerPID EdgeFabricID Cost NeighborSwitchWWN NeighborSwitchIP NeighborSwitchIPv6 "
                      "NeighborSwitchName RouterWWN"),
              Texts{format("%d 60 1000 10:00:02:0a:0b:00:03:3c 198.51.100.60 2001:db8::3c edge60 "
                           "10:00:02:0a:0b:00:01:03",
                           0x294800)});

    EXPECT_EQ(columns(follow("Fabric", edge, "Lsan_Zone_In_Fabric"), "CreationClassName fabricId lsanZoneName wwnList"),
              Texts{format("Zorvant_LsanZone 60 LSAN_backup %s|%s", host, drive)});
    const Values zone{{"fabricId", "60"}, {"lsanZoneName", "LSAN_backup"}};
    // Zone and fabric must lead to the same two devices. The host is seen in fabric 60 as a proxy
    // from fabric 50, so it has a proxyPid, whose top byte 0xc9 is domain 201. The drive is
    // physically there and has 0.
    for (const auto& found :
         {follow("LsanZone", zone, "Lsan_Device_In_Zone"), follow("Fabric", edge, "Lsan_Device_In_Fabric")})
        EXPECT_EQ(columns(found, "CreationClassName fabricId portWwn nodeWwn state isPhysical proxyPhysicalFabricId "
                                 "physicalPid proxyPid"),
                  (Texts{format("Zorvant_LsanDevice 60 %s 20:01:02:0a:0b:01:80:32 imported 0 50 %d %d", host, 0x010100,
                                0xc9f001),
                         format("Zorvant_LsanDevice 60 %s 20:02:02:0a:0b:01:80:3c exist 1 60 %d 0", drive, 0x010200)}));

    for (const auto& [fabric, name, error] : {
             std::tuple{backbone, "First_Route", "No routes to backbone fabric"},
             {edge, "Switch_In_Fabric", "Association supported only for backbone fabric"},
             {edge, "Foo_In_Fabric", "Unrecognized association name"},
         })
        EXPECT_EQ(columns(followKeys("Fabric", fabric, name), ""), Texts{error});
}

TEST_F(Backbone, AZoneShowsTheMembersOfItsOwnFabric)
{
    const auto zone = [&](const char* fabric) {
        return read("LsanZone", {{"fabricId", fabric}, {"lsanZoneName", "LSAN_backup"}});
    };
    EXPECT_TRUE(zone("50")["wwnList"].ends_with(spareDrive));
    EXPECT_TRUE(zone("60")["wwnList"].ends_with(drive));
    // Fabric 70 has no such zone, and the read answers with the keys and an empty member list.
    EXPECT_VALUES(zone("70"), {"fabricId", "70"}, {"lsanZoneName", "LSAN_backup"}, {"wwnList", ""});
    router().zones[0].members.assign(250, tarix::Wwn{1});
    // 199 separators join 200 members, so the list is cut at 200 of the 250.
    EXPECT_EQ(std::ranges::count(zone("50")["wwnList"], '|'), 199);
}

TEST_F(Backbone, RestClientsSeeZonesAndDevicesOnTheBaseSwitchOnly)
{
    session.flags = MOX_SESSION_REST;
    EXPECT_VALUES(list("LsanZone").at(1), {"EdgeFabricId", "60"}, {"ZoneName", "LSAN_backup"},
                  {"LsanzoneMember", entries("member", {host, drive})});
    EXPECT_EQ(read("LsanZone")["error"], "Method not allowed (opcode 1)");
    auto devices = columns(list("LsanDeviceList"), "SourceFabricId DeviceWWN PhyPID ProxyPID ImportedFID DeviceState");
    // Cuts off what follows the first three devices. If there were fewer, resize would add empty
    // texts and the comparison would still fail. In the proxy address 0xc8f001 the top byte is
    // 200, the translate domain in fabric 50.
    devices.resize(3);
    EXPECT_EQ(devices,
              (Texts{format("50 %s 0x010100 - - exist", host), format("60 %s 0x010200 0xc8f001 50 imported", drive),
                     format("0 %s 0x000000 0x000000 50 Configured", spareDrive)}));
    enter(0);
    for (const char* name : {"LsanZone", "LsanDeviceList"})
        EXPECT_EQ(list(name), std::vector<Object>());
}

TEST_F(Backbone, JsonClientsSeeOnlyTheLeavesOfAZone)
{
    const auto reply = json("LsanZone", "EnumerateInstances");
    for (const char* shown : {"'edge-fabric-id':60", "'zone-name':'LSAN_backup'", "'member'", spareDrive})
        EXPECT_HOLDS(reply, shown);
    // The first two are the key names other clients get, and the last would be a leaf written
    // without a name.
    for (const char* hidden : {"fabricId", "lsanZoneName", "'':"})
        EXPECT_LACKS(reply, hidden);
}

TEST_F(Backbone, ListsSayWhenThereIsNoRouter)
{
    // From here on router() has nothing to dereference, so this test must not call it.
    tarix::model().part<tarix::RouterService>().reset();
    for (const auto& [name, error] : {
             std::pair{"FCRouter", "FC Router daemon is not running"},
             {"FibrechannelRouter", "Internal error, cannot talk to FC Router daemon."},
             {"FCRRoute", "Not supported on this platform"},
             {"LsanDevice", "Not supported on this platform"},
             {"Fabric", "The FC router service is not running"},
             {"EdgeFabAlias", "Failed to fetch aliases"},
             {"ProxyConfig", "Failed to retrieve configuration"},
             {"PhantomSwitch", "not supported on this platform"},
             {"PhantomPort", "method not supported"},
         })
        EXPECT_EQ(columns(list(name), ""), Texts{error}) << name;
}

using Phantoms = RouterTest;
// EdgeFabricID is the fabric in which the phantom appears. OtherFabricID is the one behind a
// translate domain, and a front domain shows 4294967295 there, which is -1 as an unsigned number.
constexpr char ofPhantomSwitches[] = "Name SwitchID NameFormat Type EdgeFabricID OtherFabricID";

TEST_F(Phantoms, LeadFromAnEdgeFabricToItsProxyDevices)
{
    const Values edge{{"FabricID", "50"}}, front{{"Name", frontIn50}}, translate{{"Name", translateIn50}};
    // Takes both keys from an object found before, so each step starts from what the last one
    // returned.
    const auto keysOf = [](const Object& part) {
        return Values{{"SystemName", part.at("SystemName")}, {"DeviceID", part.at("DeviceID")}};
    };
    EXPECT_EQ(columns(followKeys("Fabric", edge, "Phantom_Switch_In_Fabric"), "Name"),
              (Texts{frontIn50, translateIn50}));
    EXPECT_EQ(columns(follow("Fabric", edge, "Phantom_Switch_In_Fabric"), ofPhantomSwitches),
              (Texts{format("%s 160 WWN 1 50 4294967295", frontIn50), format("%s 200 WWN 2 50 60", translateIn50)}));

    // Without a trunk master for port 68 the phantom port would carry an error for TrunkMaster.
    tarix::model().ports.at(68).trunkMaster = 68;
    const auto frontPorts = follow("PhantomSwitch", front, "PhantomPort");
    ASSERT_EQ(frontPorts.size(), 2u);
    // 10485760 is 160 * 65536, the address of front domain 160 with area and port 0.
    EXPECT_VALUES(frontPorts[0], {"PermanentAddress", "10485760"}, {"PortNumber", "68"}, {"PortType", "E Port"},
                  {"Speed", "4G"}, {"OperationalStatus", "Unknown"}, {"EnabledState", "Online"}, {"IsEnabled", "1"},
                  {"AutoSense", "0"}, {"Trunked", "0"}, {"TrunkMaster", "68"}, {"TxLinkRouteCost", "1000"},
                  {"IsTrunkable", "1"}, {"PID", "10485760"}, {"ClassOfService", "12"}, {"IsPresent", "1"},
                  {"IsLPortLocked", "1"}, {"IsGPortLocked", "1"});
    // The first front port faces the real switch of fabric 50, whose name ends in 0x32, which is
    // 50. The second faces the translate domain, and neither step reaches a device yet.
    EXPECT_EQ(columns(followKeys("PhantomPort", keysOf(frontPorts[0]), "ConnectedSwitch"), "Name"),
              Texts{"10:00:02:0a:0b:00:03:32"});
    EXPECT_EQ(columns(follow("PhantomPort", keysOf(frontPorts[1]), "ConnectedPhantomSwitch"), "Name"),
              Texts{translateIn50});
    EXPECT_EQ(follow("PhantomPort", keysOf(frontPorts[1]), "ConnectedPhantomDevice"), std::vector<Object>());

    const auto modules = follow("PhantomSwitch", translate, "PhantomPortModule");
    ASSERT_EQ(modules.size(), 2u);
    const auto devicePorts = follow("PhantomPortModule", keysOf(modules[1]), "PhantomPort");
    ASSERT_EQ(devicePorts.size(), 1u);
    EXPECT_VALUES(modules[1], {"DeviceID", "1"}, {"ModuleNumber", "1"}, {"NumPorts", "1"},
                  {"PortList", devicePorts[0].at("DeviceID")}, {"State", "6"}, {"Status", "1"});
    EXPECT_EQ(columns(follow("PhantomPort", keysOf(devicePorts[0]), "ConnectedPhantomDevice"),
                      "DeviceID PortWWN PortNum PortType"),
              Texts{format("20:02:02:0a:0b:01:80:3c %s 1 18", drive)});
    // The two modules are numbered 0 and 1, so 2 is the first number past the end.
    for (const char* number : {"2", "-1", "x"})
        EXPECT_EQ(read("PhantomPortModule", {{"SystemName", translateIn50}, {"DeviceID", number}})["error"],
                  "DeviceID: invalid parameter deviceid");
}

TEST_F(Phantoms, OnlyATranslateDomainTakesAnotherId)
{
    const auto domain = [](const char* name, const char* text) { return Values{{"Name", name}, {"SwitchID", text}}; };
    // The first change is accepted and the others are refused, so the read below must still show
    // 44. The name stays the same under the new domain, which keeps the key valid.
    expectChanges(
        "PhantomSwitch",
        {
            {MOX_OP_SET, domain(translateIn50, "44"), ""},
            {MOX_OP_SET, domain(translateIn50, "301"), "SwitchID: Invalid domain value"},
            {MOX_OP_SET, domain(translateIn50, "abc"), "SwitchID: Invalid domain value"},
            {MOX_OP_SET, domain(frontIn50, "45"), "Name: Fabric name specified must be for a translate domain"},
            {MOX_OP_SET, domain(host, "45"), "Name: Switch WWN could not be found"},
            {MOX_OP_SET, domain("00:00:00:00:00:00:00:00", "45"), "Name: Switch WWN is invalid"},
        });
    EXPECT_EQ(columns({read("PhantomSwitch", {{"Name", translateIn50}})}, ofPhantomSwitches),
              Texts{format("%s 44 WWN 2 50 60", translateIn50)});
}

TEST_F(Phantoms, FollowTheExPortsAtOnce)
{
    EXPECT_EQ(list("PhantomSwitch").size(), 4u);
    // The list and this read come before the ports change, so anything kept from them would show
    // up as stale below.
    read("PhantomSwitch", {{"Name", frontIn50}});
    router().exPorts[72] = router().exPorts[68]; // now both ports lead to fabric 50
    EXPECT_EQ(columns(listKeys("PhantomSwitch"), "Name"), (Texts{frontIn50, translateIn50}));
    EXPECT_EQ(follow("Fabric", {{"FabricID", "50"}}, "Phantom_Switch_In_Fabric").size(), 3u);
    // A failed query for the ports must show as an error, not as an empty or remembered list.
    tarix::fail("isw_get_ex_ports", -7, 2);
    EXPECT_EQ(columns(listKeys("PhantomSwitch"), "Name"), Texts{"Could not get front phantom"});
}

TEST_F(Phantoms, AreListedByThreadsSideBySide)
{
    const auto expected = list("PhantomSwitch");
    // Declared after expected, so the threads are joined before the list they compare with is
    // destroyed.
    std::vector<std::jthread> readers;
    // Each thread gets its own copy of the class id and the session. The id must be copied because
    // the object from make is gone after this statement.
    for (int i = 0; i < 4; ++i)
        readers.emplace_back([&, id = make("PhantomSwitch")->classId, own = session]() mutable {
            // Each thread selects the base switch itself instead of relying on the fixture, which
            // did so on another thread.
            setMySwitch(baseSwitch);
            for (int round = 0; round < 20; ++round) {
                MOX_InstanceList out = nullptr;
                MOX_EnumerateInstances(&own, &id, wwn, &out);
                EXPECT_EQ(shown(owned(out)), expected);
            }
        });
}

} // namespace
} // namespace mox::test
