// Zones, zone configurations and aliases.
#include "tests/fixture.h"
#include <mox/classes/fabric_zoning.h>
#include "tarix/geps.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zone_transaction.h"

using namespace mox;
using namespace mox::test;

namespace {

using Members = std::vector<MapEntry>;
using Texts = std::vector<std::string>;

struct ListClass {
    const char* type; // the name of the type in the zoning database
    const MOX_ClassId& id;
    const MOX_PropertyDesc& name;
    const MOX_PropertyDesc& members;
    const char* kind;
    const char* nameTooLong;
    const char* membersMissing;
    const char* membersEmpty; // error text of a Set
    const char* memberInvalid;
};

const ListClass zones = {
    "zone",
    ZORVANT_ZONE_ID,
    ZORVANT_ZONE_ZONENAME_ID,
    ZORVANT_ZONE_ZONEMEMBER_ID,
    "entry-name",
    "Zone name is too long",
    "Missing zone-member attribute in the request",
    "Invalid or missing zone members in the zone object - list",
    "Invalid attribute in the zone object - list",
};
const ListClass configurations = {
    "cfg",
    ZORVANT_CFG_ID,
    ZORVANT_CFG_CFGNAME_ID,
    ZORVANT_CFG_CFGMEMBER_ID,
    "ZONE-name",
    "Cfg name is too long",
    "Missing cfg-member attribute in the request",
    "Invalid cfg members in the request",
    "Invalid attribute in the cfg object",
};
const ListClass aliases = {
    "alias",
    ZORVANT_ALIAS_ID,
    ZORVANT_ALIAS_ALIASNAME_ID,
    ZORVANT_ALIAS_ALIASMEMBER_ID,
    "alias-entry-name",
    "Alias name is too long",
    "Missing alias-member attribute in the request",
    "Invalid alias-members in the request",
    "Invalid attribute in the alias object",
};
const ListClass* const listClasses[] = {&zones, &configurations, &aliases};

class ZoningTest : public SwitchTest {
protected:
    ZoningTest()
    {
        session.flags = MOX_SESSION_REST;
        for (const char* zone : {"a", "b", "c"})
            zoning.defined[zone] = {"zone", {}};
    }

    InstancePtr list(const ListClass& of, std::optional<std::string> name, const std::optional<Members>& members = {})
    {
        auto instance = object(of.id);
        if (name)
            set(&session, *instance, of.name, *name);
        if (members)
            setMaps(property(&session, *instance, of.members), *members);
        return instance;
    }

    // Members of the right type for the class. "a", "b" and "c" become devices where zones are not allowed.
    static Members members(const ListClass& of, const Texts& texts)
    {
        Members members;
        for (const auto& text : texts)
            members.push_back({of.kind, memberText(of, text)});
        return members;
    }
    static std::string memberText(const ListClass& of, const std::string& text)
    {
        return &of == &configurations || text.size() != 1 ? text : "1," + std::to_string(text[0]);
    }

    // Runs the operation. Returns the error text, or an empty text.
    std::string run(int32_t opcode, const InstancePtr& instance)
    {
        EXPECT_RESULT(opcode == MOX_OP_CREATE   ? MOX_CreateInstance(&session, wwn, instance.get())
                      : opcode == MOX_OP_DELETE ? MOX_DeleteInstance(&session, instance.get(), wwn)
                                                : MOX_SetInstance(&session, instance.get(), wwn),
                      MOX_SUCCESS, "");
        error = instance->operationError;
        EXPECT_TRUE(!holdsError(error) || instance->operationErrorOpcode == opcode);
        return textOfError(error);
    }
    std::string create(const InstancePtr& instance) { return run(MOX_OP_CREATE, instance); }
    std::string change(const InstancePtr& instance) { return run(MOX_OP_SET, instance); }
    std::string remove(const InstancePtr& instance) { return run(MOX_OP_DELETE, instance); }

    tarix::Zoning::Object* find(const char* name)
    {
        if (!zoning.transaction)
            return nullptr;
        const auto found = zoning.transaction->objects.find(name);
        return found == zoning.transaction->objects.end() ? nullptr : &found->second;
    }
    Texts membersOf(const char* name) { return find(name) ? find(name)->members : Texts{"no such list"}; }

    tarix::Zoning& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    mox_obj_err_t error{};
};

TEST_F(ZoningTest, ListsGrowAndAreReplacedAndShrink)
{
    for (const auto* of : listClasses) {
        SCOPED_TRACE(of->type);
        const auto with = [&](const Texts& texts) { return list(*of, "list", members(*of, texts)); };
        const auto expect = [&](Texts texts) {
            for (auto& text : texts)
                text = memberText(*of, text);
            EXPECT_EQ(membersOf("list"), texts);
        };
        EXPECT_EQ(create(with({"a"})), "");
        EXPECT_EQ(find("list")->type, of->type);
        EXPECT_EQ(create(with({"b", "a"})), "");
        expect({"a", "b"});
        EXPECT_EQ(change(with({"c", "b"})), "");
        EXPECT_EQ(change(with({"c", "b"})), "") << "there is nothing to change";
        expect({"c", "b"});
        // An empty member must not delete the whole list, as a Delete without members does.
        EXPECT_EQ(remove(with({""})), "list: A member is not valid or not defined");
        EXPECT_EQ(remove(with({"c"})), "");
        expect({"b"});
        EXPECT_EQ(remove(list(*of, "list")), "");
        EXPECT_EQ(find("list"), nullptr);
    }
    EXPECT_EQ(zoning.defined.size(), 3u) << "nothing is committed";
}

TEST_F(ZoningTest, AWwnIsTheSameDeviceInSmallAndCapitalLetters)
{
    const char capitals[] = "10:00:02:0A:0B:01:00:05", small[] = "10:00:02:0a:0b:01:00:05";
    for (const auto* of : {&zones, &aliases}) {
        const auto with = [&](const Texts& texts) { return list(*of, "Hosts", members(*of, texts)); };
        EXPECT_EQ(create(with({capitals, "1,7"})), "");
        EXPECT_EQ(create(with({small})), "");
        EXPECT_EQ(membersOf("Hosts"), (Texts{small, "1,7"}));
        EXPECT_EQ(remove(with({small})), "");
        EXPECT_EQ(membersOf("Hosts"), Texts{"1,7"});
        EXPECT_EQ(remove(list(*of, "Hosts")), "");
    }
}

TEST_F(ZoningTest, RefusedRequestsLeaveNoTrace)
{
    for (const auto* of : listClasses) {
        SCOPED_TRACE(of->type);
        const Members good = members(*of, {"a"});
        const std::string longest(64, 'n');
        EXPECT_EQ(create(list(*of, {}, good)), "Missing Key attribute in the request");
        EXPECT_EQ(error.library.rc, MOX_MISSING_KEY);
        EXPECT_EQ(create(list(*of, longest + 'n', good)), of->nameTooLong);
        EXPECT_EQ(create(list(*of, "list")), of->membersMissing);
        EXPECT_EQ(change(list(*of, "list", Members{})), of->membersEmpty);
        EXPECT_EQ(change(list(*of, "list", Members{{of->kind, ""}})), of->membersEmpty) << "an empty list in JSON";
        const Members bad[] = {
            {good[0], {"entry", "1,1"}},
            {{"principal-entry-name", "1,1"}},
            {{of->kind, good[0].value + ";00:11:22:33:44:55:66:77"}},
        };
        for (const auto& members : bad) {
            EXPECT_EQ(create(list(*of, "list", members)), of->memberInvalid);
            EXPECT_EQ(change(list(*of, "list", members)), of->memberInvalid);
        }
        if (of != &configurations) {
            EXPECT_EQ(create(list(*of, "list", Members{{of->kind, "00:11:22:33:44:55:66:77"}})), of->memberInvalid);
        }
        EXPECT_EQ(create(list(*of, "list", members(*of, {"nowhere"}))), "list: A member is not valid or not defined");
        EXPECT_FALSE(zoning.transaction);

        EXPECT_EQ(create(list(*of, longest, good)), "");
        zoning.transaction.reset();
    }
    EXPECT_EQ(create(list(zones, "list", Members{})), "Invalid zone members in the zone object - list");
    EXPECT_EQ(create(list(configurations, "list", Members{})), "") << "a configuration may be empty";
}

TEST_F(ZoningTest, NamesOfOtherTypesAreTaken)
{
    zoning.defined["taken"] = {"alias", {"1,1"}};
    for (const auto opcode : {MOX_OP_CREATE, MOX_OP_SET}) {
        EXPECT_EQ(run(opcode, list(zones, "taken", members(zones, {"a"}))), "taken: The name is in use");
        EXPECT_EQ(error.platform.rc, -4);
        EXPECT_EQ(error.platform.area, MOX_AREA_ZONE);
    }
    EXPECT_EQ(remove(list(zones, "taken")), "taken: The name belongs to an object of another type");
    // A peer zone is created by adding members, so there is no earlier error that the name is in use.
    const auto peers = list(zones, "taken", members(zones, {"a"}));
    set(&session, *peers, ZORVANT_ZONE_ZONETYPE_ID, 1);
    EXPECT_EQ(create(peers), "taken: The name belongs to an object of another type");

    session.flags = 0;
    EXPECT_EQ(remove(list(zones, "taken")), "taken:\nThe name belongs to an object of another type");
    EXPECT_FALSE(zoning.transaction);
}

TEST_F(ZoningTest, AFailedReplacementIsReported)
{
    zoning.defined["z"] = {"zone", {"1,1"}};
    tarix::fail("groupDelete_restapi", -99);
    EXPECT_EQ(change(list(zones, "z", members(zones, {"a"}))), "z: The request has failed");
    EXPECT_EQ(error.platform.rc, -99);
    EXPECT_EQ(zoning.defined["z"].members, Texts{"1,1"});
    EXPECT_FALSE(zoning.transaction);
}

TEST_F(ZoningTest, ClientsDoNotMixTheirChanges)
{
    // Each async request has an id of its own, so its client is known by user and role.
    const struct {
        const char* name;
        int32_t asyncId;
        const char* user;
        const char* role;
        const char* refusal;
    } requests[] = {
        {"h1", 7, "ada", "admin", ""},
        {"h2", 8, "ada", "admin", ""},
        {"h3", 9, "eve", "admin", "h3: Another transaction is in progress"},
        {"h4", 10, "ada", "zoneadmin", "h4: Another transaction is in progress"},
        {"h5", 0, "ada", "admin", "h5: Another transaction is in progress"}, // not async
        {"h6", 11, "ada", "admin", ""},
    };
    for (const auto& each : requests) {
        session.asyncId = each.asyncId;
        gset_eff_name(each.user);
        gset_role(each.role);
        EXPECT_EQ(create(list(aliases, each.name, members(aliases, {"a"}))), each.refusal);
    }
    EXPECT_LT(cfgTransBegin(), 0);
}

TEST_F(ZoningTest, VeryManyObjectsAreCreatedInBulk)
{
    tarix::fail("groupCreate_restapi", -99);
    session.objectCount = 30000;
    EXPECT_EQ(create(list(zones, "z", members(zones, {"a"}))), "");
    auto refused = list(zones, "9", members(zones, {"a"}));
    EXPECT_RESULT(MOX_CreateInstance(&session, wwn, refused.get()), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(refused->operationError), "9: The name is not valid");
    session.objectCount = 29999;
    EXPECT_EQ(create(list(zones, "y", members(zones, {"a"}))), "y: The request has failed");
}

// ---- Types of zones

class ZoneTypeTest : public ZoningTest {
protected:
    InstancePtr zone(std::optional<int> type, const char* typeText, const Members& members)
    {
        auto instance = list(zones, "z", members);
        if (type)
            set(&session, *instance, ZORVANT_ZONE_ZONETYPE_ID, *type);
        if (typeText)
            set(&session, *instance, ZORVANT_ZONE_ZONETYPESTRING_ID, typeText);
        return instance;
    }
    InstancePtr peerZone(const Texts& principals, const Texts& others)
    {
        Members members;
        for (const auto& member : others)
            members.push_back({"entry-name", member});
        for (const auto& member : principals)
            members.push_back({"principal-entry-name", member});
        return zone(1, nullptr, members);
    }
};

TEST_F(ZoneTypeTest, CodeAndTextAgree)
{
    constexpr char targetDriven[] = "This operation is not allowed for Target Driven Peer Zones";
    const Members members = {{"principal-entry-name", "1,1"}};
    const struct {
        std::optional<int> code;
        const char* text;
        const char* error;
    } cases[] = {
        {1, nullptr, ""},
        {1, "peer", ""},
        {{}, "peer", ""},
        {{}, nullptr, "Invalid attribute in the zone object - z"},
        {0, "ordinary", "Invalid attribute in the zone object - z"},
        {0, "peer", "'zone-type' and 'zone-type-string' fields do not convey the same type"},
        {{}, "Peer", "Invalid zone-type-string specified in the request"},
        {3, nullptr, "Invalid zone type in the request"},
        {2, nullptr, targetDriven},
        {{}, "target-driven-peer", targetDriven},
    };
    for (const auto& [code, text, error] : cases) {
        EXPECT_EQ(create(zone(code, text, members)), error) << code.value_or(-1) << (text ? text : "");
        EXPECT_EQ(find("z") != nullptr, !*error);
        zoning.transaction.reset();
    }

    zoning.defined["z"] = {"zone", {"1,2"}, 2, {"1,1"}};
    auto whole = list(zones, "z");
    set(&session, *whole, ZORVANT_ZONE_ZONETYPE_ID, 2);
    EXPECT_EQ(remove(whole), "");
    EXPECT_EQ(find("z"), nullptr);
}

TEST_F(ZoneTypeTest, PeerZonesHavePrincipalMembers)
{
    constexpr char noPrincipal[] = "z: zonecreate not allowed without principal member";
    EXPECT_EQ(create(peerZone({}, {"1,3"})), noPrincipal) << "there is no zone to add it to";
    EXPECT_FALSE(zoning.transaction);

    EXPECT_EQ(create(peerZone({"1,1", "1,2"}, {"1,3"})), "");
    for (const int count : {1, 30000}) {
        session.objectCount = count;
        EXPECT_EQ(create(peerZone({}, {"1,4"})), "");
    }
    session.objectCount = 1;
    EXPECT_EQ(find("z")->zoneType, 1);
    EXPECT_EQ(find("z")->principals, (Texts{"1,1", "1,2"}));
    EXPECT_EQ(find("z")->members, (Texts{"1,3", "1,4"}));

    EXPECT_EQ(change(peerZone({}, {"1,3"})), noPrincipal);
    EXPECT_EQ(error.library.rc, MOX_INVALID_PARAMETER);
    const Members unknownKind = {{"principal-entry-name", "1,1"}, {"alias-entry-name", "1,2"}};
    EXPECT_EQ(create(zone(1, nullptr, unknownKind)), "Invalid attribute in the zone object - z");
    for (const auto& members : {unknownKind, Members{{"principal-entry-name", "1,1;1,2"}}}) {
        EXPECT_EQ(change(zone(1, nullptr, members)), "Invalid attribute in the zone object - z");
        EXPECT_EQ(error.platform.rc, -1);
    }
    EXPECT_EQ(change(peerZone({"1,1"}, {"1,1"})), "A member is not valid or not defined");
    EXPECT_EQ(remove(peerZone({"1,2"}, {"1,3"})), "");
    EXPECT_EQ(find("z")->principals, Texts{"1,1"});
    EXPECT_EQ(find("z")->members, Texts{"1,4"});
    EXPECT_EQ(change(peerZone({"1,5"}, {})), "");
    EXPECT_EQ(find("z")->principals, Texts{"1,5"});
    EXPECT_TRUE(find("z")->members.empty());
}

// Documents give "principal-entry-name": [] as an entry without text.
TEST_F(ZoneTypeTest, AnEmptyListOfOneKindIsNoMember)
{
    const MapEntry noPrincipals{"principal-entry-name", ""}, noOthers{"entry-name", ""};
    EXPECT_EQ(create(zone(0, nullptr, {noPrincipals, {"entry-name", "1,1"}})), "");
    EXPECT_EQ(change(zone(0, nullptr, {noOthers, noOthers})), "Invalid or missing zone members in the zone object - z");
    EXPECT_NE(remove(zone(0, nullptr, {noOthers, noOthers})), "");
    EXPECT_EQ(membersOf("z"), Texts{"1,1"});

    zoning.transaction.reset();
    ASSERT_EQ(create(peerZone({"1,1"}, {"1,2"})), "");
    const Members morePeers = {noPrincipals, {"entry-name", "1,3"}};
    EXPECT_EQ(create(zone(1, nullptr, morePeers)), "");
    EXPECT_EQ(change(zone(1, nullptr, morePeers)), "z: zonecreate not allowed without principal member");
    EXPECT_EQ(membersOf("z"), (Texts{"1,2", "1,3"}));
}

} // namespace
