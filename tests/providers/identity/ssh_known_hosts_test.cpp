// The keys by which the SSH client of the switch recognises servers.
#include <future>

#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

constexpr char knownHost[] = "sshutil_knownhost";
constexpr char tool[] = "/tarix/cliexec/sshutil";
constexpr char addressFingerprint[] = "SHA256:tgWhiaJ7VRxapZgKm3diaK6BMgoOiT2dLgquspU1hIQ"; // of 192.0.2.30
constexpr char nameFingerprint[] = "MD5:66:ea:60:e8:bb:3b:08:2f:b0:82:60:c8:30:c8:83:50";   // of storage.example
// One entry of the list in the form that a request takes, with "fingerprint" as the map's id.
// Several entries are joined with "|".
const std::string given = std::string("fingerprint=") + addressFingerprint;
constexpr char extraInput[] = "Invalid or extra parameters in input request";
// The two refusals of a host differ: this one is for text that isn't a proper name or address, the
// next for text that is too long or has a part starting with a hyphen.
constexpr char unknownName[] = "Name or service not known";
constexpr char invalidName[] = "Invalid hostname";

// Known hosts are served in REST sessions, so the fixture sets that flag. Its short forms of add,
// remove and read hide those of ObjectTest, which therefore have to be called by their full names.
class KnownHostsTest : public ObjectTest {
protected:
    KnownHostsTest() { session.flags = MOX_SESSION_REST; }

    // With NULL, a request names no host.
    static Values host(const char* name) { return name ? Values{{"remoteHostName", name}} : Values{}; }

    // Without a key type, the property is left out entirely. Naming one is an error of its own,
    // which a test below checks.
    std::string add(const char* name, const std::string& fingerprints, const char* keyType = nullptr)
    {
        auto values = host(name);
        values.push_back({"fingerPrintList", fingerprints});
        if (keyType)
            values.push_back({"keyType", keyType});
        return create(knownHost, values);
    }
    std::string remove(const char* name) { return ObjectTest::remove(knownHost, host(name)); }
    Object read(const char* name) { return ObjectTest::read(knownHost, host(name)); }
    Texts listed() { return columns(list(knownHost), "remoteHostName keyType"); }

    // The commands that have run since the last call, with their arguments.
    Texts runs()
    {
        const auto all = tarix::journal(tarix::Event::Run);
        const Texts news(all.begin() + seen, all.end());
        // Remembers how much of the journal has been seen. With three entries read and five there
        // now, the call returns the last two, and the next one returns nothing until something
        // runs.
        seen = all.size();
        return news;
    }

private:
    size_t seen = 0;
};

// Follows hosts from adding to removal, one by one and with "all", and compares the list after
// each step.
TEST_F(KnownHostsTest, AnAddedHostIsKnownUntilItIsRemoved)
{
    EXPECT_EQ(listed(), Texts{});
    EXPECT_EQ(add("192.0.2.30", given), "");
    EXPECT_EQ(add("storage.example", "fingerprint=" + std::string(nameFingerprint)), "");
    const Texts both{"192.0.2.30 ssh-ed25519", "storage.example ecdsa-sha2-nistp256"};
    EXPECT_EQ(listed(), both);

    // The host was added without brackets, and reading it with them must find the same entry and
    // show the plain address.
    EXPECT_VALUES(read("[192.0.2.30]"), {"remoteHostName", "192.0.2.30"},
                  {"hostKey", "AAAAC3NzaC1lZDI1NTE5AAAAIB6Ik1bxM8E0YraPl5zMTvdoucgrs6vKPMVkTjvRkCvO"});
    // last is the instance of the latest request, so this has to come before the next one. Five
    // fingerprints are shown for the key, and the third is the one with which the host was added.
    const auto fingerprints = mapsOf(*last->find("fingerPrintList"));
    ASSERT_EQ(fingerprints.size(), 5u);
    EXPECT_STREQ(fingerprints[2].value, addressFingerprint);
    for (const auto& fingerprint : fingerprints) {
        EXPECT_STREQ(fingerprint.mapId, "fingerprint");
        EXPECT_EQ(fingerprint.type, mox_ptype_string);
    }

    EXPECT_EQ(remove("192.0.2.30"), "");
    EXPECT_EQ(listed(), Texts{both[1]});
    // Removing and reading report the same missing host, but only reading puts an error code in
    // front.
    EXPECT_EQ(remove("192.0.2.30"), "Known host 192.0.2.30 does not exist.");
    EXPECT_EQ(read("192.0.2.30")["error"], "0xffffffff Known host 192.0.2.30 does not exist.");

    EXPECT_EQ(add("192.0.2.30", given), "");
    EXPECT_EQ(remove("all"), "");
    EXPECT_EQ(listed(), Texts{});
}

// First come requests that are wrong in themselves, then two that are well formed but don't fit
// the server. In the end no host may be known.
TEST_F(KnownHostsTest, OnlyTheFingerprintOfTheServerMakesItKnown)
{
    // A right fingerprint under a wrong map id, used alone and behind a valid entry.
    const auto other = "print=" + std::string(addressFingerprint);
    constexpr char wrongMap[] = "Invalid input parameters";
    const struct {
        const char* host;
        std::string fingerprints;
        const char* error;
        const char* keyType = nullptr;
    } refused[] = {
        {"192.0.2.30", "", "Missing property: Fingerprint"},
        {"192.0.2.30", other, wrongMap},
        {"192.0.2.30", given + '|' + other, wrongMap},
        {"192.0.2.30", given + '|' + given, "More than one \"fingerprint\" in the input request"},
        {"192.0.2.30", given, extraInput, "ssh-rsa"},
        {"192.0.2.30", "fingerprint=SHA256:short", "Invalid property: Fingerprint"},
        {"192.0.2.30", "fingerprint=-all", "Invalid property: Fingerprint"},
        {nullptr, given, "Missing key property: Remote host name"},
        {"", given, "Missing key property: Remote host name"},
        {"192.0.2.30,storage.example", given, unknownName},
        {"300.0.2.30", given, unknownName},
        {"-all", given, invalidName},
    };
    for (const auto& [host, fingerprints, error, keyType] : refused)
        EXPECT_EQ(add(host, fingerprints, keyType), error);
    // Every request in the table must be refused without running a command.
    EXPECT_EQ(runs(), Texts{});
    // This fingerprint is valid but belongs to storage.example, so only the comparison with the
    // server's key can refuse it.
    EXPECT_EQ(add("192.0.2.30", "fingerprint=" + std::string(nameFingerprint)),
              "Host 192.0.2.30 has another fingerprint.");
    EXPECT_EQ(add("192.0.2.31", given), "Host 192.0.2.31 cannot be reached.");
    EXPECT_EQ(listed(), Texts{});
}

// The host's text is handed to a command, so reading and removing must both judge it the same way
// beforehand. Accepted text is passed on unchanged.
TEST_F(KnownHostsTest, ReadingAndRemovingAcceptOnlyHosts)
{
    const std::string label(63, 'a');
    // Four labels of 63, three commas and ",a" make 257 characters, which is too long. The case
    // that starts two characters later has 255 and is accepted, so the limit is tested from both
    // sides.
    const std::string tooLong = label + ',' + label + ',' + label + ',' + label + ",a";
    const struct {
        const char* hosts;
        const char* error; // empty: the text is accepted and passed to the command
    } cases[] = {
        {"[192.0.2.30]:2222", ""},
        {"storage.example,[2001:db8::1]", ""},
        {tooLong.c_str() + 2, ""},
        {tooLong.c_str(), invalidName},
        {"-all", invalidName},
        {"-all[192.0.2.30]", invalidName},
        {"storage.example,-all", invalidName},
        {"x[192.0.2.30]y", unknownName},
        {"[192.0.2.30]y", unknownName},
        {"[192.0.2.30]:", unknownName},
        {"[192.0.2.30", unknownName},
        {"storage.example,300.0.2.30", unknownName},
        {"192.0.2.30 -all", unknownName},
        {"192.0.2.30\n", unknownName},
    };
    for (const auto& [hosts, error] : cases) {
        const bool isAccepted = !*error;
        const auto reading = read(hosts)["error"];
        // No host is known here, so an accepted text shows itself by the command's answer that it
        // does not exist. A refused one must give exactly the expected error.
        EXPECT_TRUE(isAccepted ? reading.ends_with("does not exist.") : reading == error) << hosts << ": " << reading;
        // Exactly one command for accepted text, and none for refused text. The call also moves
        // the mark forward, so the check after the removal sees only the removal's command.
        EXPECT_EQ(runs(), isAccepted ? Texts{std::string("sshutil showknownhost ") + hosts} : Texts{}) << hosts;
        const auto removal = remove(hosts);
        EXPECT_TRUE(isAccepted ? removal.ends_with("does not exist.") : removal == error) << hosts << ": " << removal;
        EXPECT_EQ(runs(), isAccepted ? Texts{std::string("sshutil delknownhost ") + hosts} : Texts{}) << hosts;
    }
    // The error must carry a code and an area for programs, besides its text.
    read("300.0.2.30");
    EXPECT_EQ(last->operationError->platform.rc, MOX_INVALID_PARAMETER);
    EXPECT_EQ(last->operationError->platform.area, MOX_AREA_SECURITY);
    EXPECT_EQ(read(nullptr)["error"], "Missing key property: Remote hostname");

    EXPECT_EQ(ObjectTest::remove(knownHost, {{"remoteHostName", "192.0.2.30"}, {"hostKey", "AAAA"}}), extraInput);
    // In a plain session even a valid host is not looked up: the read fails and no command runs.
    session.flags = 0;
    EXPECT_EQ(read("192.0.2.30")["error"], "0x10000");
    EXPECT_EQ(runs(), Texts{});
}

// Replaces the command by small scripts to fix how output and exit code are judged together.
TEST_F(KnownHostsTest, WhatTheCommandSaysDecides)
{
    // A removal succeeds only if each line that isn't blank reports success and the exit code is
    // 0. "b is locked." wins wherever it stands, and "undeleted successfully" must not pass
    // because it contains "deleted successfully".
    const struct {
        const char* script;
        const char* removal;
    } removals[] = {
        {"echo 'Known host deleted successfully.'", ""},
        {"echo 'a deleted successfully.'; echo 'b is locked.'", "b is locked."},
        {"echo 'b is locked.'; echo; echo 'a deleted successfully.'", "b is locked."},
        {"echo 'Known host undeleted successfully.'", "Known host undeleted successfully."},
        {"echo 'Known host deleted successfully.'; exit 1", "internal command failure"},
        {"exit 1", "internal command failure"},
        {"kill -KILL $$", "internal command failure"},
    };
    for (const auto& [script, error] : removals) {
        tarix::installCommand(tool, script);
        EXPECT_EQ(remove("storage"), error) << script;
    }

    // A complete entry as the command prints it: host, key type, key and five fingerprints. It
    // ends in "; " so that further commands can be appended.
    constexpr char entry[] = "echo 'storage ssh-rsa AAAA 1 2 3 4 5'; ";
    // Each script is read both as a single object and as a list. An entry that was printed before
    // a refusal or before the command was killed must not be shown. The list reports an empty
    // store with code 0, while reading one host treats it as an error.
    const struct {
        std::string script;
        const char* error;
        Texts list;
    } readings[] = {
        {entry, "", {"storage ssh-rsa"}},
        {"echo 'The store is locked.'; exit 1", "0xffffffff The store is locked.", {"0xffffffff The store is locked."}},
        {"exit 1", "0xffffffff internal command failure", {"0xffffffff internal command failure"}},
        {"echo 'Known host(s) does not exist.'; exit 1",
         "0xffffffff Known host(s) does not exist.",
         {"0 Known Host(s) does not exist."}},
        {std::string(entry) + "echo 'Permission denied.'",
         "0xffffffff Permission denied.",
         {"0xffffffff Permission denied."}},
        {std::string(entry) + "kill -KILL $$", "0x50000", {"0x50000"}},
    };
    for (const auto& [script, error, list] : readings) {
        tarix::installCommand(tool, script);
        EXPECT_EQ(read("storage")["error"], error) << script;
        EXPECT_EQ(listed(), list) << script;
    }
    // Exit code 0 doesn't turn a message into an entry.
    tarix::installCommand(tool, "echo 'The store is locked.'");
    EXPECT_EQ(read("storage")["error"], "0xffffffff The store is locked.");
}

// The script stores its environment in a file. The name set with gset_eff_name must arrive there;
// if no file was written, the empty text makes the check fail.
TEST_F(KnownHostsTest, TheCommandKnowsItsCaller)
{
    tarix::installCommand(tool, "env >\"$MOX_ROOT/environment\"");
    gset_eff_name("auditor");
    remove("storage");
    EXPECT_HOLDS(readFile("/environment").value_or(""), "GEPS_EFF_NAME=auditor\n");
}

TEST_F(KnownHostsTest, RestDocumentsAddAndShowAHost)
{
    const std::string name = "'remote-host-name': '192.0.2.30'";
    // The fingerprints are nested here, as an array under the map's id, where the other tests
    // write "fingerprint=...".
    EXPECT_LACKS(json(knownHost, "CreateInstance",
                      name + format(", 'fingerprint-list': {'fingerprint': ['%s']}", addressFingerprint)),
                 "error");
    const auto shown = json(knownHost, "GetInstance", name);
    for (const char* part : {"'key-type':'ssh-ed25519'", addressFingerprint, "'SHA512:"})
        EXPECT_HOLDS(shown, part);
}

// Four creates start at the same time, but their commands must run one after another.
TEST_F(KnownHostsTest, ChangesWaitForTheirTurn)
{
    // mkdir fails if the directory exists, so a second command that starts during the pause finds
    // it, prints "disturbed" and exits with 1. That create then returns an error and the test
    // notices the overlap.
    tarix::installCommand(tool, R"(mkdir "$MOX_ROOT/tmp/busy" || { echo disturbed; exit 1; }
                                   sleep 0.05; rmdir "$MOX_ROOT/tmp/busy"; echo 'added successfully.')");
    const Values values{{"remoteHostName", "192.0.2.30"}, {"fingerPrintList", given}};
    std::vector<std::future<std::string>> changes;
    for (int i = 0; i < 4; ++i) {
        // launch::async gives each create its own thread; deferred calls would run in turn at
        // get() and prove nothing. Every thread owns copies of the session and its own instance,
        // and the lambda is mutable because the call may change them.
        changes.push_back(
            std::async(std::launch::async, [this, own = session, instance = make(knownHost, values)]() mutable {
                const auto result = MOX_CreateInstance(&own, wwn, instance.get());
                // Error text from the result and from the instance is joined, so an empty string
                // means that neither reports a failure.
                return result.text + errorsOf(*instance);
            }));
    }
    for (auto& change : changes)
        EXPECT_EQ(change.get(), "");
}

} // namespace
} // namespace mox::test
