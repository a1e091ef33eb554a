#include <gtest/gtest.h>

#include <mox/plugin_kit/switch.h>

#include <filesystem>
#include <string>

#include "platform/system/files.h"
#include "platform/system/remote_download.h"
#include "platform/system/transfer_tools.h"
#include "tarix/standin/control.h"
#include "tests/fixture.h"

using namespace mox;

namespace {

constexpr char target[] = "/etc/tarix/loaded.txt";

// The start of each tool's script. It stores the arguments, one on each line, and the input.
constexpr char noteAll[] = "printf '%s\\n' \"$@\" >\"$MOX_ROOT/arguments\"; cat >\"$MOX_ROOT/input\"\n";

// Options for unknown servers, and for servers that stop answering.
const std::string sshOptions = "-oStrictHostKeyChecking=accept-new -oConnectTimeout=60 -oServerAliveInterval=20 "
                               "-oServerAliveCountMax=3 ";

// Writes the files named in $names to the folder $to.
constexpr char deliver[] = "for name in $names; do printf 'a\\r\\nb\\r\\n' >\"$to/$name\"; done\n";

class RemoteDownloadTest : public ::testing::Test {
protected:
    RemoteDownloadTest()
    {
        tarix::reset();
        const std::string files = "names=${names:-config.txt}\n";
        const std::string askOnce = "\"$SSH_ASKPASS\" 'Password:' >\"$MOX_ROOT/password\"\n";
        const auto ask = askOnce + askOnce; // as for a key first
        tarix::installCommand("/bin/wget",
                              noteAll + files + "while [ \"$1\" != -P ]; do shift; done; to=$2\n" + deliver);
        const std::string last = "for to; do :; done\n";
        tarix::installCommand("/usr/bin/scp", noteAll + ask + files + last + deliver);
        tarix::installCommand("/usr/bin/sftp", noteAll + ask + files + last +
                                                   "[ -d \"$to\" ] || to=$(sed -n 's/.* //p;q' \"$MOX_ROOT/input\")\n" +
                                                   deliver);
    }

    // Returns the last tool's arguments in one line.
    static std::string arguments()
    {
        auto text = readFile("/arguments").value_or("");
        std::replace(text.begin(), text.end(), '\n', ' ');
        const auto folder = text.find(tarix::path("/tmp/mox_download."));
        const auto end = text.find_first_of(" /", folder + tarix::path("/tmp/mox_download.").size());
        return folder == std::string::npos ? text : text.replace(folder, end - folder, "FOLDER");
    }

    static size_t leftovers()
    {
        size_t count = 0;
        for (const auto& entry : std::filesystem::directory_iterator(tarix::path("/tmp")))
            count += entry.path().filename().string().starts_with("mox_download");
        return count;
    }

    RemoteFile remote{"ftp", "192.0.2.9", "operator", "p w\"$;'%", "/backup/config.txt", ""};
};

TEST_F(RemoteDownloadTest, FtpGetsTheUrlOnItsInput)
{
    const auto done = mox_downloadFile(remote, target);
    EXPECT_TRUE(done.succeeded) << done.error;
    EXPECT_EQ(readFile(target), "a\nb\n");
    EXPECT_EQ(arguments(), "-T 60 -t 1 -P FOLDER -i - ");
    EXPECT_EQ(readFile("/input"), "ftp://operator:p%20w%22%24%3b%27%25@192.0.2.9//backup/config.txt\n");

    remote.host = "2001:db8::9";
    remote.path = "config.txt";
    remote.port = "2121";
    EXPECT_TRUE(mox_downloadFile(remote, target).succeeded);
    EXPECT_TRUE(readFile("/input")->ends_with("@[2001:db8::9]:2121/config.txt\n"));
    EXPECT_EQ(leftovers(), 0u);
}

TEST_F(RemoteDownloadTest, SshToolsAskForThePassword)
{
    remote.port = "2222";
    for (const auto& [protocol, command] :
         {std::pair{"scp", "-q " + sshOptions}, {"sftp", "-oPreferredAuthentications=password " + sshOptions}}) {
        remote.protocol = protocol;
        removeFile(target);
        EXPECT_TRUE(mox_downloadFile(remote, target).succeeded);
        EXPECT_EQ(readFile(target), "a\nb\n");
        EXPECT_EQ(readFile("/password"), remote.password);
        EXPECT_EQ(arguments(), command + "-oPort=2222 -- operator@[192.0.2.9]:/backup/config.txt FOLDER ");
    }
    for (const auto& line : tarix::journal(tarix::Event::Run))
        EXPECT_LACKS(line, "p w");

    // The path must name neither another local file nor a command on the server.
    remote.path = "a /etc/tarix/b;c/config.txt";
    EXPECT_TRUE(mox_downloadFile(remote, target).succeeded);
    EXPECT_HOLDS(arguments(), "]:a\\ /etc/tarix/b\\;c/config.txt FOLDER");
}

TEST_F(RemoteDownloadTest, RefusalsAndFailuresInstallNothing)
{
    constexpr char wrongName[] = "Invalid File Name";
    constexpr char wrongLogin[] = "Login/File Information Incorrect";
    const struct {
        std::string RemoteFile::*field;
        const char* value;
        const char* error;
    } cases[] = {
        {&RemoteFile::path, "/backup/", wrongName},
        {&RemoteFile::path, "/backup/..", wrongName},
        {&RemoteFile::path, "/backup/\nftp://other/config.txt", wrongLogin},
        {&RemoteFile::protocol, "http", "Invalid protocol value"},
        {&RemoteFile::protocol, "ftps", "Invalid protocol value"},
        {&RemoteFile::user, "-oProxyCommand=x", wrongLogin},
        {&RemoteFile::host, "-v", wrongLogin},
        {&RemoteFile::host, "a\nb", wrongLogin},
        {&RemoteFile::port, "22 -oProxyCommand=x", wrongLogin},
    };
    for (const auto& one : cases) {
        auto refused = remote;
        refused.*one.field = one.value;
        EXPECT_EQ(mox_downloadFile(refused, target).error, one.error) << one.value;
    }
    EXPECT_TRUE(tarix::journal(tarix::Event::Run).empty());

    // A tool that fails may leave an incomplete file.
    tarix::installCommand("/bin/wget", "printf part >\"$6/config.txt\"; exit 1");
    const auto failed = mox_downloadFile(remote, target);
    EXPECT_FALSE(failed.succeeded);
    EXPECT_EQ(failed.error, wrongLogin);
    EXPECT_FALSE(readFile(target));
    EXPECT_EQ(leftovers(), 0u);
}

TEST_F(RemoteDownloadTest, SeveralFilesAreInstalledAsTheyAre)
{
    setenv("names", "configuration.txt zoning.txt", 1);
    const auto download = [&](const std::string& protocol) -> std::string {
        const MOX_RemoteFolder folder{protocol.c_str(), "192.0.2.9", "operator", "/backup", remote.password.c_str()};
        char error[64] = "";
        return mox_downloadFiles(&folder, 128, error, sizeof error) == 1 ? "done" : error;
    };
    for (const auto& [protocol, command] :
         {std::pair<std::string, std::string>{"ftp",
                                              "-T 60 -t 1 -P FOLDER -nd -l 1 -r -A configuration.txt,zoning.txt -i - "},
          {"scp", "-q " + sshOptions + "-- operator@[192.0.2.9]:/backup/{configuration.txt,zoning.txt} FOLDER "},
          {"sftp", "-oBatchMode=no -b - " + sshOptions + "-- operator@[192.0.2.9]:/backup "}}) {
        removeFile("/etc/tarix/zoning.txt");
        EXPECT_EQ(download(protocol), "done") << protocol;
        EXPECT_EQ(readFile("/etc/tarix/zoning.txt"), "a\r\nb\r\n");
        EXPECT_EQ(arguments(), command);
    }
    EXPECT_TRUE(readFile("/input")->starts_with("get /backup/configuration.txt /"));

    setenv("names", "configuration.txt", 1); // the second file is not delivered
    writeFile("/etc/tarix/configuration.txt", "former");
    EXPECT_EQ(download("ftp"), "Login/File Information Incorrect");
    EXPECT_EQ(readFile("/etc/tarix/configuration.txt"), "former");
    unsetenv("names");

    tarix::fail("p2a_files_send_receive", -1);
    EXPECT_EQ(download("sftp"), "Login/File Information Incorrect");
}

TEST(TransferTools, PathsAreSplitAndSpecialCharactersEscaped)
{
    const auto location = mox_ParseFileName("/var/log/x.txt");
    ASSERT_TRUE(location);
    EXPECT_EQ(location->folder, "/var/log/");
    EXPECT_EQ(location->name, "x.txt");
    EXPECT_EQ(mox_ParseFileName("x.txt")->folder, "./");
    EXPECT_FALSE(mox_ParseFileName("/var/log/"));
    EXPECT_EQ(mox_ConvertSplChar("a b\n\\@\xe4"), "a%20b%0a%5c%40%e4");
}

} // namespace
