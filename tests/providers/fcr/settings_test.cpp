/*
 * Checks how the router configuration, fabric aliases, proxy slots, translate domains and stale
 * domains are read, changed and refused. Many tests hand rows to expectChanges, which runs them in
 * order on one router model, so a row can depend on what an accepted row before it left behind and
 * must not be moved freely. A refusal is text on the object while the call itself succeeds. Some
 * settings need a disabled switch, so disableSwitch() often splits a test into what is refused
 * before it and what is checked after it.
 */
#include "platform/system/settle.h"
#include "tests/providers/fcr/router_test.h"

namespace mox::test {
namespace {

constexpr int32_t SET = MOX_OP_SET, CREATE = MOX_OP_CREATE, DELETE = MOX_OP_DELETE;
const std::string invalidFabric = "Invalid Fabric ID. Enter a valid Fabric ID in the range [1-128]";
const std::string notBase = "Should be performed only on a base switch";
const std::string notDisabled = "Switch needs to be disabled for this operation";
const std::string tooLongAlias = "Max length of alias name is 30. Please enter valid alias name.";
// The line break at the end is part of the answer, and the texts are compared exactly.
const std::string badFirstLetter = "First letter of the alias name should be Alphabet. Please enter valid alias name\n";
constexpr char configuration[] = "FCRConfigure";

// Wraps each text as an entry named tag, so a1 and b2 read back as "tag=a1|tag=b2".
Value tags(const Texts& each)
{
    return {"LsanEnforceTags", entries("tag", each)};
}

class RouterSettings : public RouterTest {
protected:
    using RouterTest::RouterTest;

    // Puts eight settings on one line so that a test can compare them at once. A property that was
    // not returned shows as "-", and a failed read gives its error text instead of the line.
    std::string settings()
    {
        return columns({read(configuration)}, "FCRLsanCount BBFID FCRShortestIFL LsanEnforceTags LsanSpeedTag "
                                              "MigrationMode PersistentTranslateDomain BackBoneFabricAlias")[0];
    }
};

TEST_F(RouterSettings, ReadBack)
{
    settleAtOnce();
    EXPECT_EQ(settings(), "3000 40 0 tag=backup fast 0 1 backbone");
    EXPECT_EQ(list(configuration), std::vector{read(configuration)});
    // On an enabled switch another BBFID or other tags would be refused. The present values pass,
    // so a client may send back what it has read.
    EXPECT_EQ(change(configuration, {{"BBFID", "40"}, tags({"backup"})}), "") << "as they are";
    disableSwitch();
    EXPECT_EQ(change(configuration, {{"FCRLsanCount", "7500"},
                                     {"FCRShortestIFL", "1"},
                                     tags({"a1", "b2"}),
                                     {"LsanSpeedTag", "quick"},
                                     {"MigrationMode", "1"},
                                     {"PersistentTranslateDomain", "0"},
                                     {"BackBoneFabricAlias", "core_1"}}),
              "");
    EXPECT_EQ(settings(), "7500 40 1 tag=a1|tag=b2 quick 1 0 core_1");
    // A list with one empty tag stands for no tags, and empty texts remove the speed tag and the
    // alias.
    EXPECT_EQ(
        change(configuration, {{"FCRShortestIFL", "0"}, tags({""}), {"LsanSpeedTag", ""}, {"BackBoneFabricAlias", ""}}),
        "");
    // The three blanks in a row enclose two empty columns, the tags and the speed tag, and the
    // blank at the end precedes the empty alias.
    EXPECT_EQ(settings(), "7500 40 0   1 0 ");
}

TEST_F(RouterSettings, RefusedValuesChangeNothing)
{
    // Compared again at the end of the test, so a refused row that left a trace behind is noticed.
    const auto before = settings();
    // In the first row FCRShortestIFL is valid by itself but must not be applied beside the wrong
    // count. The alias that starts with "a2345" has 31 characters, one too many, and "servers"
    // already belongs to fabric 50.
    expectChanges(
        configuration,
        {
            {SET,
             {{"FCRLsanCount", "4000"}, {"FCRShortestIFL", "1"}},
             "FCRLsanCount: Valid options are 3000 or 5000 or 7500"},
            {SET, {{"BBFID", "7"}}, "BBFID: VF needs to be disabled for this operation"},
            {SET, {tags({"a"})}, "LsanEnforceTags: " + notDisabled},
            {SET, {{"LsanSpeedTag", "a-b"}}, "LsanSpeedTag: Invalid LSAN tag"},
            {SET, {{"BackBoneFabricAlias", "1st"}}, "BackBoneFabricAlias: " + badFirstLetter},
            {SET, {{"BackBoneFabricAlias", "a234567890123456789012345678901"}}, "BackBoneFabricAlias: " + tooLongAlias},
            {SET,
             {{"BackBoneFabricAlias", "servers"}},
             "BackBoneFabricAlias: Alias name already exists. Please use a different alias name."},
            {CREATE, {{"FCRLsanCount", "5000"}, {"LsanSpeedTag", "x"}}, "FCRLsanCount: Operation not allowed"},
            {CREATE, {{"LsanSpeedTag", "FAST"}}, "LsanSpeedTag: Tag 'FAST' already exists"},
            {CREATE, {{"LsanSpeedTag", "other"}}, "LsanSpeedTag: SPEED Tag already exists, Please remove old tag."},
            {DELETE, {{"LsanSpeedTag", "other"}}, "LsanSpeedTag: Tag other is not configured"},
            {DELETE, {tags({"backup"})}, "LsanEnforceTags: " + notDisabled},
        });
    disableSwitch();
    // With the switch disabled the tags themselves are checked. They are compared without regard
    // to case, so a1 and A1 are duplicates, and "abcdefghi" has nine letters where eight are
    // allowed. In the rows with "new" the other tag is the bad one, and "new" must not remain
    // either.
    expectChanges(configuration,
                  {
                      {SET, {tags({"a1", "A1"})}, "LsanEnforceTags: provided list contains duplicate lsan tags"},
                      {SET, {tags({"abcdefghi"})}, "LsanEnforceTags: Tag is too long. Max allowed length = 8"},
                      {SET,
                       {tags({"a", "b", "c", "d", "e", "f", "g", "h"})},
                       "LsanEnforceTags: Provided list is greater than the Max allowed lsan tags"},
                      // The router refuses these after some steps, because a tag cannot be of both kinds.
                      {SET, {tags({"new", "fast"})}, "LsanEnforceTags: Invalid parameters"},
                      {SET, {{"LsanSpeedTag", "backup"}}, "LsanSpeedTag: Invalid parameters"},
                      {CREATE, {tags({"new", "Backup"})}, "LsanEnforceTags: Tag 'Backup' already exists"},
                      {CREATE, {tags({""})}, "LsanEnforceTags: Invalid list size"},
                  });
    // The entry is named port instead of tag. If it were taken for an empty list, the configured
    // tags would be lost.
    EXPECT_EQ(change(configuration, {{"LsanEnforceTags", "port="}}), "LsanEnforceTags: Invalid value ")
        << "these are not \"no tags\"";
    EXPECT_EQ(settings(), before);
}

TEST_F(RouterSettings, TagsAreAddedAndRemoved)
{
    disableSwitch();
    // The limit of eight includes the speed tag: six new ones with "backup" and "fast" fill it, so
    // "g" is refused. The DELETE works through its list in order and stops at "x", so "a" and
    // "backup" are gone while "b" stays. The old speed tag must go before "quick" can be created.
    expectChanges(configuration,
                  {
                      {CREATE, {tags({"a", "b", "c", "d", "e", "f"})}, ""},
                      {CREATE, {tags({"g"})}, "LsanEnforceTags: Max 8 lsan tags are configured on the switch"},
                      {DELETE, {tags({"A", "backup", "x", "b"})}, "LsanEnforceTags: Tag x is not configured"},
                      {DELETE, {{"LsanSpeedTag", "FAST"}}, ""},
                      {CREATE, {{"LsanSpeedTag", "quick"}}, ""},
                  });
    EXPECT_EQ(settings(), "3000 40 0 tag=b|tag=c|tag=d|tag=e|tag=f quick 0 1 backbone");
}

TEST_F(RouterSettings, MigrationNeedsTheRouterAndMayOnlyWarn)
{
    settleAtOnce();
    // The failure becomes a warning, and the other setting of the same request is still applied,
    // as the next check on the router shows.
    tarix::fail("isw_set_migration_mode", -1);
    EXPECT_EQ(change(configuration, {{"MigrationMode", "1"}, {"FCRShortestIFL", "1"}}),
              "MigrationMode: Migration of FCR B2E traffic is not supported (warning)");
    EXPECT_EQ(router().shortestIfl, 1u);
    router().state = ISW_DISABLED;
    EXPECT_EQ(change(configuration, {{"MigrationMode", "1"}}), "Please enable FC Router to enable migration mode");
    EXPECT_EQ(remove("EdgeFabAlias", {{"FabricId", "50"}}), "Please enable FC Router to view/configure FID alias");
}

TEST_F(RouterSettings, FailuresWithoutACodeReachTheClient)
{
    // The call reports no error code here, yet a limit of 0 counts as a failed read.
    router().lsanLimit = 0;
    EXPECT_EQ(settings(), "FCRLsanCount: Error retrieving lsan count value");
    EXPECT_EQ(change(configuration, {{"FCRLsanCount", "5000"}}), "Error in processing");
    EXPECT_EQ(read("EdgeFabAlias", {{"FabricId", "40"}})["error"], "Fabric Id is not avaliable");
    EXPECT_EQ(read("FCRouter", {{"RouterDid", "9"}})["error"], "Required router not present in the fabric");
    // This time there is a code, and -5 is reported as a daemon that is not running.
    tarix::fail("isw_get_lsan_count", -5);
    EXPECT_EQ(settings(), "FCRLsanCount: FC Router daemon is not running");
}

TEST_F(RouterSettings, OtherLogicalSwitchesHaveOnlySome)
{
    enter(0);
    // Off the base switch the count, both kinds of tags and the persistent translate domain are
    // absent, while the backbone ID and its alias can still be read.
    EXPECT_EQ(settings(), "- 40 0 - - 0 - backbone");
    // The first two rows differ just in BBFID. 7 would be a change and makes the whole request
    // invalid, while 40 is the present value, so the check goes on to the count.
    expectChanges(configuration,
                  {
                      {SET, {{"FCRLsanCount", "5000"}, {"BBFID", "7"}}, "Invalid usage"},
                      {SET, {{"FCRLsanCount", "5000"}, {"BBFID", "40"}}, "FCRLsanCount: " + notBase},
                      {DELETE, {tags({"backup"})}, "LsanEnforceTags: Should be performed only on base switch"},
                  });
    // Reading a proxy slot here gives an empty object without an error, but removing one is
    // refused.
    const Values proxy = {{"ImportedFabricId", "50"}, {"DeviceWwn", spareDrive}};
    EXPECT_EQ(read("ProxyConfig", proxy), Object());
    EXPECT_EQ(remove("ProxyConfig", proxy), notBase);
    for (const char* name : {"ProxyConfig", "TranslateDomainConfig", "StaleTranslateDomain"})
        EXPECT_EQ(list(name), std::vector<Object>()) << name;
}

// On this preset the backbone ID can be changed, which the chassis refuses because VF is enabled
// there.
class PlainSwitch : public RouterTest {
protected:
    PlainSwitch() : RouterTest(tarix::Preset::FixedPort) {}
};

TEST_F(PlainSwitch, ChangesItsBackboneIdWhileDisabled)
{
    // 0 is no valid fabric ID either, but the state of the switch is checked first. The range
    // error appears once the switch is disabled.
    EXPECT_EQ(change(configuration, {{"BBFID", "0"}}), "BBFID: " + notDisabled);
    disableSwitch();
    EXPECT_EQ(change(configuration, {{"BBFID", "129"}}), "BBFID: " + invalidFabric);
    EXPECT_EQ(change(configuration, {{"BBFID", "7"}}), "");
    // The same change through the other class: FabricID is the key and must be the present ID, 7,
    // while RequestedFabricID is the new one.
    EXPECT_EQ(change("Fabric", {{"FabricID", "7"}, {"RequestedFabricID", "8"}}), "");
    EXPECT_EQ(columns(listKeys("Fabric"), "FabricID"), Texts{"8"});
}

TEST_F(PlainSwitch, KeepsItsAliasUnderANewBackboneId)
{
    disableSwitch();
    EXPECT_EQ(change(configuration, {{"BackBoneFabricAlias", "core"}}), "");
    // The alias is sent together with a new ID, here after it and in the next line before it.
    // Either order must move the alias along and not refuse it as one that already exists.
    EXPECT_EQ(change(configuration, {{"BBFID", "7"}, {"BackBoneFabricAlias", "core"}}), "");
    EXPECT_EQ(change(configuration, {{"BackBoneFabricAlias", "core"}, {"BBFID", "8"}}), "");
    // One entry is left, so nothing stays behind under the earlier IDs.
    EXPECT_EQ(router().aliases, (decltype(router().aliases){{8, "core"}}));
    EXPECT_EQ(change(configuration, {{"BBFID", "9"}, {"BackBoneFabricAlias", ""}}), "") << "neither has one then";
    EXPECT_TRUE(router().aliases.empty());
}

TEST_F(RouterSettings, EdgeAliasesAreCreatedChangedAndDeleted)
{
    constexpr char id[] = "EdgeFabAlias";
    // The list has edge fabrics only, so the alias of backbone 40 is not in it.
    EXPECT_EQ(columns(list(id), "FabricId AliasName"), Texts{"50 servers"});
    // Fabric 60 begins without an alias, so SET fails until a CREATE has succeeded, and then a
    // second CREATE fails. The long name that is accepted has exactly 30 characters, and the
    // refused one has 31. DELETE takes the fabric alone and refuses a request that also gives a
    // name.
    expectChanges(
        id,
        {
            {SET, {{"FabricId", "60"}, {"AliasName", "tapes"}}, "FID alias is not configured for this fabric id"},
            {CREATE, {{"FabricId", "129"}, {"AliasName", "tapes"}}, invalidFabric},
            {CREATE, {{"FabricId", "40"}, {"AliasName", "tapes"}}, "Unable to create Backbone FID Alias"},
            {CREATE, {{"FabricId", "60"}}, "Invalid list data"},
            {CREATE, {{"FabricId", "60"}, {"AliasName", ""}}, "AliasName: " + badFirstLetter},
            {CREATE, {{"FabricId", "60"}, {"AliasName", "a23456789012345678901234567890"}}, ""},
            {SET, {{"FabricId", "60"}, {"AliasName", "a234567890123456789012345678901"}}, "AliasName: " + tooLongAlias},
            {SET, {{"FabricId", "60"}, {"AliasName", "tapes"}}, ""},
            {CREATE, {{"FabricId", "60"}, {"AliasName", "x"}}, "FID alias is already configured for this fabric id"},
            {DELETE, {{"FabricId", "60"}, {"AliasName", "tapes"}}, "AliasName: Invalid Input(s)"},
            {DELETE, {{"FabricId", "50"}}, ""},
            {DELETE, {{"FabricId", "50"}}, "FabricId: No alias name created for fabric id 50"},
        });
    EXPECT_VALUES(read(id, {{"FabricId", "60"}}), {"FabricId", "60"}, {"AliasName", "tapes"});
    EXPECT_EQ(read(id, {{"FabricId", "50"}})["error"], "Required FID alias not present");
}

TEST_F(RouterSettings, AProxySlotHasOneDevice)
{
    constexpr char id[] = "ProxyConfig";
    const char* device = "10:00:00:11:22:aa:bb:cc";
    const auto slot = [](const char* wwn, const char* text) {
        return Values{{"ImportedFabricId", "50"}, {"DeviceWwn", wwn}, {"ProxyDeviceSlot", text}};
    };
    // The WWN with a missing colon is accepted and names the same device, since the SET after it
    // finds the entry. Slot 0xf001 of fabric 50 belongs to the drive, so another device cannot
    // take it but the drive may set it again. The drive cannot be removed while its proxy is
    // active, unlike the spare drive, which is not logged in.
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
    // The slot given as 0XFFFE is shown in lower case. 0xf001 appears twice because slots are
    // counted separately for each importing fabric.
    EXPECT_EQ(columns(list(id), "ImportedFabricId DeviceWwn ProxyDeviceSlot"),
              (Texts{format("50 %s 0xfffe", device), format("50 %s 0xf001", drive), format("60 %s 0xf001", host)}));
    EXPECT_VALUES(read(id, slot(device, "")), {"ImportedFabricId", "50"}, {"DeviceWwn", device},
                  {"ProxyDeviceSlot", "0xfffe"});
    EXPECT_EQ(read(id, slot(spareDrive, ""))["error"], "Requested data not found");
}

TEST_F(RouterSettings, TranslateDomainsAreKeptForPairsOfFabrics)
{
    constexpr char id[] = "TranslateDomainConfig";
    const auto pair = [](const char* exported, const char* domain) {
        return Values{
            {"ImportedFabricId", "50"}, {"ExportedFabricId", exported}, {"PreferredTranslateDomainId", domain}};
    };
    // It has no domain, so it serves both as the incomplete CREATE and as the key for the reads.
    const Values to70{{"ImportedFabricId", "50"}, {"ExportedFabricId", "70"}};
    EXPECT_VALUES(list(id).at(0), {"ImportedFabricId", "50"}, {"ExportedFabricId", "60"},
                  {"PreferredTranslateDomainId", "200"}, {"OwnerFrontDomainId", "160"}, {"TranslateWwn", translateIn50},
                  {"FrontDomainOwner", "local"});
    // The pair of fabrics 50 and 60 is in use, so it can be neither created again nor deleted. For
    // 70 the SET fails before the CREATE and works after it.
    expectChanges(id, {
                          {CREATE, pair("0", "5"), invalidFabric},
                          {CREATE, pair("70", "240"), "Invalid domain value"},
                          {CREATE, to70, "Missing parameter: preferred-translate-domain-id"},
                          {CREATE, pair("60", "5"), "Configuration already exists"},
                          {DELETE, pair("60", "0"), "Translate is in use"},
                          {SET, pair("70", "5"), "Configuration does not exist"},
                          {CREATE, pair("70", "5"), ""},
                          {SET, pair("70", "6"), ""},
                      });
    // The preferred domain is stored, but no translate domain for fabric 70 exists yet, so there
    // is no owner and no WWN to show.
    EXPECT_VALUES(read(id, to70), {"ImportedFabricId", "50"}, {"ExportedFabricId", "70"},
                  {"PreferredTranslateDomainId", "6"}, {"OwnerFrontDomainId", "-"}, {"TranslateWwn", ""},
                  {"FrontDomainOwner", "not-applicable"});
    // The two fabrics identify the entry, and the domain 0 sent along does not prevent the
    // deletion.
    EXPECT_EQ(remove(id, pair("70", "0")), "");
    EXPECT_EQ(read(id, to70)["error"], "Requested data not found");
}

TEST_F(RouterSettings, OnlyOwnStaleDomainsThatAreNotInUseAreDeleted)
{
    constexpr char id[] = "StaleTranslateDomain";
    const auto stale = [](const char* fabric, const char* domain) {
        return Values{{"ImportedFabricId", fabric}, {"StaleTranslateDomainId", domain}};
    };
    constexpr char values[] =
        "ImportedFabricId StaleTranslateDomainId OwnerFrontDomainId FrontDomainOwner DualBackBone";
    // Front domain 160 is this router's own in fabric 50, which makes 210 local. 211 belongs to
    // 161 on another router.
    EXPECT_EQ(columns(list(id), values), (Texts{"50 210 160 local 0", "50 211 161 remote 0"}));
    EXPECT_EQ(columns({read(id, stale("50", "211"))}, values), Texts{"50 211 161 remote 0"});
    EXPECT_EQ(read(id, stale("60", "211"))["error"], "No Stale translate domains in edge fabric 60");
    // 200 is the translate domain in use, and 211 can be deleted just by its owner, which the
    // message names. That leaves 210 as the one row that succeeds.
    expectChanges(
        id, {
                {DELETE, stale("50", "0"), "Invalid domain value"},
                {DELETE, stale("50", "200"), "Translate domain 200 is in use and hence deletion is not allowed"},
                {DELETE, stale("50", "211"),
                 "Translate domain 211 is owned by front domain 161. Please execute this command in other FCR that has "
                 "front domain 161 connected to edge fabric 50"},
                {DELETE, stale("50", "210"), ""},
            });
    EXPECT_EQ(read(id, stale("50", "210"))["error"], "Requested data not found");

    // Each fabric gets 150 copies of one record, so 300 rows must come back: a long list is not
    // cut, and equal entries are not merged. The last number, 3, is what shows as "remote-fabric"
    // with DualBackBone 1, although the owner is again 160.
    router().staleDomains = {{50, {150, {9, 160, 3}}}, {60, {150, {9, 160, 3}}}};
    const auto many = columns(list(id), values);
    EXPECT_EQ(many.size(), 300u);
    EXPECT_EQ(many.back(), "60 9 160 remote-fabric 1");
    router().staleDomains.clear();
    // No stale domains at all is an empty list, while a read that names a fabric without any gives
    // an error.
    EXPECT_EQ(list(id), std::vector<Object>());
}

} // namespace
} // namespace mox::test
