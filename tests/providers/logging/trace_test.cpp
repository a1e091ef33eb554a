#include "platform/switch/configuration.h"
#include "tarix/ham.h"
#include "tarix/standin/logging/trace_dumps.h"
#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

class Trace : public LoggingTest {
protected:
    using LoggingTest::LoggingTest;

    std::string set(const Values& values) { return change("Trace", values); }
    std::string setPlain(const Values& values)
    {
        session.flags = 0;
        const auto errors = set(values);
        session.flags = MOX_SESSION_REST;
        return errors;
    }
    std::string act(const char* action, const Value& with = {"triggerId", "PORT-1004"})
    {
        return setPlain({with, {action, "1"}});
    }

    // REST lacks these lists.
    Texts texts(const char* list)
    {
        session.flags = 0;
        EXPECT_VALUES(read("Trace", {{list, ""}}));
        session.flags = MOX_SESSION_REST;
        return textsOf(*last->find(list));
    }

    tarix::TraceUpload& stored = tarix::model().part<tarix::TraceUpload>();
};

TEST_F(Trace, TheServerIsShownAsItIsStoredAndRestChangesMergeWithIt)
{
    EXPECT_VALUES(read("Trace"), {"host", "192.0.2.30"}, {"user", "support"}, {"transferProtocol", "scp"},
                  {"customPort", "22"}, {"remoteDirectory", "/dumps"});
    EXPECT_EQ(set({{"customPort", "2222"},
                   {"remoteDirectory", "/new/"},
                   {"enableAutoFtp", "1"},
                   {"connectivityInterval", "9"}}),
              "");
    EXPECT_VALUES(read("Trace"), {"host", "192.0.2.30"}, {"remoteDirectory", "/new"}, {"customPort", "2222"},
                  {"enableAutoFtp", "1"}, {"passwordREST", ""}, {"connectivityInterval", "9"});
    EXPECT_EQ(stored.password, "Trace-Pass1");
    EXPECT_LACKS(json("Trace", "SetInstance", "'password': 'YVxi', 'protocol': 'ftp'"), "error");
    EXPECT_EQ(stored.password, "a\\b");
    EXPECT_VALUES(read("Trace"), {"customPort", "-"});
}

TEST_F(Trace, WhatWasReadComesBackWithAChange)
{
    for (const char* time : {"first", "second"})
        EXPECT_EQ(set({{"host", "192.0.2.30"},
                       {"user", "support"},
                       {"passwordREST", ""},
                       {"transferProtocol", "ftp"},
                       {"customPort", "22"},
                       {"remoteDirectory", "/dumps"}}),
                  "")
            << time;
    EXPECT_EQ(set({{"user", "ada"}, {"passwordREST", ""}}), "");
    EXPECT_EQ(stored.user + stored.password + stored.protocol, "adaTrace-Pass1ftp");
    EXPECT_HOLDS(set({{"user", "bob"}, {"remoteDirectory", ""}}), "cannot be individually cleared");

    const auto passwordAfter = [&](const char* user) {
        EXPECT_EQ(setPlain({{"host", "192.0.2.30"}, {"user", user}, {"password", ""}, {"remoteDirectory", "/dumps"}}),
                  "");
        return stored.password;
    };
    EXPECT_EQ(passwordAfter("ada"), "Trace-Pass1");
    EXPECT_EQ(passwordAfter("bob"), "");

    stored.password = "Trace-Pass1";
    EXPECT_EQ(set({{"user", "anonymous"}, {"passwordREST", ""}}), "");
    EXPECT_EQ(stored.user + stored.password, "anonymous") << "the password of a named user is not sent";
}

TEST_F(Trace, APlainSessionMayChangeAPartOfTheServer)
{
    const auto server = [&](const Value& edited) {
        EXPECT_EQ(setPlain({{"host", ""}, {"user", ""}, {"password", ""}, edited}), ""); // empty ones give nothing
        return format("%s:%s@%s%s %s %d", stored.user.c_str(), stored.password.c_str(), stored.host.c_str(),
                      stored.directory.c_str(), stored.protocol.c_str(), static_cast<int>(stored.port));
    };
    EXPECT_EQ(server({"host", "192.0.2.31"}), "support:Trace-Pass1@192.0.2.31/dumps scp 0");
    EXPECT_EQ(server({"customPort", "2222"}), "support:Trace-Pass1@192.0.2.31/dumps scp 2222");
    EXPECT_EQ(server({"transferProtocol", "sftp"}), "support:Trace-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server({"password", "New-Pass1"}), "support:New-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server({"password", ""}), "support:New-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server({"user", "ada"}), "ada:New-Pass1@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server({"user", "anonymous"}), "anonymous:@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server({"password", "ada@home"}), "anonymous:ada@home@192.0.2.31/dumps sftp 2222");
    EXPECT_EQ(server({"customPort", "22"}), "anonymous:ada@home@192.0.2.31/dumps sftp 22");
}

TEST_F(Trace, NothingIsMergedWithAServerThatCannotBeRead)
{
    tarix::fail("trace_ftp_get", -1);
    EXPECT_EQ(set({{"transferProtocol", "ftp"}}), "object: trace_ftp_get failed");
    tarix::fail("trace_ftp_get", -1);
    EXPECT_EQ(act("ftpNow", {"host", "192.0.2.31"}), "ftpNow: trace_ftp_get failed");
    EXPECT_EQ(stored.host + stored.directory + stored.password, "192.0.2.30/dumpsTrace-Pass1");
}

TEST_F(Trace, WithoutAServerNothingIsSwitchedOn)
{
    for (const char* time : {"first", "second"})
        EXPECT_EQ(set({{"host", ""},
                       {"user", ""},
                       {"passwordREST", ""},
                       {"transferProtocol", ""},
                       {"customPort", "22"},
                       {"remoteDirectory", ""},
                       {"connectivityInterval", "1"}}),
                  "")
            << time;
    EXPECT_EQ(stored.host + stored.password + std::to_string(stored.checkInterval), "0");
    for (const auto& values : {Values{{"enableAutoFtp", "1"}}, {{"transferProtocol", "scp"}, {"enableAutoFtp", "1"}}})
        EXPECT_HOLDS(set(values), "server must be set first");
    EXPECT_FALSE(stored.automatic);
    EXPECT_EQ(set({{"enableAutoFtp", "0"}, {"connectivityInterval", "0"}}), "");
}

TEST_F(Trace, WhatDoesNotMakeAServerIsRefused)
{
    EXPECT_REFUSALS(
        change, "Trace", {{{"host", std::string(49, 'a')}}, "host: Host name exceeds 48 characters"},
        {{{"host", ""}},
         "object: To clear supportftp configuration, please send host, user-name, password, protocol and "
         "remote-directory as empty leaves. They cannot be individually cleared"},
        {{{"user", "a b"}}, "user: Invalid user name"}, {{{"user", "-oOption"}}, "user: Invalid user name"},
        {{{"passwordREST", "a\nb"}}, "passwordREST: Password is invalid"},
        {{{"transferProtocol", "http"}}, "transferProtocol: Invalid protocol. Use ftp/scp/sftp"},
        {{{"transferProtocol", "FTP"}, {"customPort", "21"}},
         "object: Port option is only supported for SCP/SFTP protocol."},
        {{{"customPort", "0"}}, "customPort: Invalid port."},
        {{{"connectivityInterval", "10"}}, "connectivityInterval: Invalid input for connectivity check interval."});
    storeConfig("cfgload.secure", 1);
    EXPECT_EQ(act("dumpAll", {"transferProtocol", "Ftp"}), "transferProtocol: Secure mode is enabled. FTP is disabled");
    EXPECT_EQ(act("dumpAll", {"user", "a\nb"}), "user: Invalid user name");
    EXPECT_EQ(act("dumpAll", {"host", "-oOption"}), "host: Invalid host name");
    EXPECT_TRUE(tarix::journal(tarix::Event::Raised).empty());
}

TEST_F(Trace, ADumpIsMadeThenUploadedAndTriggersAreSetAndRemoved)
{
    const int slot = getThisCPSlot();
    EXPECT_EQ(act("ftpNow"), "ftpNow: trace_ftp_dump failed");
    EXPECT_EQ(act("dumpAll"), "");
    EXPECT_EQ(texts("autoFtpErrorMessage").at(slot), " Trace dump is available in switch");
    const auto file = texts("dumpFileName").at(slot);
    EXPECT_EQ(act("ftpNow", {"host", "192.0.2.31"}), "");
    EXPECT_EQ(stored.uploaded, std::vector{"support@192.0.2.31:/dumps/" + file});
    EXPECT_HOLDS(texts("autoFtpErrorMessage").at(slot), "transferred to remote location");

    EXPECT_EQ(act("triggerSet"), "");
    EXPECT_EQ(texts("triggerIdList"), Texts{"PORT-1004"});
    EXPECT_EQ(act("triggerRemove"), "");
    EXPECT_EQ(act("triggerRemove"), "triggerRemove: trace_trigger_remove failed");
}

struct ChassisTrace : Trace {
    ChassisTrace() : Trace(tarix::Preset::Chassis) {}
};

TEST_F(ChassisTrace, TheOtherProcessorsDumpIsUploaded)
{
    const Value other{"dumpCpId", std::to_string(getPeerCPNum())};
    EXPECT_EQ(act("dumpAll", other), "");
    EXPECT_EQ(act("ftpNow", other), "");
    EXPECT_EQ(tarix::model().part<tarix::TraceDumps>().bySlot.at(getPeerCPSlot()).uploadState, TRACE_UPLOADED);
}

} // namespace
} // namespace mox::test
