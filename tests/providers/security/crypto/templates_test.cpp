// Security templates: importing, applying, verifying and deleting them.
#include "tests/providers/security/crypto/crypto_test.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& actions = ZORVANT_SECCRYPTOTEMPLATE_ID;
const std::string folder = "/etc/tarix/templates/";
const std::string remote = "/remote/192.0.2.30";
const std::string notCompliant =
    "Verify failed: Following system configuration(s) are not compliant with input template.. ";
constexpr char password[] = "it's 100% $(x)\\-Pass1";

const Values import = {{"action", "import"},
                       {"template-name", "site"},
                       {"remote-user-name", "keeper"},
                       {"remote-host-ip", "192.0.2.30"},
                       {"remote-user-password", password},
                       {"remote-directory", "/security/site_policy"},
                       {"file-transfer-protocol-type", "ftp"}};

struct TemplatesTest : CryptoTest {
    TemplatesTest() : CryptoTest(tarix::Preset::Chassis) { tarix::writeFile(remote + ".password", password); }

    std::string run(const char* action, const std::string& name)
    {
        return change(actions, {{"action", action}, {"template-name", name}});
    }
    std::string runText(const char* action, const std::string& text)
    {
        tarix::writeFile(folder + "own", text);
        return run(action, "own");
    }
    static std::string traced() { return readFile("/tmp/seclog").value_or(""); }
};

TEST_F(TemplatesTest, ImportVerifyApplyVerifyDelete)
{
    EXPECT_EQ(change(actions, import), "");
    EXPECT_EQ(rows(ZORVANT_SECCRYPTOTEMPLATESHOW_ID).at(4)["template"].find("[Ver] 0.1\n[SSH]\n"), 0u);

    EXPECT_EQ(run("verify", "site"), notCompliant + "\tSSH:Mac,Enc\n \tHTTPS:Protocol\n \tX509v3:Validation\n ");
    EXPECT_EQ(last->operationErrorOpcode, MOX_OP_DELETE);
    EXPECT_EQ(run("apply", "site"), "");
    EXPECT_EQ(run("verify", "site"), "");
    EXPECT_EQ(rows(ZORVANT_SECCRYPTOCFG_ID).at(0)["ssh-cipher"], "aes256-ctr,aes128-ctr");
    EXPECT_EQ(timesRun("httpnotifystart") + timesRun("reloadssh") + timesRun("restartsyslog"), 3u);
    EXPECT_TRUE(comesToRun("restarthttps"));
    EXPECT_EQ(crypto().sshTerminations, 1);

    EXPECT_EQ(remove(actions, {{"template-name", "site"}}), "");
    EXPECT_EQ(get(ZORVANT_SECCRYPTOTEMPLATESHOW_ID, {{"name", "site"}}), "Template is empty or does not exist.");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), (Texts{"0x56010a Imported site", "0x56010a Applied site",
                                                           "0x56010a Verified site", "0x56010a Deleted site"}));
    EXPECT_EQ(crypto().savedFiles, (Texts{"/etc/tarix/templates", folder + "site"}));
}

TEST_F(TemplatesTest, TheBuiltInOnesApplyAndStay)
{
    EXPECT_EQ(run("verify", "default_generic"), "");
    for (const char* name : {"default_strong", "default_cc", "default_fips", "default_generic"}) {
        EXPECT_NE(run("verify", name), "") << name;
        EXPECT_EQ(run("apply", name), "") << name;
        EXPECT_EQ(run("verify", name), "") << name;
        EXPECT_EQ(remove(actions, {{"template-name", name}}),
                  "Delete failed: Permission denied, Can't delete default templates");
    }
    EXPECT_TRUE(comesToRun("restarthttps", 4));
    EXPECT_EQ(remove(actions, {{"template-name", "../templates/default_cc"}}),
              "Delete failed: Invalid input, Template doesn't exist");
    EXPECT_EQ(remove(actions, {{"template-name", ""}}), "Empty Template Name property");
    EXPECT_EQ(remove(actions, {}), "");
    EXPECT_EQ(run("apply", "../templates/default_cc"), "Apply failed: Template is empty or does not exist");
    EXPECT_EQ(rows(ZORVANT_SECCRYPTOTEMPLATESHOW_ID).size(), 4u);
}

TEST_F(TemplatesTest, EveryProtocolCarriesThemWithoutShowingThePassword)
{
    tarix::writeFile("/etc/tarix/ssh_known_hosts", "");
    EXPECT_EQ(change(actions, import + Values{{"file-transfer-protocol-type", "scp"}}), "Import failed"); // unknown key
    tarix::writeFile("/etc/tarix/ssh_known_hosts", "192.0.2.30 ssh-ed25519 AAAA\n");
    const auto before = temporaryFiles();
    for (const std::string protocol : {"scp", "SFTP", "ftp"}) {
        const auto by = import + Values{{"file-transfer-protocol-type", protocol}};
        EXPECT_EQ(change(actions, by), "") << protocol;
        const auto sent = by + Values{{"action", "export"}, {"remote-directory", "/security/" + protocol}};
        EXPECT_EQ(change(actions, sent + Values{{"remote-user-password", "wrong"}}), "Export failed");
        EXPECT_EQ(change(actions, sent), "") << protocol;
        EXPECT_EQ(readFile(remote + "/security/" + protocol), readFile(remote + "/security/site_policy"));
        tarix::writeFile("/remote/192.0.2.30/site", "");
        EXPECT_EQ(change(actions, sent + Values{{"remote-directory", ""}}), "") << "the user's home folder";
        EXPECT_NE(readFile(remote + "/site"), "") << protocol;
    }
    tarix::writeFile("/remote/2001:db8::30/policy", "[SSH]\nMac:hmac-sha1\n");
    EXPECT_EQ(change(actions, import + Values{{"remote-host-ip", "2001:db8::30"}, {"remote-directory", "/policy"}}),
              "");
    EXPECT_EQ(timesRun("Pass1"), 0u);
    EXPECT_EQ(temporaryFiles(), before);
}

TEST_F(TemplatesTest, AFailedImportKeepsTheOldTemplate)
{
    tarix::writeFile(folder + "site", "old");
    tarix::writeFile(remote + "/empty", "");
    tarix::writeFile(remote + "/large", "[SSH]\nMac:a\n" + std::string(20469, '\n'));
    tarix::writeFile(remote + "/idle", "[SSH]\nUnknown:a\n");
    tarix::writeFile(remote + "/broken", "[SSH]\nMac:a\nwords\n");
    const std::pair<Values, const char*> cases[] = {
        {{{"remote-user-password", "wrong"}}, "Import failed"},
        {{{"remote-directory", "/empty"}}, "Import failed: Empty template file"},
        {{{"remote-directory", "/large"}}, "Import failed: Template exceeds maximum supported file size"},
        {{{"remote-directory", "/idle"}}, "Import failed: Empty or invalid template file"},
        {{{"remote-directory", "/broken"}, {"template-name", "other"}},
         "Import failed: Empty or invalid template file"},
        {{{"remote-directory", "/a;b"}}, "Import failed:  Invalid remote filename passed"},
        {{{"remote-host-ip", "-oProxyCommand=x"}}, "Import failed: Invalid remote server IP address"},
        {{{"template-name", "../site"}}, "Import failed: Invalid template name passed"},
        {{{"template-name", "default_cc"}}, "Import failed: Template name should not be same as default Templates"},
        {{{"remote-user-password", "-"}}, "Missing remote server password"},
        {{{"remote-user-password", "a\nhost elsewhere"}}, "Invalid character found in Password."},
        {{{"file-transfer-protocol-type", "tftp"}}, "Invalid protocol type"},
        {{{"action", "apply"}}, "Invalid or extra parameters in input request"},
        {{{"action", "Import"}}, "Invalid input parameters"},
    };
    for (const auto& [values, error] : cases) {
        EXPECT_EQ(change(actions, import + values), error);
        EXPECT_EQ(readFile(folder + "site"), "old") << error;
    }
    tarix::fail("configSave", -1, 2);
    EXPECT_EQ(change(actions, import), "Import failed");
    EXPECT_EQ(remove(actions, {{"template-name", "site"}}), "Delete failed");
    EXPECT_EQ(readFile(folder + "site"), "old");
    EXPECT_EQ(rows(ZORVANT_SECCRYPTOTEMPLATESHOW_ID).size(), 5u);
    for (const char* name : {"a", "b", "c", "d"})
        EXPECT_EQ(change(actions, import + Values{{"template-name", name}}),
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
        EXPECT_EQ(runText("apply", text), error) << text.substr(0, 60);
    EXPECT_EQ(run("verify", "default_generic"), "");
}

TEST_F(TemplatesTest, TheStandbyProcessorHasItsSay)
{
    crypto().standbyVersion = {8, 2, 0};
    EXPECT_TRUE(has(runText("apply", "[HTTPS]\nProtocol:TLSv1.3"), "HTTPS:Protocol"));
    runText("apply", "[Compliance]\nFIPSInside:Y");
    EXPECT_EQ(code(), 6);
    crypto().standbyOutput = "1\n";
    EXPECT_TRUE(has(runText("apply", "[AAA]\nRAD_Ciphers:AES:!RC4"), "AAA:RAD_Ciphers"));
    EXPECT_EQ(crypto().standbyLines,
              Texts{"/tarix/sbin/cipherutil validatetlscipher 'AES:!RC4' > /dev/null 2>&1 || echo $?"});
    runText("apply", "[SSH]");
    EXPECT_EQ(code(), -17);
}

TEST_F(TemplatesTest, AFailedApplyIsNeverASuccess)
{
    for (const char* text :
         {"[AAA]\nRAD_P:TLSv1\nLDAP_P:TLSv1", "[LOG]\nSyslog_C:AES\nSyslog_P:TLSv1", "[X509v3]\nV:Strict"}) {
        tarix::fail("configSet", -1);
        EXPECT_EQ(runText("apply", text), "Apply failed") << text;
        EXPECT_FALSE(has(traced(), "applied successfully"));
    }
    EXPECT_EQ(timesRun("httpnotifyfail"), 1u);

    tarix::findSwitch(0)->config["mac.ssh"] = "";
    EXPECT_EQ(runText("verify", "[SSH]\nMac:hmac-sha1"), notCompliant + "\tSSH:Mac\n ");
    tarix::findSwitch(0)->config["mac.ssh"] = tarix::findSwitch(0)->committedConfig["mac.ssh"];
    const auto macs = stored("mac.ssh");
    tarix::installCommand("/tarix/rbin/cipherutil", "[ $1 != testrestartssh ]");
    EXPECT_EQ(runText("apply", "[SSH]\nMac:hmac-sha1"), "Apply failed");
    EXPECT_EQ(timesRun("replacemac " + std::get<std::string>(macs) + " 1"), 1u); // rolled back

    tarix::installCommand("/tarix/rbin/cipherutil", "[ $1 != replacemac ]");
    EXPECT_EQ(runText("apply", "[SSH]\nMac:hmac-sha1\nEnc:aes256-ctr"), "Apply failed");
    EXPECT_TRUE(has(traced(), "Error Mac\n"));
    EXPECT_EQ(stored("mac.ssh"), macs);
    EXPECT_EQ(stored("cipher.ssh"), tarix::ConfigValue("aes256-ctr"));
    EXPECT_EQ(timesRun("reloadssh"), 2u);
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{});
}

TEST_F(TemplatesTest, FipsAndCompliance)
{
    const auto text = "[FIPS]\nSelfTests:YES\nBootProm:no\nInside:yes\n[Compliance]\nFIPSE:yes\nSelfTests:default";
    EXPECT_EQ(runText("verify", text), notCompliant + "\tFIPS:SelfTests,BootProm,Inside\n \tCompliance:FIPSExtn\n ");
    EXPECT_EQ(runText("apply", text), "");
    EXPECT_EQ(runText("verify", text), "");
    EXPECT_EQ(crypto().selfTestsRun,
              (Texts{"FIPS_selftest_aes", "FIPS_selftest_aesgcm", "FIPS_rsa_test", "FIPS_sha512_test",
                     "FIPS_hmac_sha512_test", "FIPS_ECDSA_Sign_Verify_test"}));

    tarix::fail("FIPS_dh_test", 0);
    EXPECT_EQ(runText("apply", "[Compliance]\nSelfTests:ALL\nZeroize:no"), "Apply failed");
    EXPECT_EQ(crypto().selfTestsRun.size(), 26u);
    EXPECT_TRUE(has(traced(), "Apply SelfTest failed -1\nError SelfTests\n"));
    EXPECT_EQ(timesRun("zeroize"), 0u);

    tarix::installCommand("/tarix/rbin/fipscfg", "echo $CHASSIS_ROLEID >$MOX_ROOT/role; exit 1");
    EXPECT_EQ(runText("apply", "[FIPS]\nZeroize:yes"), "Apply failed");
    EXPECT_EQ(readFile("/role"), "602\n");
    EXPECT_EQ(timesRun("terminateallsessions"), 1u);
    EXPECT_TRUE(comesToRun("seccertmgmt delete -all https -f"));
}

TEST_F(TemplatesTest, OneOptionOutsideATemplate)
{
    EXPECT_EQ(cryptoCfgChange(strdup("SSH"), strdup("Mac"), strdup(" hmac-sha2-256 ")), 0);
    EXPECT_EQ(stored("mac.ssh"), tarix::ConfigValue("hmac-sha2-256"));
    EXPECT_EQ(cryptoCfgChange(strdup("SSH"), strdup("Mac"), strdup("none")), -1);
    EXPECT_EQ(timesRun("reloadssh"), 0u);

    const auto comply = [&](const char* action) {
        last = request(ZORVANT_SECURITYCOMPLIANCEOPERATION_ID, {{"action", action}});
        MOX_Instance* objects[] = {last.get(), nullptr};
        MOX_Operation operation{.objects = {nullptr, objects, 1}};
        return outcome(mox_SecurityComplianceOperation(&session, wwn, &operation));
    };
    EXPECT_EQ(comply("self-test-sha3"), "");
    EXPECT_EQ(crypto().selfTestsRun, Texts{"FIPS_sha3_test"});
    EXPECT_EQ(comply("self-test"), "Invalid parameter in input request");
    tarix::fail("fips_integrity_test", 3);
    EXPECT_EQ(comply("crypto-integrity-test"), "Error in configuring Security Compliance parameter");
    tarix::fail("IsFipsSupportedFCIPSwitch", 1);
    EXPECT_EQ(comply("zeroize-extension"), "This operation is not supported on this platform");

    TemplateGroup groups[TEMPLATE_GROUP_COUNT];
    std::ranges::copy(TDefGrps, groups);
    char list[] = "hmac-sha1";
    groups[IS_GRP_VALID("SSH")].present = 1;
    groups[IS_GRP_VALID("SSH")].options[IS_OPT_VALID("SSH", "M")].value = list;
    char** messages = nullptr;
    int32_t count = 0;
    EXPECT_EQ(cryptoCfgVerifyData(groups, &messages, &count), 1);
    ASSERT_EQ(count, 2);
    EXPECT_STREQ(messages[0], "\tSSH:Mac\n");
    cryptoErrMsgFree(messages, count);
}

} // namespace
