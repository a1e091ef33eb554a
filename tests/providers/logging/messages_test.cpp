#include <mox/classes/logging_messages.h>
#include <mox/logging.h>

#include "platform/events.h"
#include "platform/switch/configuration.h"
#include "tarix/standin/logging/logs.h"
#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

using Messages = LoggingTest<>;
using ChassisMessages = LoggingTest<ChassisTest>;

const std::string speed = R"("message-id": "PORT-1004")";
const std::string internal = R"("message-id": "MOX-5004")";

TEST_F(Messages, EveryOneHasASentenceAModuleAndANameOfItsOwn)
{
    std::set<std::string> names;
    for (const auto& known : tarix::knownMessages()) {
        const std::string name = tarix::findMessage(known.id)->name;
        EXPECT_TRUE(isupper(known.text[0])) << name << " needs a text";
        EXPECT_TRUE(ras_module_table.at(rasModuleOf(known.id)).id) << std::hex << known.id;
        EXPECT_TRUE(name.size() <= 9 && names.insert(name).second) << name;
    }
}

TEST_F(Messages, ADisabledOneIsNotLoggedAndAModuleDropsItsExceptions)
{
    storeConfig("raslog.msg.filter", ",CONF-1014");
    EXPECT_EQ(change("raslog", speed + R"(, "message-enabled": false)"), "");
    EXPECT_EQ(read("raslog", speed)["message-enabled"], "false");
    EXPECT_EQ(configText("raslog.msg.filter"), ",CONF-1014,PORT-1004");
    raiseEvent(0x3f0004, 3);
    EXPECT_EQ(list("error-log").back()["message-text"], "Message PORT-1004 has been disabled.");

    EXPECT_EQ(change("raslog-module", R"("module-id": "PORT", "log-enabled": false)"), "");
    EXPECT_EQ(configText("raslog.msg.filter"), ",CONF-1014");
    EXPECT_EQ(configText("raslog.mod.filter"), ",63");
    EXPECT_EQ(change("raslog", speed + R"(, "message-enabled": true)"), "");
    EXPECT_EQ(configText("raslog.msg.enable"), ",PORT-1004");
    EXPECT_EQ(change("raslog-module", R"("module-id": "PORT", "log-enabled": true)"), "");
    EXPECT_EQ(configText("raslog.msg.enable") + configText("raslog.mod.filter"), "");

    storeConfig("raslog.msg.enable", ",GONE-1");
    EXPECT_HOLDS(change("raslog-module", R"("module-id": "PORT", "log-enabled": false)"), "Config key Update failed");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised).back(), "0x1005001a GONE-1 raslog.msg.enable");
}

TEST_F(ChassisMessages, ASeverityIsRecordedAndRepeatedOnTheStandby)
{
    storeConfig("raslog.msg.sev", ",PORT-1004@2,CONF-1014@4");
    EXPECT_EQ(change("raslog", speed + R"(, "current-severity": "WARNING")"), "");
    EXPECT_EQ(read("raslog", speed)["current-severity"], "warning");
    EXPECT_EQ(configText("raslog.msg.sev"), ",PORT-1004@3,CONF-1014@4");
    const auto commands = tarix::journal(tarix::Event::Run);
    ASSERT_FALSE(commands.empty());
    EXPECT_HOLDS(commands.back(),
                 "CURRENT_VF=255 CURRENT_AD=0 /tarix/sbin/rasadmin --set -log PORT-1004 -severity warning");
    EXPECT_EQ(commands.back().find("-n 0.0."), std::string::npos);

    EXPECT_EQ(change("raslog", speed + R"(, "current-severity": "default")"), "");
    EXPECT_EQ(read("raslog", speed)["current-severity"], "info");
    EXPECT_EQ(configText("raslog.msg.sev"), ",CONF-1014@4");
    EXPECT_EQ(tarix::journal(tarix::Event::Run), commands);
}

TEST_F(Messages, AnInternalOneShowsOnlyWhileItIsForwarded)
{
    const size_t before = list("raslog").size();
    EXPECT_HOLDS(rest("GetInstance", "raslog", internal), "Invalid Message Id");
    tarix::fail("configSet", -1);
    EXPECT_HOLDS(change("raslog", internal + R"(, "syslog-enabled": true)"), "Enabling of syslog logging failed");
    EXPECT_EQ(list("raslog").size(), before);
    for (int times = 0; times < 2; ++times)
        EXPECT_EQ(change("raslog", internal + R"(, "syslog-enabled": true)"), "");
    EXPECT_EQ(list("raslog").size(), before + 1);
    EXPECT_EQ(configText("syslog.int.msg.enable"), ",MOX-5004");
}

TEST_F(Messages, ARefusedChangeIsMadeWhenItIsSentAgain)
{
    for (const char* leaf : {R"(, "message-enabled": false)", R"(, "current-severity": "warning")"}) {
        const auto before = read("raslog", speed);
        tarix::fail("configUpdate", -1);
        EXPECT_HOLDS(change("raslog", speed + leaf), "failed");
        EXPECT_EQ(read("raslog", speed), before);
        const size_t commits = tarix::journal(tarix::Event::Committed).size();
        EXPECT_EQ(change("raslog", speed + leaf), "");
        EXPECT_NE(read("raslog", speed), before);
        EXPECT_GT(tarix::journal(tarix::Event::Committed).size(), commits);
    }
}

TEST_F(Messages, AListThatCannotBeReadKeepsItsEntries)
{
    ASSERT_GE(storeConfig("raslog.msg.sev", ",CONF-1014@4"), 0);
    tarix::fail("configGet", -1);
    EXPECT_HOLDS(change("raslog", speed + R"(, "current-severity": "warning")"), "failed");
    EXPECT_EQ(configText("raslog.msg.sev"), ",CONF-1014@4");
}

TEST_F(Messages, AFloodedOneIsListedAsNotEnabled)
{
    tarix::filterOf(*tarix::findMessage("RAS-1002")).state = RAS_FLOODED;
    auto row = list("raslog").at(1);
    EXPECT_EQ(row["message-flooded"] + row["message-enabled"], "truefalse");
}

TEST_F(Messages, Refusals)
{
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"raslog", R"("message-id": "port-1004", "message-enabled": true)", "Invalid Message Id"},
        {"raslog", R"("message-id": "RAS-1002", "message-enabled": false)", "Cannot modify AUDIT or FFDC"},
        {"raslog", R"("message-id": "RAS-1003", "current-severity": "error")", "an auditlog message"},
        {"raslog", internal + R"(, "message-enabled": false)", "Internal Message cannnot be blocked"},
        {"raslog", speed + R"(, "syslog-enabled": true)", "Not an Internal Raslog Message"},
        {"raslog", speed + R"(, "current-severity": "warn")", "Invalid Severity"},
        {"raslog-module", R"("module-id": "port", "log-enabled": true)", "Invalid Module Id"},
    };
    for (const auto& [resource, leaves, text] : cases)
        EXPECT_HOLDS(change(resource, leaves), text);
    EXPECT_EQ(change("raslog", speed + R"(, "syslog-enabled": false, "current-severity": "info")"), ""); // as shown
    EXPECT_EQ(change("raslog", R"("message-id": "RAS-1002", "message-enabled": true, "syslog-enabled": false)"), "");
    EXPECT_HOLDS(rest("GetInstance", "raslog-module", R"("module-id": "MOX")"), "Invalid Module Id");
    EXPECT_EQ(list("raslog-module").at(0), (Row{{"module-id", "RAS"}}));
}

TEST_F(Messages, PlainSessionsSeeWhichModulesAreOn)
{
    EXPECT_EQ(change("raslog-module", R"("module-id": "PORT", "log-enabled": false)"), "");
    MOX_InstanceList modules = nullptr;
    ASSERT_EQ(MOX_EnumerateInstances(&session, &ZORVANT_LOGMODULE_ID, wwn, &modules).code, MOX_SUCCESS);
    for (auto* module = modules; *module; ++module) {
        const auto isOn = findText(**module, ZORVANT_LOGMODULE_MODULEID_ID) != "PORT";
        EXPECT_EQ(findInteger(**module, ZORVANT_LOGMODULE_LOGENABLED_ID), isOn);
        ASSERT_EQ(MOX_GetInstance(&session, wwn, *module).code, MOX_SUCCESS);
        EXPECT_EQ(findInteger(**module, ZORVANT_LOGMODULE_LOGENABLED_ID), isOn);
    }
    freeList(modules);
}

TEST_F(Messages, TheCatalogueIsOpenedAgainAfterAFailure)
{
    log_init_check = 0;
    tarix::fail("rlmc_get_msgblock_fil", -1);
    EXPECT_HOLDS(rest("EnumerateInstances", "raslog"), "Failed to initialize");
    EXPECT_FALSE(list("raslog").empty());
    EXPECT_EQ(get_msg_count("VYX"), std::ssize(tarix::knownMessages()));
}

} // namespace
} // namespace mox::test
