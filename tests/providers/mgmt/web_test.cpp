/*
 * Checks the web front end's settings, its session lists and its test of certificates. Requests
 * are sent through the fixture, then compared with what a read shows, what the configuration holds
 * and which commits and messages the journal recorded. Armed failures and shortened replies show
 * which values a request depends on. The certificate test issues real certificates with openssl
 * and points the stored settings at them.
 */
#include <openssl/err.h>

#include <mox/web_front_end.h>

#include "platform/switch/configuration.h"
#include "platform/system/files.h"
#include "platform/system/child.h"
#include "platform/system/paths.h"
#include "tarix/standin/mgmt/web.h"
#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

using WebTest = MgmtTest;

TEST_F(WebTest, SettingsReadBack)
{
    // Ten sessions are accepted below and eleven are not. The valid restenabled in the same
    // request must not be committed either.
    EXPECT_EQ(change("MgmtAppCfg", {{"restenabled", "0"}, {"maxrestsessions", "11"}}),
              "Managementapp configuration failed");
    EXPECT_EQ(journal(tarix::Event::Committed), "");
    EXPECT_EQ(
        change("MgmtAppCfg",
               {{"restenabled", "0"}, {"maxrestsessions", "10"}, {"httpskeepaliveenabled", "1"}, {"authmode", "1"}}),
        "");
    // The whole object is compared, so a field that is added to or lost from a read fails here.
    const Object expected{{"restenabled", "0"},      {"httpprotocolenabled", "0"},   {"effectiveprotocol", "https"},
                          {"maxrestsessions", "10"}, {"httpskeepaliveenabled", "1"}, {"httpskeepalivetimeout", "15"},
                          {"authmode", "1"}};
    EXPECT_EQ(read("MgmtAppCfg"), expected);
    EXPECT_EQ(configInteger("http.interfacestate"), 2);
    EXPECT_HOLDS(journal(tarix::Event::Sent), "WEBDIPC 2");

    removeFile("/etc/tarix/certs/sw0/switch.key"); // keep-alive needs HTTPS
    // The keep-alive change is passed over without an error while the key is missing, and the
    // session limit beside it is still stored.
    EXPECT_EQ(change("MgmtAppCfg", {{"maxrestsessions", "9"}, {"httpskeepaliveenabled", "0"}}), "");
    EXPECT_VALUES(read("MgmtAppCfg"), {"maxrestsessions", "9"}, {"httpskeepaliveenabled", "1"});
    tarix::findSwitch(0)->config.erase("ssl.certfile"); // no certificate was ever installed
    EXPECT_EQ(change("MgmtAppCfg", {{"maxrestsessions", "8"}, {"httpskeepaliveenabled", "0"}}), "");
    EXPECT_VALUES(read("MgmtAppCfg"), {"maxrestsessions", "8"}, {"httpskeepaliveenabled", "1"});
}

TEST_F(WebTest, AChangeStoresOnlyWhatItNames)
{
    // This state means that REST is off. Sending back the values a read then shows must leave
    // http.restprotocol at 1, since they do not express a choice of protocol.
    storeConfig("http.interfacestate", 2);
    // A read shows these values while REST is off.
    EXPECT_EQ(change("MgmtAppCfg", {{"restenabled", "0"}, {"httpprotocolenabled", "0"}}), "");
    EXPECT_EQ(configInteger("http.restprotocol"), 1);
    // If the change of authmode read the interface state, it would meet this failure and might
    // write a wrong state back. The result of the next read is dropped for that reason, and the
    // one after it is compared.
    tarix::fail("configGet", -1);
    EXPECT_EQ(change("MgmtAppCfg", {{"authmode", "0"}}), "");
    configInteger("http.interfacestate"); // uses up the failure if the change did not
    EXPECT_EQ(configInteger("http.interfacestate"), 2);

    tarix::fail("configGet", -1);
    EXPECT_VALUES(read("MgmtAppCfg"), {"restenabled", "-"});
    // With no reply from the front end the protocol in effect is unknown and shown as a dash, not
    // guessed from the stored settings.
    tarix::model().part<tarix::WebFrontEnd>().longestReply = 0;
    EXPECT_VALUES(read("MgmtAppCfg"), {"effectiveprotocol", "-"});

    EXPECT_EQ(change("MgmtAppCfg", {{"restenabled", "1"}, {"httpprotocolenabled", "0"}}), "");
    EXPECT_EQ(configInteger("http.restprotocol"), 1) << "REST is not to return over plain HTTP";
    const Values overHttp{{"maxrestsessions", "9"}, {"httpprotocolenabled", "0"}};
    // After a failed update the identical request must be carried out again, not taken for a
    // change already made.
    tarix::fail("configUpdate", -1);
    EXPECT_EQ(change("MgmtAppCfg", overHttp), "Managementapp configuration failed");
    // The journal is copied after the failed attempt, so a difference can come only from the
    // second one.
    const auto before = journal(tarix::Event::Committed);
    EXPECT_EQ(change("MgmtAppCfg", overHttp), "");
    EXPECT_NE(journal(tarix::Event::Committed), before);
    EXPECT_EQ(configInteger("http.restprotocol"), 2);
}

TEST_F(WebTest, SettingsAreStoredAlsoIfTheDaemonDoesNotAnswer)
{
    // authmode is sent with the value it already has, so the daemon gets no message for it.
    EXPECT_EQ(change("MgmtAppCfg", {{"maxrestsessions", "9"}, {"authmode", read("MgmtAppCfg")["authmode"]}}), "");
    EXPECT_LACKS(journal(tarix::Event::Sent), "WEBDIPC 2");
    const auto before = journal(tarix::Event::Committed);
    // The message to the daemon fails, but the new mode must still be committed and reported as a
    // success.
    tarix::fail("ipcVASend", -1);
    EXPECT_EQ(change("MgmtAppCfg", {{"authmode", "0"}}), "");
    EXPECT_NE(journal(tarix::Event::Committed), before);
    EXPECT_VALUES(read("MgmtAppCfg"), {"authmode", "0"});
}

TEST_F(WebTest, SessionsCanBeFiltered)
{
    EXPECT_EQ(columns(list("MgmtSessionInfo"), "username logintime"),
              (Texts{"admin 2024-05-01T13:00:00+00:00", "user 2024-05-01T09:12:40+00:00"}));
    EXPECT_EQ(columns(list("MgmtRBACInfo"), "contexttype"), (Texts{"chassis", "chassis", "switch"}));
    EXPECT_EQ(columns(list("MgmtSessionInfo", {{"active", "false"}}), "protocol"), Texts{"http"});
    // An unsupported filter value comes back as a single row with the error text, not as an empty
    // list that would look like no sessions.
    EXPECT_EQ(columns(list("MgmtSessionInfo", {{"active", "yes"}}), "protocol"),
              Texts{"Query parameter value is not supported"});
}

TEST_F(WebTest, ACertificateNeedsItsKeyAndItsAuthorityButMayHaveExpired)
{
    // The directory arrives as $0, the first word after the script. $key stays unquoted so that it
    // splits into separate options, and -days 0 issues a certificate that expires at once.
    constexpr char issue[] = R"(cd "$0" && key='-newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes' &&
        openssl req -x509 $key -subj /CN=authority -keyout authority.key -out authority.crt &&
        openssl req $key -subj /CN=switch -keyout expired.key -out request &&
        openssl x509 -req -in request -CA authority.crt -CAkey authority.key -days 0 -out expired.crt)";
    const auto issued = runChild({"sh", "-c", issue, path("/etc/tarix/certs/sw0")});
    ASSERT_TRUE(issued.succeeded()) << issued.output;
    const auto isValid = [](const char* certificate, const char* key, const char* authority) {
        storeConfig("ssl.certfile", certificate);
        storeConfig("ssl.keyfile", key);
        storeConfig("ssl.root.certfile", authority);
        return isValidCert();
    };
    // A certificate that signed itself needs no authority. The expired one passes with its issuer,
    // but fails with no authority, with itself as authority, or with a key that is not its own.
    EXPECT_TRUE(isValid("authority.crt", "authority.key", "none"));
    EXPECT_TRUE(isValid("expired.crt", "expired.key", "authority.crt"));
    EXPECT_FALSE(isValid("expired.crt", "expired.key", "none"));
    EXPECT_FALSE(isValid("expired.crt", "expired.key", "expired.crt"));
    EXPECT_FALSE(isValid("expired.crt", "authority.key", "authority.crt"));
    // OpenSSL keeps errors in a queue for each thread, so the refusals above must leave nothing
    // behind in it.
    EXPECT_EQ(ERR_peek_error(), 0u) << "a front end would take it for a fault of its next connection";
}

} // namespace
} // namespace mox::test
