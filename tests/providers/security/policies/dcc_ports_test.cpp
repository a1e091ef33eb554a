// The ports in DCC policies, as requests add and remove them.
#include "tests/providers/security/policies/policy_test.h"

namespace mox::test {
namespace {

class DccPortsTest : public PolicyTest {
protected:
    std::string operate(const char* action, const Texts& ports, const char* devices = "0")
    {
        return call("SecurityOperation", {{{"Action", action},
                                           {"PolicyName", "DCC_POLICY_a"},
                                           {"Members", "member=" + own},
                                           {"SwitchPorts", entries("port", ports)},
                                           {"IncludeDevice", devices}}});
    }
};

TEST_F(DccPortsTest, PortsAreRemovedOneByOneAndInAnyOrder)
{
    const struct {
        Texts created, removed;
        // The ports expected after the removal, in the form they have behind the switch name.
        const char* left; // "": none
    } cases[] = {
        {{"1", "2"}, {"1"}, "(2)"},  {{"1", "2"}, {"2", "1"}, ""}, {{"1-3", "0/5"}, {"2"}, "(1,3,0/5)"},
        {{"1-3"}, {"1", "2-3"}, ""}, {{"1", "0/5"}, {"5"}, "(1)"}, {{"*"}, {"*"}, ""},
    };
    // Taking 2 from 1-3 and 0/5 splits the range and gives (1,3,0/5), and taking 5 from 1 and 0/5
    // gives (1), so a plain port matches the form with slot 0. When no port is left, the member
    // goes too.
    for (const auto& [created, removed, left] : cases) {
        EXPECT_EQ(operate("create", created), "");
        EXPECT_EQ(operate("remove", removed), "") << created[0];
        EXPECT_EQ(policies().defined.back().members, *left ? Texts{own + left} : Texts()) << created[0];
        policies().defined.pop_back();
    }
    EXPECT_EQ(operate("create", {"1", "2"}), "");
    // Port 1 is in the policy but stays there, because one unknown port refuses the whole removal.
    EXPECT_EQ(operate("remove", {"1", "3"}), "The member is not in the policy");
    EXPECT_EQ(policies().defined.back().members, Texts{own + "(1,2)"});
    EXPECT_EQ(operate("add", {"3-"}), "The port list is not valid");
}

TEST_F(DccPortsTest, DevicesAreFoundWhateverTheFormOfThePorts)
{
    for (const char* ports : {"0-63", "0/0-63", "*"}) {
        EXPECT_EQ(operate("create", {ports}, "1"), "");
        // More than two members means that devices were added beside the ports. The removal must
        // find the same ones again to leave the list empty.
        EXPECT_GT(policies().defined.back().members.size(), 2u) << ports;
        EXPECT_EQ(operate("remove", {ports}, "1"), "");
        EXPECT_TRUE(policies().defined.back().members.empty()) << ports;
        policies().defined.pop_back();
    }
}

} // namespace
} // namespace mox::test
