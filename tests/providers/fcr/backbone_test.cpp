#include <thread>

#include "tests/providers/fcr/router_test.h"

namespace mox::test {
namespace {

using Backbone = RouterTest;

TEST_F(Backbone, Routers)
{
    const auto other = "10:00:02:0a:0b:00:02:2a";
    EXPECT_EQ(list(ZORVANT_FCROUTER_ID).at(1), format("42|%s|40|2001:db8::2a,203.0.113.42|edge42", other));

    const auto& id = ZORVANT_FIBRECHANNELROUTER_ID;
    router().otherRouters.push_back(77); // this router has left the fabric
    EXPECT_EQ(list(id).at(2), "77||0.0.0.0||");
    const auto query = [&](std::string value) {
        char name[] = "domain-id";
        std::remove_cvref_t<decltype(*session.queries)> parameter{name, value.data()};
        session.queries = &parameter;
        session.queryCount = 1;
        const auto found = list(id);
        session.queries = nullptr;
        session.queryCount = 0;
        return found;
    };
    EXPECT_EQ(query("42"), Lines{format("42|%s|203.0.113.42|2001:db8::2a|edge42", other)});
    router().state = ISW_DISABLED;
    EXPECT_EQ(query("42"), Lines{""});
    for (const char* wrong : {"0", "240", "5x"})
        EXPECT_EQ(query(wrong), Lines{"Invalid domain-id property"});
}

TEST_F(Backbone, StatisticsNeedARouterOnTheBaseSwitch)
{
    const auto &all = ZORVANT_ROUTERSTATISTICS_ID, &ports = ZORVANT_FCROUTERPORTSTATS_ID;
    EXPECT_EQ(list(all), Lines{"2|15000|5|15000|3|4000|1000"});
    EXPECT_EQ(list(ports), (Lines{"68|1|1", "72|1|1"}));
    for (const int64_t index : {64ll, 1216ll, 0xffffffffll})
        EXPECT_EQ(get(ports, {{"ExPortIndex", index}}), "Invalid ex-port-index property.");
    enter(0);
    EXPECT_EQ(get(all), "Should be performed only on a base switch");
    router().state = ISW_BEING_DISABLED;
    EXPECT_EQ(list(all), Lines{"Please enable FC Router to perform required operation"});
    EXPECT_EQ(list(ports), Lines{"Please enable FC Router to perform required operation"});
}

TEST_F(Backbone, ListsEachFabricOnceAndItselfLast)
{
    const auto& id = ZORVANT_FABRIC_ID;
    EXPECT_EQ(list(id), (Lines{"50|0|10:00:02:0a:0b:00:03:32|1", "60|0|10:00:02:0a:0b:00:03:3c|1",
                               "40|0|10:00:02:0a:0b:00:01:03|0"}));
    for (const uint16_t fabric : {7, 40, 50}) {
        const int port = 200 + fabric;
        tarix::model().records.ports[port].kind = PortRecord::EX_PORT;
        tarix::model().records.ports[port].state = PortRecord::ONLINE;
        router().exPorts[port].edgeFabricId = fabric;
        router().routes.emplace_back().port = port;
    }
    EXPECT_EQ(list(id, MOX_EnumerateInstanceKeys), (Lines{"7", "50", "60", "40"}));
    MOX_InstanceList out = nullptr;
    MOX_EnumerateSelectedInstances(&session, &id, wwn, &out, make(id, {{"Type", 9}}).get());
    EXPECT_EQ(lines(take(out)), (Lines{"7|1", "50|1", "60|1", "40|0"}));

    EXPECT_EQ(get(id, {{"FabricID", 129}}), "Invalid FabricId Property");
    EXPECT_EQ(get(id, {{"FabricID", 8}}), "fabric ID not found");
    expectChanges(id, {
                          {MOX_OP_SET,
                           {{"FabricID", 50}, {"RequestedFabricID", 8}},
                           "Cannot set fabric ID for a non-backbone fabric"},
                          {MOX_OP_SET,
                           {{"FabricID", 40}, {"RequestedFabricID", 8}},
                           "BB Fabric ID cannot be changed since VF is enabled"},
                          {MOX_OP_SET, {{"FabricID", 40}, {"RequestedFabricID", 0}}, ""}, // as a Get shows it
                      });
}

TEST_F(Backbone, LeadsToSwitchesRoutesZonesAndDevices)
{
    const auto backbone = make(ZORVANT_FABRIC_ID, {{"FabricID", 40}});
    const auto edge = make(ZORVANT_FABRIC_ID, {{"FabricID", 60}});
    EXPECT_EQ(followKeys(*backbone, "switch_in_fabric").size(), 2u);
    EXPECT_EQ(
        lines(follow(*edge, "First_Route")),
        Lines{format("%d|60|1000|10:00:02:0a:0b:00:03:3c|198.51.100.60|2001:db8::3c|edge60|10:00:02:0a:0b:00:01:03",
                     0x294800)});

    const auto zones = follow(*edge, "Lsan_Zone_In_Fabric");
    ASSERT_EQ(lines(zones), Lines{format("Zorvant_LsanZone|60|LSAN_backup|0|||%s,%s", host, drive)});
    const Lines devices = {
        format("Zorvant_LsanDevice|60|%s|20:01:02:0a:0b:01:80:32|imported|0|50|%d|%d", host, 0x010100, 0xc9f001),
        format("Zorvant_LsanDevice|60|%s|20:02:02:0a:0b:01:80:3c|exist|1|60|%d|0", drive, 0x010200),
    };
    EXPECT_EQ(lines(follow(*zones[0], "Lsan_Device_In_Zone")), devices);
    EXPECT_EQ(lines(follow(*edge, "Lsan_Device_In_Fabric")), devices);

    for (const auto& [fabric, name, error] : {
             std::tuple{backbone.get(), "First_Route", "No routes to backbone fabric"},
             {edge.get(), "Switch_In_Fabric", "Association supported only for backbone fabric"},
             {edge.get(), "Foo_In_Fabric", "Unrecognized association name"},
         }) {
        EXPECT_TRUE(followKeys(*fabric, name).empty());
        EXPECT_EQ(errorOf(*fabric), error);
    }
}

TEST_F(Backbone, AZoneShowsTheMembersOfItsOwnFabric)
{
    const auto zone = [&](int64_t fabric) {
        return get(ZORVANT_LSANZONE_ID, {{"fabricId", fabric}, {"lsanZoneName", "LSAN_backup"}});
    };
    EXPECT_TRUE(zone(50).ends_with(spareDrive));
    EXPECT_TRUE(zone(60).ends_with(drive));
    EXPECT_EQ(zone(70), "|70|LSAN_backup|0|||");
    router().zones[0].members.assign(250, tarix::Wwn{1});
    EXPECT_EQ(std::ranges::count(zone(50), ','), 199);
}

TEST_F(Backbone, RestListsOfZonesAndDevices)
{
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(list(ZORVANT_LSANZONE_ID).at(1), format("60|LSAN_backup|60|LSAN_backup|%s,%s", host, drive));
    EXPECT_EQ(get(ZORVANT_LSANZONE_ID), "Method not allowed");
    auto devices = list(ZORVANT_LSANDEVICELIST_ID);
    devices.resize(3);
    EXPECT_EQ(devices,
              (Lines{format("50|%s|0x010100|-|-|exist", host), format("60|%s|0x010200|0xc8f001|50|imported", drive),
                     format("0|%s|0x000000|0x000000|50|Configured", spareDrive)}));
    enter(0);
    EXPECT_EQ(list(ZORVANT_LSANZONE_ID), Lines{""});
    EXPECT_EQ(list(ZORVANT_LSANDEVICELIST_ID), Lines{""});
}

TEST_F(Backbone, JsonClientsSeeOnlyTheLeavesOfAZone)
{
    const auto reply = send(R"({"request": {"restFormat": 2, "opcode": "EnumerateInstances", "restOperation": 16,
                                "classname": "lsan-zone", "class": {"lsan-zone": {}}}})");
    for (const char* shown : {"\"edge-fabric-id\": 60", "\"zone-name\": \"LSAN_backup\"", "\"member\"", spareDrive})
        EXPECT_NE(reply.find(shown), reply.npos) << shown << reply;
    for (const char* hidden : {"fabricId", "lsanZoneName", "\"\":"})
        EXPECT_EQ(reply.find(hidden), reply.npos) << hidden << reply;
}

TEST_F(Backbone, ListsSayWhenThereIsNoRouter)
{
    tarix::model().part<tarix::RouterService>().reset();
    for (const auto& [id, error] : {
             std::pair{&ZORVANT_FCROUTER_ID, "FC Router daemon is not running"},
             {&ZORVANT_FIBRECHANNELROUTER_ID, "Internal error, cannot talk to FC Router daemon."},
             {&ZORVANT_FCRROUTE_ID, "Not supported on this platform"},
             {&ZORVANT_LSANDEVICE_ID, "Not supported on this platform"},
             {&ZORVANT_FABRIC_ID, "The FC router service is not running"},
             {&ZORVANT_EDGEFABALIAS_ID, "Failed to fetch aliases"},
             {&ZORVANT_PROXYCONFIG_ID, "Failed to retrieve configuration"},
             {&ZORVANT_PHANTOMSWITCH_ID, "not supported on this platform"},
             {&ZORVANT_PHANTOMPORT_ID, "method not supported"},
         })
        EXPECT_EQ(list(*id), Lines{error}) << id->name;
}

using Phantoms = RouterTest;

TEST_F(Phantoms, LeadFromAnEdgeFabricToItsProxyDevices)
{
    const auto edge = make(ZORVANT_FABRIC_ID, {{"FabricID", 50}});
    EXPECT_EQ(lines(followKeys(*edge, "Phantom_Switch_In_Fabric")), (Lines{frontIn50, translateIn50}));
    const auto phantoms = follow(*edge, "Phantom_Switch_In_Fabric");
    ASSERT_EQ(lines(phantoms),
              (Lines{format("%s|160|WWN|1|50|4294967295", frontIn50), format("%s|200|WWN|2|50|60", translateIn50)}));

    tarix::model().ports.at(68).trunkMaster = 68;
    const auto frontPorts = follow(*phantoms[0], "PhantomPort");
    ASSERT_EQ(frontPorts.size(), 2u);
    EXPECT_TRUE(
        line(*frontPorts[0]).ends_with("|10485760|68|E Port|4G|Unknown|Online|1|0|0|68|1000|1|10485760|12|1|1|1"))
        << line(*frontPorts[0]);
    EXPECT_EQ(valueOf(*followKeys(*frontPorts[0], "ConnectedSwitch").at(0), "Name"), "10:00:02:0a:0b:00:03:32");
    EXPECT_EQ(lines(follow(*frontPorts[1], "ConnectedPhantomSwitch")), Lines{line(*phantoms[1])});
    EXPECT_TRUE(follow(*frontPorts[1], "ConnectedPhantomDevice").empty());

    const auto modules = follow(*phantoms[1], "PhantomPortModule");
    ASSERT_EQ(modules.size(), 2u);
    const auto devicePorts = follow(*modules[1], "PhantomPort");
    ASSERT_EQ(devicePorts.size(), 1u);
    EXPECT_TRUE(line(*modules[1]).ends_with("|1|1|1|" + valueOf(*devicePorts[0], "DeviceID") + "|6|1"));
    EXPECT_EQ(lines(follow(*devicePorts[0], "ConnectedPhantomDevice")),
              Lines{format("20:02:02:0a:0b:01:80:3c|%s|1|18", drive)});
    for (const char* number : {"2", "-1", "x"})
        EXPECT_EQ(get(ZORVANT_PHANTOMPORTMODULE_ID, {{"SystemName", translateIn50}, {"DeviceID", number}}),
                  "invalid parameter deviceid");
}

TEST_F(Phantoms, OnlyATranslateDomainTakesAnotherId)
{
    const auto& id = ZORVANT_PHANTOMSWITCH_ID;
    const auto domain = [](const char* name, const char* text) { return Given{{"Name", name}, {"SwitchID", text}}; };
    expectChanges(id, {
                          {MOX_OP_SET, domain(translateIn50, "44"), ""},
                          {MOX_OP_SET, domain(translateIn50, "301"), "Invalid domain value"},
                          {MOX_OP_SET, domain(translateIn50, "abc"), "Invalid domain value"},
                          {MOX_OP_SET, domain(frontIn50, "45"), "Fabric name specified must be for a translate domain"},
                          {MOX_OP_SET, domain(host, "45"), "Switch WWN could not be found"},
                          {MOX_OP_SET, domain("00:00:00:00:00:00:00:00", "45"), "Switch WWN is invalid"},
                      });
    EXPECT_EQ(get(id, {{"Name", translateIn50}}), format("%s|44|WWN|2|50|60", translateIn50));
}

TEST_F(Phantoms, FollowTheExPortsAtOnce)
{
    const auto& id = ZORVANT_PHANTOMSWITCH_ID;
    EXPECT_EQ(list(id).size(), 4u);
    get(id, {{"Name", frontIn50}});
    router().exPorts[72] = router().exPorts[68]; // now both ports lead to fabric 50
    EXPECT_EQ(list(id, MOX_EnumerateInstanceKeys), (Lines{frontIn50, translateIn50}));
    EXPECT_EQ(follow(*make(ZORVANT_FABRIC_ID, {{"FabricID", 50}}), "Phantom_Switch_In_Fabric").size(), 3u);
    tarix::fail("isw_get_ex_ports", -7, 2);
    EXPECT_EQ(list(id, MOX_EnumerateInstanceKeys), Lines{"Could not get front phantom"});
}

TEST_F(Phantoms, AreListedByThreadsSideBySide)
{
    const auto expected = list(ZORVANT_PHANTOMSWITCH_ID);
    std::vector<std::jthread> readers;
    for (int i = 0; i < 4; ++i)
        readers.emplace_back([&, own = session]() mutable {
            setMySwitch(baseSwitch);
            for (int round = 0; round < 20; ++round) {
                MOX_InstanceList out = nullptr;
                MOX_EnumerateInstances(&own, &ZORVANT_PHANTOMSWITCH_ID, wwn, &out);
                EXPECT_EQ(lines(take(out)), expected);
            }
        });
}

} // namespace
} // namespace mox::test
