#include <csignal>
#include <thread>
#include <mox/classes/core.h>
#include <mox/classes/identity_ssh.h>
#include <mox/classes/operations.h>

#include "platform/system/files.h"
#include "tests/core/patched_class.h"
#include "tests/providers/operations/method_test.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char tool[] = "/tarix/cliexec/supportsave";
constexpr char password[] = "p w\"$;'%";

class SupportSaveTest : public MethodTest {
protected:
    SupportSaveTest() { tarix::installCommand(tool, "printf '[%s]' \"$@\" >\"$MOX_ROOT/arguments\""); }

    InstancePtr connection(const char* protocol = "scp")
    {
        auto object = this->object(ZORVANT_CONNECTION_ID);
        set(&session, *object, ZORVANT_CONNECTION_PROTOCOL_ID, protocol);
        set(&session, *object, ZORVANT_CONNECTION_HOSTIP_ID, "192.0.2.30");
        set(&session, *object, ZORVANT_CONNECTION_USER_ID, "collector");
        set(&session, *object, ZORVANT_CONNECTION_PASSWORD_ID, password);
        set(&session, *object, ZORVANT_CONNECTION_PATH_ID, "/in coming");
        return object;
    }

    void collect(InstancePtr connection)
    {
        EXPECT_RESULT(call("SupportSave", std::move(connection)), MOX_SUCCESS, "");
        EXPECT_EQ(findText(input(), ZORVANT_CONNECTION_PASSWORD_ID).value_or(""), "") << "it would be in the reply";
    }

    static std::string arguments() { return readFile("/arguments").value_or(""); }
    static size_t runs() { return tarix::journal(tarix::Event::Run).size(); }
};

TEST_F(SupportSaveTest, TheToolGetsEachValueAsOneWord)
{
    auto object = connection();
    set(&session, *object, ZORVANT_CONNECTION_OPTION_ID, "full"); // has the same effect as no option
    collect(std::move(object));
    EXPECT_EQ(arguments(),
              "[-n][-u][collector][-h][192.0.2.30][-d][/in coming][-l][scp][-t][3][-p][" + std::string(password) + "]");
    ASSERT_TRUE(answer());
    EXPECT_EQ(findText(*answer(), ZORVANT_CONNECTION_PATH_ID), "/in coming");
    EXPECT_FALSE(find(*answer(), ZORVANT_CONNECTION_PASSWORD_ID));

    object = connection("ftp");
    set(&session, *object, ZORVANT_CONNECTION_PASSWORD_ID, "");
    set(&session, *object, ZORVANT_CONNECTION_PORT_ID, 2121);
    set(&session, *object, ZORVANT_CONNECTION_SSMETHOD_ID, true);
    set(&session, *object, ZORVANT_CONNECTION_OPTION_ID, "frudump");
    collect(std::move(object));
    EXPECT_EQ(arguments(), "[-n][-u][collector][-h][192.0.2.30][-d][/in coming][-l][ftp][-b][2121][-t][3][-s][-i]"
                           "[frudump.conf]");
}

TEST_F(SupportSaveTest, WhatIsWrongWithTheConnectionIsAnErrorThere)
{
    const auto& protocol = ZORVANT_CONNECTION_PROTOCOL_ID;
    const auto& host = ZORVANT_CONNECTION_HOSTIP_ID;
    const auto& user = ZORVANT_CONNECTION_USER_ID;
    const auto& secret = ZORVANT_CONNECTION_PASSWORD_ID;
    const auto& path = ZORVANT_CONNECTION_PATH_ID;
    constexpr char wrongHost[] = "Ip address/domain verification failed";
    constexpr char wrongUser[] = "User name is incorrect ";
    constexpr char wrongProtocol[] = "Invalid protocol value - only ftp/scp/sftp is supported";
    const std::string longText(1025, 'a');
    const struct {
        const MOX_PropertyDesc& property;
        std::string value;
        const char* error; // empty if the value is accepted
        bool isOfObject = false;
    } cases[] = {
        {protocol, "SCP", wrongProtocol, true},
        {protocol, "scp;x -y", wrongProtocol, true},
        {protocol, "http", wrongProtocol, true},
        {host, "2001:db8::9", ""},
        {host, "storage lab", ""},
        {host, "7th.example", ""},
        {host, "7 th.example", wrongHost},
        {host, "", wrongHost},
        {host, "-oProxyCommand=x", wrongHost},
        {host, "a\nb", wrongHost},
        {host, longText, wrongHost},
        {user, "", ""},
        {user, "a;b", wrongUser},
        {user, "a b", wrongUser},
        {user, "-n", wrongUser},
        {user, "x\nlsdisable 0\n", wrongUser},
        {user, std::string(128, 'a'), ""},
        {user, std::string(129, 'a'), wrongUser},
        {secret, "", "Password value is incorrect ", true},
        {secret, std::string(129, 'a'), "Password value is incorrect "},
        {path, longText.substr(1), ""},
        {path, longText, "Path value is incorrect "},
        {path, "-i", "Path value is incorrect "},
        {path, "/x\nlsdisable 0\n", "Path value is incorrect "},
    };
    size_t accepted = 0;
    for (const auto& [property, value, error, isOfObject] : cases) {
        auto object = connection();
        set(&session, *object, property, value);
        collect(std::move(object));
        const auto found = isOfObject ? textOfError(input().objectError) : propertyError(input(), property);
        EXPECT_EQ(found, error) << property.name << ' ' << value;
        EXPECT_EQ(answer() != nullptr, !*error) << property.name << ' ' << value;
        EXPECT_EQ(runs(), accepted += !*error);
        const bool isWhole = arguments().find('[' + value + ']') != std::string::npos;
        EXPECT_TRUE(*error || isWhole) << "cut: " << value;
    }
    for (const int port : {0, 70000}) {
        auto object = connection();
        set(&session, *object, ZORVANT_CONNECTION_PORT_ID, port);
        collect(std::move(object));
        EXPECT_EQ(propertyError(input(), ZORVANT_CONNECTION_PORT_ID), "Valid range of port is 1-65535");
    }
    auto object = this->object(ZORVANT_CONNECTION_ID);
    set(&session, *object, protocol, "scp");
    collect(std::move(object));
    EXPECT_EQ(textOfError(input().objectError), "Missing HostIp property");
    EXPECT_EQ(input().objectError->library.rc, MOX_MISSING_KEY);

    collect(this->object(ZORVANT_MEMTEST_ID));
    EXPECT_EQ(textOfError(input().operationError), "Invalid Class Name - Zorvant_Connection class expected");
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
    for (const auto& [host, folder, error] : cases) {
        auto object = connection();
        set(&session, *object, ZORVANT_CONNECTION_HOSTIP_ID, host);
        set(&session, *object, ZORVANT_CONNECTION_PATH_ID, folder);
        collect(std::move(object));
        EXPECT_EQ(textOfError(input().operationError), error);
    }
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
        collect(connection());
        const auto& error = input().operationError->platform;
        EXPECT_EQ(error.rc, status);
        EXPECT_STREQ(error.desc, text);
        EXPECT_EQ(error.area, MOX_AREA_APPLICATION);
        EXPECT_FALSE(answer());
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
        request.op.objects = {nullptr, listOf(std::move(object)), 1};
        mox_ExecuteOpCode(&own, wwn, &request, &request.op);
        EXPECT_EQ(textOfError(request.op.objects.instances[0]->operationError), "");
        mox_FreeRequest(&own, &request);
    };
    std::jthread first(collectBeside, connection()), second(collectBeside, connection());
    first.join();
    second.join();
    EXPECT_EQ(runs(), 2u);
}

TEST_F(SupportSaveTest, WhoMayNotCollectGetsNoPasswordBack)
{
    MOX_AuthInfo observer = senderWith(role::user);
    EXPECT_RESULT(call("SupportSave", connection(), &observer), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(input().operationError), "Authorization Error");
    EXPECT_EQ(findText(input(), ZORVANT_CONNECTION_PASSWORD_ID), "");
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
        int port;
        const char* forgotten;
    } cases[] = {
        {"scp", "192.0.2.30", 0, "192.0.2.30"},
        {"sftp", "192.0.2.30", 22, "192.0.2.30"},
        {"scp", "192.0.2.30", 2222, "[192.0.2.30]:2222"},
        {"ftp", "192.0.2.30", 22, "[192.0.2.30]:22"},
        {"ftp", "storage", 21, "storage"},
        {"scp", "all", 0, ""},
        {"scp", "one,other", 0, ""},
    };
    for (const auto& [protocol, host, port, forgotten] : cases) {
        forgottenHost.clear();
        auto object = connection(protocol);
        set(&session, *object, ZORVANT_CONNECTION_HOSTIP_ID, host);
        set(&session, *object, ZORVANT_CONNECTION_DELETESSHKEY_ID, true);
        if (port)
            set(&session, *object, ZORVANT_CONNECTION_PORT_ID, port);
        collect(std::move(object));
        EXPECT_EQ(forgottenHost, forgotten);
        EXPECT_EQ(textOfError(input().objectError), *forgotten ? "" : "Error while attempting to delete the SSH Key");
        EXPECT_EQ(answer() != nullptr, *forgotten != '\0');
    }
}

TEST_F(SupportSaveTest, OnlyTheHostKeyOfTheServerIsDeleted)
{
    constexpr char file[] = "/etc/tarix/ssh_known_hosts";
    const std::string key = " ssh-rsa AAAA 1 2 3 4 5\n";
    const std::string others = "192.0.2.3" + key + "storage" + key;
    ASSERT_TRUE(makeFolder("/etc/tarix", 0755));
    for (const int port : {0, 2222}) {
        const std::string server = port ? "[192.0.2.30]:2222" : "192.0.2.30";
        ASSERT_TRUE(writeFile(file, server + key + others));
        auto object = connection();
        if (port)
            set(&session, *object, ZORVANT_CONNECTION_PORT_ID, port);
        set(&session, *object, ZORVANT_CONNECTION_DELETESSHKEY_ID, false);
        collect(std::move(object));
        EXPECT_EQ(readFile(file), server + key + others);

        object = connection();
        if (port)
            set(&session, *object, ZORVANT_CONNECTION_PORT_ID, port);
        set(&session, *object, ZORVANT_CONNECTION_DELETESSHKEY_ID, true);
        collect(std::move(object));
        EXPECT_EQ(readFile(file), others);
        EXPECT_TRUE(answer());
    }
}

} // namespace
