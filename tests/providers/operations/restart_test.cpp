#include "providers/operations/restart.h"

#include <filesystem>
#include <fstream>

#include "platform/system/files.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

class RestartTest : public ObjectTest {
protected:
    RestartTest()
    {
        timeToAnswer = std::chrono::milliseconds(0);
        // Each command waits until the test has received the reply.
        for (const char* command : {"/tarix/cliexec/reboot", "/tarix/cliexec/sysshutdown"})
            tarix::installCommand(
                command,
                "while [ ! -e \"$MOX_ROOT/answered\" ]; do [ $((tries += 1)) -lt 1000 ] || exit 1; sleep 0.01; done\n"
                "echo \"$(cat) $ROLE_ID $LOGIN_ID $CURRENT_VF\" >\"$MOX_ROOT/down.new\"\n"
                "mv \"$MOX_ROOT/down.new\" \"$MOX_ROOT/down\"");
    }

    std::string ask(const std::string& action) { return call("RestartOperation", {{{"RestartOption", action}}}); }

    // Lets the command continue, and returns its input and environment.
    static std::string goDown()
    {
        std::ofstream(tarix::path("/answered"));
        EXPECT_TRUE(comesTrue([] { return readFile("/down").has_value(); })) << "the switch does not go down";
        return readFile("/down").value_or("");
    }
};

TEST_F(RestartTest, AnswersBeforeTheSwitchRestarts)
{
    EXPECT_EQ(ask("reboot"), "");
    EXPECT_EQ(columns(answers, "RestartStatusMessage"), Texts{"The system is going down for reboot NOW!"});
    EXPECT_TRUE(goDown().starts_with("y "));
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{"reboot"});
}

TEST_F(RestartTest, AHaltIsAudited)
{
    EXPECT_EQ(ask("sysshutdown"), "");
    EXPECT_EQ(columns(answers, "RestartStatusMessage"), Texts{"The system is going down for system halt NOW!"});
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{"audit 4 admin"});
    EXPECT_EQ(goDown(), " admin root 0\n");
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{"sysshutdown -f"});
}

TEST_F(RestartTest, AnythingElseStartsNothing)
{
    for (const char* action : {"Reboot", "reboot ", "reboo", ""})
        EXPECT_EQ(ask(action), "0xff1002 Invalid input");
    EXPECT_EQ(call("RestartOperation", {{}}), "0xff1002 No optione given");
    EXPECT_EQ(callWith("RestartOperation", make("Memtest")), "object: Invalid class name");

    std::filesystem::remove(tarix::path("/tarix/cliexec/sysshutdown"));
    EXPECT_EQ(ask("sysshutdown"), "0x90000 The system could not be taken down");
    EXPECT_TRUE(tarix::journal(tarix::Event::Raised).empty()) << "the switch stays up";
    EXPECT_TRUE(tarix::journal(tarix::Event::Run).empty());
}

} // namespace
} // namespace mox::test
