// SSH settings, the switch's keys and those of its accounts.
#include "platform/system/child.h"
#include "platform/system/files.h"
#include "tarix/security.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {
namespace {

using SshTest = AccessTest;

// ssh-keygen's description of a public key, such as "256 SHA256:... comment (ECDSA)".
std::string described(const std::string& key)
{
    // The key goes in through standard input, which "-f -" makes ssh-keygen read. The output keeps
    // its line end, so expected texts must end in "\n".
    ChildOptions options;
    options.input = key;
    return runChild({"ssh-keygen", "-l", "-f", "-"}, options).output;
}

// Covers the two settings together and singly, then replaces the command to see how its messages
// and exit codes are read.
TEST_F(SshTest, ASetChangesEachSettingThatItNames)
{
    EXPECT_EQ(change("sshutil", {{"rekeyInterval", "1800"}}), "");
    EXPECT_EQ(change("sshutil", {{"rekeyInterval", "900"}, {"userName", "user"}}), "");
    EXPECT_EQ(read("sshutil"), (Object{{"userName", "user\n"}, {"rekeyInterval", "900"}}));
    // The name is read with a line end, and clients send it back like that, so it must be accepted
    // in this form.
    EXPECT_EQ(change("sshutil", {{"userName", "user\n"}, {"rekeyInterval", "1800"}}), "");
    // A bad name spoils the whole request: the interval stays 1800 although 900 would be valid.
    EXPECT_EQ(change("sshutil", {{"userName", "nobody here"}, {"rekeyInterval", "900"}}),
              "Named account does not exist");
    EXPECT_EQ(read("sshutil")["rekeyInterval"], "1800");
    EXPECT_REFUSALS(change, "sshutil", {{{"userName", "-user"}}, "Named account does not exist"},
                    {{{"rekeyInterval", "5"}}, "The interval is 0, or 900 to 3600 seconds."});
    EXPECT_EQ(change("sshutil", {{"rekeyInterval", "1800"}}), "");
    // When the named account is deleted, admin takes its place, and the interval stays.
    EXPECT_EQ(secAcctDelete("user"), 0);
    EXPECT_EQ(read("sshutil"), (Object{{"userName", "admin\n"}, {"rekeyInterval", "1800"}}));

    // The command fails when a value is already set. Its two messages about that count as success,
    // since the wanted state is there; a failure without such words, as in the next script,
    // remains an error.
    tarix::installCommand("/tarix/cliexec/sshutil", R"(case $1 in
        allowuser) echo Named allowed user already exists. ;;
        *) echo Rekey Time Interval is same as the input. ;;
        esac
        exit 1)");
    EXPECT_EQ(change("sshutil", {{"userName", "admin"}, {"rekeyInterval", "1800"}}), "");
    tarix::installCommand("/tarix/cliexec/sshutil", "exit 1");
    EXPECT_EQ(change("sshutil", {{"rekeyInterval", "1800"}}), "internal command failure");

    // The output holds a valid interval and a refusal. Reading the object reports the refusal,
    // while the list still delivers the interval.
    tarix::installCommand("/tarix/cliexec/sshutil", "echo 'Configured Interval : 900'; echo Permission denied");
    EXPECT_EQ(read("sshutil")["error"], "0xffffffff Permission denied");
    EXPECT_EQ(list("sshutil")[0], (Object{{"rekeyInterval", "900"}}));
}

TEST_F(SshTest, GeneratedHostKeysAreRealOnes)
{
    const Value host{"keyType", "host-key"}, ecdsa{"algorithmType", "ecdsa"};
    EXPECT_EQ(columns(list("sshutilKey"), "keySize"), (Texts{"2048", "0", "P256"}));
    EXPECT_REFUSALS(
        create, "sshutilKey", {{host, ecdsa}, "Missing property: key size"},
        {{host, ecdsa, {"keySize", "P256 -x"}}, "Invalid key size"},
        {{host, {"algorithmType", "dsa"}, {"keySize", "1024"}}, "Invalid resource attribute in the request"},
        {{{"keyType", "other"}, ecdsa, {"keySize", "P256"}}, "Invalid Key Type"},
        {{host, {"algorithmType", "rsa"}, {"keySize", "4096"}},
         "Key generation of keysize 4096 and 8192 is time intensive and not allowed from web application, "
         "please use the CLI instead"});
    // The size is given as the curve's name, P384, and read back as the number 384.
    ASSERT_EQ(create("sshutilKey", {host, ecdsa, {"keySize", "P384"}}), "");
    auto key = read("sshutilKey", {host, ecdsa});
    EXPECT_EQ(key["size"], "384");
    // ssh-keygen computes the fingerprint from the public key file itself, so the one shown by the
    // switch must belong to the key that is really stored.
    EXPECT_EQ(described(*readFile("/etc/ssh/ssh_host_ecdsa_key.pub")),
              "384 " + key["fingerPrint"] + " switch (ECDSA)\n");
    EXPECT_EQ(remove("sshutilKey", {host, ecdsa}), "");
    EXPECT_EQ(remove("sshutilKey", {host, ecdsa}), "The key does not exist.");

    // Both signs of success are needed: the right words and exit code 0. Here the words are wrong,
    // and in the next script the code is.
    tarix::installCommand("/tarix/cliexec/sshutil", "echo Ended unsuccessfully");
    EXPECT_EQ(create("sshutilKey", {host, ecdsa, {"keySize", "P384"}}), "Ended unsuccessfully");
    tarix::installCommand("/tarix/cliexec/sshutil", "echo Ended successfully; exit 1");
    EXPECT_EQ(create("sshutilKey", {host, ecdsa, {"keySize", "P384"}}), "internal command failure");
}

// Text printed by a failed command must show up as an error and not be taken for key data or a
// setting. In the list, each of the three keys carries the error.
TEST_F(SshTest, TheWordsOfAFailedCommandAreNoKey)
{
    tarix::installCommand("/tarix/cliexec/sshutil", "echo Permission denied; exit 1");
    EXPECT_EQ(read("sshutil_public_key", {{"userName", "admin"}})["error"], "Permission denied");
    EXPECT_EQ(columns(list("sshutilKey"), "error"), Texts(3, "Permission denied"));
    EXPECT_EQ(read("sshutil")["error"], "0xffffffff Permission denied");
}

// The values for a transfer, some of them replaced or added.
Values transfer(Object changes)
{
    // insert() keeps entries that exist, so the caller's values win over these defaults.
    changes.insert(
        {{"action", "import"}, {"remoteHostName", "192.0.2.30"}, {"remoteDirectory", "/keys"}, {"loginName", "ada"}});
    // Only an import gets an account and a file name, because an export that names an account is
    // refused.
    if (changes["action"] == "import")
        changes.insert({{"userName", "user"}, {"publicKeyName", "ada.pub"}});
    return {changes.begin(), changes.end()};
}

TEST_F(SshTest, KeysOfAccountsAreImportedShownAndRemoved)
{
    const Values user{{"userName", "user"}};
    EXPECT_EQ(read("sshutil_public_key", user)["error"], "Public key is not configured for this user");
    // Sets the password that the remote host expects, so the first import fails and the second
    // succeeds.
    writeFile("/remote/192.0.2.30.password", "remote-Pass1");
    EXPECT_EQ(change("sshutil_pub_key_action", transfer({{"loginPassword", "wrong"}})), "Failed to import public key.");
    ASSERT_EQ(change("sshutil_pub_key_action", transfer({{"loginPassword", "remote-Pass1"}})), "");
    // The recorded arguments contain account, host, directory, file and login name, but the
    // password must not appear in any recorded command.
    EXPECT_EQ(tarix::journal(tarix::Event::Run).back(), "sshutil importpubkey user 192.0.2.30 /keys ada.pub ada");
    EXPECT_LACKS(joinList(tarix::journal(tarix::Event::Run)), "Pass1");
    EXPECT_EQ(columns(list("sshutil_public_key"), "userName"), (Texts{"admin", "user"}));
    EXPECT_TRUE(described(read("sshutil_public_key", user)["publicKey"]).ends_with("ada@storage.example (ECDSA)\n"));
    EXPECT_EQ(remove("sshutil_public_key", user), "");
    EXPECT_EQ(remove("sshutil_public_key", user), "The user has no public keys.");
    // The part before the line end names an existing account, yet the whole text must be checked.
    // The admin's key is still there afterwards.
    EXPECT_EQ(remove("sshutil_public_key", {{"userName", "admin\ny"}}), "Named account does not exist");
    EXPECT_EQ(columns(list("sshutil_public_key"), "userName"), Texts{"admin"});
}

// Bad values are refused before a command starts; failures of the command itself are turned into
// messages.
TEST_F(SshTest, TransfersCheckTheirValuesAndExplainTheirExitCodes)
{
    const Refused refusals[] = {
        {transfer({{"remoteHostName", "-oProxyCommand=x"}}), "Invalid remote server IP."},
        {transfer({{"remoteHostName", ".."}}), "Invalid remote server IP."},
        {transfer({{"remoteDirectory", "/keys;reboot"}}), "Invalid remote server directory"},
        {transfer({{"loginName", std::string(64, 'a')}}), "Invalid remote username."},
        {transfer({{"loginPassword", "one\nyes"}}), "Invalid character found in Password."},
        {transfer({{"userName", "root"}}), "This operation is not supported for root user"},
        {transfer({{"publicKeyName", "ada.pub x"}}), "Invalid remote filename."},
        {transfer({{"action", "export"}, {"userName", "user"}}), "Invalid input parameter for export action: UserName"},
    };
    for (const auto& [values, text] : refusals)
        EXPECT_EQ(change("sshutil_pub_key_action", values), text);
    // No command has run so far, so all the refusals came from the checks.
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{});

    // These values are well formed, so the command runs and fails for want of the file, or of the
    // key in the next request.
    EXPECT_EQ(change("sshutil_pub_key_action", transfer({{"publicKeyName", "none.pub"}})),
              "Failed to import public key.");
    EXPECT_EQ(change("sshutil_pub_key_action", transfer({{"action", "export"}, {"algorithmType", "dsa"}})),
              "Public key doesn't exist.");
    EXPECT_EQ(change("sshutil_pub_key_action", transfer({{"action", "export"}, {"algorithmType", "ecdsa"}})), "");
    // An export names no file: the key arrives under its own name in the given directory.
    EXPECT_EQ(readFile("/remote/192.0.2.30/keys/id_ecdsa.pub"), readFile("/etc/ssh/id_ecdsa.pub"));
}

} // namespace
} // namespace mox::test
