// The members of monitoring groups, as changes leave them.
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {
namespace {

struct GroupMembers : MonitoringTest {
    using MonitoringTest::MonitoringTest;

    // The text keeps its prefix, so a group without members reads "member=" and not an empty text.
    std::string membersOf(const std::string& name) { return read("QMTGroup", {{"GroupName", name}})["Member"]; }
    std::string set(const std::string& name, const Texts& members, const Values& more = {})
    {
        return change("QMTGroup", Values{{"GroupName", name}, {"Member", entries("member", members)}} + more);
    }
};

TEST_F(GroupMembers, BecomeThoseThatAChangeLists)
{
    // A group made here and a predefined one go through the same steps and must behave alike.
    EXPECT_EQ(
        create("QMTGroup", {{"GroupName", "own"}, {"GType", "fc-port"}, {"Member", entries("member", {"0/1", "0/2"})}}),
        "");
    // Kept to prove at the end that a reset brings back the predefined members.
    const auto all = membersOf("ALL_F_PORTS");
    for (const char* name : {"own", "ALL_F_PORTS"}) {
        // For REST, the given list replaces the members: what it leaves out goes, what is new
        // comes.
        EXPECT_EQ(set(name, {"0/2"}), "") << name;
        EXPECT_EQ(membersOf(name), "member=0/2") << name;
        EXPECT_EQ(set(name, {"0/2", "0/40"}), "") << name;
        EXPECT_EQ(membersOf(name), "member=0/2|member=0/40") << name;
        session.flags = 0;
        // Other sessions need the action "update" for the same effect.
        EXPECT_EQ(set(name, {"0/3"}, {{"Action", "update"}}), "") << name;
        // An empty Member beside an Addlist or Dellist does not empty the group. So 0/3 stays, 0/4
        // joins it, and the empty Dellist removes nothing.
        EXPECT_EQ(set(name, {""}, {{"Action", "update"}, {"Addlist", entries("port", {"0/4"})}}), "") << name;
        EXPECT_EQ(set(name, {""}, {{"Action", "update"}, {"Dellist", entries("port", {""})}}), "") << name;
        session.flags = MOX_SESSION_REST;
        EXPECT_EQ(membersOf(name), "member=0/3|member=0/4") << name;
        // The second round empties a group that is already empty, which must succeed too.
        for (const char* again : {"", " again"}) {
            EXPECT_EQ(set(name, {""}), "") << name << again;
            EXPECT_EQ(membersOf(name), "member=") << name << again;
        }
        EXPECT_EQ(set(name, {"0/3"}), "") << name;
        session.flags = 0;
        // Without Addlist or Dellist, the empty Member does empty the group.
        EXPECT_EQ(set(name, {""}, {{"Action", "update"}}), "") << name;
        session.flags = MOX_SESSION_REST;
        EXPECT_EQ(membersOf(name), "member=") << name;
    }
    session.flags = 0;
    EXPECT_EQ(change("QMTGroup", {{"GroupName", "ALL_F_PORTS"}, {"Action", "reset"}}), "");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(membersOf("ALL_F_PORTS"), all);
}

TEST_F(GroupMembers, AnEmptyListKeepsThosePortsThatThePatternSelects)
{
    auto& name = tarix::model().ports.at(5).name;
    for (const uint32_t flags : {0u, uint32_t{MOX_SESSION_REST}}) {
        // Both groups exist at the end of the loop, so each needs its own name.
        const auto group = format("east%u", flags);
        // Without a matching name, port 5 is no choice of the pattern when the group is made, so
        // both ports become fixed members.
        name = "";
        EXPECT_EQ(create("QMTGroup", {{"GroupName", group},
                                      {"GType", "fc-port"},
                                      {"featureName", "port-name"},
                                      {"pattern", "east*"},
                                      {"Member", entries("member", {"0/5", "0/6"})}}),
                  "");
        EXPECT_EQ(membersOf(group), "member=0/5|member=0/6");
        // Now the pattern selects port 5 as well. Emptying the list removes the fixed members, and
        // 0/5 stays because of its name alone.
        name = "east5";
        session.flags = flags;
        EXPECT_EQ(set(group, {""}, flags ? Values() : Values{{"Action", "update"}}), "");
        session.flags = MOX_SESSION_REST;
        EXPECT_EQ(membersOf(group), "member=0/5") << flags;
    }
}

struct MovedMembers : GroupMembers {
    MovedMembers() : GroupMembers(tarix::Preset::Chassis) {}
};

TEST_F(MovedMembers, APortThatLeavesIsNoLongerPaused)
{
    auto& paused = state<tarix::MonitoringStore>().paused;
    // Ports and SFPs are paused by port number, so the move of port 1 ends both pauses. The "1"
    // among the circuits is a circuit's number and must stay.
    paused[MD_PORTS] = paused[MD_SFPS] = {"1", "2"};
    paused[MD_CIRCUITS] = {"1"};
    tarix::movePort(1, 1);
    EXPECT_EQ(paused[MD_PORTS], Texts{"2"});
    EXPECT_EQ(paused[MD_SFPS], Texts{"2"});
    EXPECT_EQ(paused[MD_CIRCUITS], Texts{"1"});
}

} // namespace
} // namespace mox::test
