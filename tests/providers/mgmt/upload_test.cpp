/*
 * Tests the settings, actions and diagnosis of the Velquist upload against a modelled switch and
 * web front end. Requests go in through the fixture's helpers or straight into the library.
 * Results are checked in the reply, in the stored configuration, in the journal of events and in
 * files. Commands that the code starts are replaced by small scripts that record their arguments
 * or fail. Settings carry over between the steps of a test, so many expectations depend on the
 * requests before them.
 */
#include <arpa/inet.h>

#include <mox/support_upload.h>

#include "platform/switch/configuration.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/text/base64.h"
#include "tarix/config_transfer.h"
#include "tarix/standin/files.h"
#include "tarix/standin/mgmt/web.h"
#include "tarix/standin/model.h"
#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

using UploadTest = MgmtTest;
constexpr char profile[] = "velquistprofile";
constexpr char report[] = "/var/log/rest_vqs_diag.txt";
constexpr char certificate[] = "-----BEGIN CERTIFICATE-----\nAAAA\n-----END CERTIFICATE-----\n";

// Fetches the settings through the library rather than through a management read. The passwords
// can be compared this way, although a read of the profile leaves them out. The struct starts
// zeroed, so a failed fetch yields empty fields instead of leftovers.
VQConfig stored()
{
    VQConfig config{};
    EXPECT_EQ(getVQConfig(&config), 0);
    return config;
}

tarix::WebFrontEnd& frontEnd()
{
    return tarix::model().part<tarix::WebFrontEnd>();
}

// Runs a diagnosis with standard output captured, checks its verdict and returns the printed text
// for closer checks. If the verdict differs, that text becomes part of the failure message.
std::string diagnose(int32_t mode, const VqDiagRequest& request, int32_t expected)
{
    testing::internal::CaptureStdout();
    const int32_t verdict = troubleshootVQ(mode, &request);
    // The capture has to end before the expectation, or a report of its failure would be swallowed
    // along with the diagnosis.
    const auto printed = testing::internal::GetCapturedStdout();
    EXPECT_EQ(verdict, expected) << printed;
    return printed;
}

TEST(UploadChecks, OnlyDatesAndTimesOfTheCalendarAreValid)
{
    // 2000 is a leap year because 400 divides it, while 2100 below is not. A weekday name also
    // counts as a date, but its case matters.
    for (const char* date : {"02/29/2024", "02/29/2000", "Mon"})
        EXPECT_TRUE(vq_is_valid_date(date)) << date;
    // 257 would turn into month 1 if it were cut to eight bits, and 12/31/1969 is the last day
    // before the Unix epoch.
    for (const char* date : {"02/29/2100", "04/31/2020", "12/31/1969", "mon", "257/1/2020", ""})
        EXPECT_FALSE(vq_is_valid_date(date)) << date;
    // 24:00 is refused here with a second argument of 0 and accepted below with 1.
    for (const char* time : {"24:00", "12:60", "123", "1:2:3", "12-30", "-1:30"})
        EXPECT_FALSE(vq_is_valid_cstime(time, 0)) << time;
    EXPECT_TRUE(vq_is_valid_cstime("9:05", 0) && vq_is_valid_cstime("24:00", 1));
}

TEST_F(UploadTest, AProfileLeavesWhatAUserHasSet)
{
    EXPECT_EQ(change(profile, {{"port", "8443"}, {"proxyprotocol", "socks5"}, {"proxypassword", "Proxy-Pass1"}}), "");
    EXPECT_EQ(configText("http.vq.proxy.protocolname"), "socks5");
    EXPECT_STREQ(stored().proxyPassword, "Proxy-Pass1");
    EXPECT_EQ(journal(tarix::Event::Raised), "0x1240002 user");
    for (const char* hidden : {"password", "proxypassword", "feature", "cfgsrcbm", "proxyserver"})
        EXPECT_FALSE(read(profile).contains(hidden)) << hidden;

    // With this flag added, the port the user set stays at 8443 and the malformed server is left
    // out, yet the request succeeds and stores the group tag.
    session.flags |= MOX_SESSION_SKIP_UNKNOWN;
    EXPECT_EQ(change(profile, {{"port", "443"}, {"server", "a;b"}, {"grouptag", "east"}}), "");
    EXPECT_VALUES(read(profile), {"port", "8443"}, {"grouptag", "east"}, {"server", "192.0.2.40"});
    EXPECT_EQ(change(profile, {{"retrytime", "23"}}), "Velquist configuration failed.");
    // The flag is still set, so it is isprofilemgmt that lets the port replace the user's value
    // this time.
    EXPECT_EQ(change(profile, {{"isprofilemgmt", "1"}, {"port", "443"}}), "");
    EXPECT_EQ(stored().port, 443);
    // The common ending of the password used above is searched for, so the check does not depend
    // on how a log entry is worded.
    EXPECT_LACKS(journal(tarix::Event::Logged), "-Pass1");
}

TEST_F(UploadTest, AUsersRefusedRequestWritesNothing)
{
    // The first case puts a port before the bad server. If fields were written as they are
    // checked, that port would be committed before the refusal.
    const Refused cases[] = {{{{"port", "1"}, {"server", "a;b"}}, "Invalid server input."},
                             {{{"username", "a:b"}}, "Invalid user-name input."},
                             {{{"password", std::string(32, 'p')}}, "Invalid password input."},
                             {{{"password", "a\nb"}}, "Invalid password input."},
                             {{{"server", "host\nname"}}, "Invalid server input."},
                             {{{"grouptag", "a\tb"}}, "Invalid group-tag input."},
                             {{{"proxyprotocol", "none"}}, "Invalid proxy-protocol input."},
                             {{{"sdate", "Mon"}}, "Invalid start-date and period combination."}};
    for (const auto& [fields, text] : cases)
        EXPECT_EQ(change(profile, fields), "Velquist configuration failed. " + text);
    // The journal is examined after the whole loop, so a commit by one of the refused requests
    // would be seen.
    EXPECT_EQ(journal(tarix::Event::Committed), "");

    // The same weekday that was refused alone is accepted once a period comes with it.
    EXPECT_EQ(change(profile, {{"sdate", "Mon"}, {"period", "7"}, {"cstarttime", "9:05"}}), "");
    EXPECT_EQ(columns(list(profile), "nextcstarttime"), Texts{"Mon 9:05"});
    EXPECT_EQ(columns(list("velquisthistory"), "index errCode"), (Texts{"1 0", "2 28"}));
}

TEST_F(UploadTest, WhatReadsAsEmptyIsKept)
{
    EXPECT_EQ(change(profile, {{"feature", "3"}}), "");
    session.flags = 0;
    // The empty password, the zeros and the empty protocol stand for values that a read cannot
    // show or shows as unset. Sent beside a new user name they leave the stored ones alone:
    // Upload-Pass1 stays and the features remain 3.
    EXPECT_EQ(
        change(profile,
               {{"username", "ada"}, {"password", ""}, {"feature", "0"}, {"proxyport", "0"}, {"proxyprotocol", ""}}),
        "");
    EXPECT_EQ(configText("http.vq.user"), base64Encode("ada:Upload-Pass1"));
    EXPECT_EQ(stored().features, 3u);
    // The same zero is refused when nothing else is in the request, because then it can only be
    // meant as a change. A value that is plainly wrong, such as none, is refused even beside a
    // good port.
    EXPECT_HOLDS(change(profile, {{"proxyport", "0"}}), "Invalid proxy-port input");
    EXPECT_HOLDS(change(profile, {{"proxyprotocol", "none"}, {"port", "8443"}}), "Invalid proxy-protocol input");

    // After the defaults are restored the collection time reads as 24:00. Sending that reading
    // back with a new port must work, although 24:00 on its own is not a time a user may set.
    ASSERT_EQ(vqConfigDefault(), 0);
    EXPECT_EQ(change(profile, {{"cstarttime", read(profile)["cstarttime"]}, {"port", "8443"}}), "");
    EXPECT_VALUES(read(profile), {"cstarttime", "24:00"}, {"port", "8443"});
    EXPECT_HOLDS(change(profile, {{"cstarttime", "24:00"}}), "Invalid collection-time input");
}

TEST_F(UploadTest, AFailedRequestCanBeSentAgainWithItsPasswords)
{
    const auto object =
        make(profile, {{"port", "8443"}, {"password", "Other-Pass1"}, {"proxypassword", "Other-Pass2"}});
    // The failure hits the first attempt. Both attempts share one object, so a first call that
    // wiped the passwords from it on its way out would make the second store empty ones.
    tarix::fail("ipcSendRcv", -1);
    MOX_SetInstance(&session, object.get(), wwn);
    EXPECT_STRNE(stored().password, "Other-Pass1");
    MOX_SetInstance(&session, object.get(), wwn);
    EXPECT_STREQ(stored().password, "Other-Pass1");
    EXPECT_STREQ(stored().proxyPassword, "Other-Pass2");
}

TEST_F(UploadTest, TheLoginAtTheProxyCanBeRemoved)
{
    const Values login{{"proxyuser", "ada"}, {"proxypassword", "Proxy-Pass1"}};
    EXPECT_EQ(change(profile, login), "");
    // An empty password without a user clears the password and keeps the name, which leaves "ada:"
    // in the stored login.
    EXPECT_EQ(change(profile, {{"proxypassword", ""}}), "");
    EXPECT_EQ(configText("http.vq.proxy.user"), base64Encode("ada:"));
    EXPECT_EQ(change(profile, login), "");
    // With both parts empty the whole entry is emptied, rather than becoming an encoded lone
    // colon.
    EXPECT_EQ(change(profile, {{"proxypassword", ""}, {"proxyuser", ""}, {"port", "8443"}}), "");
    EXPECT_EQ(configText("http.vq.proxy.user"), "");
    EXPECT_EQ(change(profile, {{"proxypassword", "Proxy-Pass2"}}), "");
    // No password is named here, so the empty user counts as a value read earlier and sent back.
    // The login keeps its password, and the port is still changed.
    EXPECT_EQ(change(profile, {{"proxyuser", ""}, {"port", "443"}}), "");
    EXPECT_EQ(configText("http.vq.proxy.user"), base64Encode(":Proxy-Pass2")) << "an empty user, as it was read";
}

TEST_F(UploadTest, NothingIsMergedWithWhatCannotBeRead)
{
    auto& config = tarix::findSwitch(0)->config;
    // config refers to the live configuration that the requests change, so a copy is needed both
    // for comparing and for restoring.
    const auto kept = config;
    const char* const keyOfEverySwitch = "fabric.ops.BBCredit"; // without it, nothing counts as read
    // Each pair names a stored entry and a field whose change must be combined with it. A new
    // password, for example, has to be joined to the user name held in http.vq.user.
    for (const auto& [key, field] : {std::pair<const char*, Values>{"http.vq.user", {{"password", "New-Pass1"}}},
                                     {"http.vq.user", {{"username", "ada"}}},
                                     {"http.vq.cfgsourcebm", {{"port", "8443"}}},
                                     {"http.vq.startdate", {{"period", "7"}}}}) {
        // Both entries are missing now, which looks like a failed read. The request must fail, and
        // after both are put back the configuration must equal the copy, so nothing else was
        // written.
        config.erase(key);
        config.erase(keyOfEverySwitch);
        EXPECT_EQ(change(profile, field), "Velquist configuration failed.") << key;
        config[key] = kept.at(key);
        config[keyOfEverySwitch] = kept.at(keyOfEverySwitch);
        EXPECT_EQ(config, kept);

        // Here the other entry is still present, so the missing one counts as unset. The change
        // succeeds and creates it.
        config.erase(key); // as an older release left it
        EXPECT_EQ(change(profile, field), "") << key;
        EXPECT_TRUE(config.contains(key)) << key;
        config = kept;
    }
    // An unreadable state is shown as a dash, but it can still be set, since a new value for it
    // needs nothing from the old one.
    config.erase("http.vq.state");
    config.erase(keyOfEverySwitch);
    EXPECT_VALUES(read(profile), {"isenabled", "-"});
    EXPECT_EQ(change(profile, {{"isenabled", "0"}}), "");
    EXPECT_VALUES(read(profile), {"isenabled", "0"});
}

TEST_F(UploadTest, AStatusThatIsCutShortShowsNoClock)
{
    // The front end's reply is cut off at 30, which costs the two clock fields but not the port.
    // Once the flags are cleared the same loss turns the whole read into an error.
    frontEnd().longestReply = 30;
    EXPECT_VALUES(read(profile), {"cstarttime", "-"}, {"randomstarttime", "-"}, {"port", "443"});
    session.flags = 0;
    EXPECT_HOLDS(read(profile)["error"], "No valid velquistprofile status info");
}

TEST_F(UploadTest, AFactoryResetLeavesSettingsToRead)
{
    tarix::setSwitchEnabled(*tarix::findSwitch(0), false);
    ASSERT_GE(factory_reset(0), 0);
    for (const char* name : {profile, "MgmtAppCfg", "ManagementPortTrackCfg", "ClockServer"})
        EXPECT_VALUES(read(name)) << name;
}

TEST_F(MgmtChassisTest, UploadMethodsWorkFromAnyLogicalSwitch)
{
    enter(1);
    const auto act = [&](const char* action) { return call("VelQuist", {{{"action", action}}}); };
    EXPECT_EQ(act("collect-now"), "");
    frontEnd().uploadBusy = true;
    EXPECT_HOLDS(act("send"), "already in progress");
    // Neither other capitals nor a longer word with the same beginning may pass for the action
    // "default".
    for (const char* unknown : {"Default", "defaults"})
        EXPECT_EQ(act(unknown), "action: Action value is incorrect");
    // The defaults are stored and the action succeeds although a failure of ipcSendRcv is armed.
    // The following send is refused as not enabled, even though the test never took back
    // uploadBusy.
    tarix::fail("ipcSendRcv", -1);
    EXPECT_EQ(act("default"), "");
    EXPECT_STREQ(stored().user, "wyr_vq_default_user");
    EXPECT_EQ(stored().collectionHour, 24);
    EXPECT_EQ(act("send"), "Velquist service is not enabled");
}

TEST_F(UploadTest, AnInventoryArrivesWholeAndNeverEmpty)
{
    const auto fetch = [&] { return call("VelQuistInventory", {{{"action", "inventory"}}}); };
    // The length is given because the third byte is NUL. Without it the string would end after two
    // bytes, and the test could not tell whether the archive arrives whole.
    const std::string archive("\x1f\x8b\0\xff", 4);
    tarix::writeFile("/var/log/inventory.tar.gz", archive);
    EXPECT_EQ(fetch(), "");
    EXPECT_EQ(base64Decode(answers.at(0)["result"]), archive);
    tarix::writeFile("/var/log/inventory.tar.gz", "");
    EXPECT_EQ(fetch(), "Inventory file is empty");
}

TEST_F(UploadTest, FeaturesChangeAsTheFrontEndGroupsThem)
{
    uint64_t bitmap = 0xf;
    // Removing 0x2 takes 0x4 with it: 0xf without 0x6 is 0x9. The last check confirms this from
    // the stored setting.
    EXPECT_EQ(vq_is_valid_feature(0x2, &bitmap, VQ_REMOVE_FEATURE, 8), 1);
    EXPECT_EQ(bitmap, 0x9u);
    setVQFeature(bitmap);
    EXPECT_TRUE(isVQfeatureDisabled(0x4) && !isVQfeatureDisabled(0x8));
}

TEST_F(UploadTest, ADiagnosisNamesTheFirstFault)
{
    const auto request = std::make_unique<VqDiagRequest>();
    // The next test leaves this at zero and expects the handler to be started, so here the
    // diagnosis runs without starting one.
    request->handlerRuns = 1;
    setVQServer("127.0.0.1");
    frontEnd().httpsTestStatus = 503;
    tarix::writeFile("/etc/tarix/certs/vqs/curl/ca-active.pem", certificate);
    EXPECT_HOLDS(diagnose(0, *request, 21), "server...(Failed)\nDiagnosis: Server not able");
    EXPECT_HOLDS(readFile(report).value_or(""), "VQS Traceroute:\n\n 1  127.0.0.1");
    EXPECT_HOLDS(readFile(report).value_or(""), "\nDecrypted Certificat(s):\n\nCertificate:\n");
    frontEnd().httpsTestStatus = 0;
    EXPECT_HOLDS(diagnose(0, *request, 0), "No issue found. However");
    // The earlier run left a report behind. A diagnosis without a fault must not leave it in
    // place, or it would be read as the result of this one.
    EXPECT_FALSE(readFile(report));
    // Both commands are made to fail, so the verdict does not depend on which of them is used for
    // the address.
    for (const char* ping : {"/bin/ping", "/bin/ping6"})
        tarix::installCommand(ping, "exit 1");
    diagnose(0, *request, 13);
}

TEST_F(UploadTest, ADiagnosisStartsTheHandlerWithBothServers)
{
    constexpr char handler[] = "/tarix/libexec/velquisthandler";
    // The words are written under another name and then moved into place. The test polls for the
    // final name from another process, and a rename keeps it from reading a half-written file.
    tarix::installCommand(handler, R"(cd "$MOX_ROOT/tmp" && printf '%s|' "$@" >new && mv new words)");
    ASSERT_EQ(change(profile, {{"server", "127.0.0.1"}, {"proxyserver", "localhost"}, {"proxyport", "3128"}}), "");
    const auto request = std::make_unique<VqDiagRequest>();
    EXPECT_HOLDS(diagnose(0, *request, 0), "Proxy Server : localhost\n\nResolving Proxy DNS host...(Success)\n");
    // The diagnosis may return before the handler has run, so the test waits for the file instead
    // of reading it at once.
    EXPECT_TRUE(comesTrue([] { return readFile("/tmp/words").has_value(); })) << "the handler does not start";
    EXPECT_EQ(readFile("/tmp/words"), "127.0.0.1|443|localhost|3128|");

    // Without its handler the diagnosis ends with 24 before it resolves a host.
    removeFile(handler);
    EXPECT_LACKS(diagnose(0, *request, 24), "Resolving");
}

TEST_F(UploadTest, ADiagnosisOfTelemetryConnectsToNamesToo)
{
    Descriptor listener(socket(AF_INET, SOCK_STREAM, 0));
    // Port 0 lets the system choose a free port, which is read back for the addresses below.
    // Nothing accepts connections, as the listen queue is enough for a connect to succeed.
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    ASSERT_EQ(bind(listener, generic, size) | listen(listener, 8) | getsockname(listener, generic, &size), 0);

    const auto request = std::make_unique<VqDiagRequest>();
    request->handlerRuns = request->passes = 1;
    copyText(request->streamAddress, format("127.0.0.1:%d", ntohs(address.sin_port)));
    copyText(request->streamCertificate, "stream");
    // A schema address without a port gives -1 and prints nothing, so it is refused before the
    // checks begin.
    copyText(request->schemaUrl, "https://localhost");
    EXPECT_EQ(diagnose(1, *request, -1), "");
    copyText(request->schemaUrl, format("https://localhost:%d/schemas", ntohs(address.sin_port)));
    diagnose(1, *request, 25);
    // The certificate's name selects this file. While it is missing the verdict is 25, with
    // unusable content 24, and with a PEM block 0.
    tarix::writeFile("/etc/tarix/certs/kafka/stream.pem", "-");
    diagnose(1, *request, 24);
    tarix::writeFile("/etc/tarix/certs/kafka/stream.pem", certificate);
    diagnose(1, *request, 0);
    EXPECT_HOLDS(readFile(report).value_or(""), "\nDecrypted Certificat(s):\n\nCertificate:\n");
    listener.close();
    diagnose(1, *request, 15);
}

TEST_F(UploadTest, SupportDataGoesOutWithThePasswordAsOneWord)
{
    tarix::installCommand("/tarix/cliexec/supportsave", R"(printf '%s|' "$@" > "$MOX_ROOT/tmp/words")");
    // The quote, space and dollar sign in the password would be split or changed if a shell parsed
    // it. The port is one above the highest, 65535.
    VqUploadRequest request{"192.0.2.30", "ada", "a'b $c", "/in", "sftp", 65536};
    char message[512];
    EXPECT_EQ(vqUploadDiag(&request, message), 4);
    EXPECT_STREQ(message, "Invalid port number.");
    request.port = 0;
    // One text contains line breaks and the other would read as an option. Both must be refused in
    // the directory and in the user name.
    for (const char* text : {"/x\nlsdisable 0\n", "-n"}) {
        auto wrong = request;
        copyText(wrong.directory, text);
        EXPECT_EQ(vqUploadDiag(&wrong, message), 6);
        // Both fields are wrong now, and the verdict changes from 6 to 1, so the user is checked
        // before the directory.
        copyText(wrong.user, text);
        EXPECT_EQ(vqUploadDiag(&wrong, message), 1);
    }
    EXPECT_EQ(vqUploadDiag(&request, message), 0);
    // Each word ends in a bar, which shows that the password arrived as one argument. Port 0 is
    // accepted and adds no word of its own.
    EXPECT_EQ(readFile("/tmp/words"), "-n|-u|ada|-h|192.0.2.30|-d|/in|-l|sftp|-t|3|-p|a'b $c|-i|vqs.conf|");

    const std::string longest(sizeof request.user, 'u'); // fills its field, without a NUL
    // std::string::copy adds no terminator, so the name runs up to the next field of the struct.
    // The expected -h right after it shows that reading stopped at the field's end.
    longest.copy(request.user, longest.size());
    EXPECT_EQ(vqUploadDiag(&request, message), 0);
    EXPECT_HOLDS(readFile("/tmp/words").value_or(""), "|-u|" + longest + "|-h|");
}

} // namespace
} // namespace mox::test
