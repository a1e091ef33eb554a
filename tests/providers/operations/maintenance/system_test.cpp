#include <mox/maintenance.h>

#include "core/async/request_files.h"
#include "providers/operations/system/factory_reset.h"
#include "tarix/ipc.h"
#include "tests/documents.h"
#include "tests/providers/operations/maintenance/maintenance_test.h"

namespace mox::test {
namespace {

Texts commands()
{
    return tarix::journal(tarix::Event::Run);
}

class SystemTest : public MaintenanceTest {
protected:
    explicit SystemTest(tarix::Preset preset = tarix::Preset::FixedPort) : MaintenanceTest(preset)
    {
        timeToAnswerReset = {};
    }

    std::string reset(const Values& features = {{"clearfeatures", "feature=all"}})
    {
        return call("FactoryReset", {features});
    }

    std::string setDate(const Values& changes)
    {
        const Values usual = {{"DayOfMonth", "5"}, {"Month", "mar"}, {"Year", "2024"}, {"Hour", "14"}, {"Minute", "7"}};
        const auto errors = call("DateOperation", {usual + changes});
        return errors.empty() ? answers.at(0)["DateStatusMessage"] : errors;
    }
};

TEST_F(SystemTest, AFactoryResetEndsInAReboot)
{
    EXPECT_HOLDS(reset(), "All logical switches must be disabled");
    auto& first = tarix::model().switches.at(0);
    tarix::setSwitchEnabled(first, false);
    first.config["switch.edgeHoldTime"] = 80;
    ASSERT_EQ(reset(), "");
    EXPECT_EQ(answers.at(0)["FactoryresetStatusMessage"], "Factoryreset operation is completed successfully.");
    EXPECT_EQ(first.committedConfig.at("switch.edgeHoldTime"), tarix::ConfigValue(220));
    for (const char* name : {"velquistprofile", "MgmtAppCfg", "SecCryptoCfg"})
        EXPECT_VALUES(list(name).at(0)) << name;
    EXPECT_TRUE(comesTrue([] { return commands() == Texts{"reboot -s -c -r ChassisConfig"}; }))
        << ::testing::PrintToString(commands());

    std::filesystem::remove(tarix::path("/tarix/cliexec/reboot"));
    EXPECT_EQ(reset(),
              "0 Factoryreset operation is completed successfully, but failed to reboot. Reboot system manually");
}

TEST_F(SystemTest, NothingElseLeadsToAReboot)
{
    const std::pair<Values, const char*> cases[] = {
        {{}, "No feature given"},
        {{{"setfeatures", "feature=ip"}, {"keepfeatures", "feature=all"}},
         "Operation not supported - Set is not supported with clear or keep features."},
        {{{"clearfeatures", "feature=all"}, {"keepfeatures", "feature=ip"}},
         "Operation not supported - Both clear and keep features specified."},
        {{{"setfeatures", ""}}, "No argument in set feature"},
        {{{"keepfeatures", "features=ip"}}, "invalid property name"},
        {{{"keepfeatures", "feature=IP"}}, "Invalid argument in keep feature"},
        {{{"clearfeatures", "feature=all|feature=all"}}, "conflicting argument in clear feature"},
    };
    for (const auto& [features, expected] : cases)
        EXPECT_EQ(reset(features), std::string("0xff1002 ") + expected);
    for (const auto& [code, expected] :
         {std::pair{-11, "0xff1002 Factoryreset operation failed with code -11"},
          {-10, "0xfffffff6 Failed to configure switch with secured ciphers and protocol"},
          {-3, "0xff1002 HA state is not in sync. Aborting factory reset operation"},
          {2, "0xff1002 Factoryreset operation failed with code 2"}}) {
        tarix::fail("factory_reset", code);
        EXPECT_EQ(reset(), expected);
    }
    EXPECT_EQ(reset({{"setfeatures", "feature=security-default"}}), "");
    EXPECT_TRUE(answers.empty());
    EXPECT_TRUE(comesTrue([] { return commands() == Texts{"cipherutil restarthttps"}; }))
        << ::testing::PrintToString(commands());
    const auto& stored = tarix::model().switches.at(0).committedConfig;
    EXPECT_EQ(stored.at("protocol.https"), tarix::ConfigValue("TLSv1.2"));
    EXPECT_EQ(stored.at("mac.ssh"), tarix::ConfigValue("hmac-sha2-256,hmac-sha2-512"));
    std::filesystem::remove(tarix::path("/tarix/rbin/cipherutil"));
    EXPECT_EQ(reset({{"setfeatures", "feature=security-default"}}),
              "0x90000 The security defaults are set, but HTTPS could not be restarted");
}

TEST_F(SystemTest, SetsTheClock)
{
    const char* done = "date operation is completed successfully.";
    const std::pair<Values, const char*> cases[] = {
        {{}, done},
        {{{"DayOfMonth", "29"}, {"Month", "feb"}, {"Year", "2000"}}, done},
        {{{"DayOfMonth", "29"}, {"Month", "feb"}, {"Year", "2023"}},
         "0xff1002 Invalid value for day-of-month in feb for non leap year"},
        {{{"DayOfMonth", "30"}, {"Month", "feb"}}, "0xff1002 Invalid value for day-of-month in feb for leap year"},
        {{{"DayOfMonth", "31"}, {"Month", "apr"}}, "0xff1002 Invalid value for day-of-month"},
        {{{"DayOfMonth", "0"}, {"Month", "Mar"}}, "0xff1002 Invalid value in day-of-month"},
        {{{"Month", "Mar"}}, "0xff1002 Invalid value in month"},
        {{{"Year", "1969"}}, "0xff1002 Invalid value in year"},
        {{{"Year", "2100"}}, "0xff1002 Invalid value in year"},
        {{{"Hour", "24"}}, "0xff1002 Invalid value in hour"},
    };
    for (const auto& [changes, expected] : cases)
        EXPECT_EQ(setDate(changes), expected);
    EXPECT_EQ(commands(), (Texts{"date 0305140724", "date 0229140700"}));
    tarix::installCommand("/tarix/cliexec/date", "echo 'The clock follows a server'");
    EXPECT_EQ(setDate({}), "The clock follows a server");
    tarix::installCommand("/tarix/cliexec/date");
    EXPECT_EQ(setDate({}), "date operation is failed.");
}

TEST_F(SystemTest, ACommandNeverLeavesItsSearchPath)
{
    tarix::installCommand("/tarix/link_bin/silent");
    const std::pair<std::string, const char*> cases[] = {
        {"", "Command size is invalid"},
        {std::string(1025, 'x'), "Command size is invalid"},
        {"/bin/sh", "Unsupported command received"},
        {" /bin/sh", "Unsupported command received"},
        {"../cliexec/version", "Unsupported command received"},
        {"sh", "Unable to execute the command"},
        {"silent", "Unable to execute the command"},
        {" firmwareshow /a/path", ""},
    };
    for (const auto& [line, expected] : cases)
        EXPECT_EQ(call("CLICommand", {{{"CmdBuffer", line}}}), expected) << line;
    EXPECT_EQ(readFile(requestFile(0)), "TVYX v9.2.0\n");
    EXPECT_EQ(call("CLICommand", {}), "0xb0000 Invalid command input received");
    EXPECT_EQ(call("AbortOperation", {{{"messageId", "7"}}}), "Invalid message id received");
}

TEST_F(SystemTest, CommandsSideBySideKeepTheirOutcomes)
{
    tarix::installCommand("/tarix/link_bin/good", "/bin/sleep 0.02; echo well");
    tarix::installCommand("/tarix/link_bin/bad", "/bin/sleep 0.02; exit 1");
    std::vector<std::jthread> callers;
    for (const std::string command : {"good", "bad", "good", "bad"}) {
        callers.emplace_back([this, command, own = session]() mutable {
            const auto document = requestFor(
                *MOX_getClassByName("Zorvant_CLICommand"), Form::PlainXml, "Extrinsic",
                R"(<Property name="CmdBuffer" type="string"><Value>)" + command + "</Value></Property>", "CLICommand");
            for (int i = 0; i < 5; ++i) {
                const auto reply = replyTo(own, wwn, document).reply;
                EXPECT_EQ(reply.find("Unable to execute") != reply.npos, command == "bad") << reply;
            }
        });
    }
}

TEST_F(SystemTest, ListsDynamicFeatures)
{
    EXPECT_EQ(columns(list("DynamicFeature"), "FeatureName"), (Texts{"tls13", "fastlogin"}));
    EXPECT_EQ(columns(list("DynfeatureWyr"), "Freedata"), (Texts{"", "", "depth=64"}));
    tarix::installCommand("/tarix/cliexec/dft",
                          "printf '1\\037\\037Cat\\037" + std::string(200, 'N') + "\\037D\\037E\\n2\\n'");
    EXPECT_EQ(columns(list("DynamicFeature"), "FeatureId CategoryName FeatureName DefaultstatusE CurrentstatusE"),
              (Texts{"1 cat " + std::string(64, 'n') + " 0 1", "2   0 0"}));
    tarix::installCommand("/tarix/cliexec/dft", "exit 1");
    EXPECT_EQ(columns(list("DynamicFeature"), "FeatureId"), Texts{"0xff100c DFT command failed"});
}

TEST_F(SystemTest, CertificatesAreKnownByTheirNames)
{
    for (const char* name :
         {"a.swcert.local.pem", "b.swcert.remote.crt", "c.swcert.remote.pem.bak", ".swcert.local.pem"})
        tarix::writeFile(std::string("/etc/tarix/certs/extn/") + name, "");
    EXPECT_EQ(columns(list("Certificate"), "CertDetails"),
              (Texts{"name=a.pem|key=a|desc=NULL|issuingAuth=NULL|Type=1",
                     "name=b.pem|key=b|desc=NULL|issuingAuth=NULL|Type=2"}));
}

TEST_F(SystemTest, AQuestionGoesToTheDaemonAsItIs)
{
    const tarix::IpcService daemon("MOXDIPC", [](const tarix::IpcRequest& request) {
        return std::optional(std::to_string(request.message) + request.data);
    });
    char reply[32] = "";
    EXPECT_EQ(mox_getFdbData(0, "twelve bytes", reply, sizeof reply), 0);
    EXPECT_STREQ(reply, "38twelve bytes");
}

class ChassisSystemTest : public SystemTest {
protected:
    ChassisSystemTest() : SystemTest(tarix::Preset::Chassis) {}
};

TEST_F(ChassisSystemTest, BothProcessorsRebootAfterAReset)
{
    tarix::fail("factory_reset", 0);
    EXPECT_EQ(reset({{"keepfeatures", "feature=ip"}}), "");
    EXPECT_TRUE(comesTrue([] { return commands() == Texts{"chassisreboot -m -f"}; }))
        << ::testing::PrintToString(commands());
}

} // namespace
} // namespace mox::test
