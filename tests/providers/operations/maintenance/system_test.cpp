#include <mox/maintenance.h>

#include "core/async/request_files.h"
#include "providers/operations/system/factory_reset.h"
#include "tarix/ipc.h"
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

    using Lists = std::map<std::string, std::vector<MapEntry>>;

    std::string reset(const Lists& lists = {{"clearfeatures", {{"feature", "all"}}}})
    {
        auto parameters = make("Zorvant_FactoryReset");
        for (const auto& [name, entries] : lists)
            setMaps(property(&session, *parameters, *MOX_getPropertyIdByName(&parameters->classId, name.c_str())),
                    entries);
        return call("FactoryReset", std::move(parameters));
    }

    std::string setDate(Values changes)
    {
        changes.insert({{"DayOfMonth", "5"}, {"Month", "mar"}, {"Year", "2024"}, {"Hour", "14"}, {"Minute", "7"}});
        const auto error = call("DateOperation", make("Zorvant_DateOperation", changes));
        return error.empty() ? textIn(*answer(), "DateStatusMessage") : error;
    }
};

TEST_F(SystemTest, AFactoryResetEndsInAReboot)
{
    EXPECT_TRUE(reset().starts_with("All logical switches must be disabled"));
    auto& first = tarix::model().switches.at(0);
    tarix::setSwitchEnabled(first, false);
    first.config["switch.edgeHoldTime"] = 80;
    ASSERT_EQ(reset(), "");
    EXPECT_EQ(textIn(*answer(), "FactoryresetStatusMessage"), "Factoryreset operation is completed successfully.");
    EXPECT_EQ(first.committedConfig.at("switch.edgeHoldTime"), tarix::ConfigValue(220));
    for (const char* name : {"Zorvant_velquistprofile", "Zorvant_MgmtAppCfg", "Zorvant_SecCryptoCfg"})
        for (const auto& one : list(name))
            EXPECT_EQ(errorOf(*one), "") << name;
    EXPECT_TRUE(comesTrue([] { return commands() == Texts{"reboot -s -c -r ChassisConfig"}; }));

    std::filesystem::remove(tarix::path("/tarix/cliexec/reboot"));
    EXPECT_EQ(reset(),
              "Factoryreset operation is completed successfully, but failed to reboot. Reboot system manually");
}

TEST_F(SystemTest, NothingElseLeadsToAReboot)
{
    const MapEntry all{"feature", "all"}, ip{"feature", "ip"};
    const std::pair<Lists, const char*> cases[] = {
        {{}, "No feature given"},
        {{{"setfeatures", {ip}}, {"keepfeatures", {all}}},
         "Operation not supported - Set is not supported with clear or keep features."},
        {{{"clearfeatures", {all}}, {"keepfeatures", {ip}}},
         "Operation not supported - Both clear and keep features specified."},
        {{{"setfeatures", {}}}, "No argument in set feature"},
        {{{"keepfeatures", {{"features", "ip"}}}}, "invalid property name"},
        {{{"keepfeatures", {{"feature", "IP"}}}}, "Invalid argument in keep feature"},
        {{{"clearfeatures", {all, all}}}, "conflicting argument in clear feature"},
    };
    for (const auto& [lists, expected] : cases)
        EXPECT_EQ(reset(lists), expected);
    for (const int code : {-11, -10, -9, -7, -3, 2}) {
        tarix::fail("factory_reset", code);
        EXPECT_NE(reset(), "");
        EXPECT_EQ(result.code, code == -10 ? code : MOX_INVALID_PARAMETER);
    }
    EXPECT_EQ(reset({{"setfeatures", {{"feature", "security-default"}}}}), "");
    EXPECT_FALSE(answer());
    EXPECT_TRUE(comesTrue([] { return commands() == Texts{"cipherutil restarthttps"}; }));
    const auto& stored = tarix::model().switches.at(0).committedConfig;
    EXPECT_EQ(stored.at("protocol.https"), tarix::ConfigValue("TLSv1.2"));
    EXPECT_EQ(stored.at("mac.ssh"), tarix::ConfigValue("hmac-sha2-256,hmac-sha2-512"));
    std::filesystem::remove(tarix::path("/tarix/rbin/cipherutil"));
    EXPECT_NE(reset({{"setfeatures", {{"feature", "security-default"}}}}), "");
}

TEST_F(SystemTest, SetsTheClock)
{
    const char* done = "date operation is completed successfully.";
    const std::pair<Values, const char*> cases[] = {
        {{}, done},
        {{{"DayOfMonth", "29"}, {"Month", "feb"}, {"Year", "2000"}}, done},
        {{{"DayOfMonth", "29"}, {"Month", "feb"}, {"Year", "2023"}},
         "Invalid value for day-of-month in feb for non leap year"},
        {{{"DayOfMonth", "30"}, {"Month", "feb"}}, "Invalid value for day-of-month in feb for leap year"},
        {{{"DayOfMonth", "31"}, {"Month", "apr"}}, "Invalid value for day-of-month"},
        {{{"DayOfMonth", "0"}, {"Month", "Mar"}}, "Invalid value in day-of-month"},
        {{{"Month", "Mar"}}, "Invalid value in month"},
        {{{"Year", "1969"}}, "Invalid value in year"},
        {{{"Year", "2100"}}, "Invalid value in year"},
        {{{"Hour", "24"}}, "Invalid value in hour"},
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
        EXPECT_EQ(call("CLICommand", make("Zorvant_CLICommand", {{"CmdBuffer", line}})), expected) << line;
    EXPECT_EQ(readFile(requestFile(0)), "TVYX v9.2.0\n");
    EXPECT_EQ(call("CLICommand"), "Invalid command input received");
    EXPECT_EQ(call("AbortOperation", make("Zorvant_AbortOperation", {{"messageId", "7"}})),
              "Invalid message id received");
}

TEST_F(SystemTest, CommandsSideBySideKeepTheirOutcomes)
{
    tarix::installCommand("/tarix/link_bin/good", "/bin/sleep 0.02; echo well");
    tarix::installCommand("/tarix/link_bin/bad", "/bin/sleep 0.02; exit 1");
    std::vector<std::jthread> callers;
    for (const std::string command : {"good", "bad", "good", "bad"}) {
        callers.emplace_back([this, command, own = session]() mutable {
            const auto document = R"(<Request opcode="Extrinsic" opname="CLICommand" objectCount="1">
                <Class name="Zorvant_CLICommand" majorVersion="1" minorVersion="3" propertyCount="1">
                <Property name="CmdBuffer" type="string"><Value>)" +
                                  command + "</Value></Property></Class></Request>";
            for (int i = 0; i < 5; ++i) {
                char* text = nullptr;
                int32_t length = 0;
                mox_xmlHandler(&own, document.c_str(), 0, &text, &length, wwn, nullptr, nullptr, nullptr);
                const std::string reply = text ? text : "";
                free(text);
                EXPECT_EQ(reply.find("Unable to execute") != reply.npos, command == "bad") << reply;
            }
        });
    }
}

TEST_F(SystemTest, ListsDynamicFeatures)
{
    EXPECT_EQ(column("Zorvant_DynamicFeature", "FeatureName"), (Texts{"tls13", "fastlogin"}));
    EXPECT_EQ(column("Zorvant_DynfeatureWyr", "Freedata"), (Texts{"", "", "depth=64"}));
    tarix::installCommand("/tarix/cliexec/dft",
                          "printf '1\\037\\037Cat\\037" + std::string(200, 'N') + "\\037D\\037E\\n2\\n'");
    const auto features = list("Zorvant_DynamicFeature");
    ASSERT_EQ(features.size(), 2u);
    EXPECT_EQ(textIn(*features[0], "FeatureName"), std::string(64, 'n'));
    EXPECT_EQ(integerOf(*features[0]->find("DefaultstatusE")), 0);
    EXPECT_EQ(integerOf(*features[0]->find("CurrentstatusE")), 1);
    EXPECT_EQ(textIn(*features[1], "CategoryName"), "");
    tarix::installCommand("/tarix/cliexec/dft", "exit 1");
    EXPECT_TRUE(list("Zorvant_DynamicFeature").empty());
    EXPECT_RESULT(result, MOX_NO_RESOURCES, "DFT command failed");
}

TEST_F(SystemTest, CertificatesAreKnownByTheirNames)
{
    for (const char* name :
         {"a.swcert.local.pem", "b.swcert.remote.crt", "c.swcert.remote.pem.bak", ".swcert.local.pem"})
        tarix::writeFile(std::string("/etc/tarix/certs/extn/") + name, "");
    const auto all = list("Zorvant_Certificate");
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(valuesOfMaps(*all[0], "CertDetails"), (Texts{"a.pem", "a", "NULL", "NULL", "1"}));
    EXPECT_EQ(valuesOfMaps(*all[1], "CertDetails"), (Texts{"b.pem", "b", "NULL", "NULL", "2"}));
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
    EXPECT_EQ(reset({{"keepfeatures", {{"feature", "ip"}}}}), "");
    EXPECT_TRUE(comesTrue([] { return commands() == Texts{"chassisreboot -m -f"}; }));
}

} // namespace
} // namespace mox::test
