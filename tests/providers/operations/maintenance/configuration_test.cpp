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
        EXPECT_EQ(call("ConfigUpload", make("Zorvant_ConfigParams", values)), "");
        EXPECT_EQ(textIn(*answer(), "Status"), "Config upload success");
        EXPECT_FALSE(exists("/tmp/cfgData_upld.buf"));
        return textIn(*answer(), "Buffer");
    }

    std::string download(const Values& values)
    {
        const auto error = call("ConfigDownload", make("Zorvant_ConfigParams", values));
        return error.empty() ? textIn(*answer(), "Status") : error;
    }

    // Returns status, percentage and messages.
    std::string pollAfterDownload()
    {
        EXPECT_FALSE(exists(configDownloadRunning));
        const auto status = poll("configdownload");
        auto told = textIn(*status, "status") + ' ' + std::to_string(integerOf(*status->find("PercentageComplete")));
        for (const auto& message : valuesOfMaps(*status, "ConfigDownloadStatus"))
            told += ' ' + message;
        return told;
    }

    // Downloads a configuration by REST. Returns what the poll after it tells.
    std::string downloadByRest(const Values& values)
    {
        const auto error = call("ConfigDownload", make("Zorvant_ConfigDownload", values));
        const auto told = pollAfterDownload();
        EXPECT_EQ(error.empty(), told.starts_with("done")) << told; // the reply and the poll report the same outcome
        return told;
    }

    InstancePtr server(const std::string& host = "192.0.2.30")
    {
        return make("Zorvant_Connection", {{"Protocol", "scp"},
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
    EXPECT_EQ(download({{"Buffer", saved}, {"Params", "validateOnlyPlease"}}), "validation_successful");
    EXPECT_EQ(first.name, "changed");
    EXPECT_EQ(download({{"Buffer", saved}}), "download_successful");
    EXPECT_EQ(first.name, name);
    EXPECT_EQ(first.committedConfig.at("switch.edgeHoldTime"), tarix::ConfigValue(220));
    EXPECT_EQ(tarix::model().ports.at(3).name, "odd: 100%\n[name]");
    EXPECT_EQ(zoning.defined, zones);
    EXPECT_EQ(tarix::model().records.ports[5].state, PortRecord::OFFLINE);
    EXPECT_EQ(upload(), saved);
    EXPECT_EQ(upload({{"UploadZoneCfg", "0"}}).find("peers"), std::string::npos);
}

TEST_F(ConfigurationTest, AFileThatIsNotTakenIsAnIssue)
{
    const auto saved = upload();
    first.config["fabric.ops.BBCredit"] = 8;
    EXPECT_EQ(download({{"Buffer", saved}, {"Params", "validateOnly"}}), "validation_failed");
    EXPECT_EQ(textsOf(*answer()->find("ReasonCodes")), Texts{"SWITCH_ONLINE"});
    EXPECT_EQ(textIn(*answer(), "StatusDetails"),
              "<ConfigIssues itemCount=\"1\">\n<ConfigIssue>\n<Severity>Error</Severity>\n<Key>MOX_CONFIG_KEY</Key>\n"
              "<Value>-1000</Value>\n<ReasonCode>SWITCH_ONLINE</ReasonCode>\n"
              "<Description>Switch needs to be disabled</Description>\n</ConfigIssue>\n</ConfigIssues>");
    EXPECT_EQ(download({{"Buffer", saved + "broken\n"}}), "download_failed");
    EXPECT_EQ(textsOf(*answer()->find("ReasonCodes")), Texts{"MOX_CFGDWLD_FAIL"});
    EXPECT_NE(textIn(*answer(), "StatusDetails").find("is no &lt;key&gt;:&lt;value&gt;"), std::string::npos);
    EXPECT_EQ(download({{"Buffer", saved + "[access-gateway]\n"}}),
              "Access Gateway configuration file cannot be downloaded on a Non-Access Gateway platform");
}

TEST_F(ConfigurationTest, PlainParametersAreChecked)
{
    const std::pair<Values, const char*> cases[] = {
        {{}, "No data to perform config download or validate."},
        {{{"Params", "validate"}}, "Unknown Params Value"},
        {{{"FabricID", "-4"}}, "FabricID property value is invalid"},
        {{{"TemplateFabricID", "129"}}, "TemplateFabricID property value is invalid"},
        {{{"FabricID", "-3"}, {"TemplateFabricID", "1"}},
         "TemplateFabricID property must be used with FabricID property"},
        {{{"UploadZoneCfg", "4294967295"}}, "UploadZoneCfg property value is invalid"},
        {{{"Buffer", "x"}, {"FabricID", "7"}}, "There is no logical switch with the fabric id 7"},
    };
    for (const auto& [values, expected] : cases)
        EXPECT_EQ(download(values), expected);
    EXPECT_EQ(call("ConfigDownload", make("Zorvant_ConfigParams", {{"Buffer", "x"}}), server()),
              "Both buffer property and Connection class should not co-exist");
    EXPECT_EQ(call("ConfigDownload", server(), server()), "Duplicate Zorvant_Connection class");
    EXPECT_EQ(call("ConfigDownload", server(), server(), server()), "Invalid no. of objects");
    EXPECT_EQ(call("ConfigUpload", make("Zorvant_ConfigParams", {{"TemplateFabricID", "1"}})),
              "TemplateFabricID property only supported for config download");
    EXPECT_EQ(call("ConfigUpload", make("Zorvant_ConfigParams", {{"FabricID", "7"}})), "VF_ID not present");
    EXPECT_EQ(call("ConfigUpload", make("Zorvant_ConfigParams", {{"FabricID", "-3"}})),
              "Virtual fabrics are not enabled");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{"upload failed 8 0"});
    EXPECT_FALSE(exists("/tmp/cfgData_upld.buf"));
}

TEST_F(ConfigurationTest, TheFileMayLieOnAServer)
{
    tarix::writeFile("/remote/192.0.2.30/saved.txt", upload());
    first.name = "changed";
    EXPECT_EQ(call("ConfigDownload", server("192.0.2.31")), "Login/File Information Incorrect");
    EXPECT_EQ(call("ConfigDownload", server("-oProxyCommand=x")), "Ip address/domain verification failed");
    tarix::fail("allocErrInfo", 0);
    EXPECT_EQ(call("ConfigDownload", server()), "Config dwnld: allocErrInfo() failed");
    EXPECT_EQ(call("ConfigDownload", server()), "");
    EXPECT_EQ(textIn(*answer(), "Status"), "download_successful");
    EXPECT_NE(first.name, "changed");
    EXPECT_FALSE(exists("/tmp/cfgData_mox.buf"));
}

TEST_F(ConfigurationTest, AFailedRestDownloadIsNeverDone)
{
    const auto saved = base64Encode(upload({{"FabricID", "-1"}}));
    const auto with = [&](const char* option, Values more = {}) {
        more.insert({{"Configpayload", saved}, {"ConfigDownOption", option}});
        return more;
    };
    const std::string wrongOption = "error 0 Invalid configuration download option specified.";
    const std::pair<Values, std::string> cases[] = {
        {with("all"), "done 100"},
        {with("Switch"), wrongOption},
        {with("chassis", {{"ConfigMap", "1"}}), wrongOption},
        {{{"Configpayload", saved}}, "error 0 Missing Key Property: option "},
        {with("all", {{"Configpayload", "QUJD*EVG"}}), "error 0 Base64 decoding failed."},
        {with("all", {{"Configpayload", base64Encode(*base64Decode(saved) + '\0' + "x")}}),
         "error 0 Buffer property value is invalid"},
        {with("fabric-id", {{"ConfigVfid", "129"}}), "error 0 vf-id attribute is missing or invalid value entered."},
        {with("all", {{"ConfigVfid", "1"}}),
         "error 0 Invalid input. The config-upload-download-option must be fabric-id when vf is is specified"},
        {with("virtual-fabric"), "error 0 The file does not hold that part of the configuration"},
        {with("switch"), "done 100"},
    };
    for (const auto& [values, expected] : cases)
        EXPECT_EQ(downloadByRest(values), expected);
    first.config["fabric.ops.BBCredit"] = 8;
    EXPECT_EQ(downloadByRest(with("all")), "error 0 Switch needs to be disabled");
    EXPECT_EQ(errorOf(*answer()), "Switch needs to be disabled");

    // A plain download later on is the one that polls tell of.
    const auto unchanged = upload();
    const std::pair<Values, std::string> plain[] = {
        {{{"Buffer", unchanged}}, "done 100"},
        {{{"Buffer", unchanged + "broken\n"}, {"Params", "validateOnly"}}, "error 0 Config Validation Failed"},
        {{{"Buffer", unchanged}, {"FabricID", "-4"}}, "error 0 FabricID property value is invalid"},
        {{}, "error 0 No data to perform config download or validate."},
    };
    for (const auto& [values, expected] : plain) {
        download(values);
        EXPECT_EQ(pollAfterDownload(), expected);
    }

    // The file of the configuration cannot be written.
    std::filesystem::remove(tarix::path("/tmp/cfgData_mox.buf"));
    std::filesystem::create_directories(tarix::path("/tmp/cfgData_mox.buf/full"));
    EXPECT_EQ(downloadByRest(with("all")), "error 0 Open File Error in Config Download");
    std::filesystem::remove_all(tarix::path("/var/log"));
    EXPECT_EQ(downloadByRest(with("all")), "error 0 Error while retriving the status");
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
    for (auto [values, section, event] : cases) {
        ASSERT_EQ(call("ConfigUpload", make("Zorvant_ConfigUpload", values)), "");
        const auto file = textIn(*answer(), "configoutputbuff");
        EXPECT_NE(base64Decode(file)->find(section), std::string::npos) << section;
        EXPECT_EQ(tarix::journal(tarix::Event::Raised).back(), event);
        Values back{{"Configpayload", file}};
        for (const auto& [name, value] : values)
            back[name == "ConfigupOption" ? "ConfigDownOption" : name == "ConfigFid" ? "ConfigVfid" : name] = value;
        EXPECT_EQ(downloadByRest(back), "done 100") << section;
    }
    EXPECT_EQ(call("ConfigUpload", make("Zorvant_ConfigUpload", {{"ConfigupOption", "switch"}})),
              "The switch option is not allowed on VF enabled system");
    EXPECT_EQ(call("ConfigUpload", make("Zorvant_ConfigUpload")), "The config option shoube be entered");
}

TEST_F(FabricsConfigurationTest, LogMessagesAndThePortTrackerFollowIt)
{
    const auto change = [&](const char* name, const Values& values) {
        const auto changed = make(name, values);
        EXPECT_RESULT(MOX_SetInstance(&session, changed.get(), wwn), MOX_SUCCESS, "");
        EXPECT_EQ(errorOf(*changed), "");
    };
    const auto before = upload();
    change("Zorvant_LogMsg", {{"MessageId", "PORT-1004"}, {"Status", "0"}, {"CurrentSeverity", "critical"}});
    change("Zorvant_ManagementPortTrackCfg", {{"ScanEnabled", "0"}});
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
