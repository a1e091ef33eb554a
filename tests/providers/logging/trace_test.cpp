#include <mox/classes/logging_trace.h>

#include "platform/switch/configuration.h"
#include "tarix/ham.h"
#include "tarix/standin/logging/trace_dumps.h"
#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

class Trace : public LoggingTest<> {
protected:
    // Sets a text and an action in a plain session. Returns the first error.
    std::string act(const MOX_PropertyDesc& action, const MOX_PropertyDesc& text = ZORVANT_TRACE_TRIGGERID_ID,
                    const char* value = "PORT-1004")
    {
        const auto trace = object(ZORVANT_TRACE_ID);
        set(&session, *trace, text, value);
        set(&session, *trace, action, 1);
        EXPECT_RESULT(MOX_SetInstance(&session, trace.get(), wwn), MOX_SUCCESS, "");
        return propertyError(*trace, text) + propertyError(*trace, action);
    }

    std::vector<std::string> texts(const MOX_PropertyDesc& descriptor)
    {
        const auto trace = object(ZORVANT_TRACE_ID);
        auto& shown = property(&session, *trace, descriptor);
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, trace.get()), MOX_SUCCESS, "");
        return textsOf(shown);
    }

    tarix::TraceUpload& stored = tarix::model().part<tarix::TraceUpload>();
};

TEST_F(Trace, RestChangesMergeWithWhatIsStored)
{
    EXPECT_EQ(list("supportftp").at(0)["port"], "22");
    EXPECT_EQ(change("supportftp", R"("port": 2222, "remote-directory": "/new/", "auto-enabled": true,
                                      "connectivity-check-interval": 9)"),
              "");
    auto row = list("supportftp").at(0);
    EXPECT_EQ(row["host"] + row["remote-directory"] + row["port"] + row["auto-enabled"] + row["password"] +
                  row["connectivity-check-interval"],
              "192.0.2.30/new2222true9");
    EXPECT_EQ(stored.password, "Trace-Pass1");
    EXPECT_EQ(change("supportftp", R"("password": "YVxi", "protocol": "ftp")"), "");
    EXPECT_EQ(stored.password, "a\\b");
    EXPECT_FALSE(list("supportftp").at(0).contains("port"));
}

TEST_F(Trace, WhatWasReadComesBackWithAChange)
{
    for (const char* time : {"first", "second"})
        EXPECT_EQ(change("supportftp", R"("host": "192.0.2.30", "user-name": "support", "password": "",
                                          "protocol": "ftp", "port": 22, "remote-directory": "/dumps")"),
                  "")
            << time;
    EXPECT_EQ(change("supportftp", R"("user-name": "ada", "password": "")"), "");
    EXPECT_EQ(stored.user + stored.password + stored.protocol, "adaTrace-Pass1ftp");
    EXPECT_HOLDS(change("supportftp", R"("user-name": "bob", "remote-directory": "")"),
                 "cannot be individually cleared");

    const auto setPlain = [&](const char* user) {
        const auto trace = object(ZORVANT_TRACE_ID);
        set(&session, *trace, ZORVANT_TRACE_HOST_ID, "192.0.2.30");
        set(&session, *trace, ZORVANT_TRACE_USER_ID, user);
        set(&session, *trace, ZORVANT_TRACE_PASSWORD_ID, "");
        set(&session, *trace, ZORVANT_TRACE_REMOTEDIRECTORY_ID, "/dumps");
        EXPECT_RESULT(MOX_SetInstance(&session, trace.get(), wwn), MOX_SUCCESS, "");
        return stored.password;
    };
    EXPECT_EQ(setPlain("ada"), "Trace-Pass1");
    EXPECT_EQ(setPlain("bob"), "");

    stored.password = "Trace-Pass1";
    EXPECT_EQ(change("supportftp", R"("user-name": "anonymous", "password": "")"), "");
    EXPECT_EQ(stored.user + stored.password, "anonymous") << "the password of a named user is not sent";
}

TEST_F(Trace, APlainSessionMayChangeAPartOfTheServer)
{
    const auto server = [&](const MOX_PropertyDesc& descriptor, auto value) {
        const auto trace = object(ZORVANT_TRACE_ID);
        for (const auto* empty : {&ZORVANT_TRACE_HOST_ID, &ZORVANT_TRACE_USER_ID, &ZORVANT_TRACE_PASSWORD_ID})
            set(&session, *trace, *empty, ""); // gives nothing
        set(&session, *trace, descriptor, value);
        EXPECT_RESULT(MOX_SetInstance(&session, trace.get(), wwn), MOX_SUCCESS, "");
        EXPECT_EQ(propertyError(*trace, descriptor), "");
        return format("%s:%s@%s%s %s %d", stored.user.c_str(), stored.password.c_str(), stored.host.c_str(),
                      stored.directory.c_str(), stored.protocol.c_str(), static_cast<int>(stored.port));
    };
    EXPECT_EQ(server(ZORVANT_TRACE_HOST_ID, "192.0.2.31"), "support:Trace-Pass1@192.0.2.31/dumps scp 0");
    EXPECT_EQ(server(ZORVANT_TRACE_CUSTOMPORT_ID, 2222), "support:Trace-Pass1@192.0.2.31/dumps scp 2222");
    EXPECT_EQ(server(ZORVANT_TRACE_TRANSFERPROTOCOL_ID, "sftp"), "support:Trace-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server(ZORVANT_TRACE_PASSWORD_ID, "New-Pass1"), "support:New-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server(ZORVANT_TRACE_PASSWORD_ID, ""), "support:New-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server(ZORVANT_TRACE_USER_ID, "ada"), "ada:New-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server(ZORVANT_TRACE_USER_ID, "anonymous"), "anonymous:@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server(ZORVANT_TRACE_PASSWORD_ID, "ada@home"), "anonymous:ada@home@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server(ZORVANT_TRACE_CUSTOMPORT_ID, 22), "anonymous:ada@home@192.0.2.31/dumps sftp 22");
}

TEST_F(Trace, NothingIsMergedWithAServerThatCannotBeRead)
{
    tarix::fail("trace_ftp_get", -1);
    EXPECT_HOLDS(change("supportftp", R"("protocol": "ftp")"), "trace_ftp_get failed");
    tarix::fail("trace_ftp_get", -1);
    EXPECT_EQ(act(ZORVANT_TRACE_FTPNOW_ID, ZORVANT_TRACE_HOST_ID, "192.0.2.31"), "trace_ftp_get failed");
    EXPECT_EQ(stored.host + stored.directory + stored.password, "192.0.2.30/dumpsTrace-Pass1");
}

TEST_F(Trace, WithoutAServerNothingIsSwitchedOn)
{
    for (const char* time : {"first", "second"})
        EXPECT_EQ(change("supportftp", R"("host": "", "user-name": "", "password": "", "protocol": "", "port": 22,
                                          "remote-directory": "", "connectivity-check-interval": 1)"),
                  "")
            << time;
    EXPECT_EQ(stored.host + stored.password + std::to_string(stored.checkInterval), "0");
    for (const char* leaves : {R"("auto-enabled": true)", R"("protocol": "scp", "auto-enabled": true)"})
        EXPECT_HOLDS(change("supportftp", leaves), "server must be set first");
    EXPECT_FALSE(stored.automatic);
    EXPECT_EQ(change("supportftp", R"("auto-enabled": false, "connectivity-check-interval": 0)"), "");
}

TEST_F(Trace, Refusals)
{
    const std::pair<std::string, const char*> cases[] = {
        {R"("host": ")" + std::string(49, 'a') + '"', "Host name exceeds 48 characters"},
        {R"("host": "")", "cannot be individually cleared"},
        {R"("user-name": "a b")", "Invalid user name"},
        {R"("user-name": "-oOption")", "Invalid user name"},
        {R"("password": "YQpi")", "Password is invalid"},
        {R"("protocol": "http")", "Invalid protocol"},
        {R"("protocol": "FTP", "port": 21)", "Port option is only supported"},
        {R"("port": 0)", "Invalid port."},
        {R"("connectivity-check-interval": 10)", "Invalid input for connectivity check interval."},
    };
    for (const auto& [leaves, text] : cases)
        EXPECT_HOLDS(change("supportftp", leaves), text);
    storeConfig("cfgload.secure", 1);
    EXPECT_EQ(act(ZORVANT_TRACE_DUMPALL_ID, ZORVANT_TRACE_TRANSFERPROTOCOL_ID, "Ftp"),
              "Secure mode is enabled. FTP is disabled");
    EXPECT_EQ(act(ZORVANT_TRACE_DUMPALL_ID, ZORVANT_TRACE_USER_ID, "a\nb"), "Invalid user name");
    EXPECT_EQ(act(ZORVANT_TRACE_DUMPALL_ID, ZORVANT_TRACE_HOST_ID, "-oOption"), "Invalid host name");
    EXPECT_TRUE(tarix::journal(tarix::Event::Raised).empty());
}

TEST_F(Trace, DumpsAndTriggers)
{
    const int slot = getThisCPSlot();
    EXPECT_EQ(act(ZORVANT_TRACE_FTPNOW_ID), "trace_ftp_dump failed");
    EXPECT_EQ(act(ZORVANT_TRACE_DUMPALL_ID), "");
    EXPECT_EQ(texts(ZORVANT_TRACE_AUTOFTPERRORMESSAGE_ID).at(slot), " Trace dump is available in switch");
    const auto file = texts(ZORVANT_TRACE_DUMPFILENAME_ID).at(slot);
    EXPECT_EQ(act(ZORVANT_TRACE_FTPNOW_ID, ZORVANT_TRACE_HOST_ID, "192.0.2.31"), "");
    EXPECT_EQ(stored.uploaded, std::vector{"support@192.0.2.31:/dumps/" + file});
    EXPECT_HOLDS(texts(ZORVANT_TRACE_AUTOFTPERRORMESSAGE_ID).at(slot), "transferred to remote location");

    EXPECT_EQ(act(ZORVANT_TRACE_TRIGGERSET_ID), "");
    EXPECT_EQ(texts(ZORVANT_TRACE_TRIGGERIDLIST_ID), std::vector<std::string>{"PORT-1004"});
    EXPECT_EQ(act(ZORVANT_TRACE_TRIGGERREMOVE_ID), "");
    EXPECT_EQ(act(ZORVANT_TRACE_TRIGGERREMOVE_ID), "trace_trigger_remove failed");
}

using ChassisTrace = LoggingTest<ChassisTest>;

TEST_F(ChassisTrace, TheOtherProcessorsDumpIsUploaded)
{
    const auto act = [&](const MOX_PropertyDesc& action) {
        const auto trace = object(ZORVANT_TRACE_ID);
        set(&session, *trace, ZORVANT_TRACE_DUMPCPID_ID, getPeerCPNum());
        set(&session, *trace, action, 1);
        EXPECT_RESULT(MOX_SetInstance(&session, trace.get(), wwn), MOX_SUCCESS, "");
        return propertyError(*trace, action);
    };
    EXPECT_EQ(act(ZORVANT_TRACE_DUMPALL_ID), "");
    EXPECT_EQ(act(ZORVANT_TRACE_FTPNOW_ID), "");
    EXPECT_EQ(tarix::model().part<tarix::TraceDumps>().bySlot.at(getPeerCPSlot()).uploadState, TRACE_UPLOADED);
}

} // namespace
} // namespace mox::test
