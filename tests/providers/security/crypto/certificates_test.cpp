// Certificates, checked with the openssl command as a client would.
#include "platform/system/child.h"
#include "tests/providers/security/crypto/crypto_test.h"

namespace mox::test {
namespace {

constexpr char generator[] = "seccert_gen";
constexpr char actions[] = "seccert_action";
constexpr char tool[] = "/tarix/cliexec/seccertmgmt";
// The quote, the semicolon and the $(x) would each change a command line if a shell read them
// unquoted, and the text has 42 characters, so cutting it at 31 would show. Its ending is what a
// test searches for in the commands run.
constexpr char password[] = "it's longer than 31 characters; $(x)-Pass1";

Values of(const char* entity, const char* type)
{
    return {{"certificateEntity", entity}, {"certificateType", type}};
}

// The organization holds a slash and a plus, which separate fields in an openssl subject text, so
// the tests can see whether it arrives whole.
const Values subject = {{"countryName", "US"},
                        {"stateName", "Ohio"},
                        {"localityName", "Dayton"},
                        {"organizationName", "A/B + Sons"},
                        {"domainName", "switch.example"}};
const Values curve = {{"algorithmType", "ecdsa"}, {"keySize", "P384"}};
// A complete transfer from a remote host. Tests add entries after it to replace single ones, which
// depends on a later value winning over an earlier one of the same name. The host must be the one
// whose password file the fixture writes.
const Values import = {{"seccertmgmtOperation", "import"}, {"certificateName", "web.pem"},   {"protocol", "scp"},
                       {"remoteHostName", "192.0.2.30"},   {"remoteDirectory", "/security"}, {"loginName", "keeper"},
                       {"loginPassword", password}};

// Runs openssl with the input on its standard input and returns its output without the error
// messages. The program name is inserted first, so arguments[1] is the subcommand that a failure
// names. A failure marks the test as failed but does not stop it.
std::string openssl(Texts arguments, const std::string& input)
{
    arguments.insert(arguments.begin(), "openssl");
    const auto result = runChild(arguments, {.input = input, .keepErrors = false});
    EXPECT_TRUE(result.succeeded()) << arguments[1];
    return result.output;
}

// The file has to exist in the preset, as its content is taken without a check.
std::string presetAuthority()
{
    return *readFile("/etc/tarix/certs/radius/ca-server");
}

// Gives each test a remote host with a known password and, at its end, compares the temporary
// folder with its state at the start. A request that leaves a file there, even a refused one,
// fails its test.
struct CertificatesTest : CryptoTest {
    CertificatesTest() { tarix::writeFile("/remote/192.0.2.30.password", password); }
    void TearDown() override { EXPECT_EQ(temporaryFiles(), before); }

    Object shownOf(const Values& which)
    {
        return read("seccert_show", which + Values{{"certificate", ""}, {"certificateHexdump", ""}});
    }
    // Returns an empty text when no certificate is shown, which lets a test check that one is
    // gone. An error in the answer is a failure of the test, not a missing certificate.
    std::string pem(const Values& which)
    {
        const auto found = shownOf(which);
        EXPECT_FALSE(found.contains("error")) << found.at("error");
        return found.contains("certificateHexdump") ? found.at("certificateHexdump") : "";
    }

    // Builds the object for one import without sending it, so that a test can put several into a
    // single call.
    static Values imported(const Values& which, const std::string& text)
    {
        return which + Values{{"seccertmgmtAction", "import"}, {"certificateHexdump", text}};
    }
    std::string importText(const Values& which, const std::string& text)
    {
        return call("SecurityCertificateOperation", {imported(which, text)});
    }

    // Initialized after the base class has set up the switch but before the constructor's body and
    // the test, so all that they add to the folder counts as a difference.
    const Texts before = temporaryFiles();
};

TEST_F(CertificatesTest, ACertificateIsMadeExportedDeletedAndImportedAgain)
{
    const auto https = of("cert", "https");
    EXPECT_EQ(create(generator, https + Values{{"years", "2"}, {"hashType", "sha384"}}), "");
    auto shown = shownOf(https);
    // This text is the reference for the rest of the test: after the export, the deletion and the
    // import the same certificate must come back.
    const auto made = shown["certificateHexdump"];
    EXPECT_HOLDS(openssl({"x509", "-text"}, made), "sha384WithRSA");
    EXPECT_TRUE(shown["certificate"].starts_with("Issued To"));

    // The export puts the file on the remote host, from where the import below fetches it after
    // the local one has been deleted.
    EXPECT_EQ(change(actions, https + import + Values{{"seccertmgmtOperation", "export"}}), "");
    EXPECT_EQ(remove(actions, https), "");
    EXPECT_EQ(pem(https), "");
    // Deleting again is an error and not a silent success, because nothing is left to delete.
    EXPECT_EQ(remove(actions, https), "https switch certificate doesn't exist");
    EXPECT_EQ(change(actions, https + import), "");
    EXPECT_EQ(pem(https), made);
    // The counts take in the whole test so far and are lower limits, which is why the later check
    // asks for 6 and not for 2 more.
    EXPECT_TRUE(comesToRun("restarthttps", 4));
    // The password must reach the tool in some other way than on a command line, where it would be
    // recorded.
    EXPECT_EQ(timesRun("Pass1"), 0u);

    EXPECT_EQ(remove(actions, https), "");
    // The https certificate comes first and an unrelated one last. The restart must still happen,
    // so it can't depend on the type of the last object alone.
    EXPECT_EQ(call("SecurityCertificateOperation",
                   {imported(https, made), imported(of("ca-server", "ldap"), presetAuthority())}),
              "");
    EXPECT_TRUE(comesToRun("restarthttps", 6)) << "the certificate is not the last object";

    // This certificate is well formed but does not belong to the switch's private key.
    EXPECT_EQ(importText(https, presetAuthority()),
              "Invalid switch certificate, verification with private key failed.");
    // The first 200 characters lack the end line of the certificate, so the text no longer parses.
    EXPECT_EQ(importText(https, made.substr(0, 200)), "Bad certificate format.");
    EXPECT_EQ(change(actions, https + import + Values{{"loginPassword", "wrong"}}),
              "Certificate import failed. Please check the certificate location and user credentials.");
    // None of the three refused imports may have touched the certificate in use. Each of them is
    // expected to send a notification, hence the count of 3 below.
    EXPECT_EQ(pem(https), made);
    EXPECT_TRUE(comesToRun("httpnotifyfail", 3));
}

TEST_F(CertificatesTest, ARequestIsSignedByAnAuthorityAndComesBack)
{
    const auto whole = subject + Values{{"subjectAlternativeNameDnsNames", "dns-name=sw.example"},
                                        {"subjectAlternativeNameIpAddresses", "ip-address=192.0.2.1"}};
    EXPECT_EQ(create(generator, of("csr", "fcap") + whole), "");
    // The fcap request is made from the same values as the radius one, but the alternative names
    // given are left out of it.
    EXPECT_LACKS(openssl({"req", "-text"}, pem(of("csr", "fcap"))), "DNS:") << "its only name is the switch's";
    EXPECT_EQ(create(generator, of("csr", "radius") + whole), "");
    const auto signingRequest = pem(of("csr", "radius"));
    // With -verify, openssl also checks the signature that the request makes with its own key.
    const auto text = openssl({"req", "-verify", "-text"}, signingRequest);
    EXPECT_HOLDS(text, "A/B + Sons");
    EXPECT_HOLDS(text, "DNS:sw.example, IP Address:192.0.2.1");

    // The paths are mapped into the switch's root because openssl runs directly on them, while
    // readFile below takes the unmapped name of the same file.
    const auto key = tarix::path("/ca.key"), authority = tarix::path("/ca.pem");
    openssl({"req", "-x509", "-newkey", "ed25519", "-nodes", "-subj", "/CN=CA", "-keyout", key, "-out", authority}, "");
    const auto issued = openssl({"x509", "-req", "-CA", authority, "-CAkey", key}, signingRequest);
    // The order matters: the certificate is refused as long as its issuer is unknown, and the same
    // text is accepted once the authority has been imported.
    EXPECT_EQ(importText(of("cert", "radius"), issued), "unable to get local issuer certificate");
    EXPECT_EQ(importText(of("ca-client", "radius"), *readFile("/ca.pem")), "");
    EXPECT_EQ(importText(of("cert", "radius"), issued), "");

    auto all = list("seccert_show");
    // Stops the test on a different count, because the rows are then read by position and index 17
    // might not exist.
    ASSERT_EQ(all.size(), 21u);
    EXPECT_EQ(all[17]["certificateHexdump"], issued);
    EXPECT_TRUE(all[17]["certificateVerbose"].starts_with("Certificate:"));
}

// Each case takes valid values and spoils them in one respect, so the error text can be traced to
// that entry. A value of "-" gets the answer for a missing one.
TEST_F(CertificatesTest, RefusalsSayWhyAndRunNoTool)
{
    const auto csr = of("csr", "https") + subject;
    const std::pair<Values, const char*> generations[] = {
        {csr + Values{{"stateName", "Ohio\nElse"}}, "Invalid input(s)"},
        {csr + Values{{"subjectAlternativeNameDnsNames", "dns-name=a\nb"}}, "Invalid input(s)"},
        {csr + Values{{"stateName", std::string(129, 'x')}}, "Invalid input(s)"},
        {Values{{"emailAddress", std::string(65, 'x')}} + csr, "Invalid input(s)"},
        {csr + Values{{"domainName", "-"}}, "Missing CSR parameter(s)"},
        {csr + Values{{"algorithmType", "ecdsa"}}, "invalid keysize"},
        {csr + Values{{"keySize", "P384"}}, "invalid keysize"},
        {csr + Values{{"years", "51"}}, "Years should not be more than 50"},
        {csr + Values{{"keypairTag", "a"}}, "keypair-tag is for extension use only"},
        {csr + Values{{"certificateType", "kafka"}}, "invalid cert type"},
        {csr + Values{{"certificateType", "fcap"}, {"hashType", "sha512"}}, "Unsupported hashtype for FCAP"},
        {of("cert", "https") + subject, "Invalid or extra parameters in input request"},
        {of("cert", "ldap"), "self-signed certificates are for https use only"},
    };
    for (const auto& [values, error] : generations)
        EXPECT_EQ(create(generator, values), error);

    const auto ldap = of("ca-server", "ldap") + import;
    // Kafka takes the certificate as text here, since the remote host values are themselves
    // refused for that type, as one of the cases shows.
    const auto kafka =
        of("ca-server", "kafka") + Values{{"seccertmgmtOperation", "import"}, {"certificateHexdump", "x"}};
    const std::pair<Values, const char*> transfers[] = {
        {ldap + Values{{"certificateName", "../a.pem"}}, "Invalid certificate name"},
        {ldap + Values{{"remoteHostName", std::string(64, 'h')}}, "Invalid Remote Hostname/Server IP"},
        {ldap + Values{{"remoteDirectory", "-"}}, "Missing remote dir name"},
        {ldap + Values{{"protocol", "ftp"}, {"loginPassword", "-"}}, "Missing remote login password"},
        {ldap + Values{{"seccertmgmtOperation", "show"}}, "Invalid action parameter"},
        {ldap + of("csr", "ldap"), "CSR not supported"},
        {ldap + of("ca-server", "fcap"), "unsupported cert type/entity combination"},
        {ldap + of("ca-server", "kafka"), "Unsupported remote host name/ip param for Kafka"},
        {kafka + Values{{"certificateName", "mox_shm_file"}}, "Invalid name: Certificate file name must have .pem"},
        {ldap + Values{{"loginPassword", "a\nhost elsewhere"}}, "Invalid input parameters"},
        {of("csr", "extension") + import + Values{{"seccertmgmtOperation", "export"}, {"certificateName", "k1.key"}},
         "CSR file name must have .csr suffix."},
    };
    for (const auto& [values, error] : transfers)
        EXPECT_EQ(change(actions, values), error);

    // A name that begins with a dash would read as an option of ssh, and a line break would begin
    // a further line in whatever input the name is written to.
    for (const char* name : {"-oProxyCommand=x", "keeper\nhost elsewhere"}) {
        tarix::fail("secValidateUsername", 0);
        EXPECT_EQ(change(actions, ldap + Values{{"loginName", name}}), "Invalid remote username");
    }

    EXPECT_EQ(remove(actions, ldap), "Invalid or extra parameters in input request");
    EXPECT_EQ(remove(actions, of("csr", "all")), "Invalid combination");
    // The names would read as an option, lead out of the folder, or are 64 characters long.
    for (const auto& name : Texts{"-all", "../a.pem", std::string(64, 'n')})
        EXPECT_EQ(remove(actions, of("ca", "extension") + Values{{"certificateName", name}}),
                  "Invalid certificate name");
    EXPECT_EQ(importText(of("ca-server", "kafka"), "x"), "invalid cert type");
    EXPECT_EQ(importText(of("cert", "https") + Values{{"keypairTag", "a"}}, "x"),
              "keypair-tag is used when certificate-type is extension only");
    // The count covers all requests of this test, so each refusal must have come before the tool
    // was started.
    EXPECT_EQ(timesRun("seccertmgmt"), 0u);
}

TEST_F(CertificatesTest, TheToolGetsValuesUnchangedAndItsExitCodesBecomeTexts)
{
    const auto kafka = of("ca-server", "kafka");
    const Values usual{{"certificateName", "ca-cert.pem"}};
    const Values asText{{"seccertmgmtOperation", "import"}, {"certificateHexdump", presetAuthority()}};
    // A certificate can be deleted with its name or without it, and both forms have to work after
    // an import.
    for (const auto& asDeleted : {kafka + usual, kafka}) {
        EXPECT_EQ(change(actions, kafka + usual + asText), "");
        EXPECT_EQ(remove(actions, asDeleted), "");
    }
    // Two passes with one import each make 2, and both must have used the same file name.
    EXPECT_EQ(timesRun("import -ca -server kafka -certname raZarozod.pem"), 2u);
    for (const auto& asDeleted : {kafka + usual, kafka}) {
        tarix::writeFile("/etc/tarix/certs/kafka/ca-cert.pem.cacert.pem", presetAuthority()); // as the tool imports it
        // The first deletion removes the file just written, so the second finds nothing and says
        // so.
        EXPECT_EQ(remove(actions, asDeleted), "");
        EXPECT_EQ(remove(actions, asDeleted), "kafka server CA certificate doesn't exist");
    }

    const Values noNames{{"certificateName", ""}, {"caCertificate", ""}};
    const auto https = of("cert", "https");
    EXPECT_EQ(create(generator, https), "");
    EXPECT_EQ(change(actions, https + import + noNames + Values{{"seccertmgmtOperation", "export"}}), "");
    EXPECT_EQ(change(actions, https + import + noNames), "Missing certificate name");
    EXPECT_EQ(importText(https + noNames, pem(https)), "");

    // Replaces the tool by a script that keeps a copy of its input file and its third argument,
    // which shows exactly what the tool is given.
    tarix::installCommand(tool, "cp $MOX_ROOT/tmp/csr_gen_input_inf $MOX_ROOT/input; echo \"$3\" >$MOX_ROOT/type");
    EXPECT_EQ(create(generator, of("csr", "fcap") + subject), "");
    // Four lines come from the subject and two are empty. The domain name is not among them,
    // although the subject has one.
    EXPECT_EQ(readFile("/input"), "US\nOhio\nDayton\nA/B + Sons\n\n\n");
    // The semicolon arrives inside a single argument. Had a shell split the command there, the
    // recorded type would end at "all".
    EXPECT_EQ(remove(actions, of("cert", "all;reboot")), "");
    EXPECT_EQ(readFile("/type"), "all;reboot\n");

    // Each case gives the script that takes the tool's place, the certificate type and the text
    // expected. An exit code of 1 appears as 256(1), the wait status 1 * 256 and the code itself.
    // A script that kills itself has no exit code and gets a text of its own.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"exit 120", "ldap", "Failed to import ldap ca -server to remote host: 192.0.2.30"},
        {"exit 127", "ldap", "Invalid name: LDAP Certificate file name must have .pem or .crt or .cer suffix."},
        {"exit 1", "ldap", "Operation failed [256(1)]."},
        {"exit 63", "extension", "Invalid CA certificate."},
        {"kill $$", "extension", "Internal Error."},
    };
    for (const auto& [script, type, error] : cases) {
        tarix::installCommand(tool, script);
        EXPECT_EQ(change(actions, of("ca-server", type) + import), error);
        EXPECT_NE(code(), 0);
    }
    // The tool ends with success here, so the error can be recognized only from what it prints.
    tarix::installCommand(tool, "echo 'Error: Use -client option for commoncert'");
    EXPECT_VALUES(read("seccert_show", of("ca-server", "commoncert")),
                  {"error", "Error: Use -client option for commoncert\n"});
    tarix::installCommand(tool, "kill $$");
    EXPECT_VALUES(read("seccert_show", of("cert", "https")),
                  {"error", "Certificate details query failed due to unexpected close"});
    // Without its program the command can't start at all, which must also end in an error text.
    removeFile(tool);
    EXPECT_EQ(remove(actions, of("ca-client", "ldap")), "Operation failed.");
}

TEST_F(CertificatesTest, ThoseOfTheExtensionServiceAreListedByFile)
{
    const auto own = of("cert", "extension") + Values{{"keypairTag", "east"}};
    EXPECT_EQ(create(generator, own + subject + curve), "");
    // A second certificate for the same key pair is refused, as it would otherwise replace the key
    // of the first.
    EXPECT_EQ(create(generator, own + subject + curve), "Keypair already exists, please delete and retry.");
    EXPECT_EQ(create(generator, of("csr", "extension") + subject + curve + Values{{"keypairTag", "west"}}), "");
    // Cutting 200 characters off the end damages only the third of the three copies, so the
    // refusal shows that the check goes beyond the first certificate.
    const auto chain = presetAuthority() + presetAuthority() + presetAuthority();
    const auto authority = of("ca", "extension") + Values{{"certificateName", "chain.pem"}};
    EXPECT_EQ(importText(authority, chain.substr(0, chain.size() - 200)), "Certificate in bad format.");
    EXPECT_EQ(importText(authority, chain), "");

    auto all = list("seccert_show_extension");
    // The rows are in the order of their file names, whatever their kind. The local mark is 1 for
    // "east", made above with its key, and 0 for "zone2", and "-" stands for a value that the row
    // lacks.
    ASSERT_EQ(columns(all, "certificateEntity certificateName keypairTag localCertificate"),
              (Texts{"ca chain.pem - -", "cert east.pem east 1", "ca site.pem - -", "csr west.csr - -",
                     "cert zone2.pem - 0"}));
    // Each text must parse as what its row says it is, a request or a certificate.
    for (auto& each : all)
        openssl({each["certificateEntity"] == "csr" ? "req" : "x509"}, each["certificateHexdump"]);
    EXPECT_EQ(all[0]["certificateHexdump"], chain);
    EXPECT_TRUE(all[0]["certificate"].starts_with("Issued To"));

    const auto request = of("csr", "extension") + Values{{"certificateName", "west.csr"}};
    // These three deletions are refused, each for a different mix of names, and the key of "east"
    // must survive them.
    EXPECT_EQ(remove(actions, request + Values{{"certificateName", "west.key"}}),
              "CSR file name must have .csr suffix.");
    EXPECT_EQ(remove(actions, request + Values{{"keypairTag", "east"}}),
              "Both CSR name and keypair cannot be specified for this operation.");
    EXPECT_EQ(remove(actions, authority + Values{{"keypairTag", "east"}}),
              "Keypair cannot be specified for this operation.");
    EXPECT_TRUE(readFile("/etc/tarix/certs/extn/east.key"));
    // No certificate uses the key of "west", so deleting the request deletes the key as well.
    EXPECT_EQ(remove(actions, request), "");
    EXPECT_FALSE(readFile("/etc/tarix/certs/extn/west.key"));
    EXPECT_EQ(remove(actions, own), "");
    // Of the five rows above, the request "west" and the certificate "east" are gone.
    EXPECT_EQ(list("seccert_show_extension").size(), 3u);
    tarix::installCommand(tool, "exit 38");
    EXPECT_VALUES(list("seccert_show_extension").at(0), {"error", "Specified CA certificate does not exist."});
}

// The owner's names look like the lines by which parts of the tool's output could be told apart. A
// search for such words anywhere in a line would cut the certificate short or report an error that
// isn't there.
TEST_F(CertificatesTest, TheOwnersNameDoesNotDivideTheOutput)
{
    for (const std::string name : {"Displaying contents of x", "Certificate: x", "-----BEGIN CERTIFICATE-----",
                                   "-----END CERTIFICATE-----", "Use -client option for commoncert"}) {
        // The key is thrown away because the certificate signs nothing here. Without an -out
        // option it comes on the standard output.
        const auto authority = openssl(
            {"req", "-x509", "-newkey", "ed25519", "-nodes", "-subj", "/O=" + name, "-keyout", "/dev/null"}, "");
        EXPECT_EQ(importText(of("ca-server", "ldap"), authority), "");
        auto shown = shownOf(of("ca-server", "ldap"));
        EXPECT_VALUES(shown, {"certificateHexdump", authority});
        EXPECT_HOLDS(shown["certificate"], name);

        EXPECT_EQ(importText(of("ca", "extension") + Values{{"certificateName", "a.pem"}}, authority), "");
        auto row = list("seccert_show_extension").at(0);
        EXPECT_EQ(row["certificateHexdump"], authority);
        auto owner = openssl({"x509", "-noout", "-subject"}, authority);
        // Turns openssl's own subject line into the line expected, by exchanging only the prefix.
        // The rest, the whole name and the line break included, must match.
        EXPECT_HOLDS(row["certificate"], owner.replace(0, strlen("subject="), "Issued To: "));
        EXPECT_HOLDS(row["certificate"], "Issued By");
        EXPECT_TRUE(row["certificateVerbose"].starts_with("Certificate:"));
    }
}

TEST_F(CertificatesTest, IkeSessionsRestartAndOnlyFailuresAreResults)
{
    const Values restart = {{"RestartOperation", "restart-ike-sessions"}, {"IPsecPolicyName", "site_link"}};
    // The valid restart stands between two wrong ones. Both errors come back joined by "; ", and
    // the valid one must run in spite of the failure before it.
    EXPECT_EQ(call("RestartOp", {restart + Values{{"RestartOperation", "restart"}}, restart,
                                 restart + Values{{"IPsecPolicyName", "x"}}}),
              "Invalid restart operation property.; Invalid IPsec Policy Name in the request :x.");
    // Three objects were sent and two failed, so a success adds no answer.
    EXPECT_EQ(answers.size(), 2u);
    EXPECT_EQ(crypto().ikeRestarts["site_link"], 1);
    tarix::fail("esm_ipsec_restart", -1);
    // Only the end is compared, as the message begins with other text.
    EXPECT_TRUE(call("RestartOp", {restart}).ends_with(" Failed to restart IKE sessions."));
    tarix::fail("IsESMCapableFCIPSwitch", 0);
    EXPECT_EQ(call("RestartOp", {restart}), "This operation is only supported on Extension platform.");
}

} // namespace
} // namespace mox::test
