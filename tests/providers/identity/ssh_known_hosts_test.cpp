// The keys by which the SSH client of the switch recognises servers.
#include <future>

#include "tests/fixture.h"

#include "platform/system/files.h"
#include "tarix/geps.h"
#include <mox/classes/identity_ssh.h>

using namespace mox;
using namespace mox::test;

namespace {

const auto& hostId = ZORVANT_SSHUTIL_KNOWNHOST_REMOTEHOSTNAME_ID;
const auto& keyTypeId = ZORVANT_SSHUTIL_KNOWNHOST_KEYTYPE_ID;
const auto& keyId = ZORVANT_SSHUTIL_KNOWNHOST_HOSTKEY_ID;
const auto& fingerprintsId = ZORVANT_SSHUTIL_KNOWNHOST_FINGERPRINTLIST_ID;

constexpr char tool[] = "/tarix/cliexec/sshutil";
constexpr char addressFingerprint[] = "SHA256:tgWhiaJ7VRxapZgKm3diaK6BMgoOiT2dLgquspU1hIQ"; // of 192.0.2.30
constexpr char nameFingerprint[] = "MD5:66:ea:60:e8:bb:3b:08:2f:b0:82:60:c8:30:c8:83:50";   // of storage.example
constexpr char extraInput[] = "Invalid or extra parameters in input request";
constexpr char unknownName[] = "Name or service not known";
constexpr char invalidName[] = "Invalid hostname";

using Texts = std::vector<std::string>;

class KnownHostsTest : public SwitchTest {
protected:
    KnownHostsTest() { session.flags = MOX_SESSION_REST; }

    InstancePtr host(const char* name)
    {
        auto instance = object(ZORVANT_SSHUTIL_KNOWNHOST_ID);
        if (name)
            set(&session, *instance, hostId, name);
        return instance;
    }

    std::string add(const char* name, const std::vector<MapEntry>& fingerprints, const char* keyType = nullptr)
    {
        const auto instance = host(name);
        setMaps(property(&session, *instance, fingerprintsId), fingerprints);
        if (keyType)
            set(&session, *instance, keyTypeId, keyType);
        EXPECT_RESULT(MOX_CreateInstance(&session, wwn, instance.get()), MOX_SUCCESS, "");
        return errorOf(*instance, MOX_OP_CREATE);
    }
    std::string add(const char* name, const char* fingerprint) { return add(name, {{"fingerprint", fingerprint}}); }

    std::string remove(const char* name)
    {
        const auto instance = host(name);
        EXPECT_RESULT(MOX_DeleteInstance(&session, instance.get(), wwn), MOX_SUCCESS, "");
        return errorOf(*instance, MOX_OP_DELETE);
    }

    InstancePtr read(const char* name)
    {
        auto instance = host(name);
        MOX_AddAllProperties(&session, instance.get());
        readResult = MOX_GetInstance(&session, wwn, instance.get());
        return instance;
    }

    Texts listed()
    {
        MOX_InstanceList list = nullptr;
        readResult = MOX_EnumerateInstances(&session, &ZORVANT_SSHUTIL_KNOWNHOST_ID, wwn, &list);
        Texts names;
        for (auto** each = list; each && *each; ++each)
            if (const auto name = findText(**each, hostId))
                names.push_back(std::string(*name) + ' ' + std::string(findText(**each, keyTypeId).value_or("")));
        freeList(list);
        return names;
    }

    static std::string errorOf(const MOX_Instance& instance, int32_t opcode)
    {
        const auto& error = instance.operationError;
        EXPECT_TRUE(!holdsError(error) || instance.operationErrorOpcode == opcode);
        return textOfError(error);
    }

    // The commands that have run since the last call, with their arguments.
    Texts runs()
    {
        const auto all = tarix::journal(tarix::Event::Run);
        const Texts news(all.begin() + seen, all.end());
        seen = all.size();
        return news;
    }

    MOX_Result readResult{};

private:
    size_t seen = 0;
};

TEST_F(KnownHostsTest, AnAddedHostIsKnownUntilItIsRemoved)
{
    EXPECT_EQ(listed(), Texts{});
    EXPECT_RESULT(readResult, MOX_SUCCESS, "");
    EXPECT_EQ(add("192.0.2.30", addressFingerprint), "");
    EXPECT_EQ(add("storage.example", nameFingerprint), "");
    const Texts both{"192.0.2.30 ssh-ed25519", "storage.example ecdsa-sha2-nistp256"};
    EXPECT_EQ(listed(), both);

    const auto found = read("[192.0.2.30]");
    EXPECT_RESULT(readResult, MOX_SUCCESS, "");
    EXPECT_EQ(findText(*found, hostId), "192.0.2.30");
    EXPECT_EQ(findText(*found, keyId), "AAAAC3NzaC1lZDI1NTE5AAAAIB6Ik1bxM8E0YraPl5zMTvdoucgrs6vKPMVkTjvRkCvO");
    const auto fingerprints = mapsOf(*find(*found, fingerprintsId));
    ASSERT_EQ(fingerprints.size(), 5u);
    EXPECT_STREQ(fingerprints[2].value, addressFingerprint);
    for (const auto& fingerprint : fingerprints) {
        EXPECT_STREQ(fingerprint.mapId, "fingerprint");
        EXPECT_EQ(fingerprint.type, mox_ptype_string);
    }

    EXPECT_EQ(remove("192.0.2.30"), "");
    EXPECT_EQ(listed(), Texts{both[1]});
    EXPECT_EQ(remove("192.0.2.30"), "Known host 192.0.2.30 does not exist.");
    read("192.0.2.30");
    EXPECT_RESULT(readResult, -1, "Known host 192.0.2.30 does not exist.");

    EXPECT_EQ(add("192.0.2.30", addressFingerprint), "");
    EXPECT_EQ(remove("all"), "");
    EXPECT_EQ(listed(), Texts{});
}

TEST_F(KnownHostsTest, OnlyTheFingerprintOfTheServerMakesItKnown)
{
    const MapEntry given{"fingerprint", addressFingerprint}, other{"print", addressFingerprint};
    constexpr char wrongMap[] = "Invalid input parameters";
    const struct {
        const char* host;
        std::vector<MapEntry> fingerprints;
        const char* error;
        const char* keyType = nullptr;
    } refused[] = {
        {"192.0.2.30", {}, "Missing property: Fingerprint"},
        {"192.0.2.30", {other}, wrongMap},
        {"192.0.2.30", {given, other}, wrongMap},
        {"192.0.2.30", {given, given}, "More than one \"fingerprint\" in the input request"},
        {"192.0.2.30", {given}, extraInput, "ssh-rsa"},
        {"192.0.2.30", {{"fingerprint", "SHA256:short"}}, "Invalid property: Fingerprint"},
        {"192.0.2.30", {{"fingerprint", "-all"}}, "Invalid property: Fingerprint"},
        {nullptr, {given}, "Missing key property: Remote host name"},
        {"", {given}, "Missing key property: Remote host name"},
        {"192.0.2.30,storage.example", {given}, unknownName},
        {"300.0.2.30", {given}, unknownName},
        {"-all", {given}, invalidName},
    };
    for (const auto& [host, fingerprints, error, keyType] : refused)
        EXPECT_EQ(add(host, fingerprints, keyType), error);
    EXPECT_EQ(runs(), Texts{});
    EXPECT_EQ(add("192.0.2.30", nameFingerprint), "Host 192.0.2.30 has another fingerprint.");
    EXPECT_EQ(add("192.0.2.31", addressFingerprint), "Host 192.0.2.31 cannot be reached.");
    EXPECT_EQ(listed(), Texts{});
}

TEST_F(KnownHostsTest, ReadingAndRemovingAcceptOnlyHosts)
{
    const std::string label(63, 'a');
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
        const auto found = read(hosts);
        EXPECT_EQ(errorOf(*found, MOX_OP_GET), error) << hosts;
        EXPECT_EQ(runs(), isAccepted ? Texts{std::string("sshutil showknownhost ") + hosts} : Texts{}) << hosts;
        const auto removal = remove(hosts);
        EXPECT_TRUE(isAccepted ? removal.ends_with("does not exist.") : removal == error) << hosts << ": " << removal;
        EXPECT_EQ(runs(), isAccepted ? Texts{std::string("sshutil delknownhost ") + hosts} : Texts{}) << hosts;
    }
    const auto refused = read("300.0.2.30");
    EXPECT_EQ(refused->operationError->platform.rc, MOX_INVALID_PARAMETER);
    EXPECT_EQ(refused->operationError->platform.area, MOX_AREA_SECURITY);
    EXPECT_EQ(errorOf(*read(nullptr), MOX_OP_GET), "Missing key property: Remote hostname");

    const auto withKey = host("192.0.2.30");
    set(&session, *withKey, keyId, "AAAA");
    EXPECT_RESULT(MOX_DeleteInstance(&session, withKey.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(errorOf(*withKey, MOX_OP_DELETE), extraInput);
    session.flags = 0;
    read("192.0.2.30");
    EXPECT_RESULT(readResult, MOX_INVALID_OPCODE, "");
    EXPECT_EQ(runs(), Texts{});
}

TEST_F(KnownHostsTest, WhatTheCommandSaysDecides)
{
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

    constexpr char entry[] = "echo 'storage ssh-rsa AAAA 1 2 3 4 5'; ";
    const struct {
        std::string script;
        int32_t code;
        const char* text;
        Texts list;
        const char* listText;
    } readings[] = {
        {entry, MOX_SUCCESS, "", {"storage ssh-rsa"}, ""},
        {"echo 'The store is locked.'; exit 1", -1, "The store is locked.", {}, "The store is locked."},
        {"exit 1", -1, "internal command failure", {}, "internal command failure"},
        {"echo 'Known host(s) does not exist.'; exit 1",
         -1,
         "Known host(s) does not exist.",
         {},
         "Known Host(s) does not exist."},
        {std::string(entry) + "echo 'Permission denied.'", -1, "Permission denied.", {}, "Permission denied."},
        {std::string(entry) + "kill -KILL $$", 0x50000, "", {}, ""},
    };
    for (const auto& [script, code, text, list, listText] : readings) {
        SCOPED_TRACE(script);
        tarix::installCommand(tool, script);
        read("storage");
        EXPECT_RESULT(readResult, code, text);
        EXPECT_EQ(listed(), list);
        EXPECT_STREQ(readResult.text, listText);
    }
    tarix::installCommand(tool, "echo 'The store is locked.'");
    read("storage");
    EXPECT_RESULT(readResult, -1, "The store is locked.");
}

TEST_F(KnownHostsTest, TheCommandKnowsItsCaller)
{
    tarix::installCommand(tool, "env >\"$MOX_ROOT/environment\"");
    gset_eff_name("auditor");
    remove("storage");
    EXPECT_NE(readFile("/environment").value_or("").find("GEPS_EFF_NAME=auditor\n"), std::string::npos);
}

TEST_F(KnownHostsTest, RestDocumentsAddAndShowAHost)
{
    const auto with = [&](const char* opcode, const std::string& more) {
        return send(format(R"({"request": {"restFormat": 2, "opcode": "%s", "restOperation": 16,
            "classname": "sshutil-known-host",
            "class": {"sshutil-known-host": {"remote-host-name": "192.0.2.30"%s}}}})",
                           opcode, more.c_str()));
    };
    const auto fingerprint = format(R"(, "fingerprint-list": {"fingerprint": ["%s"]})", addressFingerprint);
    const auto added = with("CreateInstance", fingerprint);
    EXPECT_EQ(added.find("error"), added.npos) << added;
    const auto shown = with("GetInstance", "");
    for (const char* part : {"\"key-type\": \"ssh-ed25519\"", addressFingerprint, "\"SHA512:"})
        EXPECT_NE(shown.find(part), shown.npos) << part << " in " << shown;
}

TEST_F(KnownHostsTest, ChangesWaitForTheirTurn)
{
    tarix::installCommand(tool, R"(mkdir "$MOX_ROOT/tmp/busy" || { echo disturbed; exit 1; }
                                   sleep 0.05; rmdir "$MOX_ROOT/tmp/busy"; echo 'added successfully.')");
    std::vector<std::future<std::string>> changes;
    for (int i = 0; i < 4; ++i) {
        changes.push_back(std::async(std::launch::async, [this, own = session]() mutable {
            const auto instance = newObject(&own, wwn, ZORVANT_SSHUTIL_KNOWNHOST_ID);
            set(&own, *instance, hostId, "192.0.2.30");
            setMaps(property(&own, *instance, fingerprintsId),
                    std::vector<MapEntry>{{"fingerprint", addressFingerprint}});
            MOX_CreateInstance(&own, wwn, instance.get());
            return textOfError(instance->operationError);
        }));
    }
    for (auto& change : changes)
        EXPECT_EQ(change.get(), "");
}

} // namespace
