#include "platform/system/caller.h"
#include "platform/text/base64.h"
#include "providers/operations/download_files.h"
#include "tarix/port_config.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/logging/logs.h"
#include "tests/documents.h"
#include "tests/providers/operations/maintenance/maintenance_test.h"

namespace mox::test {
namespace {

class ConfigurationTest : public MaintenanceTest {
protected:
    using MaintenanceTest::MaintenanceTest;

    std::string upload(const Values& values = {})
    {
        EXPECT_EQ(callWith("ConfigUpload", make("ConfigParams", values)), "");
        EXPECT_EQ(answers.at(0)["Status"], "Config upload success");
        EXPECT_FALSE(exists("/tmp/cfgData_upld.buf"));
        return answers.at(0)["Buffer"];
    }

    std::string download(const Values& values)
    {
        const auto errors = callWith("ConfigDownload", make("ConfigParams", values));
        return errors.empty() ? answers.at(0)["Status"] : errors;
    }

    // Returns status, percentage and messages.
    std::string pollAfterDownload()
    {
        EXPECT_FALSE(exists(configDownloadRunning));
        auto status = poll("configdownload");
        const auto& messages = status["ConfigDownloadStatus"];
        return status["status"] + ' ' + status["PercentageComplete"] + (messages.empty() ? "" : ' ' + messages);
    }

    // Downloads a configuration by REST. Returns what the poll after it tells.
    std::string downloadByRest(const Values& values)
    {
        const auto errors = call("ConfigDownload", {values});
        const auto told = pollAfterDownload();
        EXPECT_EQ(errors.empty(), told.starts_with("done")) << told; // the reply and the poll report the same outcome
        return told;
    }

    InstancePtr server(const std::string& host = "192.0.2.30")
    {
        return make("Connection", {{"Protocol", "scp"},
                                   {"HostIp", host},
                                   {"User", "keeper"},
                                   {"Password", "keeper-Pass1"},
                                   {"Path", "/saved.txt"}});
    }

    tarix::LogicalSwitch& first = tarix::model().switches.at(0);
};

TEST_F(ConfigurationTest, ASavedConfigurationBringsTheOldSettingsBack)
{
    auto& zoning = first.part<tarix::Zoning>();
    zoning.defined["peers"] = {"zone", {"1,2", "1,3"}, 1, {"1,1"}};
    const auto zones = zoning.defined;
    tarix::model().ports.at(3).name = "odd: 100%\n[name]";
    const auto name = first.name;
    EXPECT_EQ(portCfgPersistentDisableAudit(5, 1, 0), 0);
    const auto saved = upload();

    first.name = "changed";
    first.config["switch.edgeHoldTime"] = 80;
    first.config["new.key"] = 1;
    tarix::model().ports.at(3).name = "other";
    zoning.defined.clear();
    EXPECT_EQ(portCfgPersistentEnableAudit(5), 0);
    EXPECT_EQ(tarix::model().records.ports[5].state, PortRecord::ONLINE);
    EXPECT_EQ(portCfgPersistentDisableAudit(6, 1, 0), 0);
    EXPECT_EQ(download({{"Buffer", saved}, {"Params", "validateOnlyPlease"}}), "validation_successful");
    EXPECT_EQ(first.name, "changed");
    EXPECT_EQ(download({{"Buffer", saved}}), "download_successful");
    EXPECT_EQ(first.name, name);
    EXPECT_EQ(first.committedConfig.at("switch.edgeHoldTime"), tarix::ConfigValue(220));
    EXPECT_EQ(tarix::model().ports.at(3).name, "odd: 100%\n[name]");
    EXPECT_EQ(zoning.defined, zones);
    EXPECT_EQ(tarix::model().records.ports[5].state, PortRecord::OFFLINE);
    EXPECT_EQ(tarix::model().records.ports[6].state, PortRecord::ONLINE);
    EXPECT_EQ(upload(), saved);
    EXPECT_LACKS(upload({{"UploadZoneCfg", "0"}}), "peers");
}

TEST_F(ConfigurationTest, AFileThatIsNotTakenIsAnIssue)
{
    const auto saved = upload();
    first.config["fabric.ops.BBCredit"] = 8;
    EXPECT_EQ(download({{"Buffer", saved}, {"Params", "validateOnly"}}), "validation_failed");
    EXPECT_EQ(answers.at(0)["ReasonCodes"], "SWITCH_ONLINE");
    EXPECT_EQ(answers.at(0)["StatusDetails"],
              "<ConfigIssues itemCount=\"1\">\n<ConfigIssue>\n<Severity>Error</Severity>\n<Key>MOX_CONFIG_KEY</Key>\n"
              "<Value>-1000</Value>\n<ReasonCode>SWITCH_ONLINE</ReasonCode>\n"
              "<Description>Switch needs to be disabled</Description>\n</ConfigIssue>\n</ConfigIssues>");
    EXPECT_EQ(download({{"Buffer", saved + "broken\n"}}), "download_failed");
    EXPECT_EQ(answers.at(0)["ReasonCodes"], "MOX_CFGDWLD_FAIL");
    EXPECT_HOLDS(answers.at(0)["StatusDetails"], "is no &lt;key&gt;:&lt;value&gt;");
    EXPECT_EQ(download({{"Buffer", saved + "[access-gateway]\n"}}),
              "Access Gateway configuration file cannot be downloaded on a Non-Access Gateway platform");
}

TEST_F(ConfigurationTest, PlainParametersAreChecked)
{
    const std::pair<Values, const char*> cases[] = {
        {{}, "No data to perform config download or validate."},
        {{{"Params", "validate"}}, "Params: Unknown Params Value"},
        {{{"FabricID", "-4"}}, "FabricID: FabricID property value is invalid"},
        {{{"TemplateFabricID", "129"}}, "TemplateFabricID: TemplateFabricID property value is invalid"},
        {{{"FabricID", "-3"}, {"TemplateFabricID", "1"}},
         "TemplateFabricID: TemplateFabricID property must be used with FabricID property"},
        {{{"UploadZoneCfg", "4294967295"}}, "UploadZoneCfg: UploadZoneCfg property value is invalid"},
        {{{"Buffer", "x"}, {"FabricID", "7"}}, "There is no logical switch with the fabric id 7"},
    };
    for (const auto& [values, expected] : cases)
        EXPECT_EQ(download(values), expected);
    EXPECT_EQ(callWith("ConfigDownload", make("ConfigParams", {{"Buffer", "x"}}), server()),
              "Both buffer property and Connection class should not co-exist");
    EXPECT_EQ(callWith("ConfigDownload", server(), server()), "Duplicate Zorvant_Connection class");
    EXPECT_EQ(callWith("ConfigDownload", server(), server(), server()), "0xff1002 Invalid no. of objects");
    EXPECT_EQ(callWith("ConfigUpload", make("ConfigParams", {{"TemplateFabricID", "1"}})),
              "TemplateFabricID: TemplateFabricID property only supported for config download");
    EXPECT_EQ(callWith("ConfigUpload", make("ConfigParams", {{"FabricID", "7"}})), "VF_ID not present");
    EXPECT_EQ(callWith("ConfigUpload", make("ConfigParams", {{"FabricID", "-3"}})), "Virtual fabrics are not enabled");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{"upload failed 8 0"});
    EXPECT_FALSE(exists("/tmp/cfgData_upld.buf"));
}

TEST_F(ConfigurationTest, TheFileMayLieOnAServer)
{
    tarix::writeFile("/remote/192.0.2.30/saved.txt", upload());
    first.name = "changed";
    EXPECT_EQ(callWith("ConfigDownload", server("192.0.2.31")), "Login/File Information Incorrect");
    EXPECT_EQ(callWith("ConfigDownload", server("-oProxyCommand=x")), "HostIp: Ip address/domain verification failed");
    tarix::fail("allocErrInfo", 0);
    EXPECT_EQ(callWith("ConfigDownload", server()), "Config dwnld: allocErrInfo() failed");
    EXPECT_EQ(callWith("ConfigDownload", server()), "");
    EXPECT_EQ(answers.at(0)["Status"], "download_successful");
    EXPECT_NE(first.name, "changed");
    EXPECT_FALSE(exists("/tmp/cfgData_mox.buf"));
}

TEST_F(ConfigurationTest, AFailedRestDownloadIsNeverDone)
{
    const auto saved = base64Encode(upload({{"FabricID", "-1"}}));
    const auto with = [&](const char* option, const Values& changes = {}) {
        return Values{{"Configpayload", saved}, {"ConfigDownOption", option}} + changes;
    };
    const std::string wrongOption = "error 0 message=Invalid configuration download option specified.";
    const std::pair<Values, std::string> cases[] = {
        {with("all"), "done 100"},
        {with("Switch"), wrongOption},
        {with("chassis", {{"ConfigMap", "1"}}), wrongOption},
        {{{"Configpayload", saved}}, "error 0 message=Missing Key Property: option "},
        {with("all", {{"Configpayload", "QUJD*EVG"}}), "error 0 message=Base64 decoding failed."},
        {with("all", {{"Configpayload", base64Encode(*base64Decode(saved) + '\0' + "x")}}),
         "error 0 message=Buffer property value is invalid"},
        {with("fabric-id", {{"ConfigVfid", "129"}}),
         "error 0 message=vf-id attribute is missing or invalid value entered."},
        {with("all", {{"ConfigVfid", "1"}}),
         "error 0 message=Invalid input. The config-upload-download-option must be fabric-id when vf is is specified"},
        {with("virtual-fabric"), "error 0 message=The file does not hold that part of the configuration"},
        {with("switch"), "done 100"},
    };
    for (const auto& [values, expected] : cases)
        EXPECT_EQ(downloadByRest(values), expected);
    first.config["fabric.ops.BBCredit"] = 8;
    EXPECT_EQ(downloadByRest(with("all")), "error 0 message=Switch needs to be disabled");
    EXPECT_EQ(answers.at(0)["error"], "Switch needs to be disabled");

    // A plain download later on is the one that polls tell of.
    const auto unchanged = upload();
    const std::pair<Values, std::string> plain[] = {
        {{{"Buffer", unchanged}}, "done 100"},
        {{{"Buffer", unchanged + "broken\n"}, {"Params", "validateOnly"}}, "error 0 message=Config Validation Failed"},
        {{{"Buffer", unchanged}, {"FabricID", "-4"}}, "error 0 message=FabricID property value is invalid"},
        {{}, "error 0 message=No data to perform config download or validate."},
    };
    for (const auto& [values, expected] : plain) {
        download(values);
        EXPECT_EQ(pollAfterDownload(), expected);
    }

    // The file of the configuration cannot be written.
    std::filesystem::remove(tarix::path("/tmp/cfgData_mox.buf"));
    std::filesystem::create_directories(tarix::path("/tmp/cfgData_mox.buf/full"));
    EXPECT_EQ(downloadByRest(with("all")), "error 0 message=Open File Error in Config Download");
    std::filesystem::remove_all(tarix::path("/var/log"));
    EXPECT_EQ(downloadByRest(with("all")), "error 0 message=Error while retriving the status");
}

class FabricsConfigurationTest : public ConfigurationTest {
protected:
    FabricsConfigurationTest() : ConfigurationTest(tarix::Preset::Chassis) {}
};

TEST_F(FabricsConfigurationTest, EachScopeHasItsOwnFile)
{
    const std::tuple<Values, const char*, const char*> cases[] = {
        {{{"ConfigupOption", "chassis"}}, "[chassis]", "upload done 4 0"},
        {{{"ConfigupOption", "virtual-fabric"}}, "[virtual-fabrics]", "upload done 8 0"},
        {{{"ConfigupOption", "all"}}, "[zoning 128]", "upload done 2 0"},
        {{{"ConfigupOption", "all"}, {"ConfigMap", "1"}}, "[port-to-area 128]", "upload done 16 0"},
        {{{"ConfigupOption", "fabric-id"}, {"ConfigFid", "128"}}, "[switch 128]", "upload done 1 0"},
    };
    const Object nameForDownload = {
        {"ConfigupOption", "ConfigDownOption"}, {"ConfigMap", "ConfigMap"}, {"ConfigFid", "ConfigVfid"}};
    for (const auto& [values, section, event] : cases) {
        ASSERT_EQ(call("ConfigUpload", {values}), "");
        const auto file = answers.at(0)["configoutputbuff"];
        EXPECT_HOLDS(base64Decode(file).value(), section);
        EXPECT_EQ(tarix::journal(tarix::Event::Raised).back(), event);
        Values back{{"Configpayload", file}};
        for (const auto& [name, value] : values)
            back.push_back({nameForDownload.at(name), value});
        EXPECT_EQ(downloadByRest(back), "done 100") << section;
    }
    EXPECT_EQ(call("ConfigUpload", {{{"ConfigupOption", "switch"}}}),
              "ConfigupOption: The switch option is not allowed on VF enabled system");
    EXPECT_EQ(call("ConfigUpload", {{}}), "The config option shoube be entered");
}

TEST_F(FabricsConfigurationTest, LogMessagesAndThePortTrackerFollowIt)
{
    const auto before = upload();
    EXPECT_EQ(change("LogMsg", {{"MessageId", "PORT-1004"}, {"Status", "0"}, {"CurrentSeverity", "critical"}}), "");
    EXPECT_EQ(change("ManagementPortTrackCfg", {{"ScanEnabled", "0"}}), "");
    const auto after = upload();

    const RasMessage& message = *tarix::findMessage("PORT-1004");
    for (const auto& saved : {before, after}) {
        EXPECT_EQ(download({{"Buffer", saved}}), "download_successful");
        tarix::commitConfiguration(1); // brings back nothing, since it has the same settings of the chassis
        const bool isNew = saved == before;
        EXPECT_EQ(tarix::filterOf(message).state, isNew ? RAS_UNFILTERED : RAS_DISABLED);
        EXPECT_EQ(message.flags & RasMessage::OVERRIDE, rasOverride(isNew ? RAS_NO_SEVERITY : RAS_CRITICAL));
        EXPECT_EQ(first.config.at("raslog.msg.sev"), tarix::ConfigValue(isNew ? "" : ",PORT-1004@1"));
        EXPECT_EQ(first.config.at("mgmtport.config"), tarix::ConfigValue(isNew ? 1 : 0));
    }
}

TEST_F(FabricsConfigurationTest, AnotherFabricsFileServesAsTemplate)
{
    auto& other = tarix::model().switches.rbegin()->second;
    tarix::setSwitchEnabled(other, false);
    first.config["switch.edgeHoldTime"] = 80;
    const auto content = "<config-upload-download-option>fabric-id</config-upload-download-option><vf-id>" +
                         std::to_string(other.fabricId) + "</vf-id><source-vf-id>128</source-vf-id>" +
                         "<config-input-buffer>" + base64Encode(upload()) + "</config-input-buffer>";
    session.flags = MOX_SESSION_REST;
    const auto& entry = *MOX_getClassByName("Zorvant_ConfigDownload");
    const auto told = answerTo(session, wwn, requestFor(entry, Form::RestXml, "Extrinsic", content, "ConfigDownload"));
    EXPECT_EQ(other.config.at("switch.edgeHoldTime"), tarix::ConfigValue(80)) << told.result.text << told.reply;
}

} // namespace
} // namespace mox::test
