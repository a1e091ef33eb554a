// Secrets of peers, counters of violations, and roles.
#include "platform/switch/wwn.h"
#include "platform/text/base64.h"
#include "tarix/standin/identity/link_authentication.h"
#include "tests/providers/security/policies/policy_test.h"

namespace mox::test {
namespace {

// Sends requests about authentication secrets, violation counters and roles, compares the returned
// text, which is empty on success, and then checks what the simulated switch has stored. The
// function here returns the authentication state of the first switch by reference, so tests read
// it and also change it, for example to erase a secret or set a policy between two requests. The
// state carries over from one step to the next, and several refusals are followed by a check that
// nothing, or just the intended part, has changed.
tarix::LinkAuthentication& links()
{
    return tarix::model().switches.at(0).part<tarix::LinkAuthentication>();
}

TEST_F(PolicyTest, SecretsAreSetListedAndRemovedButNeverShown)
{
    const auto send = [&](const std::vector<Values>& objects) { return call("securityAuthSecretOperation", objects); };
    // The length counts after decoding. A secret of 40 characters takes 56 in base64 and is still
    // accepted further down.
    const auto setting = [](const std::string& member, size_t length) {
        return Values{{"ACTION", "set"},
                      {"MEMBER", member},
                      {"PEER_SECRET", base64Encode(std::string(length, 'p'))},
                      {"LOCAL_SECRET", base64Encode("local-secret")}};
    };
    for (const size_t length : {11, 41})
        EXPECT_EQ(send({setting(stranger, length)}),
                  "Secret keys must be a minimum of 12 characters and maximum of 40 characters.");
    // The text has 28 characters, which would be within the limits, but it is not valid base64 and
    // is therefore not taken as it stands.
    EXPECT_EQ(send({setting(stranger, 12) + Values{{"PEER_SECRET", "typed as it is, not encoded!"}}}),
              "Secret keys must be a minimum of 12 characters and maximum of 40 characters.");
    // Takes a string_view so that a zero byte can be part of the ending. Read as a C string, the
    // first secret would stop after its 12 letters and be stored shorter than it was sent; it has
    // to be refused. A newline is kept as a part of the secret.
    const auto ending = [&](std::string_view end) {
        return Values{{"ACTION", "set"},
                      {"MEMBER", edge3},
                      {"PEER_SECRET", base64Encode("their-secret" + std::string(end))},
                      {"LOCAL_SECRET", base64Encode("local-secret")}};
    };
    EXPECT_EQ(send({ending({"\0more", 5})}), "Invalid input parameters");
    EXPECT_EQ(send({ending("\n")}), "");
    EXPECT_EQ(links().secrets.at(*parseWwn(edge3)).peer, "their-secret\n");
    // Removed directly from the model, so that edge3 does not appear in the list checked below.
    links().secrets.erase(*parseWwn(edge3));
    // The first object is refused because edge2 already has a secret, yet the second is still
    // carried out: its 40 characters are stored.
    EXPECT_EQ(send({setting(edge2, 12), setting(stranger, 40)}), "Secret key Already exists");
    EXPECT_EQ(textOf(*last->find("LOCAL_SECRET")), "") << "it would be in the reply";
    EXPECT_EQ(links().secrets.rbegin()->second.peer, std::string(40, 'p'));
    EXPECT_EQ(list("securityAuthSecretShow"),
              (std::vector<Object>{{{"SWITCH_WWN", edge2}, {"DOMAIN_ID", "2"}, {"SWITCH_NAME", "edge2"}},
                                   {{"DEVICE_WWN", stranger}}}));
    tarix::fail("authApiSecretGet", 1);
    EXPECT_EQ(list("securityAuthSecretShow"), (std::vector<Object>{{{"error", "authApiSecretGet call failed"}}}));

    const Values removeAll{{"ACTION", "remove"}, {"MEMBER", "*"}};
    links().switchPolicy = AUTH_ACTIVE;
    EXPECT_EQ(send({removeAll}),
              "Device/Switch authentication policy should be disabled before removing any secret key");
    links().switchPolicy = AUTH_PASSIVE;
    // A policy that cannot be read must not pass for one that permits the removal, so the secrets
    // have to be there afterwards.
    tarix::fail("authGetPolicy", -77);
    EXPECT_EQ(send({removeAll}), "authGetPolicy call failed");
    EXPECT_FALSE(links().secrets.empty());
    EXPECT_EQ(send({removeAll}), "");
    EXPECT_TRUE(links().secrets.empty());
}

TEST_F(PolicyTest, OnlyTheNamedPortsAuthenticateAgain)
{
    const auto start = [&](const Texts& ports) {
        return call("AuthConfig",
                    {{{"Action", "authentication-init"}, {"AuthenticationInitSlotPorts", entries("port", ports)}}});
    };
    // The last list begins with a good port and is refused as a whole. Slot 256 would turn into
    // slot 0 if it were cut to eight bits.
    for (const Texts& ports : std::vector<Texts>{{"256/5"}, {"x/5"}, {"5"}, {"0/5,6"}, {"0/5", "all-e-ports"}})
        EXPECT_EQ(start(ports), "Invalid input parameters") << ports[0];
    EXPECT_TRUE(links().startedPorts.empty());
    EXPECT_EQ(start({"0/5", "0/7"}), "");
    EXPECT_EQ(links().startedPorts, (std::vector{5, 7}));
    EXPECT_EQ(start({"all-e-ports"}), "");
    // The earlier ports are still in the vector, so the check counts port 16 instead of comparing
    // the whole.
    EXPECT_EQ(std::ranges::count(links().startedPorts, 16), 1);
}

Values counter(const char* domain, const char* name)
{
    return {{"DomainId", domain}, {"StatisticsName", name}};
}

TEST_F(PolicyTest, ASwitchThatIsNotPrimaryHasOnlyItsOwnCounters)
{
    const auto reset = [&](const std::vector<Values>& objects) { return call("ResetSecurityStatistics", objects); };
    // The object for the own domain comes first, but the one for domain 2 makes the request fail
    // before anything is reset: illegalCmd is still 4.
    EXPECT_EQ(reset({counter("1", "all"), counter("2", "login")}), "object: Switch is not primary across the fabric");
    EXPECT_EQ(columns(list("securityStats"), "illegalCmd"), Texts{"4"});
    EXPECT_EQ(reset({counter("1", "All")}), "object: Error: An invalid 'statistics-names' value was specified.");
    EXPECT_EQ(reset({counter("1001", "all")}), "object: Error: An Invalid 'Domain ID' was specified.");
    EXPECT_EQ(read("securityStats", {{"domainId", "1001"}})["error"], "Error: An Invalid 'Domain ID' was specified.");
    EXPECT_EQ(read("securityStats", {{"domainId", "2"}})["error"],
              "Only Primary FCS can display statistics of one/more domains");
    EXPECT_EQ(reset({counter("1", "login"), counter("1", "http-policy")}), "");
    // The two named counters are cleared, and the others keep their values 1 and 4.
    EXPECT_EQ(policies().violations[0], (std::array{0, 0, 0, 1, 0, 0, 0, 4}));
}

TEST_F(ChassisPolicyTest, ThePrimaryServerHasTheCountersOfEveryDomain)
{
    // Domain 2 is found under its number, whereas the counters of the own switch, domain 1, are
    // under 0.
    policies().violations[2].fill(5);
    EXPECT_EQ(columns(list("securityStats"), "login"), (Texts{"7", "5"}));
    // Domain 9 cannot be reached, but domain 2 is reset all the same, as the 0 in the next check
    // shows. The own count of 7 stays.
    EXPECT_EQ(call("ResetSecurityStatistics", {counter("2", "all"), counter("9", "all")}),
              "object: Domain Unreachable");
    EXPECT_EQ(columns(list("securityStats"), "login"), (Texts{"7", "0"}));
}

TEST_F(PolicyTest, RolesAreDefinedChangedAndCloned)
{
    // These are 16 letters, the longest name allowed, so one more character is refused below. The
    // role is created with capitals and found in lower case.
    const std::string name = "auditorsofzoning";
    EXPECT_EQ(create("Role", {{"RoleName", "AuditorsOfZoning"}, {"RBAC_List", "Zoning=OM|Security=O"}}), "");
    EXPECT_REFUSALS(
        change, "Role",
        {{{"RoleName", name + "2"}, {"Description", "x"}}, "Role name should be 4-16 characters in length"},
        {{{"RoleName", name}, {"Description", std::string(64, 'x')}}, "Role Description cannot exceed 63 characters."},
        {{{"RoleName", name}, {"Description", "a\nb"}}, "The description has an invalid character"},
        {{{"RoleName", name}, {"RBAC_List", "NoCheck=N"}}, "Default RBAC class NoCheck cannot be removed."},
        {{{"RoleName", name}, {"RBAC_List", joinList(Texts(256, "zoning=O"), "|")}},
         "RBAC class list cannot exceed 256 class names."},
        {{{"RoleName", name}, {"RBAC_List", "Zoning=OFF"}}, "The permission is not valid"});
    // The role also has Security=O here, so the list names just a part of it and the removal is
    // refused. The same request succeeds at the end, after Security has been taken away.
    EXPECT_REFUSALS(remove, "Role", {{{"RoleName", name}, {"RBAC_List", "Zoning=OM"}}, extra});
    EXPECT_REFUSALS(create, "Role",
                    {{{"RoleName", "other"}, {"RBAC_List", "Zoning=N"}}, "The permission is not valid"});
    EXPECT_EQ(change("Role", {{"RoleName", name}, {"Description", "Zones"}}), "");
    // N takes a class away from an existing role, though it is refused on creation. The empty
    // description is ignored next to another change; alone it is an error.
    EXPECT_EQ(change("Role", {{"RoleName", name}, {"Description", ""}, {"RBAC_List", "Security=N"}}), "");
    EXPECT_EQ(read("Role", {{"RoleName", name}}),
              (Object{{"RoleName", name},
                      {"IsDefault", "0"},
                      {"Description", "Zones"},
                      {"IsAdminRole", "No"},
                      {"RBAC_List", "Nocheck=OM|LocalUserEnvironment=OM|Zoning=OM"}}));
    EXPECT_HOLDS(read("RBAC", {{"Class", "Zoning"}})["acl"], "aclmap=" + name + ",V,M");
    EXPECT_HOLDS(read("RBAC", {{"Class", "Security"}})["acl"], "aclmap=" + name + ",N");
    const size_t classCount = list("RBAC").size();
    // The class whose query fails keeps its row and carries the error there, so the number of rows
    // stays the same.
    tarix::fail("rbac_perms_class_query", -1);
    auto classes = list("RBAC");
    EXPECT_EQ(classes.size(), classCount);
    EXPECT_EQ(classes.at(0)["error"], "object: failed to get permission for a class");

    const auto clone = [&](const std::vector<Values>& objects) {
        return call("securityrbacRoleConfigOperation", objects);
    };
    const Values deputy{{"DestinationRoleName", "Deputy"}, {"SourceRoleName", "admin"}};
    // One clone is allowed in a request, even if both objects are the same.
    EXPECT_HOLDS(clone({deputy, deputy}), "Invalid number of input list");
    EXPECT_EQ(clone({deputy}), "");
    EXPECT_EQ(clone({deputy}), "The role already exists");
    EXPECT_EQ(read("Role", {{"RoleName", "deputy"}})["IsAdminRole"], "Yes");
    EXPECT_EQ(change("Role", {{"RoleName", name}, {"Description", ""}}), "Role Description cannot be removed.");
    EXPECT_EQ(remove("Role", {{"RoleName", name}, {"RBAC_List", "Zoning=OM"}}), "");
    EXPECT_EQ(remove("Role", {{"RoleName", "DEPUTY"}}), "");
    EXPECT_EQ(read("RoleConfig", {{"RoleName", "deputy"}}).count("error"), 1u);
}

} // namespace
} // namespace mox::test
