// The switches of the fabric, the routes to them, their ports, and the fabric's methods.
#include <mox/classes/fabric.h>
#include <mox/classes/fabric_remote_ports.h>
#include <mox/classes/fabric_topology.h>
#include <mox/classes/fabric_zoning.h>

#include "platform/big_endian.h"
#include "platform/guards.h"
#include "platform/switch/switch_records.h"
#include "tarix/standin/fabric/zoning.h"
#include "tests/providers/fabric/views/fabric_test.h"

namespace mox::test {
namespace {

TEST_F(FabricTest, FabricView)
{
    EXPECT_EQ(
        all(ZORVANT_FABRICVIEW_ID, {"FCIDHEX", "SwitchName", "IsPrincipalSwitch", "FirmwareVersion", "PathCount"}),
        (Texts{"0xfffc01|core1|1|v9.2.0|0", "0xfffc02|edge2|0|v9.1.1|1", "0xfffc03|edge3|0|v9.1.1|1"}));
    tarix::fail("ffabGetWwn", -1); // the first switch has just left the fabric
    EXPECT_EQ(all(ZORVANT_FABRICVIEW_ID, {"SwitchName"}), (Texts{"edge2", "edge3"}));
    const auto read = [&](const char* name) {
        return get(
            with(ZORVANT_FABRICVIEW_ID, {{"SwitchWWN", name}}),
            {"ChassisName", "EthernetIPAddr", "EthernetIPv6Addr", "SwitchModel", "FirmwareVersion", "SerialNumber"});
    };
    EXPECT_EQ(read(edge2), "rack2|203.0.113.2|2001:db8::2|170.2|v9.1.1|ZE30002");
    auto& other = fabric().switches.at(2);
    other.capabilities = {{ESS_FIRMWARE, "v41.0"}};
    EXPECT_TRUE(read(edge2).ends_with("|170.2||N/A"));
    other.model = 171;
    EXPECT_TRUE(read(edge2).ends_with("|171.2|v41.0|N/A"));
    tarix::fail("essQueryVendUniqCap", -1, 2);
    tarix::fail("fabGetIpAddr2", -1);
    EXPECT_EQ(read(edge2), "rack2|0.0.0.0|::|171.2|v000|");
    tarix::fail("fabGetIpAddr", -1);
    EXPECT_EQ(get(with(ZORVANT_FABRICVIEW_ID, {{"SwitchWWN", edge2}}), {"FCIPAddr"}), "0.0.0.0");
    tarix::fail("fabGetElementID", -1);
    EXPECT_EQ(get(with(ZORVANT_FABRICVIEW_ID, {{"SwitchWWN", edge2}}), {"FCID", "FCIDHEX"}), "-|-");
    other.reachable = false;
    EXPECT_EQ(read(edge2), "remote switch is not reachable");
    EXPECT_EQ(read(""), "key resource is empty");
    EXPECT_EQ(read("10:00"), "invalid key resource");
    EXPECT_EQ(read(stranger), "invalid fabric element name");
}

TEST_F(ChassisFabricTest, AreasAreThoseOfTheSwitchsOwnPorts)
{
    const LogicalSwitchGuard production(1);
    const auto info = newObject(&session, switchWwn().data(), ZORVANT_AREAINFO_ID);
    ASSERT_EQ(MOX_GetInstance(&session, switchWwn().data(), info.get()).code, 0);
    for (const char* name : {"AreaIdList", "IndexIdList"}) {
        const auto& list = info->find(name)->value.numbers;
        ASSERT_EQ(list.count, 16);
        EXPECT_EQ(static_cast<const uint32_t*>(list.items)[0], 16u) << name;
    }
}

TEST_F(FabricTest, DomainsAndRoutes)
{
    tarix::link({21}, 3);
    tarix::addNeighbour(0, 9).behind = 2;
    EXPECT_EQ(all(ZORVANT_TOPOLOGYDOMAIN_ID, {"DomainID", "PathCount", "Metric", "LocalXlateDomain", "OutPortsList"}),
              (Texts{"2|1|500|-|16", "3|2|500|-|20 21", "9|1|1000|-|16"}));
    EXPECT_EQ(all(ZORVANT_TOPOLOGYROUTE_ID, {"DomainID", "Hops", "OutPort", "InPortsList"}),
              (Texts{"2|1|16|0 1 2 3 4 5 6 7", "3|1|20|0 2 4 6", "3|1|21|1 3 5 7", "9|2|16|0 1 2 3 4 5 6 7"}));

    fabric().switches.at(9).reachable = false;
    const std::pair<uint32_t, const char*> cases[] = {
        {3, "20 21"},
        {0, "Invalid domain ID specified"},
        {UINT32_MAX, "Invalid domain ID specified"},
        {1, "Input data is the local domain"},
        {9, "Unreachable domain"},
    };
    for (const auto& [domain, expected] : cases) {
        const auto keys = object(ZORVANT_TOPOLOGYDOMAIN_ID);
        set(&session, *keys, ZORVANT_TOPOLOGYDOMAIN_DOMAINID_ID, domain);
        EXPECT_EQ(get(keys, {"OutPortsList"}), expected);
    }
    tarix::fail("fspfGetTopoDomainsInfo", 6);
    EXPECT_EQ(all(ZORVANT_TOPOLOGYDOMAIN_ID, {"DomainID"}), Texts{"Unexpected error"});

    fabric().logicalIslRestrictedDomains = {9};
    fabric().nonRoutingDomains = {239};
    EXPECT_EQ(all(ZORVANT_TOPOLOGYERROR_ID, {"DomainID", "ErrorType"}),
              (Texts{"9|logical-isl-restriction", "239|non-routing-domain-restriction", "9|unreachable-domain"}));
}

TEST_F(ChassisFabricTest, ARouterKnowsItsTranslateDomains)
{
    fabric().switches.at(2).translates = true;
    EXPECT_EQ(all(ZORVANT_TOPOLOGYDOMAIN_ID, {"DomainID", "LocalXlateDomain"}), Texts{"2|1"});
}

class RemotePorts : public FabricTest {
protected:
    Texts outcome(const MOX_Result& result, std::initializer_list<const char*> names)
    {
        Texts rows;
        for (auto* results = request.op.results; results; results = results->next)
            for (const auto& row : rowsOf(results->instances, names))
                rows.push_back(row);
        for (const auto& [property, error] : input().propertyErrors)
            rows.push_back(textOfError(error));
        if (const std::string error = failed(result) ? result.text : errorOn(input()); !error.empty())
            rows.push_back(error);
        return rows;
    }

    Texts ports(const char* ofSwitch)
    {
        return outcome(call("Gpl2", with(ZORVANT_GPL2PARAMS_ID, {{"SwitchWWN", ofSwitch}})), {"PortName", "PortType"});
    }

    Texts attached(const char* ofSwitch, const Texts& portNames)
    {
        auto parameters = with(ZORVANT_GAPNL2PARAMS_ID, {{"WWNInputSwitch", ofSwitch}});
        setTexts(property(&session, *parameters, ZORVANT_GAPNL2PARAMS_PORTWWN_ID), portNames);
        return outcome(call("Gapnl2", std::move(parameters)), {"ConnectedSwitchWWN", "PortNumber"});
    }

    static constexpr char link16[] = "20:10:02:0a:0b:00:02:02";
};

TEST_F(RemotePorts, AnySwitchAnswers)
{
    EXPECT_EQ(ports(edge2),
              (Texts{"20:10:02:0a:0b:00:02:02|132", "20:11:02:0a:0b:00:02:02|132", "20:04:02:0a:0b:00:02:02|129"}));
    EXPECT_EQ(tarix::journal(tarix::Event::Sent).back(), "domain 2 4096, 44 bytes");
    EXPECT_EQ(ports(stranger), Texts{"Gpl2Params - Destination not reachable."});
    EXPECT_EQ(ports("10:00:02"), Texts{"Switch wwn value is incorrect "});

    EXPECT_EQ(attached(edge2, {link16, stranger, "x", link16}),
              (Texts{core + std::string("|16"), "|0", "port wwn value is incorrect "}));
    EXPECT_EQ(propertyError(*request.op.results->next->instances[0], ZORVANT_GAPNL2_CONNECTEDSWITCHWWN_ID),
              "No connected switch");
    EXPECT_EQ(tarix::journal(tarix::Event::Sent).back(), "domain 2 4096, 76 bytes");
    EXPECT_EQ(attached(edge2, {zero}).size(), 3u);
    EXPECT_EQ(attached(core, {zero}), Texts{"Gapnl2Params - Source and Dest are identical."});
    fabric().switches.at(2).reachable = false;
    EXPECT_EQ(attached(edge2, {link16}), Texts{"Gapnl2Params - Null Response."});
    EXPECT_EQ(attached(edge2, {zero}), Texts{"Gapnl2Params - CT Command failed."});

    const AdminDomainGuard inside(10);
    EXPECT_EQ(ports(core).size(), 64u);
}

TEST_F(RemotePorts, CountsOfAnotherSwitchAreNotTrusted)
{
    auto& reply = fabric().switches.at(2).portReply;
    for (const auto& damaged :
         {RecordWriter().u32(643).u32(UINT32_MAX).skip(48), RecordWriter().u32(643).u32(2).skip(95),
          RecordWriter().u32(1606).u32(1).skip(72), RecordWriter().u32(643)}) {
        reply = damaged.str();
        EXPECT_EQ(ports(edge2), Texts{"Gpl2Params - Null Response."});
    }
    reply = RecordWriter().u32(643).u32(0).str();
    EXPECT_EQ(ports(edge2), Texts{});

    const auto raw = [](int32_t records, int32_t entries) {
        return RecordWriter().u32(0).i32(records).skip(12).i32(entries).skip(24).str();
    };
    for (const auto& damaged : {raw(INT32_MAX, 1), raw(1, INT32_MAX), raw(1, 1).substr(0, 47)}) {
        reply = damaged;
        EXPECT_EQ(attached(edge2, {zero}), Texts{"Gapnl2Params - Null Response."});
    }
    reply = raw(1, -5);
    EXPECT_EQ(attached(edge2, {zero}), Texts{"No GAPNL2 objects present"});
}

TEST_F(FabricTest, BuildsTheFabricAnew)
{
    const auto build = [&](bool wanted) {
        auto parameters = object(ZORVANT_FABRICOPERATION_ID);
        set(&session, *parameters, ZORVANT_FABRICOPERATION_BUILDFABRIC_ID, wanted);
        const auto result = call("FabricOperation", std::move(parameters));
        return failed(result) ? result.text : errorOn(input());
    };
    EXPECT_EQ(build(false), "Invalid input received");
    EXPECT_EQ(build(true), "");
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_EQ(build(true), "Principal selection mode action failed");
    tarix::fail("fswitchStateGet", -1);
    EXPECT_EQ(build(true), "Operation cannot be performed when switch is disabled");
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    EXPECT_EQ(build(true), "Operation cannot be performed when switch is disabled");
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{"build fabric"});
}

TEST_F(FabricTest, RenamesAndExpungesZoningObjects)
{
    auto& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    zoning.defined = {{"a", {"zone", {"1,1"}}}, {"c", {"zone", {"1,2"}}}, {"all", {"cfg", {"a", "c"}}}};
    const auto step = [&](const char* action, const std::string& name, const char* newName = "") {
        return with(ZORVANT_ZONEOPERATION_ID, {{"ZoneOperationAction", action},
                                               {"ZoneOperationInputName", name},
                                               {"ZoneOperationInputNewName", newName}});
    };
    call("ZoneOperation", step("rename", "a", "a"), step("rename", "a", "b"), step("expunge", "c"),
         step("expunge", "c"), step("expunge", "b"));
    EXPECT_EQ(errorOn(input(0)), "");
    EXPECT_EQ(input(3).operationError->platform.area, MOX_AREA_ZONE);
    EXPECT_EQ(zoning.transaction->objects.at("all").members, Texts{"b"});

    const auto refusal = [&](InstancePtr parameters) {
        call("ZoneOperation", std::move(parameters));
        return errorOn(input());
    };
    EXPECT_EQ(refusal(step("Expunge", "b")), "The zone-operation action 'Expunge' is not supported.");
    EXPECT_EQ(refusal(step("rename", "b")), "Error: An empty 'new-zone-object' input value was specified.");
    EXPECT_EQ(refusal(step("expunge", std::string(65, 'z'))),
              "Error: The 'zone-object' input string is greater than 64 characters.");
    EXPECT_EQ(refusal(object(ZORVANT_ZONEOPERATION_ID)), "Error: The 'action' input value is missing");
}

} // namespace
} // namespace mox::test
