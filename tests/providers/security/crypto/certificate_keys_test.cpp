// Certificates and requests live side by side, each with its key.
#include "platform/system/child.h"
#include "tests/providers/security/crypto/crypto_test.h"

namespace mox::test {
namespace {

struct CertificateKeysTest : CryptoTest {
    // Sends a complete request whose subject is fixed, so a test names only the certificate type
    // and what it adds. The result is the error text, empty on success.
    std::string requestOne(const char* type, const Values& more = {})
    {
        return create("seccert_gen", Values{{"certificateEntity", "csr"},
                                            {"certificateType", type},
                                            {"countryName", "US"},
                                            {"stateName", "Ohio"},
                                            {"localityName", "Dayton"},
                                            {"organizationName", "Sons"},
                                            {"domainName", "switch.example"}} +
                                         more);
    }
};

TEST_F(CertificateKeysTest, ARequestLeavesTheCertificateInUseUntilItsOwnArrives)
{
    const std::string folder = "/etc/tarix/certs/https/";
    EXPECT_EQ(create("seccert_gen", {{"certificateEntity", "cert"}, {"certificateType", "https"}}), "");
    // Both are read before the request is made, because the test must show that making one changes
    // neither file.
    const auto key = readFile(folder + "key"), certificate = readFile(folder + "cert");
    EXPECT_EQ(requestOne("https"), "");
    // The request's key has to be read now: the import below moves it into place and its own file
    // is gone afterwards.
    const auto requestsKey = readFile(folder + "csr-key");
    EXPECT_EQ(readFile(folder + "key"), key);
    EXPECT_EQ(readFile(folder + "cert"), certificate);

    // The shell takes the argument after the script as $0, here the root folder of the simulated
    // switch. Signing the request with its own key gives a certificate that matches csr-key and
    // not the key in use.
    const std::string sign = "openssl x509 -req -in csr -signkey csr-key -out \"$0/tmp/tmpcert.pem\"";
    EXPECT_TRUE(runChild({"sh", "-c", "cd \"$0" + folder + "\" && " + sign, tarix::path("")}).succeeded());
    const auto issued = readFile("/tmp/tmpcert.pem");
    EXPECT_TRUE(runChild({"/tarix/cliexec/seccertmgmt", "import", "-cert", "https", "-ipaddr", "x.x.x.x", "-certname",
                          "tmpcert.pem"})
                    .succeeded());
    // The certificate and its key change together. If the old key stayed, it would not fit the
    // certificate just imported.
    EXPECT_EQ(readFile(folder + "cert"), issued);
    EXPECT_EQ(readFile(folder + "key"), requestsKey);
    EXPECT_FALSE(readFile(folder + "csr-key"));
}

TEST_F(CertificateKeysTest, AnExtensionRequestIsDeletedWithoutTheKeyInUse)
{
    const Values east{{"keypairTag", "east"}, {"algorithmType", "ecdsa"}, {"keySize", "P384"}};
    EXPECT_EQ(requestOne("extension", east), "");
    const std::string folder = "/etc/tarix/certs/extn/";
    // The certificate is written straight into the folder, so the key pair "east" has a request, a
    // key and a certificate at once.
    tarix::writeFile(folder + "east.pem.east.swcert.local.pem", "a certificate");
    const auto deletion = [&](const char* entity, const Values& more) {
        return remove("seccert_action", Values{{"certificateEntity", entity}, {"certificateType", "extension"}} + more);
    };
    // A request deleted by its file name leaves the key, since the certificate still needs it.
    // Deleting the certificate by its key pair then takes the key along.
    EXPECT_EQ(deletion("csr", {{"certificateName", "east.csr"}}), "");
    EXPECT_TRUE(readFile(folder + "east.key"));
    EXPECT_EQ(deletion("cert", {{"keypairTag", "east"}}), "");
    EXPECT_FALSE(readFile(folder + "east.key"));
}

} // namespace
} // namespace mox::test
