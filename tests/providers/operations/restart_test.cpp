#include "providers/operations/restart.h"

#include <filesystem>
#include <fstream>
#include <thread>
#include <mox/classes/core.h>
#include <mox/classes/operations.h>

#include "platform/system/files.h"
#include "tests/providers/operations/method_test.h"

using namespace mox;
using namespace mox::test;

namespace {

class RestartTest : public MethodTest {
protected:
    RestartTest()
    {
        timeToAnswer = std::chrono::milliseconds(0);
        // Each command waits until the test has received the reply.
        for (const char* command : {"/tarix/cliexec/reboot", "/tarix/cliexec/sysshutdown"})
            tarix::installCommand(command, "while [ ! -e \"$MOX_ROOT/answered\" ]; do sleep 0.01; done\n"
                                           "echo \"$(cat) $ROLE_ID $LOGIN_ID $CURRENT_VF\" >\"$MOX_ROOT/down.new\"\n"
                                           "mv \"$MOX_ROOT/down.new\" \"$MOX_ROOT/down\"");
    }

    MOX_Result ask(const char* action)
    {
        auto parameters = object(ZORVANT_RESTARTOPERATION_ID);
        if (action)
            set(&session, *parameters, ZORVANT_RESTARTOPERATION_RESTARTOPTION_ID, action);
        return call("RestartOperation", std::move(parameters));
    }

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
    EXPECT_RESULT(ask("reboot"), MOX_SUCCESS, "");
    ASSERT_TRUE(answer());
    EXPECT_EQ(findText(*answer(), ZORVANT_RESTARTSTATUS_RESTARTSTATUSMESSAGE_ID),
              "The system is going down for reboot NOW!");
    EXPECT_TRUE(goDown().starts_with("y "));
    EXPECT_EQ(tarix::journal(tarix::Event::Run), std::vector<std::string>{"reboot"});
}

TEST_F(RestartTest, AHaltIsAudited)
{
    EXPECT_RESULT(ask("sysshutdown"), MOX_SUCCESS, "");
    ASSERT_TRUE(answer());
    EXPECT_EQ(findText(*answer(), ZORVANT_RESTARTSTATUS_RESTARTSTATUSMESSAGE_ID),
              "The system is going down for system halt NOW!");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), std::vector<std::string>{"audit 4 admin"});
    EXPECT_EQ(goDown(), " admin root 0\n");
    EXPECT_EQ(tarix::journal(tarix::Event::Run), std::vector<std::string>{"sysshutdown -f"});
}

TEST_F(RestartTest, AnythingElseStartsNothing)
{
    for (const char* action : {"Reboot", "reboot ", "reboo", ""})
        EXPECT_RESULT(ask(action), MOX_INVALID_PARAMETER, "Invalid input");
    EXPECT_RESULT(ask(nullptr), MOX_INVALID_PARAMETER, "No optione given");
    EXPECT_RESULT(call("RestartOperation", object(ZORVANT_MEMTEST_ID)), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(input().objectError), "Invalid class name");

    std::filesystem::remove(tarix::path("/tarix/cliexec/sysshutdown"));
    EXPECT_EQ(ask("sysshutdown").code, MOX_FAILED);
    EXPECT_TRUE(tarix::journal(tarix::Event::Raised).empty()) << "the switch stays up";
    EXPECT_TRUE(tarix::journal(tarix::Event::Run).empty());
}

} // namespace
