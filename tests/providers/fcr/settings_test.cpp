#include "platform/system/settle.h"
#include "tests/providers/fcr/router_test.h"

namespace mox::test {
namespace {

constexpr int32_t SET = MOX_OP_SET, CREATE = MOX_OP_CREATE, DELETE = MOX_OP_DELETE;
constexpr char invalidFabric[] = "Invalid Fabric ID. Enter a valid Fabric ID in the range [1-128]";
constexpr char notBase[] = "Should be performed only on a base switch";
constexpr char notDisabled[] = "Switch needs to be disabled for this operation";
constexpr char tooLongAlias[] = "Max length of alias name is 30. Please enter valid alias name.";
constexpr char badFirstLetter[] = "First letter of the alias name should be Alphabet. Please enter valid alias name\n";
const MOX_ClassId& configuration = ZORVANT_FCRCONFIGURE_ID;

using RouterSettings = RouterTest;

TEST_F(RouterSettings, ReadBack)
{
    settleAtOnce();
    EXPECT_EQ(list(configuration), Lines{"3000|40|0|backup|fast|0|1|backbone"});
    EXPECT_EQ(change(SET, configuration, {{"BBFID", 40}, {"LsanEnforceTags", Lines{"backup"}}}), "") << "as they are";
    disableSwitch();
    EXPECT_EQ(change(SET, configuration,
                     {{"FCRLsanCount", 7500},
                      {"FCRShortestIFL", 1},
                      {"LsanEnforceTags", Lines{"a1", "b2"}},
                      {"LsanSpeedTag", "quick"},
                      {"MigrationMode", 1},
                      {"PersistentTranslateDomain", 0},
                      {"BackBoneFabricAlias", "core_1"}}),
              "");
    EXPECT_EQ(get(configuration), "7500|40|1|a1,b2|quick|1|0|core_1");
    EXPECT_EQ(
        change(SET, configuration, {{"LsanEnforceTags", Lines{""}}, {"LsanSpeedTag", ""}, {"BackBoneFabricAlias", ""}}),
        "");
    EXPECT_EQ(get(configuration), "7500|40|1|||1|0|");
}

TEST_F(RouterSettings, RefusedValuesChangeNothing)
{
    const auto before = get(configuration);
    expectChanges(configuration,
                  {
                      {SET, {{"FCRLsanCount", 4000}, {"FCRShortestIFL", 1}}, "Valid options are 3000 or 5000 or 7500"},
                      {SET, {{"BBFID", 7}}, "VF needs to be disabled for this operation"},
                      {SET, {{"LsanEnforceTags", Lines{"a"}}}, notDisabled},
                      {SET, {{"LsanSpeedTag", "a-b"}}, "Invalid LSAN tag"},
                      {SET, {{"BackBoneFabricAlias", "1st"}}, badFirstLetter},
                      {SET, {{"BackBoneFabricAlias", "a234567890123456789012345678901"}}, tooLongAlias},
                      {SET,
                       {{"BackBoneFabricAlias", "servers"}},
                       "Alias name already exists. Please use a different alias name."},
                      {CREATE, {{"FCRLsanCount", 5000}, {"LsanSpeedTag", "x"}}, "Operation not allowed"},
                      {CREATE, {{"LsanSpeedTag", "FAST"}}, "Tag 'FAST' already exists"},
                      {CREATE, {{"LsanSpeedTag", "other"}}, "SPEED Tag already exists, Please remove old tag."},
                      {DELETE, {{"LsanSpeedTag", "other"}}, "Tag other is not configured"},
                      {DELETE, {{"LsanEnforceTags", Lines{"backup"}}}, notDisabled},
                  });
    disableSwitch();
    expectChanges(configuration,
                  {
                      {SET, {{"LsanEnforceTags", Lines{"a1", "A1"}}}, "provided list contains duplicate lsan tags"},
                      {SET, {{"LsanEnforceTags", Lines{"abcdefghi"}}}, "Tag is too long. Max allowed length = 8"},
                      {SET,
                       {{"LsanEnforceTags", Lines{"a", "b", "c", "d", "e", "f", "g", "h"}}},
                       "Provided list is greater than the Max allowed lsan tags"},
                      // The router refuses these after some steps, because a tag cannot be of both kinds.
                      {SET, {{"LsanEnforceTags", Lines{"new", "fast"}}}, "Invalid parameters"},
                      {SET, {{"LsanSpeedTag", "backup"}}, "Invalid parameters"},
                      {CREATE, {{"LsanEnforceTags", Lines{"new", "Backup"}}}, "Tag 'Backup' already exists"},
                      {CREATE, {{"LsanEnforceTags", Lines{""}}}, "Invalid list size"},
                  });
    const auto foreign = make(configuration); // must not be taken for "no tags"
    setMaps(property(&session, *foreign, ZORVANT_FCRCONFIGURE_LSANENFORCETAGS_ID), {{{"port", ""}}});
    EXPECT_RESULT(MOX_SetInstance(&session, foreign.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(errorOf(*foreign), "Invalid value ");
    EXPECT_EQ(get(configuration), before);
}

TEST_F(RouterSettings, TagsAreAddedAndRemoved)
{
    disableSwitch();
    expectChanges(configuration,
                  {
                      {CREATE, {{"LsanEnforceTags", Lines{"a", "b", "c", "d", "e", "f"}}}, ""},
                      {CREATE, {{"LsanEnforceTags", Lines{"g"}}}, "Max 8 lsan tags are configured on the switch"},
                      {DELETE, {{"LsanEnforceTags", Lines{"A", "backup", "x", "b"}}}, "Tag x is not configured"},
                      {DELETE, {{"LsanSpeedTag", "FAST"}}, ""},
                      {CREATE, {{"LsanSpeedTag", "quick"}}, ""},
                  });
    EXPECT_EQ(get(configuration), "3000|40|0|b,c,d,e,f|quick|0|1|backbone");
}

TEST_F(RouterSettings, MigrationNeedsTheRouterAndMayOnlyWarn)
{
    settleAtOnce();
    tarix::fail("isw_set_migration_mode", -1);
    EXPECT_EQ(change(SET, configuration, {{"MigrationMode", 1}, {"FCRShortestIFL", 1}}),
              "Migration of FCR B2E traffic is not supported");
    EXPECT_EQ(router().shortestIfl, 1u);
    router().state = ISW_DISABLED;
    EXPECT_EQ(change(SET, configuration, {{"MigrationMode", 1}}), "Please enable FC Router to enable migration mode");
    EXPECT_EQ(change(DELETE, ZORVANT_EDGEFABALIAS_ID, {{"FabricId", 50}}),
              "Please enable FC Router to view/configure FID alias");
}

TEST_F(RouterSettings, FailuresWithoutACodeReachTheClient)
{
    router().lsanLimit = 0;
    EXPECT_EQ(get(configuration), "Error retrieving lsan count value");
    EXPECT_EQ(change(SET, configuration, {{"FCRLsanCount", 5000}}), "Error in processing");
    EXPECT_EQ(get(ZORVANT_EDGEFABALIAS_ID, {{"FabricId", 40}}), "Fabric Id is not avaliable");
    EXPECT_EQ(get(ZORVANT_FCROUTER_ID, {{"RouterDid", 9}}), "Required router not present in the fabric");
    tarix::fail("isw_get_lsan_count", -5);
    EXPECT_EQ(get(configuration), "FC Router daemon is not running");
}

TEST_F(RouterSettings, OtherLogicalSwitchesHaveOnlySome)
{
    enter(0);
    EXPECT_EQ(get(configuration), "-|40|0|-|-|0|-|backbone");
    expectChanges(configuration,
                  {
                      {SET, {{"FCRLsanCount", 5000}, {"BBFID", 7}}, "Invalid usage"},
                      {SET, {{"FCRLsanCount", 5000}, {"BBFID", 40}}, notBase},
                      {DELETE, {{"LsanEnforceTags", Lines{"backup"}}}, "Should be performed only on base switch"},
                  });
    const Given proxy = {{"ImportedFabricId", 50}, {"DeviceWwn", spareDrive}};
    EXPECT_EQ(get(ZORVANT_PROXYCONFIG_ID, proxy), "-|-|-");
    EXPECT_EQ(change(DELETE, ZORVANT_PROXYCONFIG_ID, proxy), notBase);
    for (const auto* id :
         {&ZORVANT_PROXYCONFIG_ID, &ZORVANT_TRANSLATEDOMAINCONFIG_ID, &ZORVANT_STALETRANSLATEDOMAIN_ID})
        EXPECT_EQ(list(*id), Lines{""}) << id->name;
}

class PlainSwitch : public RouterTest {
protected:
    PlainSwitch() : RouterTest(tarix::Preset::FixedPort) {}
};

TEST_F(PlainSwitch, ChangesItsBackboneIdWhileDisabled)
{
    EXPECT_EQ(change(SET, configuration, {{"BBFID", 0}}), notDisabled);
    disableSwitch();
    EXPECT_EQ(change(SET, configuration, {{"BBFID", 129}}), invalidFabric);
    EXPECT_EQ(change(SET, configuration, {{"BBFID", 7}}), "");
    EXPECT_EQ(change(SET, ZORVANT_FABRIC_ID, {{"FabricID", 7}, {"RequestedFabricID", 8}}), "");
    EXPECT_EQ(list(ZORVANT_FABRIC_ID, MOX_EnumerateInstanceKeys), Lines{"8"});
}

TEST_F(PlainSwitch, KeepsItsAliasUnderANewBackboneId)
{
    disableSwitch();
    EXPECT_EQ(change(SET, configuration, {{"BackBoneFabricAlias", "core"}}), "");
    EXPECT_EQ(change(SET, configuration, {{"BBFID", 7}, {"BackBoneFabricAlias", "core"}}), "");
    EXPECT_EQ(change(SET, configuration, {{"BackBoneFabricAlias", "core"}, {"BBFID", 8}}), "");
    EXPECT_EQ(router().aliases, (decltype(router().aliases){{8, "core"}}));
    EXPECT_EQ(change(SET, configuration, {{"BBFID", 9}, {"BackBoneFabricAlias", ""}}), "") << "neither has one then";
    EXPECT_TRUE(router().aliases.empty());
}

TEST_F(RouterSettings, EdgeAliases)
{
    const auto& id = ZORVANT_EDGEFABALIAS_ID;
    EXPECT_EQ(list(id), Lines{"50|servers"});
    expectChanges(
        id, {
                {SET, {{"FabricId", 60}, {"AliasName", "tapes"}}, "FID alias is not configured for this fabric id"},
                {CREATE, {{"FabricId", 129}, {"AliasName", "tapes"}}, invalidFabric},
                {CREATE, {{"FabricId", 40}, {"AliasName", "tapes"}}, "Unable to create Backbone FID Alias"},
                {CREATE, {{"FabricId", 60}}, "Invalid list data"},
                {CREATE, {{"FabricId", 60}, {"AliasName", ""}}, badFirstLetter},
                {CREATE, {{"FabricId", 60}, {"AliasName", "a23456789012345678901234567890"}}, ""},
                {SET, {{"FabricId", 60}, {"AliasName", "a234567890123456789012345678901"}}, tooLongAlias},
                {SET, {{"FabricId", 60}, {"AliasName", "tapes"}}, ""},
                {CREATE, {{"FabricId", 60}, {"AliasName", "x"}}, "FID alias is already configured for this fabric id"},
                {DELETE, {{"FabricId", 60}, {"AliasName", "tapes"}}, "Invalid Input(s)"},
                {DELETE, {{"FabricId", 50}}, ""},
                {DELETE, {{"FabricId", 50}}, "No alias name created for fabric id 50"},
            });
    EXPECT_EQ(get(id, {{"FabricId", 60}}), "60|tapes");
    EXPECT_EQ(get(id, {{"FabricId", 50}}), "Required FID alias not present");
}

TEST_F(RouterSettings, ProxySlots)
{
    const auto& id = ZORVANT_PROXYCONFIG_ID;
    const char* device = "10:00:00:11:22:aa:bb:cc";
    const auto slot = [](const char* wwn, const char* text) {
        return Given{{"ImportedFabricId", 50}, {"DeviceWwn", wwn}, {"ProxyDeviceSlot", text}};
    };
    expectChanges(id, {
                          {CREATE, {{"DeviceWwn", device}}, "Missing key property: imported-fabric-id"},
                          {CREATE, slot("10:00:00:11:22:aa:bb:c", "0xf010"), "Invalid device-wwn property"},
                          {CREATE, slot("10:00:00:11:22:aa:bb::c", "0xf010"), "Invalid device-wwn property"},
                          {CREATE, slot(device, "0xf0100"), "Invalid slot value"},
                          {CREATE, slot(device, "00f010"), "Slot value must contain a leading 0x (i.e. 0xf001)"},
                          {CREATE, slot(device, "0xf1ff"), "Slot value not in range"},
                          {CREATE, slot(device, "0xef01"), "Slot value not in range"},
                          {CREATE, slot(device, "0xf001"), "The specified slot is already used"},
                          {SET, slot(device, "0xf010"), "Configuration does not exist"},
                          {CREATE, slot("10000:00:11:22:aa:bb:cc", "0xf010"), ""},
                          {SET, slot(device, "0XFFFE"), ""},
                          {SET, slot(drive, "0xf001"), ""},
                          {DELETE, slot(drive, ""), "Proxy device is active"},
                          {DELETE, slot(spareDrive, ""), ""},
                          {DELETE, slot(spareDrive, ""), "WWN does not exist in any proxy device slot"},
                      });
    EXPECT_EQ(list(id),
              (Lines{format("50|%s|0xfffe", device), format("50|%s|0xf001", drive), format("60|%s|0xf001", host)}));
    EXPECT_EQ(get(id, slot(device, "")), format("50|%s|0xfffe", device));
    EXPECT_EQ(get(id, slot(spareDrive, "")), "Requested data not found");
}

TEST_F(RouterSettings, TranslateDomains)
{
    const auto& id = ZORVANT_TRANSLATEDOMAINCONFIG_ID;
    const auto pair = [](int64_t exported, int64_t domain) {
        return Given{{"ImportedFabricId", 50}, {"ExportedFabricId", exported}, {"PreferredTranslateDomainId", domain}};
    };
    EXPECT_EQ(list(id).at(0), format("50|60|200|160|%s|local", translateIn50));
    expectChanges(id, {
                          {CREATE, pair(0, 5), invalidFabric},
                          {CREATE, pair(70, 240), "Invalid domain value"},
                          {CREATE,
                           {{"ImportedFabricId", 50}, {"ExportedFabricId", 70}},
                           "Missing parameter: preferred-translate-domain-id"},
                          {CREATE, pair(60, 5), "Configuration already exists"},
                          {DELETE, pair(60, 0), "Translate is in use"},
                          {CREATE, pair(70, 5), ""},
                          {SET, pair(70, 6), ""},
                      });
    EXPECT_EQ(get(id, pair(70, 0)), "50|70|6|-||not-applicable");
    EXPECT_EQ(change(DELETE, id, pair(70, 0)), "");
    EXPECT_EQ(get(id, pair(70, 0)), "Requested data not found");
}

TEST_F(RouterSettings, StaleDomains)
{
    const auto& id = ZORVANT_STALETRANSLATEDOMAIN_ID;
    const auto stale = [](int64_t fabric, int64_t domain) {
        return Given{{"ImportedFabricId", fabric}, {"StaleTranslateDomainId", domain}};
    };
    EXPECT_EQ(list(id), (Lines{"50|210|160|local|0", "50|211|161|remote|0"}));
    EXPECT_EQ(get(id, stale(50, 211)), "50|211|161|remote|0");
    EXPECT_EQ(get(id, stale(60, 211)), "No Stale translate domains in edge fabric 60");
    expectChanges(
        id, {
                {DELETE, stale(50, 0), "Invalid domain value"},
                {DELETE, stale(50, 200), "Translate domain 200 is in use and hence deletion is not allowed"},
                {DELETE, stale(50, 211),
                 "Translate domain 211 is owned by front domain 161. Please execute this command in other FCR that has "
                 "front domain 161 connected to edge fabric 50"},
                {DELETE, stale(50, 210), ""},
            });
    EXPECT_EQ(get(id, stale(50, 210)), "Requested data not found");

    router().staleDomains = {{50, {150, {9, 160, 3}}}, {60, {150, {9, 160, 3}}}};
    const auto many = list(id);
    EXPECT_EQ(many.size(), 300u);
    EXPECT_EQ(many.back(), "60|9|160|remote-fabric|1");
    router().staleDomains.clear();
    EXPECT_EQ(list(id), Lines{""});
}

} // namespace
} // namespace mox::test
