// FC-SP: settings, policies and secrets.
#include <mox/classes/identity_fcsp.h>
#include <mox/identity.h>

#include "tarix/standin/identity/link_authentication.h"
#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {
namespace {

tarix::LinkAuthentication& state()
{
    return tarix::currentSwitch()->part<tarix::LinkAuthentication>();
}

class LinkAuthenticationTest : public AccessTest {
protected:
    const Value self{"SystemName", wwnText(wwn)};
};

TEST_F(LinkAuthenticationTest, BothModelsChangeTheSameSettings)
{
    const Object wanted{{"AuthType", "dh-chap"},
                        {"AuthHashType", "sha1-md5"},
                        {"DHGroup", "dh-group-2048"},
                        {"SwitchAuthPolicy", "active"},
                        {"DeviceAuthPolicy", "passive"}};
    ASSERT_EQ(change("AuthUtil", Values(wanted.begin(), wanted.end())), "");
    EXPECT_EQ(read("AuthUtil"), wanted);
    EXPECT_EQ(list("AUTHPolicy")[0], (Object{self,
                                             {"AuthType", "dhchap"},
                                             {"HashType", "sha1,md5"},
                                             {"GroupType", "4"},
                                             {"SwitchAuthPolicy", "ACTIVE"},
                                             {"DeviceAuthPolicy", "PASSIVE"},
                                             {"AuthInit", ""}}));
    ASSERT_EQ(change("AUTHPolicy", {self,
                                    {"AuthType", "ALL; reboot"},
                                    {"HashType", "SHA256x"},
                                    {"GroupType", "*"},
                                    {"SwitchAuthPolicy", "offline"}}),
              "");
    EXPECT_EQ(list("AuthUtil")[0], (Object{{"AuthType", "all"},
                                           {"AuthHashType", "sha256"},
                                           {"DHGroup", "dh-group-all"},
                                           {"SwitchAuthPolicy", "off"},
                                           {"DeviceAuthPolicy", "passive"}}));
    EXPECT_REFUSALS(
        change, "AUTHPolicy", {{{"SystemName", "other"}, {"GroupType", "1"}}, "SystemName: WWN is invalid"},
        {{self, {"DeviceAuthPolicy", "active"}, {"GroupType", "1"}}, "Invalid value for device auth policy"},
        {{self, {"GroupType", "3x"}}, "GroupType: Invalid dhGroup"},
        {{self, {"AuthInit", "all=allE"}}, "Authentication can't be initiated since the policyis OFF"});
}

TEST_F(LinkAuthenticationTest, ListsThatAreWrittenBackStayWhole)
{
    const Values lists{self, {"AuthType", "FCAP,dhchap"}, {"HashType", "sha256,sha1,md5"}};
    ASSERT_EQ(change("AUTHPolicy", lists), "");
    EXPECT_EQ(state().types, "fcap,dhchap");
    EXPECT_EQ(state().hashes, "sha256,sha1,md5");
    EXPECT_REFUSALS(change, "AUTHPolicy", {{self, {"AuthType", "dhchap,other"}}, "Invalid authentication type"},
                    {{self, {"HashType", "sha256,sha256,sha256"}}, "Invalid hash type"},
                    {{self, {"HashType", ","}}, "Invalid hash type"});

    tarix::fail("secFipsModeGet", 1);
    EXPECT_EQ(change("AUTHPolicy", lists), "FIPS mode is enabled. sha256,sha1,md5 cannot be configured at this time");
}

TEST_F(LinkAuthenticationTest, ARefusalHoldsBackTheHashButNotTheGroup)
{
    EXPECT_EQ(change("AuthUtil", {{"AuthType", "DH-CHAP"}, {"AuthHashType", "sha1"}, {"DHGroup", "dh-group-null"}}),
              "AuthType: Invalid input parameters");
    EXPECT_EQ(read("AuthUtil")["AuthHashType"], "all");
    EXPECT_EQ(read("AuthUtil")["DHGroup"], "dh-group-null");

    ASSERT_EQ(change("AuthUtil", {{"DeviceAuthPolicy", "passive"}}), "");
    state().secrets.clear();
    tarix::fail("secFipsModeGet", 1, 3);
    EXPECT_REFUSALS(
        change, "AuthUtil",
        {{{"AuthHashType", "md5"}}, "AuthHashType: FIPS mode is enabled. Cannot be configured at this time"},
        {{{"DHGroup", "dh-group-all"}}, "DHGroup: FIPS mode is enabled. DH group cannot be configured at this time"},
        {{{"SwitchAuthPolicy", "on"}}, "SwitchAuthPolicy: DH-CHAP secret or FCAP certificate not configured"},
        {{{"AuthType", "fcap"}},
         "AuthType: Failed to set authentication protocol to fcap: device authentication policy is set to PASSIVE or "
         "ON"});
    EXPECT_EQ(change("AUTHPolicy", {self, {"HashType", "sha1"}}),
              "FIPS mode is enabled. sha1 is not recommeded in this mode (warning)");
    EXPECT_EQ(state().hashes, "sha1");
}

TEST_F(LinkAuthenticationTest, TheFileIsReadUpToTheRecordOfTheSwitch)
{
    const std::string file = "/etc/tarix/authutil.0.conf";
    writeFile(file, "port fcap md5 1\nSWITCH dhchap sha256,sha1 2\nport fcap md5 3\n");
    EXPECT_EQ(read("AuthUtil"), (Object{{"AuthType", "dh-chap"},
                                        {"AuthHashType", ""},
                                        {"DHGroup", "dh-group-1280"},
                                        {"SwitchAuthPolicy", "passive"},
                                        {"DeviceAuthPolicy", "off"}}));
    tarix::fail("authdlr", -1);
    EXPECT_EQ(read("AuthUtil")["error"], "Get switch policy failed.");
    writeFile(file, "");
    EXPECT_EQ(read("AuthUtil")["error"], "Authentication configuration file is empty.");
    removeFile(file);
    EXPECT_EQ(columns(list("AuthUtil"), "error"), Texts{"Failed to retrieve authentication configuration file."});
}

TEST_F(LinkAuthenticationTest, AuthenticationStartsOnTheNamedPorts)
{
    EXPECT_EQ(change("AUTHPolicy", {self, {"AuthInit", "all=allE"}}), "");
    EXPECT_EQ(std::ranges::count(state().startedPorts, 16), 1);
    EXPECT_EQ(std::ranges::count(state().startedPorts, 0), 0); // leads to a device
    EXPECT_EQ(change("AUTHPolicy", {self, {"AuthInit", "port=12|port=3"}}), "");
    EXPECT_EQ(change("AUTHPolicy", {self, {"AuthInit", "port=1|port=65537"}}), "Invalid port");
    EXPECT_EQ(change("AUTHPolicy", {self, {"AuthInit", "port=1x"}}), "Input Error");
    tarix::fail("ad_has_port_ctrl_by_area", -77);
    EXPECT_EQ(change("AUTHPolicy", {self, {"AuthInit", "port=4"}}), "AD Error for port");
    EXPECT_EQ(state().startedPorts, (std::vector{12, 3}));
}

TEST_F(LinkAuthenticationTest, SecretsAreKeptByPeerAndNeverShown)
{
    const Value peer{"PeerSecret", "their-secret"}, local{"LocalSecret", "our-secret"};
    const Value stranger{"SwitchWwn", wwnText(otherWwn)};
    EXPECT_REFUSALS(create, "SecAuthSecret",
                    {{self, {"DomainID", "2"}, peer, local}, "Secret key is already present for this switch"},
                    {{self, stranger, peer}, "switch or peer or local secret key is missing"},
                    {{self, stranger, peer, {"LocalSecret", std::string(80, 's')}}, "Invalid input parameters"});
    EXPECT_EQ(change("SecAuthSecret", {self, stranger, peer, local}), "Secret key does not exists");
    EXPECT_EQ(create("SecAuthSecret", {self, {"DomainID", "3"}, peer, local}), "");
    EXPECT_EQ(create("SecAuthSecret", {self, stranger, peer, local}), "");
    EXPECT_EQ(change("SecAuthSecret", {self, stranger, peer, {"LocalSecret", "a-new-secret\n"}}), "");
    EXPECT_EQ(state().secrets.at(*parseWwn(stranger.second)).local, "a-new-secret\n");
    EXPECT_EQ(columns(list("SecAuthSecret"), "DomainID"), (Texts{"-1", "2", "3"}));
    EXPECT_EQ(
        list("SecAuthSecret").front(),
        (Object{
            self, stranger, {"DomainID", "-1"}, {"SwitchName", "Unknown"}, {"PeerSecret", ""}, {"LocalSecret", ""}}));

    ASSERT_EQ(change("AuthUtil", {{"SwitchAuthPolicy", "on"}}), "");
    EXPECT_EQ(remove("SecAuthSecret", {self, stranger}),
              "Device/Switch authentication policy should be disabled before removing any secret key");
    ASSERT_EQ(change("AuthUtil", {{"SwitchAuthPolicy", "off"}}), "");
    tarix::fail("authGetPolicy", -77);
    EXPECT_EQ(remove("SecAuthSecret", {self, {"SwitchWwn", "*"}}), "authGetPolicy call failed");
    tarix::fail("authApiIsSecPresent", -77);
    EXPECT_EQ(create("SecAuthSecret", {self, {"DomainID", "3"}, peer, local}), "authApiIsSecPresent failed");
    EXPECT_EQ(state().secrets.size(), 3u);
    EXPECT_EQ(remove("SecAuthSecret", {self, {"SwitchWwn", "*"}}), "");
    EXPECT_TRUE(state().secrets.empty());
}

TEST_F(LinkAuthenticationTest, IpsecPoliciesAreNeitherKeptNorRefused)
{
    const auto& slots = ZORVANT_IPSECPOLICY_vtable;
    const auto policy = object(ZORVANT_AUTHUTIL_ID); // the class has no objects of its own
    MOX_InstanceList keys = nullptr;
    MOX_Instance* key = nullptr;
    for (const auto& result : {slots.get(&session, wwn, policy.get()), slots.create(&session, policy.get(), wwn),
                               slots.deleteInstance(&session, policy.get(), wwn),
                               slots.enumerateInstanceKeys(&session, &ZORVANT_IPSECPOLICY_ID, wwn, &keys),
                               mox_CreateIPSecPolicyKeys(&session, wwn, &key)})
        EXPECT_RESULT(result, MOX_SUCCESS, "");
    EXPECT_EQ(keys, nullptr);
    EXPECT_EQ(key, nullptr);
}

} // namespace
} // namespace mox::test
