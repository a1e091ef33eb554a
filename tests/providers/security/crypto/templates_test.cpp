// Security templates: importing, applying, verifying and deleting them.
#include "tests/providers/security/crypto/crypto_test.h"

namespace mox::test {
namespace {

// Sends template requests to the provider and compares the returned text, which is empty on
// success, with the expected refusal. Some tests write a template file straight into the simulated
// file system and ask for an action on it; others import or export through a directory that plays
// the remote host. After a request they look at what it left behind: commands run, stored
// settings, raised events and files. Steps within a test build on one another, since an applied
// template changes what the next verification finds.
constexpr char actions[] = "SecCryptoTemplate";
const std::string folder = "/etc/tarix/templates/";
// The address has to equal RemoteHostIp in the import request below, because files placed under
// this path are the ones that a transfer from that host finds.
const std::string remote = "/remote/192.0.2.30";
// The quote, blanks, percent sign, dollar and backslash would each be altered by careless quoting
// or formatting, and the transfer would then fail. The ending Pass1 is what a later test searches
// for in the commands that ran.
constexpr char password[] = "it's 100% $(x)\\-Pass1";

// A failed verification names the operation Delete.
std::string notCompliant(const std::string& options)
{
    // The options text brings its own layout: a tab, the group, a colon, the options, a newline
    // and a blank for each group. Its last blank and the one before the opcode both stay in the
    // message.
    return "Verify failed: Following system configuration(s) are not compliant with input template.. " + options +
           " (opcode 3)";
}

// A complete request that succeeds as it is. Tests add further values to it, and an added value
// counts instead of the one listed here under the same name.
const Values import = {{"SecCryptoCfgAction", "import"}, {"TemplateName", "site"},
                       {"RemoteUserName", "keeper"},     {"RemoteHostIp", "192.0.2.30"},
                       {"RemoteUserPassword", password}, {"RemoteDirectory", "/security/site_policy"},
                       {"FileTransferProtocol", "ftp"}};

// The constructor stores the password that the remote host expects, in a file beside the host's
// directory. Requests with another password are refused by the transfer because of it.
struct TemplatesTest : CryptoTest {
    TemplatesTest() { tarix::writeFile(remote + ".password", password); }

    std::string act(const char* action, const std::string& name)
    {
        return change(actions, {{"SecCryptoCfgAction", action}, {"TemplateName", name}});
    }
    // Writes the text directly as a stored template, past the checks of an import, so that
    // malformed content can reach apply and verify. Each call overwrites the same file, so just
    // the latest text exists.
    std::string actOn(const char* action, const std::string& text)
    {
        tarix::writeFile(folder + "own", text);
        return act(action, "own");
    }
    static std::string traced() { return readFile("/tmp/seclog").value_or(""); }
};

TEST_F(TemplatesTest, AnImportedTemplateIsVerifiedAppliedAndDeleted)
{
    EXPECT_EQ(change(actions, import), "");
    // The four built-in templates come first in the list, which makes index 4 the imported one.
    EXPECT_TRUE(list("SecCryptoTemplateShow").at(4)["TemplateContent"].starts_with("[Ver] 0.1\n[SSH]\n"));

    // Importing alone changes no settings, so the first verification still finds differences in
    // three groups. The same request succeeds after the template has been applied.
    EXPECT_EQ(act("verify", "site"), notCompliant("\tSSH:Mac,Enc\n \tHTTPS:Protocol\n \tX509v3:Validation\n "));
    EXPECT_EQ(act("apply", "site"), "");
    EXPECT_EQ(act("verify", "site"), "");
    EXPECT_EQ(list("SecCryptoCfg").at(0)["SshCipherConfiguration"], "aes256-ctr,aes128-ctr");
    // Each of the three commands is expected once, which gives the sum of 3.
    EXPECT_EQ(timesRun("httpnotifystart") + timesRun("reloadssh") + timesRun("restartsyslog"), 3u);
    EXPECT_TRUE(comesToRun("restarthttps"));
    EXPECT_EQ(crypto().sshTerminations, 1);

    EXPECT_EQ(remove(actions, {{"TemplateName", "site"}}), "");
    EXPECT_VALUES(read("SecCryptoTemplateShow", {{"Name", "site"}}), {"error", "Template is empty or does not exist."});
    // Two verifications were requested but one Verified event is listed, and it follows Applied:
    // the verification that found differences raised none.
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), (Texts{"0x56010a Imported site", "0x56010a Applied site",
                                                           "0x56010a Verified site", "0x56010a Deleted site"}));
    EXPECT_EQ(crypto().savedFiles, (Texts{"/etc/tarix/templates", folder + "site"}));
}

TEST_F(TemplatesTest, TheBuiltInOnesApplyAndStay)
{
    EXPECT_EQ(act("verify", "default_generic"), "");
    // The order matters: default_generic matches the initial settings, so it comes last. Each
    // template then meets the settings of the one before it and has to fail its first
    // verification, which shows that the following apply really changed something.
    for (const char* name : {"default_strong", "default_cc", "default_fips", "default_generic"}) {
        EXPECT_HOLDS(act("verify", name), "are not compliant with input template") << name;
        EXPECT_EQ(act("apply", name), "") << name;
        EXPECT_EQ(act("verify", name), "") << name;
        EXPECT_EQ(remove(actions, {{"TemplateName", name}}),
                  "Delete failed: Permission denied, Can't delete default templates");
    }
    EXPECT_TRUE(comesToRun("restarthttps", 4));
    // The path leads out of the folder and back to a built-in template. A comparison with the
    // built-in names would not recognise it, so it has to be refused as a name that does not
    // exist.
    EXPECT_EQ(remove(actions, {{"TemplateName", "../templates/default_cc"}}),
              "Delete failed: Invalid input, Template doesn't exist");
    // An empty name is an error, while a request without a name succeeds and deletes nothing, as
    // the count of four at the end confirms.
    EXPECT_EQ(remove(actions, {{"TemplateName", ""}}), "Empty Template Name property");
    EXPECT_EQ(remove(actions, {}), "");
    EXPECT_EQ(act("apply", "../templates/default_cc"), "Apply failed: Template is empty or does not exist");
    EXPECT_EQ(list("SecCryptoTemplateShow").size(), 4u);
}

TEST_F(TemplatesTest, EveryProtocolCarriesThemWithoutShowingThePassword)
{
    tarix::writeFile("/etc/tarix/ssh_known_hosts", "");
    EXPECT_EQ(change(actions, import + Values{{"FileTransferProtocol", "scp"}}), "Import failed"); // unknown key
    tarix::writeFile("/etc/tarix/ssh_known_hosts", "192.0.2.30 ssh-ed25519 AAAA\n");
    // Counted before the transfers that follow, so that the comparison at the end also covers the
    // exports refused for their password.
    const auto before = temporaryFiles();
    for (const std::string protocol : {"scp", "SFTP", "ftp"}) {
        const auto by = import + Values{{"FileTransferProtocol", protocol}};
        EXPECT_EQ(change(actions, by), "") << protocol;
        // The export reuses the import request and writes to a file named after the protocol, for
        // example /security/scp. A file left by an earlier round can therefore not satisfy the
        // comparison.
        const auto sent = by + Values{{"SecCryptoCfgAction", "export"}, {"RemoteDirectory", "/security/" + protocol}};
        EXPECT_EQ(change(actions, sent + Values{{"RemoteUserPassword", "wrong"}}), "Export failed");
        EXPECT_EQ(change(actions, sent), "") << protocol;
        EXPECT_EQ(readFile(remote + "/security/" + protocol), readFile(remote + "/security/site_policy"));
        // With an empty remote directory the export goes to a file named like the template. It is
        // emptied first, since the previous protocol has already written the same content there.
        tarix::writeFile("/remote/192.0.2.30/site", "");
        EXPECT_EQ(change(actions, sent + Values{{"RemoteDirectory", ""}}), "") << "the user's home folder";
        EXPECT_EQ(readFile(remote + "/site"), readFile(remote + "/security/site_policy")) << protocol;
        tarix::fail("secValidateFilename", 0, 2); // other platforms allow a blank
        EXPECT_EQ(change(actions, sent + Values{{"RemoteDirectory", "/by " + protocol}}), "");
        EXPECT_EQ(readFile(remote + "/by " + protocol), readFile(remote + "/security/site_policy"));
    }
    // The colons of an IPv6 address are also separators in URLs and in scp destinations, so the
    // address has to be set apart from the path for this import to find its file.
    tarix::writeFile("/remote/2001:db8::30/policy", "[SSH]\nMac:hmac-sha1\n");
    EXPECT_EQ(change(actions, import + Values{{"RemoteHostIp", "2001:db8::30"}, {"RemoteDirectory", "/policy"}}), "");
    // Searching for the tail of the password finds it in a command line even if the special
    // characters before it had been quoted or escaped.
    EXPECT_EQ(timesRun("Pass1"), 0u);
    EXPECT_EQ(temporaryFiles(), before);
}

TEST_F(TemplatesTest, AFailedImportKeepsTheOldTemplate)
{
    tarix::writeFile(folder + "site", "old");
    tarix::writeFile(remote + "/empty", "");
    // The two lines take 12 bytes, and with 20469 newlines the file has 20481, one byte more than
    // 20 KiB.
    tarix::writeFile(remote + "/large", "[SSH]\nMac:a\n" + std::string(20469, '\n'));
    // The form is correct, but the one option is unknown, so nothing is left to set and the import
    // counts as empty.
    tarix::writeFile(remote + "/idle", "[SSH]\nUnknown:a\n");
    tarix::writeFile(remote + "/broken", "[SSH]\nMac:a\nwords\n");
    // The values of a case are laid over a request that would succeed, so the text shows which
    // check stopped it. A host that begins with a hyphen would be read by ssh as an option. The
    // last two cases alter the action: apply does not take the transfer properties, and action
    // names are case sensitive.
    const std::pair<Values, const char*> cases[] = {
        {{{"RemoteUserPassword", "wrong"}}, "Import failed"},
        {{{"RemoteDirectory", "/empty"}}, "Import failed: Empty template file"},
        {{{"RemoteDirectory", "/large"}}, "Import failed: Template exceeds maximum supported file size"},
        {{{"RemoteDirectory", "/idle"}}, "Import failed: Empty or invalid template file"},
        {{{"RemoteDirectory", "/broken"}, {"TemplateName", "other"}}, "Import failed: Empty or invalid template file"},
        {{{"RemoteDirectory", "/a;b"}}, "Import failed:  Invalid remote filename passed"},
        {{{"RemoteHostIp", "-oProxyCommand=x"}}, "Import failed: Invalid remote server IP address"},
        {{{"TemplateName", "../site"}}, "Import failed: Invalid template name passed"},
        {{{"TemplateName", "default_cc"}}, "Import failed: Template name should not be same as default Templates"},
        {{{"RemoteUserPassword", "-"}}, "Missing remote server password"},
        {{{"RemoteUserPassword", "a\nhost elsewhere"}}, "Invalid character found in Password."},
        {{{"FileTransferProtocol", "tftp"}}, "Invalid protocol type"},
        {{{"SecCryptoCfgAction", "apply"}}, "Invalid or extra parameters in input request"},
        {{{"SecCryptoCfgAction", "Import"}}, "Invalid input parameters"},
    };
    for (const auto& [values, error] : cases) {
        EXPECT_EQ(change(actions, import + values), error);
        EXPECT_EQ(readFile(folder + "site"), "old") << error;
    }
    // The forced failure lasts for both requests below. Neither the import nor the removal may
    // leave the stored file changed when the configuration cannot be saved.
    tarix::fail("configSave", -1, 2);
    EXPECT_EQ(change(actions, import), "Import failed");
    EXPECT_EQ(remove(actions, {{"TemplateName", "site"}}), "Delete failed");
    EXPECT_EQ(readFile(folder + "site"), "old");
    // Four built-in templates and site: the refused import under the name other has left no entry.
    EXPECT_EQ(list("SecCryptoTemplateShow").size(), 5u);
    // Together with site, the names a, b and c make four user templates. The fifth, d, is over the
    // limit.
    for (const char* name : {"a", "b", "c", "d"})
        EXPECT_EQ(change(actions, import + Values{{"TemplateName", name}}),
                  *name < 'd' ? "" : "Import failed: No more user defined templates allowed. Max limit reached");
}

TEST_F(TemplatesTest, MalformedOnesAreNamedByLineAndOption)
{
    const std::string parse = "Apply failed: Parse error(s) at.. ",
                      data = "Apply failed: Invalid data for option(s).. ";
    const std::pair<std::string, std::string> cases[] = {
        {"Kex:a\n# note\n\n[SSH\n", parse + "\t1: error: Invalid entry found\n \t4: error: Invalid entry found\n "},
        {"[SSH] x\r\n#" + std::string(1100, 'x'), parse + "\t3: error: Invalid entry found\n "},
        {"[SSH]\nEnc:$(reboot)\nMac:hmac-sha1\nK:\n", data + "\tSSH:Kex,Enc \n "},
        {"[LOG]\nSyslog_P:TLSv1.3\n[HTTPS]\nCiph:NOSUCH", data + "\tHTTPS:Ciphers \n \tLOG:Syslog_Protocol \n "},
        {"[FIPS]\nSelfTests:none\nZeroize:no\nInside:yes!", data + "\tFIPS:Zeroize,Inside \n "},
        {"[Compliance]\nBootProm:no\nSelfTests:sha1\nFIPSE:maybe",
         data + "\tCompliance:BootProm,SelfTests,FIPSExtn \n "},
        {"[ssh]\nKex:bad\n[AAA]\nRAD_Protocol :bad\n:\n[Compliance]\nFIPSExtn:maybe", ""},
    };
    for (const auto& [text, error] : cases)
        EXPECT_EQ(actOn("apply", text), error) << text.substr(0, 60);
    // Neither the refused texts nor the ignored one has changed a setting.
    EXPECT_EQ(act("verify", "default_generic"), "");
}

TEST_F(TemplatesTest, TheStandbyProcessorHasItsSay)
{
    crypto().standbyVersion = {8, 2, 0};
    EXPECT_HOLDS(actOn("apply", "[HTTPS]\nProtocol:TLSv1.3"), "HTTPS:Protocol");
    actOn("apply", "[Compliance]\nFIPSInside:Y");
    EXPECT_EQ(code(), 6);
    // The command sent to the standby prints its exit status just when it fails, so the output 1
    // means that the cipher list was refused there, and no output would mean that it is good.
    crypto().standbyOutput = "1\n";
    EXPECT_HOLDS(actOn("apply", "[AAA]\nRAD_Ciphers:AES:!RC4"), "AAA:RAD_Ciphers");
    EXPECT_EQ(crypto().standbyLines,
              Texts{"/tarix/sbin/cipherutil validatetlscipher 'AES:!RC4' > /dev/null 2>&1 || echo $?"});
    actOn("apply", "[SSH]");
    EXPECT_EQ(code(), -17);
}

TEST_F(TemplatesTest, AFailedApplyIsNeverASuccess)
{
    for (const char* text :
         {"[AAA]\nRAD_P:TLSv1\nLDAP_P:TLSv1", "[LOG]\nSyslog_C:AES\nSyslog_P:TLSv1", "[X509v3]\nV:Strict"}) {
        // Armed again for each text. Two of the texts hold two options, so an option that is
        // stored afterwards must not hide the failure of the earlier one.
        tarix::fail("configSet", -1);
        EXPECT_EQ(actOn("apply", text), "Apply failed") << text;
        EXPECT_LACKS(traced(), "applied successfully");
    }
    EXPECT_EQ(timesRun("httpnotifyfail"), 1u);

    // Empties the current value and leaves the committed one, from which it is restored after the
    // verification.
    tarix::findSwitch(0)->config["mac.ssh"] = "";
    EXPECT_EQ(actOn("verify", "[SSH]\nMac:hmac-sha1"), notCompliant("\tSSH:Mac\n "));
    tarix::findSwitch(0)->config["mac.ssh"] = tarix::findSwitch(0)->committedConfig["mac.ssh"];
    const auto macs = stored("mac.ssh");
    // This replacement fails for testrestartssh and succeeds for other arguments. The new list is
    // thus put in place first and the test of the restart fails afterwards, which has to bring the
    // old list back.
    tarix::installCommand("/tarix/rbin/cipherutil", "[ $1 != testrestartssh ]");
    EXPECT_EQ(actOn("apply", "[SSH]\nMac:hmac-sha1"), "Apply failed");
    EXPECT_EQ(timesRun("replacemac " + std::get<std::string>(macs) + " 1"), 1u); // rolled back

    // Now the replacement of the list itself fails. The cipher option is still carried out, as the
    // stored values below show, but the result stays a failure.
    tarix::installCommand("/tarix/rbin/cipherutil", "[ $1 != replacemac ]");
    EXPECT_EQ(actOn("apply", "[SSH]\nMac:hmac-sha1\nEnc:aes256-ctr"), "Apply failed");
    EXPECT_HOLDS(traced(), "Error Mac\n");
    EXPECT_EQ(stored("mac.ssh"), macs);
    EXPECT_EQ(stored("cipher.ssh"), tarix::ConfigValue("aes256-ctr"));
    EXPECT_EQ(timesRun("reloadssh"), 2u);
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{});
}

TEST_F(TemplatesTest, FipsAndComplianceOptionsRunSelfTestsAndZeroize)
{
    const auto text = "[FIPS]\nSelfTests:YES\nBootProm:no\nInside:yes\n[Compliance]\nFIPSE:yes\nSelfTests:default";
    EXPECT_EQ(actOn("verify", text), notCompliant("\tFIPS:SelfTests,BootProm,Inside\n \tCompliance:FIPSExtn\n "));
    EXPECT_EQ(actOn("apply", text), "");
    EXPECT_EQ(actOn("verify", text), "");
    // Two verifications and one apply have run by now, and the list holds a single set of tests:
    // verifying does not start them.
    EXPECT_EQ(crypto().selfTestsRun,
              (Texts{"FIPS_selftest_aes", "FIPS_selftest_aesgcm", "FIPS_rsa_test", "FIPS_sha512_test",
                     "FIPS_hmac_sha512_test", "FIPS_ECDSA_Sign_Verify_test"}));

    // A result of 0 is a failure for this function, unlike for many others.
    tarix::fail("FIPS_dh_test", 0);
    EXPECT_EQ(actOn("apply", "[Compliance]\nSelfTests:ALL\nZeroize:no"), "Apply failed");
    // The six tests from before plus twenty started by ALL.
    EXPECT_EQ(crypto().selfTestsRun.size(), 26u);
    EXPECT_HOLDS(traced(), "Apply SelfTest failed -1\nError SelfTests\n");
    EXPECT_EQ(timesRun("zeroize"), 0u);

    // Records the role it was started with and then fails. The checks below show that sessions are
    // ended and the certificates deleted in spite of that failure.
    tarix::installCommand("/tarix/rbin/fipscfg", "echo $CHASSIS_ROLEID >$MOX_ROOT/role; exit 1");
    EXPECT_EQ(actOn("apply", "[FIPS]\nZeroize:yes"), "Apply failed");
    EXPECT_EQ(readFile("/role"), "602\n");
    EXPECT_EQ(timesRun("terminateallsessions"), 1u);
    EXPECT_TRUE(comesToRun("seccertmgmt delete -all https -f"));
}

TEST_F(TemplatesTest, OptionsAreSetAndCheckedOutsideATemplateToo)
{
    // The blanks around the value are dropped before it is checked and stored.
    EXPECT_EQ(cryptoCfgChange(strdup("SSH"), strdup("Mac"), strdup(" hmac-sha2-256 ")), 0);
    EXPECT_EQ(stored("mac.ssh"), tarix::ConfigValue("hmac-sha2-256"));
    EXPECT_EQ(cryptoCfgChange(strdup("SSH"), strdup("Mac"), strdup("none")), -1);
    EXPECT_EQ(timesRun("reloadssh"), 0u);

    // Calls the entry point directly. A refused action still returns MOX_SUCCESS, because its
    // error is written into the object; last keeps that object alive while the operation holds a
    // plain pointer to it.
    const auto comply = [&](const char* action) {
        last = make("securityComplianceOperation", {{"securityComplianceAction", action}});
        MOX_Instance* objects[] = {last.get(), nullptr};
        MOX_Operation operation{.objects = {{}, objects, 1}};
        EXPECT_RESULT(mox_SecurityComplianceOperation(&session, wwn, &operation), MOX_SUCCESS, "");
        return errorsOf(*last);
    };
    EXPECT_EQ(comply("self-test-sha3"), "");
    EXPECT_EQ(crypto().selfTestsRun, Texts{"FIPS_sha3_test"});
    EXPECT_EQ(comply("self-test"), "Invalid parameter in input request");
    tarix::fail("fips_integrity_test", 3);
    EXPECT_EQ(comply("crypto-integrity-test"), "Error in configuring Security Compliance parameter");
    tarix::fail("IsFipsSupportedFCIPSwitch", 1);
    EXPECT_EQ(comply("zeroize-extension"), "This operation is not supported on this platform");

    // The tests fill in a copy, so the shared table of groups keeps its own values.
    TemplateGroup groups[TEMPLATE_GROUP_COUNT];
    std::ranges::copy(TDefGrps, groups);
    char unknown[] = "on"; // applied without a check, it turns nothing off
    for (const char* name : {"FIPS", "Compliance"}) {
        auto& group = groups[IS_GRP_VALID(name)];
        group.present = 1;
        // The closing entry has to stay without a value, as it marks the end of the options.
        for (auto& option : group.options)
            option.value = option.code == OPT_END ? nullptr : unknown;
    }
    const auto bootProm = stored("fips.promallow");
    EXPECT_EQ(cryptoCfgApplyData(groups), 2);
    EXPECT_EQ(timesRun("fipscfg"), 0u);
    EXPECT_EQ(stored("fips.promallow"), bootProm);
    // Copying the table again also clears the marks that made FIPS and Compliance present.
    std::ranges::copy(TDefGrps, groups);
    char list[] = "hmac-sha1";
    groups[IS_GRP_VALID("SSH")].present = 1;
    groups[IS_GRP_VALID("SSH")].options[IS_OPT_VALID("SSH", "M")].value = list;
    char** messages = nullptr;
    int32_t count = 0;
    EXPECT_EQ(cryptoCfgVerifyData(groups, &messages, &count), 1);
    // Stops here if the count differs, since the next line reads the first message.
    ASSERT_EQ(count, 2);
    EXPECT_STREQ(messages[0], "\tSSH:Mac\n");
    cryptoErrMsgFree(messages, count);
}

} // namespace
} // namespace mox::test
