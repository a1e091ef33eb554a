// Certificates, checked with the openssl command as a client would.
#include "platform/system/child.h"
#include "tests/providers/security/crypto/crypto_test.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& generator = ZORVANT_SECCERT_GEN_ID;
const auto& actions = ZORVANT_SECCERT_ACTION_ID;
constexpr char tool[] = "/tarix/cliexec/seccertmgmt";
constexpr char password[] = "it's longer than 31 characters; $(x)-Pass1";

Values of(const char* entity, const char* type)
{
    return {{"certificate-entity", entity}, {"certificate-type", type}};
}

const Values subject = {{"country-name", "US"},
                        {"state-name", "Ohio"},
                        {"locality-name", "Dayton"},
                        {"organization-name", "A/B + Sons"},
                        {"domain-name", "switch.example"}};
const Values curve = {{"algorithm-type", "ecdsa"}, {"key-size", "P384"}};
const Values import = {
    {"operation", "import"},           {"certificate-name", "web.pem"},   {"protocol", "scp"},
    {"remote-host-ip", "192.0.2.30"},  {"remote-directory", "/security"}, {"remote-user-name", "keeper"},
    {"remote-user-password", password}};

std::string openssl(Texts arguments, const std::string& input)
{
    arguments.insert(arguments.begin(), "openssl");
    const auto result = runChild(arguments, {.input = input, .keepErrors = false});
    EXPECT_TRUE(result.succeeded()) << arguments[1];
    return result.output;
}

std::string presetAuthority()
{
    return *readFile("/etc/tarix/certs/radius/ca-server");
}

struct CertificatesTest : CryptoTest {
    CertificatesTest() : CryptoTest(tarix::Preset::Chassis)
    {
        tarix::writeFile("/remote/192.0.2.30.password", password);
    }
    void TearDown() override { EXPECT_EQ(temporaryFiles(), before); }

    std::string pem(const Values& which)
    {
        EXPECT_EQ(get(ZORVANT_SECCERT_SHOW_ID, which + Values{{"certificate", ""}, {"certificate-hexdump", ""}}), "");
        return std::string(findText(*last, ZORVANT_SECCERT_SHOW_CERTIFICATEHEXDUMP_ID).value_or(""));
    }

    // Returns the errors of the results or, if there are none, of the inputs.
    Texts call(const char* method, const MOX_ClassId& id, const std::vector<Values>& inputs)
    {
        InstanceList objects;
        for (const auto& values : inputs)
            objects.add(request(id, values));
        MOX_Request call{};
        call.op.opcode = MOX_OP_EXTRINSIC;
        copyText(call.op.opname, method);
        call.op.objects = {nullptr, objects.release(), static_cast<int32_t>(inputs.size())};
        EXPECT_RESULT(mox_ExecuteOpCode(&session, wwn, &call, &call.op), MOX_SUCCESS, "");
        Texts errors;
        for (auto** each = (call.op.results ? *call.op.results : call.op.objects).instances; *each; ++each)
            errors.push_back(textOfError((*each)->operationError));
        mox_FreeRequest(&session, &call);
        return errors;
    }

    std::string importText(const Values& which, const std::string& text)
    {
        return call("SecurityCertificateOperation", ZORVANT_SECURITYCERTIFICATEOPERATION_ID,
                    {Values{{"action", "import"}, {"certificate-hexdump", text}} + which})
            .at(0);
    }

    const Texts before = temporaryFiles();
};

TEST_F(CertificatesTest, GenerateShowExportDeleteImport)
{
    const auto https = of("cert", "https");
    EXPECT_EQ(create(generator, https + Values{{"years", "2"}, {"hash-type", "sha384"}}), "");
    const auto made = pem(https);
    EXPECT_TRUE(has(openssl({"x509", "-text"}, made), "sha384WithRSA"));
    EXPECT_TRUE(findText(*last, ZORVANT_SECCERT_SHOW_CERTIFICATE_ID)->starts_with("Issued To"));

    EXPECT_EQ(change(actions, https + import + Values{{"operation", "export"}}), "");
    EXPECT_EQ(remove(actions, https), "");
    EXPECT_EQ(pem(https), "");
    EXPECT_EQ(remove(actions, https), "https switch certificate doesn't exist");
    EXPECT_EQ(change(actions, https + import), "");
    EXPECT_EQ(pem(https), made);
    EXPECT_TRUE(comesToRun("restarthttps", 4));
    EXPECT_EQ(timesRun("Pass1"), 0u);

    const auto imported = [&](const Values& which, const std::string& text) {
        return Values{{"action", "import"}, {"certificate-hexdump", text}} + which;
    };
    EXPECT_EQ(remove(actions, https), "");
    EXPECT_EQ(call("SecurityCertificateOperation", ZORVANT_SECURITYCERTIFICATEOPERATION_ID,
                   {imported(https, made), imported(of("ca-server", "ldap"), presetAuthority())}),
              (Texts{"", ""}));
    EXPECT_TRUE(comesToRun("restarthttps", 6)) << "the certificate is not the last object";

    EXPECT_EQ(importText(https, presetAuthority()),
              "Invalid switch certificate, verification with private key failed.");
    EXPECT_EQ(importText(https, made.substr(0, 200)), "Bad certificate format.");
    EXPECT_EQ(change(actions, https + import + Values{{"remote-user-password", "wrong"}}),
              "Certificate import failed. Please check the certificate location and user credentials.");
    EXPECT_EQ(pem(https), made);
    EXPECT_TRUE(comesToRun("httpnotifyfail", 3));
}

TEST_F(CertificatesTest, ARequestIsSignedByAnAuthorityAndComesBack)
{
    const auto whole = subject + Values{{"subject-alternative-name-dns-names", "sw.example"},
                                        {"subject-alternative-name-ip-addresses", "192.0.2.1"}};
    EXPECT_EQ(create(generator, of("csr", "fcap") + whole), "");
    EXPECT_FALSE(has(openssl({"req", "-text"}, pem(of("csr", "fcap"))), "DNS:")) << "its only name is the switch's";
    EXPECT_EQ(create(generator, of("csr", "radius") + whole), "");
    const auto signingRequest = pem(of("csr", "radius"));
    const auto text = openssl({"req", "-verify", "-text"}, signingRequest);
    EXPECT_TRUE(has(text, "A/B + Sons") && has(text, "DNS:sw.example, IP Address:192.0.2.1")) << text;

    const auto key = tarix::path("/ca.key"), authority = tarix::path("/ca.pem");
    openssl({"req", "-x509", "-newkey", "ed25519", "-nodes", "-subj", "/CN=CA", "-keyout", key, "-out", authority}, "");
    const auto issued = openssl({"x509", "-req", "-CA", authority, "-CAkey", key}, signingRequest);
    EXPECT_EQ(importText(of("cert", "radius"), issued), "unable to get local issuer certificate");
    EXPECT_EQ(importText(of("ca-client", "radius"), *readFile("/ca.pem")), "");
    EXPECT_EQ(importText(of("cert", "radius"), issued), "");

    auto all = rows(ZORVANT_SECCERT_SHOW_ID);
    ASSERT_EQ(all.size(), 21u);
    EXPECT_EQ(all[17]["certificate-hexdump"], issued);
    EXPECT_TRUE(all[17]["certificate-verbose"].starts_with("Certificate:"));
}

TEST_F(CertificatesTest, RefusalsRunNoTool)
{
    const auto csr = of("csr", "https") + subject;
    const std::pair<Values, const char*> generations[] = {
        {csr + Values{{"state-name", "Ohio\nElse"}}, "Invalid input(s)"},
        {csr + Values{{"subject-alternative-name-dns-names", "a\nb"}}, "Invalid input(s)"},
        {csr + Values{{"state-name", std::string(129, 'x')}}, "Invalid input(s)"},
        {Values{{"email-address", std::string(65, 'x')}} + csr, "Invalid input(s)"},
        {csr + Values{{"domain-name", "-"}}, "Missing CSR parameter(s)"},
        {csr + Values{{"algorithm-type", "ecdsa"}}, "invalid keysize"},
        {csr + Values{{"key-size", "P384"}}, "invalid keysize"},
        {csr + Values{{"years", "51"}}, "Years should not be more than 50"},
        {csr + Values{{"keypair-tag", "a"}}, "keypair-tag is for extension use only"},
        {csr + Values{{"certificate-type", "kafka"}}, "invalid cert type"},
        {csr + Values{{"certificate-type", "fcap"}, {"hash-type", "sha512"}}, "Unsupported hashtype for FCAP"},
        {of("cert", "https") + subject, "Invalid or extra parameters in input request"},
        {of("cert", "ldap"), "self-signed certificates are for https use only"},
    };
    for (const auto& [values, error] : generations)
        EXPECT_EQ(create(generator, values), error);

    const auto ldap = of("ca-server", "ldap") + import;
    const auto kafka = of("ca-server", "kafka") + Values{{"operation", "import"}, {"certificate-hexdump", "x"}};
    const std::pair<Values, const char*> transfers[] = {
        {ldap + Values{{"certificate-name", "../a.pem"}}, "Invalid certificate name"},
        {ldap + Values{{"remote-host-ip", std::string(64, 'h')}}, "Invalid Remote Hostname/Server IP"},
        {ldap + Values{{"remote-directory", "-"}}, "Missing remote dir name"},
        {ldap + Values{{"protocol", "ftp"}, {"remote-user-password", "-"}}, "Missing remote login password"},
        {ldap + Values{{"operation", "show"}}, "Invalid action parameter"},
        {ldap + of("csr", "ldap"), "CSR not supported"},
        {ldap + of("ca-server", "fcap"), "unsupported cert type/entity combination"},
        {ldap + of("ca-server", "kafka"), "Unsupported remote host name/ip param for Kafka"},
        {kafka + Values{{"certificate-name", "mox_shm_file"}}, "Invalid name: Certificate file name must have .pem"},
        {ldap + Values{{"remote-user-password", "a\nhost elsewhere"}}, "Invalid input parameters"},
        {of("csr", "extension") + import + Values{{"operation", "export"}, {"certificate-name", "k1.key"}},
         "CSR file name must have .csr suffix."},
    };
    for (const auto& [values, error] : transfers)
        EXPECT_EQ(change(actions, values), error);

    for (const char* name : {"-oProxyCommand=x", "keeper\nhost elsewhere"}) {
        tarix::fail("secValidateUsername", 0);
        EXPECT_EQ(change(actions, ldap + Values{{"remote-user-name", name}}), "Invalid remote username");
    }

    EXPECT_EQ(remove(actions, ldap), "Invalid or extra parameters in input request");
    EXPECT_EQ(remove(actions, of("csr", "all")), "Invalid combination");
    for (const auto& name : Texts{"-all", "../a.pem", std::string(64, 'n')})
        EXPECT_EQ(remove(actions, of("ca", "extension") + Values{{"certificate-name", name}}),
                  "Invalid certificate name");
    EXPECT_EQ(importText(of("ca-server", "kafka"), "x"), "invalid cert type");
    EXPECT_EQ(importText(of("cert", "https") + Values{{"keypair-tag", "a"}}, "x"),
              "keypair-tag is used when certificate-type is extension only");
    EXPECT_EQ(timesRun("seccertmgmt"), 0u);
}

TEST_F(CertificatesTest, WhatTheToolIsGivenAndWhatItsExitCodesSay)
{
    const auto kafka = of("ca-server", "kafka");
    const Values usual{{"certificate-name", "ca-cert.pem"}};
    const Values asText{{"operation", "import"}, {"certificate-hexdump", presetAuthority()}};
    for (const auto& asDeleted : {kafka + usual, kafka}) {
        EXPECT_EQ(change(actions, kafka + usual + asText), "");
        EXPECT_EQ(remove(actions, asDeleted), "");
    }
    EXPECT_EQ(timesRun("import -ca -server kafka -certname raZarozod.pem"), 2u);
    for (const auto& asDeleted : {kafka + usual, kafka}) {
        tarix::writeFile("/etc/tarix/certs/kafka/ca-cert.pem.cacert.pem", presetAuthority()); // as the tool imports it
        EXPECT_EQ(remove(actions, asDeleted), "");
        EXPECT_EQ(remove(actions, asDeleted), "kafka server CA certificate doesn't exist");
    }

    tarix::installCommand(tool, "cp $MOX_ROOT/tmp/csr_gen_input_inf $MOX_ROOT/input; echo \"$3\" >$MOX_ROOT/type");
    EXPECT_EQ(create(generator, of("csr", "fcap") + subject), "");
    EXPECT_EQ(readFile("/input"), "US\nOhio\nDayton\nA/B + Sons\n\n\n");
    EXPECT_EQ(remove(actions, of("cert", "all;reboot")), "");
    EXPECT_EQ(readFile("/type"), "all;reboot\n");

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
    EXPECT_EQ(get(ZORVANT_SECCERT_SHOW_ID, of("cert", "https")),
              "Certificate details query failed due to unexpected close");
    removeFile(tool);
    EXPECT_EQ(remove(actions, of("ca-client", "ldap")), "Operation failed.");
}

TEST_F(CertificatesTest, ThoseOfTheExtensionServiceAreListedByFile)
{
    const auto own = of("cert", "extension") + Values{{"keypair-tag", "east"}};
    EXPECT_EQ(create(generator, own + subject + curve), "");
    EXPECT_EQ(create(generator, own + subject + curve), "Keypair already exists, please delete and retry.");
    EXPECT_EQ(create(generator, of("csr", "extension") + subject + curve + Values{{"keypair-tag", "west"}}), "");
    const auto chain = presetAuthority() + presetAuthority() + presetAuthority();
    const auto authority = of("ca", "extension") + Values{{"certificate-name", "chain.pem"}};
    EXPECT_EQ(importText(authority, chain.substr(0, chain.size() - 200)), "Certificate in bad format.");
    EXPECT_EQ(importText(authority, chain), "");

    auto all = rows(ZORVANT_SECCERT_SHOW_EXTENSION_ID);
    Texts seen;
    for (auto& row : all) {
        seen.push_back(row["certificate-entity"] + ' ' + row["certificate-name"] + ' ' + row["keypair-tag"] + ' ' +
                       row["local-certificate"]);
        openssl({row["certificate-entity"] == "csr" ? "req" : "x509"}, row["certificate-hexdump"]);
    }
    ASSERT_EQ(seen, (Texts{"ca chain.pem  ", "cert east.pem east 1", "ca site.pem  ", "csr west.csr  ",
                           "cert zone2.pem  0"}));
    EXPECT_EQ(all[0]["certificate-hexdump"], chain);
    EXPECT_TRUE(all[0]["certificate"].starts_with("Issued To"));

    const auto request = of("csr", "extension") + Values{{"certificate-name", "west.csr"}};
    EXPECT_EQ(remove(actions, request + Values{{"certificate-name", "west.key"}}),
              "CSR file name must have .csr suffix.");
    EXPECT_EQ(remove(actions, request + Values{{"keypair-tag", "east"}}),
              "Both CSR name and keypair cannot be specified for this operation.");
    EXPECT_EQ(remove(actions, authority + Values{{"keypair-tag", "east"}}),
              "Keypair cannot be specified for this operation.");
    EXPECT_TRUE(readFile("/etc/tarix/certs/extn/east.key"));
    EXPECT_EQ(remove(actions, request), "");
    EXPECT_FALSE(readFile("/etc/tarix/certs/extn/west.key"));
    EXPECT_EQ(remove(actions, own), "");
    EXPECT_EQ(rows(ZORVANT_SECCERT_SHOW_EXTENSION_ID).size(), 3u);
    tarix::installCommand(tool, "exit 38");
    EXPECT_EQ(rows(ZORVANT_SECCERT_SHOW_EXTENSION_ID).at(0)["error"], "Specified CA certificate does not exist.");
}

TEST_F(CertificatesTest, TheOwnersNameDoesNotDivideTheOutput)
{
    for (const std::string name : {"Displaying contents of x", "Certificate: x", "-----BEGIN CERTIFICATE-----",
                                   "-----END CERTIFICATE-----", "Use -client option for commoncert"}) {
        const auto authority = openssl(
            {"req", "-x509", "-newkey", "ed25519", "-nodes", "-subj", "/O=" + name, "-keyout", "/dev/null"}, "");
        EXPECT_EQ(importText(of("ca-server", "ldap"), authority), "");
        EXPECT_EQ(pem(of("ca-server", "ldap")), authority);
        EXPECT_TRUE(has(*findText(*last, ZORVANT_SECCERT_SHOW_CERTIFICATE_ID), name));

        EXPECT_EQ(importText(of("ca", "extension") + Values{{"certificate-name", "a.pem"}}, authority), "");
        auto row = rows(ZORVANT_SECCERT_SHOW_EXTENSION_ID).at(0);
        EXPECT_EQ(row["certificate-hexdump"], authority);
        EXPECT_TRUE(has(row["certificate"], "Issued To: O = " + name)) << row["certificate"];
        EXPECT_TRUE(has(row["certificate"], "Issued By")) << row["certificate"];
        EXPECT_TRUE(row["certificate-verbose"].starts_with("Certificate:"));
    }
}

TEST_F(CertificatesTest, IkeSessionsRestartAndOnlyFailuresAreResults)
{
    const Values restart = {{"action", "restart-ike-sessions"}, {"extension-ipsec-policy-name", "site_link"}};
    EXPECT_EQ(call("RestartOp", ZORVANT_RESTARTOP_ID,
                   {restart + Values{{"action", "restart"}}, restart,
                    restart + Values{{"extension-ipsec-policy-name", "x"}}}),
              (Texts{"Invalid restart operation property.", "Invalid IPsec Policy Name in the request :x."}));
    EXPECT_EQ(crypto().ikeRestarts["site_link"], 1);
    tarix::fail("esm_ipsec_restart", -1);
    EXPECT_TRUE(call("RestartOp", ZORVANT_RESTARTOP_ID, {restart}).at(0).ends_with(" Failed to restart IKE sessions."));
    tarix::fail("IsESMCapableFCIPSwitch", 0);
    EXPECT_EQ(call("RestartOp", ZORVANT_RESTARTOP_ID, {restart}),
              Texts{"This operation is only supported on Extension platform."});
}

} // namespace
