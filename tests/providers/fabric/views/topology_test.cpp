// The switches of the fabric, the routes to them, their ports, and the fabric's methods.
#include "platform/big_endian.h"
#include "platform/guards.h"
#include "platform/text/comma_lists.h"
#include "tarix/standin/fabric/zoning.h"
#include "tests/providers/fabric/views/fabric_test.h"

namespace mox::test {
namespace {

// Checks what the fabric tells about its switches, the routes and domains, and the methods that
// act on it or ask other switches. Tests shape the model through fabric(), tarix::link and
// tarix::addNeighbour, then read objects or run a method with call, which returns the error text
// and leaves the resulting objects in answers. Later expectations in a test often build on changes
// made earlier in it, so steps cannot be reordered freely.
TEST_F(FabricTest, EachSwitchShowsItsOwnValues)
{
    EXPECT_EQ(columns(list("FabricView"), "FCIDHEX SwitchName IsPrincipalSwitch FirmwareVersion PathCount"),
              (Texts{"0xfffc01 core1 1 v9.2.0 0", "0xfffc02 edge2 0 v9.1.1 1", "0xfffc03 edge3 0 v9.1.1 1"}));
    EXPECT_VALUES(read("FabricView", {{"SwitchWWN", edge2}}), {"ChassisName", "rack2"},
                  {"EthernetIPAddr", "203.0.113.2"}, {"EthernetIPv6Addr", "2001:db8::2"}, {"SwitchModel", "170.2"},
                  {"FirmwareVersion", "v9.1.1"}, {"SerialNumber", "ZE30002"});
    tarix::fail("ffabGetWwn", -1); // the first switch has just left the fabric
    EXPECT_EQ(columns(list("FabricView"), "SwitchName"), (Texts{"edge2", "edge3"}));
}

TEST_F(FabricTest, WhatASwitchDoesNotTellIsLeftOpen)
{
    const auto readSwitch = [&](const char* name) { return read("FabricView", {{"SwitchWWN", name}}); };
    auto& other = fabric().switches.at(2);
    // The same firmware text is judged by the model: 170 shows no version for v41.0, 171 shows it.
    // The serial number, which is not among these capabilities, reads N/A.
    other.capabilities = {{ESS_FIRMWARE, "v41.0"}};
    EXPECT_VALUES(readSwitch(edge2), {"SwitchModel", "170.2"}, {"FirmwareVersion", ""}, {"SerialNumber", "N/A"});
    other.model = 171;
    EXPECT_VALUES(readSwitch(edge2), {"SwitchModel", "171.2"}, {"FirmwareVersion", "v41.0"}, {"SerialNumber", "N/A"});
    // A failed query looks different from a missing capability: the version becomes v000 and the
    // serial number empty instead of N/A. The rest of the object is still shown.
    tarix::fail("essQueryVendUniqCap", -1, 2);
    tarix::fail("fabGetIpAddr2", -1);
    EXPECT_VALUES(readSwitch(edge2), {"ChassisName", "rack2"}, {"EthernetIPAddr", "0.0.0.0"},
                  {"EthernetIPv6Addr", "::"}, {"SwitchModel", "171.2"}, {"FirmwareVersion", "v000"},
                  {"SerialNumber", ""});
    tarix::fail("fabGetIpAddr", -1);
    EXPECT_VALUES(readSwitch(edge2), {"FCIPAddr", "0.0.0.0"});
    tarix::fail("fabGetElementID", -1);
    EXPECT_VALUES(readSwitch(edge2), {"FCID", "-"}, {"FCIDHEX", "-"});

    other.reachable = false;
    EXPECT_EQ(readSwitch(edge2)["error"], "object: remote switch is not reachable");
    EXPECT_EQ(readSwitch("")["error"], "object: key resource is empty");
    EXPECT_EQ(readSwitch("10:00")["error"], "object: invalid key resource");
    EXPECT_EQ(readSwitch(stranger)["error"], "object: invalid fabric element name");
}

TEST_F(ChassisFabricTest, AreasAreThoseOfTheSwitchsOwnPorts)
{
    enter(1);
    // The two lists match by position. Areas 29 and 31 stand opposite a second 28 and a second 30,
    // so the index list repeats numbers instead of becoming shorter.
    EXPECT_VALUES(
        read("AreaInfo"), {"AreaIdList", "16|17|18|19|20|21|22|23|24|25|26|27|28|29|30|31"},
        {"IndexIdList", "16|17|18|19|20|21|22|23|24|25|26|27|28|28|30|30"}); // the ports of a trunk area share one
}

TEST_F(FabricTest, DomainsAndRoutesNameTheirOwnPorts)
{
    tarix::link({21}, 3);
    tarix::addNeighbour(0, 9).behind = 2;
    // Each hop costs 500, so domain 9 behind domain 2 has a metric of 1000 and leaves through the
    // same port 16. The added link gives domain 3 a second path of equal cost, and thus two ports.
    EXPECT_EQ(columns(list("TopologyDomain"), "DomainID PathCount Metric LocalXlateDomain OutPortsList"),
              (Texts{"2 1 500 - port=16", "3 2 500 - port=20|port=21", "9 1 1000 - port=16"}));
    const auto toAll = entries("port", {"0", "1", "2", "3", "4", "5", "6", "7"});
    // With one way out, all eight ports send through it. Domain 3 has two, so the incoming ports
    // are shared out: the even ones go to 20, the odd ones to 21.
    EXPECT_EQ(columns(list("TopologyRoute"), "DomainID Hops OutPort InPortsList"),
              (Texts{"2 1 16 " + toAll, "3 1 20 " + entries("port", {"0", "2", "4", "6"}),
                     "3 1 21 " + entries("port", {"1", "3", "5", "7"}), "9 2 16 " + toAll}));
    EXPECT_VALUES(read("TopologyDomain", {{"DomainID", "3"}}), {"OutPortsList", "port=20|port=21"});
}

TEST_F(FabricTest, DomainsThatCannotBeReachedAreTold)
{
    tarix::addNeighbour(0, 9).behind = 2;
    fabric().switches.at(9).reachable = false;
    // Each key fails for its own reason: 0 and 4294967295, the largest 32-bit number, are no
    // domain ids, 1 is the switch itself, and 9 exists but cannot be reached.
    for (const auto& [domain, error] : {std::pair{"0", "0xff1002 Invalid domain ID specified"},
                                        {"4294967295", "0xff1002 Invalid domain ID specified"},
                                        {"1", "0xff1002 Input data is the local domain"},
                                        {"9", "0xff100c Unreachable domain"}})
        EXPECT_EQ(read("TopologyDomain", {{"DomainID", domain}})["error"], error) << domain;
    tarix::fail("fspfGetTopoDomainsInfo", 6);
    EXPECT_EQ(columns(list("TopologyDomain"), "DomainID"), Texts{"0xff1003 Unexpected error"});

    // The list has a row for each error, not for each domain: 9 is both restricted and
    // unreachable, so it comes twice, while 239 comes once.
    fabric().logicalIslRestrictedDomains = {9};
    fabric().nonRoutingDomains = {239};
    EXPECT_EQ(columns(list("TopologyError"), "DomainID ErrorType"),
              (Texts{"9 logical-isl-restriction", "239 non-routing-domain-restriction", "9 unreachable-domain"}));
}

TEST_F(ChassisFabricTest, ARouterKnowsItsTranslateDomains)
{
    fabric().switches.at(2).translates = true;
    EXPECT_EQ(columns(list("TopologyDomain"), "DomainID LocalXlateDomain"), Texts{"2 1"});
}

// Questions that are sent to another switch by name. Both helpers return the error text; the ports
// found are in answers.
class RemotePorts : public FabricTest {
protected:
    std::string askPorts(const char* ofSwitch) { return call("Gpl2", {{{"SwitchWWN", ofSwitch}}}); }
    // The names of ports are a list, "a|b".
    std::string askAttached(const char* toSwitch, const std::string& ports)
    {
        return call("Gapnl2", {{{"WWNInputSwitch", toSwitch}, {"PortWWN", ports}}});
    }

    // Port 16 (0x10 in the second byte) of edge2, whose link ends at port 16 of core.
    static constexpr char link16[] = "20:10:02:0a:0b:00:02:02";
};

TEST_F(RemotePorts, AnySwitchAnswers)
{
    EXPECT_EQ(askPorts(edge2), "");
    EXPECT_EQ(columns(answers, "PortName PortType"),
              (Texts{"20:10:02:0a:0b:00:02:02 132", "20:11:02:0a:0b:00:02:02 132", "20:04:02:0a:0b:00:02:02 129"}));
    EXPECT_EQ(tarix::journal(tarix::Event::Sent).back(), "domain 2 4096, 44 bytes");
    EXPECT_EQ(askPorts(stranger), "Gpl2Params - Destination not reachable.");
    EXPECT_EQ(askPorts("10:00:02"), "SwitchWWN: Switch wwn value is incorrect ");

    // Four ports in one request: the malformed x is reported without stopping the others, the
    // stranger gives a warning in place of a row, and the repeated link16 gives one row, not two.
    EXPECT_EQ(askAttached(edge2, joinList(Texts{link16, stranger, "x", link16}, "|")),
              "PortWWN: port wwn value is incorrect ; ConnectedSwitchWWN: No connected switch (warning)");
    EXPECT_EQ(columns(answers, "ConnectedSwitchWWN PortNumber"),
              (Texts{core + std::string(" 16"), "ConnectedSwitchWWN: No connected switch (warning)"}));
    EXPECT_EQ(tarix::journal(tarix::Event::Sent).back(), "domain 2 4096, 76 bytes");
    // A name of zeros asks for all ports, and the three that edge2 listed above are answered.
    EXPECT_EQ(askAttached(edge2, zero), "");
    EXPECT_EQ(answers.size(), 3u);
    EXPECT_EQ(askAttached(core, zero), "Gapnl2Params - Source and Dest are identical.");
    fabric().switches.at(2).reachable = false;
    EXPECT_EQ(askAttached(edge2, link16), "Gapnl2Params - Null Response.");
    EXPECT_EQ(askAttached(edge2, zero), "Gapnl2Params - CT Command failed.");

    const AdminDomainGuard inside(10);
    EXPECT_EQ(askPorts(core), "");
    EXPECT_EQ(answers.size(), 64u);
}

TEST_F(RemotePorts, CountsOfAnotherSwitchAreNotTrusted)
{
    auto& reply = fabric().switches.at(2).portReply;
    // The count is checked against the bytes that follow. UINT32_MAX comes with 48 bytes, which a
    // product cut to 32 bits could hide; 2 comes with 95, one less than two records of 48; the
    // last reply ends before its count.
    for (const auto& damaged :
         {RecordWriter().u32(643).u32(UINT32_MAX).skip(48), RecordWriter().u32(643).u32(2).skip(95),
          RecordWriter().u32(1606).u32(1).skip(72), RecordWriter().u32(643)}) {
        reply = damaged.str();
        EXPECT_EQ(askPorts(edge2), "Gpl2Params - Null Response.");
    }
    // A count of zero is a valid answer: no error and no ports.
    reply = RecordWriter().u32(643).u32(0).str();
    EXPECT_EQ(askPorts(edge2), "");
    EXPECT_TRUE(answers.empty());

    // Builds a reply of 4 + 4 + 12 + 4 + 24 = 48 bytes with the two counts to be tested, so
    // cutting it to 47 leaves the single entry incomplete.
    const auto raw = [](int32_t records, int32_t entries) {
        return RecordWriter().u32(0).i32(records).skip(12).i32(entries).skip(24).str();
    };
    for (const auto& damaged : {raw(INT32_MAX, 1), raw(1, INT32_MAX), raw(1, 1).substr(0, 47)}) {
        reply = damaged;
        EXPECT_EQ(askAttached(edge2, zero), "Gapnl2Params - Null Response.");
    }
    // A negative count is taken as no entries. Read as unsigned, it would be a huge number.
    reply = raw(1, -5);
    EXPECT_EQ(askAttached(edge2, zero), "No GAPNL2 objects present");
}

TEST_F(FabricTest, OnlyAnEnabledSwitchBuildsTheFabricAnew)
{
    const auto build = [&](const char* wanted) { return call("FabricOperation", {{{"BuildFabric", wanted}}}); };
    EXPECT_EQ(build("0"), "0xb0000 Invalid input received");
    EXPECT_EQ(build("1"), "");
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_EQ(build("1"), "Principal selection mode action failed");
    // A state that cannot be read counts as disabled. The journal at the end holds a single run,
    // so none of the refused requests started a build.
    tarix::fail("fswitchStateGet", -1);
    EXPECT_EQ(build("1"), "0xb0000 Operation cannot be performed when switch is disabled");
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    EXPECT_EQ(build("1"), "0xb0000 Operation cannot be performed when switch is disabled");
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{"build fabric"});
}

TEST_F(FabricTest, ZoningObjectsAreRenamedAndExpungedEverywhere)
{
    auto& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    zoning.defined = {{"a", {"zone", {"1,1"}}}, {"c", {"zone", {"1,2"}}}, {"all", {"cfg", {"a", "c"}}}};
    const auto step = [](const char* action, const std::string& name, const char* newName = "") {
        return Values{
            {"ZoneOperationAction", action}, {"ZoneOperationInputName", name}, {"ZoneOperationInputNewName", newName}};
    };
    // Renaming a to itself is no error. The fourth step fails because c is already gone, and the
    // fifth is not carried out: the configuration still holds b, the new name of a.
    EXPECT_EQ(call("ZoneOperation", {step("rename", "a", "a"), step("rename", "a", "b"), step("expunge", "c"),
                                     step("expunge", "c"), step("expunge", "b")}),
              "c: There is no such object");
    EXPECT_EQ(others[2]->operationError->platform.area, MOX_AREA_ZONE);
    EXPECT_EQ(zoning.transaction->objects.at("all").members, Texts{"b"});

    EXPECT_EQ(call("ZoneOperation", {step("Expunge", "b")}), "The zone-operation action 'Expunge' is not supported.");
    EXPECT_EQ(call("ZoneOperation", {step("rename", "b")}),
              "object: Error: An empty 'new-zone-object' input value was specified.");
    EXPECT_EQ(call("ZoneOperation", {step("expunge", std::string(65, 'z'))}),
              "object: Error: The 'zone-object' input string is greater than 64 characters.");
    EXPECT_EQ(call("ZoneOperation", {{}}), "object: Error: The 'action' input value is missing");
}

} // namespace
} // namespace mox::test
