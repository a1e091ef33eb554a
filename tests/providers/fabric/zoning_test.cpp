// Zones, zone configurations and aliases.
#include <mox/classes/core.h>

#include "providers/fabric/zoning/zoning.h"
#include "tarix/geps.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zone_transaction.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

// Checks how zones, configurations and aliases are created, replaced and deleted. A request goes
// through ZoningTest::run to the object layer and changes the open transaction, while
// zoning.defined keeps the committed state; find and membersOf look at the transaction. The tables
// below hold the property names and error texts of the classes, so one test body can serve several
// of them. A transaction stays open from one request to the next, so tests that need a fresh start
// reset it themselves.
struct ListClass {
    std::string type;         // the name of the class and of the type in the zoning database
    std::string name, member; // properties
    std::string kind;         // of a member
    const char* nameTooLong;
    const char* membersMissing;
    const char* membersEmpty; // error text of a Set
    const char* memberInvalid;
};

const ListClass zones = {
    "zone",
    "zoneName",
    "zoneMember",
    "entry-name",
    "Zone name is too long",
    "Missing zone-member attribute in the request",
    "Invalid or missing zone members in the zone object - list",
    "Invalid attribute in the zone object - list",
};
const ListClass configurations = {
    "cfg",
    "cfgName",
    "cfgMember",
    "ZONE-name",
    "Cfg name is too long",
    "Missing cfg-member attribute in the request",
    "Invalid cfg members in the request",
    "Invalid attribute in the cfg object",
};
const ListClass aliases = {
    "alias",
    "aliasName",
    "aliasMember",
    "alias-entry-name",
    "Alias name is too long",
    "Missing alias-member attribute in the request",
    "Invalid alias-members in the request",
    "Invalid attribute in the alias object",
};
// Pointers, not copies: memberText recognises configurations by its address, so a copied table
// would get devices as members instead of zones.
const ListClass* const listClasses[] = {&zones, &configurations, &aliases};

class ZoningTest : public ObjectTest {
protected:
    ZoningTest()
    {
        session.flags = MOX_SESSION_REST;
        // Members of a configuration have to be defined zones, so these exist before any test
        // begins.
        for (const char* zone : {"a", "b", "c"})
            zoning.defined[zone] = {"zone", {}};
    }

    // "a", "b" and "c" become devices where zones are not allowed.
    static std::string memberText(const ListClass& of, const std::string& text)
    {
        // For zones and aliases "a" becomes "1,97", 97 being the character code of a. Texts of any
        // other length pass unchanged, so tests can also hand in empty, malformed or complete
        // members.
        return &of == &configurations || text.size() != 1 ? text : "1," + std::to_string(text[0]);
    }
    // Members of the right kind for the class.
    static Value members(const ListClass& of, Texts texts)
    {
        for (auto& text : texts)
            text = memberText(of, text);
        return {of.member, entries(of.kind, texts)};
    }

    std::string run(int32_t opcode, const ListClass& of, const Values& values)
    {
        const auto errors = ObjectTest::run(opcode, of.type, values);
        // An object that is refused does not make the call fail: the call has to succeed, and the
        // error text of the object is returned for the test to compare.
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        return errors;
    }
    std::string create(const ListClass& of, const Values& values) { return run(MOX_OP_CREATE, of, values); }
    std::string change(const ListClass& of, const Values& values) { return run(MOX_OP_SET, of, values); }
    std::string remove(const ListClass& of, const Values& values) { return run(MOX_OP_DELETE, of, values); }

    tarix::Zoning::Object* find(const char* name)
    {
        // A null result has two meanings, no open transaction or no such object in it. Objects
        // that are merely committed are not looked up.
        if (!zoning.transaction)
            return nullptr;
        const auto found = zoning.transaction->objects.find(name);
        return found == zoning.transaction->objects.end() ? nullptr : &found->second;
    }
    Texts membersOf(const char* name) { return find(name) ? find(name)->members : Texts{"no such list"}; }

    // Initialised before the body of the constructor runs, which already adds zones through it.
    tarix::Zoning& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
};

TEST_F(ZoningTest, ListsGrowAndAreReplacedAndShrink)
{
    for (const auto* of : listClasses) {
        SCOPED_TRACE(of->type);
        const Value name{of->name, "list"};
        const auto with = [&](const Texts& texts) { return Values{name, members(*of, texts)}; };
        const auto expect = [&](Texts texts) {
            for (auto& text : texts)
                text = memberText(*of, text);
            EXPECT_EQ(membersOf("list"), texts);
        };
        EXPECT_EQ(create(*of, with({"a"})), "");
        EXPECT_EQ(find("list")->type, of->type);
        // Create on an existing list adds to it: a is there already and is not doubled, b goes to
        // the end. Set, below, replaces the list and keeps the order of the request.
        EXPECT_EQ(create(*of, with({"b", "a"})), "");
        expect({"a", "b"});
        EXPECT_EQ(change(*of, with({"c", "b"})), "");
        EXPECT_EQ(change(*of, with({"c", "b"})), "") << "there is nothing to change";
        expect({"c", "b"});
        // An empty member must not delete the whole list, as a Delete without members does.
        EXPECT_EQ(remove(*of, with({""})), "list: A member is not valid or not defined");
        EXPECT_EQ(remove(*of, with({"c"})), "");
        expect({"b"});
        // Without members, Delete removes the list itself. The next class needs this, since it
        // uses the same name, and a name can belong to one type at a time.
        EXPECT_EQ(remove(*of, {name}), "");
        EXPECT_EQ(find("list"), nullptr);
    }
    EXPECT_EQ(zoning.defined.size(), 3u) << "nothing is committed";
}

TEST_F(ZoningTest, AWwnIsTheSameDeviceInSmallAndCapitalLetters)
{
    const char capitals[] = "10:00:02:0A:0B:01:00:05", small[] = "10:00:02:0a:0b:01:00:05";
    for (const auto* of : {&zones, &aliases}) {
        const Value name{of->name, "Hosts"};
        // The address is stored in small letters. Adding the small form afterwards therefore finds
        // it present, and deleting by the small form removes it.
        EXPECT_EQ(create(*of, {name, members(*of, {capitals, "1,7"})}), "");
        EXPECT_EQ(create(*of, {name, members(*of, {small})}), "");
        EXPECT_EQ(membersOf("Hosts"), (Texts{small, "1,7"}));
        EXPECT_EQ(remove(*of, {name, members(*of, {small})}), "");
        EXPECT_EQ(membersOf("Hosts"), Texts{"1,7"});
        EXPECT_EQ(remove(*of, {name}), "");
    }
}

TEST_F(ZoningTest, RefusedRequestsLeaveNoTrace)
{
    for (const auto* of : listClasses) {
        SCOPED_TRACE(of->type);
        const Value name{of->name, "list"}, good = members(*of, {"a"});
        // 64 characters are the limit: one more is refused just below, and exactly this length is
        // accepted at the end of the loop.
        const std::string longest(64, 'n');
        EXPECT_EQ(create(*of, {good}), "Missing Key attribute in the request");
        EXPECT_EQ(last->operationError->library.rc, MOX_MISSING_KEY);
        EXPECT_EQ(create(*of, {{of->name, longest + 'n'}, good}), of->nameTooLong);
        EXPECT_EQ(create(*of, {name}), of->membersMissing);
        EXPECT_EQ(change(*of, {name, {of->member, ""}}), of->membersEmpty);
        EXPECT_EQ(change(*of, {name, members(*of, {""})}), of->membersEmpty) << "an empty list in JSON";
        // An unknown kind of member, a principal member without a peer zone, and a second member
        // after a semicolon instead of a new entry. Create and Set refuse them with the same text.
        for (const auto& bad : {good.second + "|entry=1,1", std::string("principal-entry-name=1,1"),
                                good.second + ";00:11:22:33:44:55:66:77"}) {
            EXPECT_EQ(create(*of, {name, {of->member, bad}}), of->memberInvalid) << bad;
            EXPECT_EQ(change(*of, {name, {of->member, bad}}), of->memberInvalid) << bad;
        }
        if (of != &configurations) {
            EXPECT_EQ(create(*of, {name, members(*of, {"00:11:22:33:44:55:66:77"})}), of->memberInvalid);
        }
        EXPECT_EQ(create(*of, {name, members(*of, {"nowhere"})}), "list: A member is not valid or not defined");
        // Checked after a request that fails on an undefined member: a transaction left open by it
        // would shut out other clients.
        EXPECT_FALSE(zoning.transaction);

        EXPECT_EQ(create(*of, {{of->name, longest}, good}), "");
        zoning.transaction.reset();
    }
    EXPECT_EQ(create(zones, {{"zoneName", "list"}, {"zoneMember", ""}}),
              "Invalid zone members in the zone object - list");
    EXPECT_EQ(create(configurations, {{"cfgName", "list"}, {"cfgMember", ""}}), "") << "a configuration may be empty";
}

TEST_F(ZoningTest, NamesOfOtherTypesAreTaken)
{
    constexpr char otherType[] = "taken: The name belongs to an object of another type";
    const Value name{"zoneName", "taken"}, device = members(zones, {"a"});
    zoning.defined["taken"] = {"alias", {"1,1"}};
    // Both operations give the same code and text here. The Delete that follows words it
    // differently, because it finds an object of another type under the name.
    for (const auto opcode : {MOX_OP_CREATE, MOX_OP_SET}) {
        EXPECT_EQ(run(opcode, zones, {name, device}), "taken: The name is in use");
        EXPECT_EQ(last->operationError->platform.rc, -4);
        EXPECT_EQ(last->operationError->platform.area, MOX_AREA_ZONE);
    }
    EXPECT_EQ(remove(zones, {name}), otherType);
    // A peer zone is created by adding members, so there is no earlier error that the name is in use.
    EXPECT_EQ(create(zones, {name, device, {"zoneType", "1"}}), otherType);

    // Without the REST flag the text has a line break after the name of the object instead of a
    // space.
    session.flags = 0;
    EXPECT_EQ(remove(zones, {name}), "taken:\nThe name belongs to an object of another type");
    EXPECT_FALSE(zoning.transaction);
}

TEST_F(ZoningTest, AFailedReplacementIsReported)
{
    zoning.defined["z"] = {"zone", {"1,1"}};
    // Replacing a zone includes a delete, and it fails here. The request has to give up its
    // transaction and leave the zone with its old member, and the code -99 is passed on unchanged.
    tarix::fail("groupDelete_restapi", -99);
    EXPECT_EQ(change(zones, {{"zoneName", "z"}, members(zones, {"a"})}), "z: The request has failed");
    EXPECT_EQ(last->operationError->platform.rc, -99);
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
    // The order matters, as all requests meet the transaction that h1 opens. The same user and
    // role may join it with another id, but another user, another role or a request that is not
    // async may not. That h6 succeeds shows that the refusals did not end it.
    for (const auto& each : requests) {
        session.asyncId = each.asyncId;
        gset_eff_name(each.user);
        gset_role(each.role);
        EXPECT_EQ(create(aliases, {{"aliasName", each.name}, members(aliases, {"a"})}), each.refusal);
    }
    // The transaction is still open, so a new one cannot begin.
    EXPECT_LT(cfgTransBegin(), 0);
}

TEST_F(ZoningTest, VeryManyObjectsAreCreatedInBulk)
{
    const auto createZone = [&](const char* name) {
        return create(zones, {{"zoneName", name}, members(zones, {"a"})});
    };
    // Stays armed through the requests with 30000 objects, because the bulk way does not make this
    // call. With 29999 the zone is created singly and meets the failure, so the limit lies exactly
    // between the two.
    tarix::fail("groupCreate_restapi", -99);
    session.objectCount = 30000;
    EXPECT_EQ(createZone("z"), "");
    EXPECT_EQ(createZone("9"), "9: The name is not valid (opcode 1)") << "errors of a bulk are those of a Set";
    session.objectCount = 29999;
    EXPECT_EQ(createZone("y"), "y: The request has failed");
}

// ---- Types of zones

class ZoneTypeTest : public ZoningTest {
protected:
    // Requests about the zone "z".
    std::string run(int32_t opcode, const std::string& members, const Values& type)
    {
        // Appends the type to name and members. An empty type leaves both type properties out of
        // the request.
        return ZoningTest::run(opcode, zones, Values{{"zoneName", "z"}, {"zoneMember", members}} + type);
    }
    std::string create(const std::string& members, const Values& type = peer)
    {
        return run(MOX_OP_CREATE, members, type);
    }
    std::string change(const std::string& members, const Values& type = peer) { return run(MOX_OP_SET, members, type); }
    std::string remove(const std::string& members, const Values& type = peer)
    {
        return run(MOX_OP_DELETE, members, type);
    }

    // Static, because the default arguments above cannot use an ordinary member of the object.
    static inline const Values ordinary{{"zoneType", "0"}}, peer{{"zoneType", "1"}};
};

TEST_F(ZoneTypeTest, ATypesCodeAndTextHaveToAgree)
{
    constexpr char invalid[] = "Invalid attribute in the zone object - z";
    constexpr char targetDriven[] = "This operation is not allowed for Target Driven Peer Zones";
    // The code or the text alone is enough. Each case creates a zone with a principal member, so a
    // missing type or an ordinary one is refused for that member, and the text has to be written
    // exactly: "Peer" is unknown.
    const Refused cases[] = {
        {peer, ""},
        {{{"zoneType", "1"}, {"zoneTypeString", "peer"}}, ""},
        {{{"zoneTypeString", "peer"}}, ""},
        {{}, invalid},
        {{{"zoneType", "0"}, {"zoneTypeString", "ordinary"}}, invalid},
        {{{"zoneType", "0"}, {"zoneTypeString", "peer"}},
         "'zone-type' and 'zone-type-string' fields do not convey the same type"},
        {{{"zoneTypeString", "Peer"}}, "Invalid zone-type-string specified in the request"},
        {{{"zoneType", "3"}}, "Invalid zone type in the request"},
        {{{"zoneType", "2"}}, targetDriven},
        {{{"zoneTypeString", "target-driven-peer"}}, targetDriven},
    };
    for (const auto& [type, error] : cases) {
        EXPECT_EQ(create("principal-entry-name=1,1", type), error) << ::testing::PrintToString(type);
        EXPECT_EQ(find("z") != nullptr, error.empty());
        // Without this, a zone left by one case would still be there in the next, where a refused
        // Create is expected to leave none.
        zoning.transaction.reset();
    }

    zoning.defined["z"] = {"zone", {"1,2"}, 2, {"1,1"}};
    // A target driven zone cannot be created, but it can be deleted as a whole. The base method is
    // called because the one of this class sends members too.
    EXPECT_EQ(ZoningTest::remove(zones, {{"zoneName", "z"}, {"zoneType", "2"}}), "");
    EXPECT_EQ(find("z"), nullptr);
}

TEST_F(ZoneTypeTest, PeerZonesHavePrincipalMembers)
{
    constexpr char noPrincipal[] = "z: zonecreate not allowed without principal member";
    EXPECT_EQ(create("entry-name=1,3"), noPrincipal) << "there is no zone to add it to";
    EXPECT_FALSE(zoning.transaction);

    EXPECT_EQ(create("entry-name=1,3|principal-entry-name=1,1|principal-entry-name=1,2"), "");
    // Adding to a peer zone works the same at a number of objects that would make ordinary zones
    // go in bulk. The second round adds 1,4 again, and it is still listed once.
    for (const int count : {1, 30000}) {
        session.objectCount = count;
        EXPECT_EQ(create("entry-name=1,4"), "");
    }
    session.objectCount = 1;
    EXPECT_EQ(find("z")->zoneType, 1);
    EXPECT_EQ(find("z")->principals, (Texts{"1,1", "1,2"}));
    EXPECT_EQ(find("z")->members, (Texts{"1,3", "1,4"}));

    // Set replaces the principal members as well, so those the zone already has do not help a
    // request without any.
    EXPECT_EQ(change("entry-name=1,3"), noPrincipal);
    EXPECT_EQ(last->operationError->library.rc, MOX_INVALID_PARAMETER);
    constexpr char unknownKind[] = "principal-entry-name=1,1|alias-entry-name=1,2";
    EXPECT_EQ(create(unknownKind), "Invalid attribute in the zone object - z");
    for (const char* members : {unknownKind, "principal-entry-name=1,1;1,2"}) {
        EXPECT_EQ(change(members), "Invalid attribute in the zone object - z");
        EXPECT_EQ(last->operationError->platform.rc, -1);
    }
    // A device cannot be an ordinary and a principal member of the same zone.
    EXPECT_EQ(change("entry-name=1,1|principal-entry-name=1,1"), "A member is not valid or not defined");
    EXPECT_EQ(remove("entry-name=1,3|principal-entry-name=1,2"), "");
    EXPECT_EQ(find("z")->principals, Texts{"1,1"});
    EXPECT_EQ(find("z")->members, Texts{"1,4"});
    // The new list has no ordinary members, so 1,4 goes too and not just the old principal.
    EXPECT_EQ(change("principal-entry-name=1,5"), "");
    EXPECT_EQ(find("z")->principals, Texts{"1,5"});
    EXPECT_TRUE(find("z")->members.empty());
}

// Documents give "principal-entry-name": [] as an entry without text.
TEST_F(ZoneTypeTest, AnEmptyListOfOneKindIsNoMember)
{
    constexpr char nobody[] = "entry-name=|entry-name=";
    EXPECT_EQ(create("principal-entry-name=|entry-name=1,1", ordinary), "");
    // Entries without text count as no members. Delete must refuse such a request, because one
    // without members removes the whole zone.
    EXPECT_EQ(change(nobody, ordinary), "Invalid or missing zone members in the zone object - z");
    EXPECT_EQ(remove(nobody, ordinary), "z: A member is not valid or not defined");
    EXPECT_EQ(membersOf("z"), Texts{"1,1"});

    zoning.transaction.reset();
    ASSERT_EQ(create("entry-name=1,2|principal-entry-name=1,1"), "");
    constexpr char morePeers[] = "principal-entry-name=|entry-name=1,3";
    // The empty principal entry is ignored. Create succeeds because it adds to a zone that has a
    // principal, while Set would leave the zone without one. After the refusal the members are as
    // Create left them.
    EXPECT_EQ(create(morePeers), "");
    EXPECT_EQ(change(morePeers), "z: zonecreate not allowed without principal member");
    EXPECT_EQ(membersOf("z"), (Texts{"1,2", "1,3"}));
}

TEST_F(ZoningTest, PutsBulkOutcomesOnTheirObjects)
{
    const InstancePtr objects[] = {object(ZORVANT_MEMTEST_ID), object(ZORVANT_MEMTEST_ID)};
    auto* entries = static_cast<ZoneBulkStatusEntry*>(calloc(2, sizeof(ZoneBulkStatusEntry)));
    entries[0] = {objects[0].get(), {-8, 0, "first line\nsecond"}};
    entries[1] = {objects[1].get(), {-9, 0, ""}};
    // Fills the message to its last byte, so reading it must stop at the size of the field and not
    // at a terminating zero.
    memset(entries[1].status.message, 'x', sizeof entries[1].status.message); // no NUL
    zoneSetBulkStatus(&session, entries, 2);

    // Begins with a value that is no result, so the check for MOX_OP_SET shows that the outcome
    // was really recorded.
    int32_t opcode = -1;
    mox_obj_err_t error{};
    MOX_GetObjError(&session, objects[0].get(), &opcode, &error);
    EXPECT_EQ(opcode, MOX_OP_SET);
    EXPECT_EQ(error.platform.rc, -8);
    EXPECT_EQ(error.platform.area, MOX_AREA_ZONE);
    EXPECT_LACKS(error.platform.desc, "\n");
    EXPECT_HOLDS(error.platform.desc, "second");
    MOX_GetObjError(&session, objects[1].get(), &opcode, &error);
    EXPECT_EQ(error.platform.rc, -9);
}

} // namespace
} // namespace mox::test
