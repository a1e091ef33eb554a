#include <mox/classes/logging_messages.h>
#include <mox/logging.h>

#include "platform/events.h"
#include "platform/switch/configuration.h"
#include "tarix/standin/logging/logs.h"
#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

using Messages = LoggingTest;
using ChassisMessages = ChassisLoggingTest;

const Value speed{"MessageId", "PORT-1004"}, internal{"MessageId", "MOX-5004"}, port{"ModuleId", "PORT"};

TEST_F(Messages, EveryOneHasASentenceAModuleAndANameOfItsOwn)
{
    std::set<std::string> names;
    for (const auto& known : tarix::knownMessages()) {
        const std::string name = tarix::findMessage(known.id)->name;
        EXPECT_TRUE(isupper(known.text[0])) << name << " needs a text";
        EXPECT_TRUE(modlog_list.at(rasModuleOf(known.id)).id) << std::hex << known.id;
        EXPECT_TRUE(name.size() <= 9 && names.insert(name).second) << name;
    }
}

TEST_F(Messages, ADisabledOneIsNotLoggedAndAModuleDropsItsExceptions)
{
    storeConfig("raslog.msg.filter", ",CONF-1014");
    EXPECT_EQ(change("LogMsg", {speed, {"Status", "0"}}), "");
    EXPECT_VALUES(read("LogMsg", {speed}), {"Status", "0"});
    EXPECT_EQ(configText("raslog.msg.filter"), ",CONF-1014,PORT-1004");
    raiseEvent(0x3f0004, 3);
    EXPECT_VALUES(list("ErrLog").back(), {"MessageText", "Message PORT-1004 has been disabled."});

    EXPECT_EQ(change("LogModule", {port, {"LogEnabled", "0"}}), "");
    EXPECT_EQ(configText("raslog.msg.filter"), ",CONF-1014");
    EXPECT_EQ(configText("raslog.mod.filter"), ",63");
    EXPECT_EQ(change("LogMsg", {speed, {"Status", "1"}}), "");
    EXPECT_EQ(configText("raslog.msg.enable"), ",PORT-1004");
    EXPECT_EQ(change("LogModule", {port, {"LogEnabled", "1"}}), "");
    EXPECT_EQ(configText("raslog.msg.enable") + configText("raslog.mod.filter"), "");

    storeConfig("raslog.msg.enable", ",GONE-1");
    EXPECT_EQ(change("LogModule", {port, {"LogEnabled", "0"}}), "LogEnabled: Config key Update failed");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised).back(), "0x1005001a GONE-1 raslog.msg.enable");
}

TEST_F(ChassisMessages, ASeverityIsRecordedAndRepeatedOnTheStandby)
{
    storeConfig("raslog.msg.sev", ",PORT-1004@2,CONF-1014@4");
    EXPECT_EQ(change("LogMsg", {speed, {"CurrentSeverity", "WARNING"}}), "");
    EXPECT_VALUES(read("LogMsg", {speed}), {"CurrentSeverity", "warning"});
    EXPECT_EQ(configText("raslog.msg.sev"), ",PORT-1004@3,CONF-1014@4");
    const auto commands = tarix::journal(tarix::Event::Run);
    ASSERT_FALSE(commands.empty());
    EXPECT_HOLDS(commands.back(),
                 "CURRENT_VF=255 CURRENT_AD=0 /tarix/sbin/rasadmin --set -log PORT-1004 -severity warning");
    EXPECT_LACKS(commands.back(), "-n 0.0.");

    EXPECT_EQ(change("LogMsg", {speed, {"CurrentSeverity", "default"}}), "");
    EXPECT_VALUES(read("LogMsg", {speed}), {"CurrentSeverity", "info"});
    EXPECT_EQ(configText("raslog.msg.sev"), ",CONF-1014@4");
    EXPECT_EQ(tarix::journal(tarix::Event::Run), commands);
}

TEST_F(Messages, AnInternalOneShowsOnlyWhileItIsForwarded)
{
    const size_t before = list("LogMsg").size();
    EXPECT_VALUES(read("LogMsg", {internal}), {"error", "Invalid Message Id"});
    tarix::fail("configSet", -1);
    EXPECT_EQ(change("LogMsg", {internal, {"SyslogStatus", "1"}}), "SyslogStatus: Enabling of syslog logging failed");
    EXPECT_EQ(list("LogMsg").size(), before);
    for (int times = 0; times < 2; ++times)
        EXPECT_EQ(change("LogMsg", {internal, {"SyslogStatus", "1"}}), "");
    EXPECT_EQ(list("LogMsg").size(), before + 1);
    EXPECT_EQ(configText("syslog.int.msg.enable"), ",MOX-5004");
}

TEST_F(Messages, ARefusedChangeIsMadeWhenItIsSentAgain)
{
    for (const Value& setting : {Value{"Status", "0"}, {"CurrentSeverity", "warning"}}) {
        const auto before = read("LogMsg", {speed});
        tarix::fail("configUpdate", -1);
        EXPECT_HOLDS(change("LogMsg", {speed, setting}), "failed");
        EXPECT_EQ(read("LogMsg", {speed}), before);
        const size_t commits = tarix::journal(tarix::Event::Committed).size();
        EXPECT_EQ(change("LogMsg", {speed, setting}), "");
        EXPECT_NE(read("LogMsg", {speed}), before);
        EXPECT_GT(tarix::journal(tarix::Event::Committed).size(), commits);
    }
}

TEST_F(Messages, AListThatCannotBeReadKeepsItsEntries)
{
    ASSERT_GE(storeConfig("raslog.msg.sev", ",CONF-1014@4"), 0);
    tarix::fail("configGet", -1);
    EXPECT_HOLDS(change("LogMsg", {speed, {"CurrentSeverity", "warning"}}), "failed");
    EXPECT_EQ(configText("raslog.msg.sev"), ",CONF-1014@4");
}

TEST_F(Messages, AFloodedOneIsListedAsNotEnabled)
{
    tarix::filterOf(*tarix::findMessage("RAS-1002")).state = RAS_FLOODED;
    EXPECT_VALUES(list("LogMsg").at(1), {"FloodedStatus", "1"}, {"Status", "0"});
}

TEST_F(Messages, WhatAMessageCannotBeIsRefusedUnlessItIsSoAlready)
{
    EXPECT_REFUSALS(change, "LogMsg", {{{"MessageId", "port-1004"}, {"Status", "1"}}, "Invalid Message Id (opcode 0)"},
                    {{{"MessageId", "RAS-1002"}, {"Status", "0"}}, "Status: Cannot modify AUDIT or FFDC"},
                    {{{"MessageId", "RAS-1003"}, {"CurrentSeverity", "error"}},
                     "CurrentSeverity: Cannot set severity to an auditlog message"},
                    {{internal, {"Status", "0"}}, "Status: Internal Message cannnot be blocked"},
                    {{speed, {"SyslogStatus", "1"}}, "SyslogStatus: Not an Internal Raslog Message"},
                    {{speed, {"CurrentSeverity", "warn"}}, "CurrentSeverity: Invalid Severity"});
    EXPECT_REFUSALS(change, "LogModule", {{{"ModuleId", "port"}, {"LogEnabled", "1"}}, "0xff1002 Invalid Module Id"});
    EXPECT_EQ(change("LogMsg", {speed, {"SyslogStatus", "0"}, {"CurrentSeverity", "info"}}), "");
    EXPECT_EQ(change("LogMsg", {{"MessageId", "RAS-1002"}, {"Status", "1"}, {"SyslogStatus", "0"}}), "");
    EXPECT_VALUES(read("LogModule", {{"ModuleId", "MOX"}}), {"error", "Invalid Module Id"});
    EXPECT_EQ(list("LogModule").at(0), (Object{{"ModuleId", "RAS"}}));
}

TEST_F(Messages, PlainSessionsSeeWhichModulesAreOn)
{
    EXPECT_EQ(change("LogModule", {port, {"LogEnabled", "0"}}), "");
    session.flags = 0;
    MOX_InstanceList modules = nullptr;
    ASSERT_EQ(MOX_EnumerateInstances(&session, &ZORVANT_LOGMODULE_ID, wwn, &modules).code, MOX_SUCCESS);
    for (const auto& module : owned(modules)) {
        const auto isOn = findText(*module, ZORVANT_LOGMODULE_MODULEID_ID) != "PORT";
        EXPECT_EQ(findInteger(*module, ZORVANT_LOGMODULE_LOGENABLED_ID), isOn);
        ASSERT_EQ(MOX_GetInstance(&session, wwn, module.get()).code, MOX_SUCCESS);
        EXPECT_EQ(findInteger(*module, ZORVANT_LOGMODULE_LOGENABLED_ID), isOn);
    }
}

TEST_F(Messages, TheCatalogueIsOpenedAgainAfterAFailure)
{
    log_init_check = 0;
    tarix::fail("rlmc_get_msgblock_fil", -1);
    EXPECT_EQ(columns(list("LogMsg"), "MessageId"), Texts{"Failed to initialize"});
    EXPECT_GT(list("LogMsg").size(), 1u);
    EXPECT_EQ(get_msg_count("VYX"), std::ssize(tarix::knownMessages()));
}

} // namespace
} // namespace mox::test
