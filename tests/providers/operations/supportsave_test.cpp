#include <csignal>
#include <thread>

#include <mox/classes/identity_ssh.h>

#include "platform/system/files.h"
#include "tests/core/patched_class.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

constexpr char tool[] = "/tarix/cliexec/supportsave";
constexpr char password[] = "p w\"$;'%";

class SupportSaveTest : public ObjectTest {
protected:
    SupportSaveTest() { tarix::installCommand(tool, "printf '[%s]' \"$@\" >\"$MOX_ROOT/arguments\""); }

    static Values connection(const Values& changes = {})
    {
        return Values{{"Protocol", "scp"},
                      {"HostIp", "192.0.2.30"},
                      {"User", "collector"},
                      {"Password", password},
                      {"Path", "/in coming"}} +
               changes;
    }

    // Collects the data over the usual connection with some values changed.
    std::string collect(const Values& changes = {})
    {
        const auto errors = call("SupportSave", {connection(changes)});
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        EXPECT_EQ(shown(*last)["Password"], "") << "it would be in the reply";
        return errors;
    }

    static std::string arguments() { return readFile("/arguments").value_or(""); }
    static size_t runs() { return tarix::journal(tarix::Event::Run).size(); }
};

TEST_F(SupportSaveTest, TheToolGetsEachValueAsOneWord)
{
    EXPECT_EQ(collect({{"Option", "full"}}), ""); // has the same effect as no option
    EXPECT_EQ(arguments(),
              "[-n][-u][collector][-h][192.0.2.30][-d][/in coming][-l][scp][-t][3][-p][" + std::string(password) + "]");
    EXPECT_VALUES(answers.at(0), {"Path", "/in coming"}, {"Password", "-"});

    EXPECT_EQ(
        collect({{"Protocol", "ftp"}, {"Password", ""}, {"Port", "2121"}, {"SSmethod", "1"}, {"Option", "frudump"}}),
        "");
    EXPECT_EQ(arguments(), "[-n][-u][collector][-h][192.0.2.30][-d][/in coming][-l][ftp][-b][2121][-t][3][-s][-i]"
                           "[frudump.conf]");
}

TEST_F(SupportSaveTest, WhatIsWrongWithTheConnectionIsAnErrorThere)
{
    constexpr char wrongHost[] = "HostIp: Ip address/domain verification failed";
    constexpr char wrongUser[] = "User: User name is incorrect ";
    constexpr char wrongPath[] = "Path: Path value is incorrect ";
    constexpr char wrongPort[] = "Port: Valid range of port is 1-65535";
    constexpr char wrongProtocol[] = "object: Invalid protocol value - only ftp/scp/sftp is supported";
    const std::string longText(1025, 'a');
    const struct {
        Value value;
        const char* error; // empty if the value is accepted
    } cases[] = {
        {{"Protocol", "SCP"}, wrongProtocol},
        {{"Protocol", "scp;x -y"}, wrongProtocol},
        {{"Protocol", "http"}, wrongProtocol},
        {{"HostIp", "2001:db8::9"}, ""},
        {{"HostIp", "storage lab"}, ""},
        {{"HostIp", "7th.example"}, ""},
        {{"HostIp", "7 th.example"}, wrongHost},
        {{"HostIp", ""}, wrongHost},
        {{"HostIp", "-oProxyCommand=x"}, wrongHost},
        {{"HostIp", "a\nb"}, wrongHost},
        {{"HostIp", longText}, wrongHost},
        {{"User", ""}, ""},
        {{"User", "a;b"}, wrongUser},
        {{"User", "a b"}, wrongUser},
        {{"User", "-n"}, wrongUser},
        {{"User", "x\nlsdisable 0\n"}, wrongUser},
        {{"User", std::string(128, 'a')}, ""},
        {{"User", std::string(129, 'a')}, wrongUser},
        {{"Password", ""}, "object: Password value is incorrect "},
        {{"Password", std::string(129, 'a')}, "Password: Password value is incorrect "},
        {{"Path", longText.substr(1)}, ""},
        {{"Path", longText}, wrongPath},
        {{"Path", "-i"}, wrongPath},
        {{"Path", "/x\nlsdisable 0\n"}, wrongPath},
        {{"Port", "0"}, wrongPort},
        {{"Port", "70000"}, wrongPort},
    };
    size_t accepted = 0;
    for (const auto& [value, error] : cases) {
        const auto& [name, text] = value;
        EXPECT_EQ(collect({value}), error) << name << ' ' << text;
        EXPECT_EQ(answers.size(), *error ? 0u : 1u) << name << ' ' << text;
        EXPECT_EQ(runs(), accepted += !*error);
        if (!*error) {
            EXPECT_HOLDS(arguments(), '[' + text + ']');
        }
    }
    EXPECT_EQ(call("SupportSave", {{{"Protocol", "scp"}}}), "object: Missing HostIp property");
    EXPECT_EQ(last->objectError->library.rc, MOX_MISSING_KEY);
    EXPECT_EQ(callWith("SupportSave", make("Memtest")), "Invalid Class Name - Zorvant_Connection class expected");
    EXPECT_EQ(runs(), accepted);
}

TEST_F(SupportSaveTest, TheDataReachAFolderOfTheServer)
{
    tarix::reset();
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"192.0.2.30", "/incoming/switches", ""},
        {"192.0.2.30", "/none", "The remote host has refused the login or the directory"},
        {"192.0.2.31", "/incoming/switches", "The remote host cannot be reached"},
    };
    for (const auto& [host, folder, error] : cases)
        EXPECT_EQ(collect({{"HostIp", host}, {"Path", folder}}), error);
    EXPECT_TRUE(readFile("/remote/192.0.2.30/incoming/switches/supportsave.txt"));
}

TEST_F(SupportSaveTest, AFailureOfTheToolIsReported)
{
    const struct {
        const char* end;
        int status;
        const char* error;
    } cases[] = {
        {"exit 3", 0x300, "The remote host cannot be reached"},
        {"exit 99", 0x6300, "Supportsave operation failed"},
        {"kill -KILL $$", SIGKILL, "Supportsave operation failed due to unexpected close"},
    };
    for (const auto& [end, status, text] : cases) {
        tarix::installCommand(tool, end);
        EXPECT_EQ(collect(), text);
        const auto& error = last->operationError->platform;
        EXPECT_EQ(error.rc, status);
        EXPECT_EQ(error.area, MOX_AREA_APPLICATION);
        EXPECT_TRUE(answers.empty());
    }
}

TEST_F(SupportSaveTest, RequestsOfOneSwitchTakeTurns)
{
    tarix::installCommand(tool, "mkdir \"$MOX_ROOT/busy\" && sleep 0.3 && rmdir \"$MOX_ROOT/busy\"");
    const auto collectBeside = [this](InstancePtr object) {
        MOX_Session own = session;
        MOX_Request request{};
        request.op.opcode = MOX_OP_EXTRINSIC;
        copyText(request.op.opname, "SupportSave");
        request.op.objects = {{}, listOf(std::move(object)), 1};
        mox_ExecuteOpCode(&own, wwn, &request, &request.op);
        EXPECT_EQ(errorsOf(*request.op.objects.instances[0]), "");
        mox_FreeRequest(&own, &request);
    };
    std::jthread first(collectBeside, make("Connection", connection())),
        second(collectBeside, make("Connection", connection()));
    first.join();
    second.join();
    EXPECT_EQ(runs(), 2u);
}

TEST_F(SupportSaveTest, WhoMayNotCollectGetsNoPasswordBack)
{
    MOX_AuthInfo observer = senderWith(role::user);
    sender = &observer;
    EXPECT_EQ(collect(), "Authorization Error");
    EXPECT_EQ(runs(), 0u);
}

std::string forgottenHost;

TEST_F(SupportSaveTest, TheHostKeyOfTheServerIsForgotten)
{
    PatchedClass knownHosts(ZORVANT_SSHUTIL_KNOWNHOST_ID);
    knownHosts.operations.deleteInstance = [](MOX_Session*, MOX_Instance* host, const uint8_t*) {
        forgottenHost = findText(*host, ZORVANT_SSHUTIL_KNOWNHOST_REMOTEHOSTNAME_ID).value_or("");
        return failure(MOX_FAILED, "no such key"); // the operation has to go on
    };
    const struct {
        const char* protocol;
        const char* host;
        const char* port;
        const char* forgotten;
    } cases[] = {
        {"scp", "192.0.2.30", "-", "192.0.2.30"},
        {"sftp", "192.0.2.30", "22", "192.0.2.30"},
        {"scp", "192.0.2.30", "2222", "[192.0.2.30]:2222"},
        {"ftp", "192.0.2.30", "22", "[192.0.2.30]:22"},
        {"ftp", "storage", "21", "storage"},
        {"scp", "all", "-", ""},
        {"scp", "one,other", "-", ""},
    };
    for (const auto& [protocol, host, port, forgotten] : cases) {
        forgottenHost.clear();
        EXPECT_EQ(collect({{"Protocol", protocol}, {"HostIp", host}, {"Port", port}, {"DeleteSshKey", "1"}}),
                  *forgotten ? "" : "object: Error while attempting to delete the SSH Key");
        EXPECT_EQ(forgottenHost, forgotten);
        EXPECT_EQ(answers.size(), *forgotten ? 1u : 0u);
    }
}

TEST_F(SupportSaveTest, OnlyTheHostKeyOfTheServerIsDeleted)
{
    constexpr char file[] = "/etc/tarix/ssh_known_hosts";
    const std::string key = " ssh-rsa AAAA 1 2 3 4 5\n";
    const std::string others = "192.0.2.3" + key + "storage" + key;
    ASSERT_TRUE(makeFolder("/etc/tarix", 0755));
    for (const auto& [port, server] : {std::pair{"-", "192.0.2.30"}, {"2222", "[192.0.2.30]:2222"}}) {
        ASSERT_TRUE(writeFile(file, server + key + others));
        EXPECT_EQ(collect({{"Port", port}, {"DeleteSshKey", "0"}}), "");
        EXPECT_EQ(readFile(file), server + key + others);

        EXPECT_EQ(collect({{"Port", port}, {"DeleteSshKey", "1"}}), "");
        EXPECT_EQ(readFile(file), others);
        EXPECT_EQ(answers.size(), 1u);
    }
}

} // namespace
} // namespace mox::test
