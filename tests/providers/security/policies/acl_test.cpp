// Access control policies and their distribution, for REST and for other clients.
#include <dlfcn.h>

#include "tarix/standin/fabric/fabric.h"
#include "tests/providers/security/policies/policy_test.h"

// A variable of the host program, with a name that the library exports as well.
[[gnu::visibility("default")]] int32_t domain = 77;

namespace mox::test {
namespace {

// Adds the request helpers to a fixture given as Base, so the tests on a switch and those on a
// chassis share them. Base depends on the template parameter, so its members have to be called
// through this->; without it the compiler would not look for them there.
template <typename Base>
class Operations : public Base {
protected:
    std::string operate(const std::vector<Values>& objects) { return this->call("SecurityOperation", objects); }

    // A policy that is null and an empty list of members add no property at all, which is how the
    // cases below leave out an input. The values in more come last and can hold further
    // properties.
    static Values action(const char* name, const char* policy = nullptr, const Texts& members = {},
                         const Values& more = {})
    {
        Values values{{"Action", name}};
        if (policy)
            values.push_back({"PolicyName", policy});
        if (!members.empty())
            values.push_back({"Members", entries("member", members)});
        return values + more;
    }

    std::string distribute(const Texts& types, const Texts& names)
    {
        return this->call("Distribute",
                          {{{"PolicyTypes", entries("type", types)}, {"DestinationNames", entries("name", names)}}});
    }

    std::string holdFabricWide(const Texts& types)
    {
        return this->call("FabricWidePolicyDistribute", {{{"PolicyType", entries("type", types)}}});
    }

    // The destination is a whole property, because the filters go either to DestinationDomains or
    // to a VFID.
    std::string sendFilters(const Value& destination)
    {
        return this->call("ChassisDistribute", {{{"PolicyTypes", "type=ipfilter"}, destination}});
    }

    // Status 0 selects the defined policies and 1 the active ones.
    std::string membersOf(const char* name, const char* status)
    {
        return this->read("ACLPolicy", {{"Name", name}, {"Status", status}})["Members"];
    }
};

using AclTest = Operations<PolicyTest>;
using ChassisAclTest = Operations<ChassisPolicyTest>;

TEST_F(AclTest, APolicyIsCreatedFilledActivatedAndDistributed)
{
    EXPECT_EQ(operate({action("create", "SCC_POLICY")}), "");
    // The rows stand for members, so a policy that has just been created without any shows none.
    EXPECT_TRUE(list("securityDefinedSCC").empty());
    // A member may be a WWN or the name of a switch, which is turned into its WWN. The stranger is
    // not in the fabric and is listed with domain 0.
    EXPECT_EQ(operate({action("add", "SCC_POLICY", {own, "edge2"}), action("add", "SCC_POLICY", {stranger})}), "");
    EXPECT_EQ(columns(list("securityDefinedSCC"), "domainId"), (Texts{"1", "2", "0"}));
    EXPECT_TRUE(list("securityActiveSCC").empty());
    // This form of operation saves the defined policies at once, but they take effect with the
    // activation.
    EXPECT_EQ(policies().saved, policies().defined);

    EXPECT_EQ(operate({action("activate")}), "");
    EXPECT_EQ(list("securityActiveSCC").at(2),
              (Object{{"switchWWN", stranger}, {"domainId", "0"}, {"switchName", "Unknown"}}));
    EXPECT_EQ(membersOf("SCC_POLICY", "1"), "Switch=" + own + "|Switch=" + edge2 + "|Switch=" + stranger);
    // The two defined policies are listed first and the two active ones after them.
    EXPECT_EQ(columns(list("securityPolicy"), "policyActivated"), (Texts{"0", "0", "1", "1"}));
    // A WWN written with colons has 23 characters, eight pairs of digits and seven colons, and the
    // policy holds three of them.
    EXPECT_GT(std::stoi(read("securityPolicySize")["activeSize"]), 3 * 23);

    // One destination is a domain number and the other a switch name, which becomes domain 3 in
    // the answer.
    EXPECT_EQ(distribute({"scc"}, {"2", "edge3"}), "");
    EXPECT_EQ(columns(answers, "StatusMessage"), Texts{"Distribution operation succeeded for domain(s)[2 3]."});
    EXPECT_EQ(policies().receivers[3].policies, std::vector{policies().active.at(1)});
    EXPECT_HOLDS(tarix::journal(tarix::Event::Raised).back(), "distribute  SCC 2 2 3");
}

TEST_F(AclTest, DccMembersHavePortsAndAnEmptyPolicyHidesNoOther)
{
    // This policy has no members, and its name begins with the name that is created next. Neither
    // fact may confuse the search for the other.
    policies().defined = {{"DCC_POLICY_ab", {}}};
    const auto ports = [](const Texts& numbers, const char* devices) {
        return Values{{"SwitchPorts", entries("port", numbers)}, {"IncludeDevice", devices}};
    };
    // Both objects fill the same policy. The second includes devices, which adds a third row for
    // the device found at port 5.
    EXPECT_EQ(operate({action("create", "DCC_POLICY_a", {edge2}, ports({"1", "2"}, "0")),
                       action("create", "DCC_POLICY_a", {own}, ports({"5"}, "1"))}),
              "");
    const auto rows = list("securityDefinedDCC");
    ASSERT_EQ(rows.size(), 3u);
    EXPECT_EQ(rows[0], (Object{{"policyName", "DCC_POLICY_a"},
                               {"wwn", edge2},
                               {"memberType", "switch"},
                               {"domainId", "2"},
                               {"switchName", "edge2"},
                               {"ports", "port=1|port=2"}}));
    // The WWN of the device comes from the model, so it is taken from the row itself. What is
    // checked is that a device has no domain, switch name or ports.
    const auto device = rows[2].at("wwn");
    EXPECT_EQ(rows[2], (Object{{"policyName", "DCC_POLICY_a"}, {"wwn", device}, {"memberType", "device"}}));
    EXPECT_EQ(membersOf("DCC_POLICY_a", "0"),
              "Switch(ports)=" + edge2 + "(1,2)|Switch(port)=" + own + "(5)|Device=" + device);
    // The name given is a mere beginning shared by both policies, and the answer is the one that
    // was defined first, although it is empty.
    EXPECT_EQ(read("ACLPolicy", {{"Name", "DCC_"}, {"Status", "0"}})["Name"], "DCC_POLICY_ab");
    EXPECT_EQ(operate({action("delete", "DCC_POLICY_a", {edge2}, {{"SwitchPorts", "port=1|port=2"}})}), "");
    EXPECT_TRUE(list("securityDefinedDCC").empty()) << "a delete does not use members";

    // A failure has to appear as one row with an error. An empty list would look like a switch
    // without policies.
    policies().busy = true;
    for (const char* name : {"securityPolicy", "securityActiveSCC", "securityActiveDCC", "ACLPolicy"})
        EXPECT_EQ(columns(list(name), "error"), Texts{"Module busy. Failed to get ACL policy data. Please try again"});
    policies().busy = false;
    for (const char* name : {"securityPolicy", "securityActiveSCC", "securityActiveDCC", "ACLPolicy"}) {
        tarix::fail("secGetAllPolicyMembers", -77);
        EXPECT_EQ(columns(list(name), "error"), Texts{"Failed to get ACL policy data"});
    }
    tarix::fail("aclGetPolicySize", -77);
    EXPECT_EQ(columns(list("securityPolicySize"), "error"), Texts{"aclGetPolicySize call failed"});
}

TEST_F(AclTest, PortsThatAreNoNumbersAreNotShownAsOthers)
{
    // Just the plain 7 becomes a number in JSON. The star, the range and the slot with its port
    // stay texts, since reading 1-4 or 1/5 as a number would show port 1.
    policies().active = {{"DCC_POLICY_a", {own + "(*,1-4,1/5,7)"}}};
    EXPECT_HOLDS(json("securityActiveDCC", "EnumerateInstances"), "'port':['*','1-4','1/5',7]");
}

TEST_F(AclTest, BadOperationsAreRefusedWhole)
{
    const auto before = policies().defined;
    const Value plain{"IncludeDevice", "0"};
    // Members and ports are stored in one text with separators, so an input that contains a
    // semicolon or a closing bracket could turn into a second member. The objects of a request
    // must also agree in their action and policy name. In the last case the first member is good,
    // but the policy must not be created with it alone.
    const std::vector<std::pair<std::vector<Values>, std::string>> cases{
        {{action("add", "DCC_POLICY_hosts", {edge2 + ';' + edge3}, {plain})},
         "object: Error: Invalid input for the specified action"},
        {{action("add", "DCC_POLICY_hosts", {own}, {{"SwitchPorts", "port=1);" + edge3 + "(1"}, plain})},
         "object: Error: Invalid input for the specified action"},
        {{action("add", "DCC_POLICY_hosts", {edge2, edge3}, {plain})},
         "object: Error: Only one member is allowed per DCC policy object"},
        {{action("add", "DCC_POLICY_hosts", {edge2})}, "object: Error: Missing input 'include-device'"},
        {{action("delete", "DCC_POLICY_hosts", {}, {plain})}, "object: Error: Inappropriate input 'include-device'"},
        {{action("remove", "DCC_POLICY_hosts", {}, {{"SwitchPorts", "port=0"}, plain})},
         "object: Error: Invalid input for the specified action"},
        {{action("delete", "DCC_POLICY_hosts_of_the_first_site")},
         "object: Error: Invalid 'policy-name' input value was specified."},
        {{action("create", "SCC_POLICY", {own}), action("add", "SCC_POLICY")},
         "object: Error: Mismatching action as input"},
        {{action("create", "SCC_POLICY", {own}), action("create", "FCS_POLICY")},
         "object: Error: Mismatching policy-name as input"},
        {{action("create", "HTTP_POLICY")}, "object: Error: Invalid 'policy-name' input value was specified."},
        {{action("activate", "SCC_POLICY")}, "object: Error: Invalid input for the specified action"},
        {{action("fcs-move", "SCC_POLICY", {own}, {{"FCSPosition", "1"}})},
         "object: Error: Invalid input for the specified action"},
        {{action("Activate")}, "object: Error: Invalid 'action' input has been specified"},
        {{action("create", "SCC_POLICY", {own, "nobody"})}, "The member is not a WWN or a switch of the fabric"},
    };
    for (const auto& [objects, text] : cases)
        EXPECT_EQ(operate(objects), text) << ::testing::PrintToString(objects);
    // Defined and active policies were equal at the start, so one copy serves for both
    // comparisons.
    EXPECT_EQ(policies().defined, before);
    EXPECT_EQ(policies().active, before);
}

TEST_F(AclTest, TheOlderFormLeavesChangesPendingUntilTheyAreActivated)
{
    // Name and Status are the key of an object in this form, and the other properties follow them.
    const auto key = [](const char* name, const char* status, const Values& more) {
        return Values{{"Name", name}, {"Status", status}} + more;
    };
    const std::vector<Refused> refusals{
        {key("SCC_POLICY", "0", {}), "Missing MEMBERS property"},
        {key("SCC_POLICY", "1", {{"Members", "m=" + own}}),
         "Can only create defined policy for specified policy type (opcode 1)"},
        {key("SCC_POLICY", "0", {{"Members", "m=" + own + ';' + edge2}}), "Members: Invalid input parameters"},
        {key("SCC_POLICY", "0", {{"Members", "m=10:00:zz"}}), "Invalid wwn format 10:00:zz"},
        {key("SCC_POLICY", "0", {{"Members", ""}}), "Missing MEMBERS property"},
        {key("TELNET_POLICY", "0", {{"Members", "m=*"}}),
         "Lockdown operation is not allowed on non SCC and DCC policies"}};
    for (const auto& [values, text] : refusals)
        EXPECT_EQ(create("ACLPolicy", values), text);
    // The refused requests have left nothing that waits for activation.
    EXPECT_EQ(policies().defined, policies().saved);

    // The domain and name in brackets are the form in which members are shown. They are accepted
    // on input too, so that an object that was read can be written back.
    EXPECT_EQ(create("ACLPolicy", key("FCS_POLICY", "0", {{"Members", "m=" + stranger + "(-)(Unknown)"}})), "");
    const auto shown = read("ACLPolicy", key("FCS_POLICY", "0", {}));
    EXPECT_EQ(change("ACLPolicy", Values(shown.begin(), shown.end())), "") << "written back";
    // Without an action the member edge2 is not added, and a removal with an empty list takes
    // nothing away. Reading the policy again proves both.
    EXPECT_EQ(change("ACLPolicy", key("FCS_POLICY", "0", {{"Members", "m=" + edge2}})), "") << "no action";
    EXPECT_EQ(change("ACLPolicy", key("FCS_POLICY", "0", {{"Action", "remove"}, {"Members", ""}})), "");
    EXPECT_EQ(read("ACLPolicy", key("FCS_POLICY", "0", {})), shown);
    EXPECT_EQ(
        change("ACLPolicy", key("FCS_POLICY", "0", {{"Action", "append"}, {"Members", "m=" + edge2 + "(2)(edge2)"}})),
        "");
    // The name and the action may be in either case, but 1x is refused instead of being read as 1.
    EXPECT_EQ(change("ACLPolicy", key("fcs_policy", "0", {{"Action", "MOVE"}, {"Members", "Pos=3|Pos=1x"}})),
              "Members: Invalid Position");
    // Creating the policy with the stranger has also put the own switch into it, so the appended
    // edge2 is third. Moving it from 3 to 1 puts it first, and once the own switch is removed,
    // edge2 and then the stranger remain.
    EXPECT_EQ(change("ACLPolicy", key("fcs_policy", "0", {{"Action", "MOVE"}, {"Members", "Pos=3|Pos=1"}})), "");
    EXPECT_EQ(
        change("ACLPolicy", key("FCS_POLICY", "0", {{"Action", "remove"}, {"Members", "m=" + own + "(1)(core1)"}})),
        "");
    // The saved policies are still the one from the start. The changes made so far reach them with
    // the activation.
    EXPECT_EQ(policies().saved.size(), 1u);
    EXPECT_EQ(change("ACLConfig", {{"Action", "Activate"}}), "");
    auto active = read("ACLPolicy", key("FCS_POLICY", "1", {}));
    EXPECT_EQ(active["PrimaryFCS"], edge2);
    EXPECT_EQ(active["Members"],
              "Switch(DId)(SName)=" + edge2 + "(2)(edge2)|Switch(DId)(SName)=" + stranger + "(-)(Unknown)");

    // Another switch is the primary server now.
    EXPECT_EQ(operate({action("fcs-move", "FCS_POLICY", {stranger}, {{"FCSPosition", "1"}})}),
              "object: Error: Allowed only on FCS Primary");
    // A switch that is not the primary server can neither set the fabric-wide policies nor send
    // SCC, but it may still distribute the FCS policy.
    EXPECT_EQ(holdFabricWide({"strict-scc"}), "Can only execute this command on the Primary FCS switch.");
    EXPECT_EQ(distribute({"scc"}, {"2"}), "Only the primary FCS switch may distribute");
    EXPECT_EQ(distribute({"fcs"}, {"2"}), "");

    // The activation has closed the transaction, so there is nothing to abort.
    EXPECT_EQ(change("ACLConfig", {{"Action", "aborttransaction"}}), "No transaction is open");
    EXPECT_EQ(create("ACLPolicy", key("SCC_POLICY", "0", {{"Members", "m=" + edge2}})), "");
    tarix::fail("aclPolicyClear", -77);
    EXPECT_EQ(change("ACLConfig", {{"Action", "expunge"}}), "Error in PolicyClear");
    // The abort further down returns to the state at this call. The FCS policy removed after it
    // comes back, and the SCC policy created before it stays.
    acltransBegin();
    EXPECT_EQ(remove("ACLPolicy", key("FCS_POLICY", "0", {{"Members", "m=" + edge2}})), extra);
    EXPECT_EQ(list("securityDefinedFCS").size(), 2u);
    // Naming the complete list, just as it was shown, deletes the policy. The request before it
    // named one of two members and was refused.
    EXPECT_EQ(remove("ACLPolicy", key("FCS_POLICY", "0", {{"Members", active["Members"]}})), "");
    EXPECT_EQ(change("ACLConfig", {{"Action", "aborttransaction"}}), "");
    EXPECT_EQ(list("securityDefinedFCS").size(), 2u);
    EXPECT_EQ(list("securityDefinedSCC").size(), 1u) << "was pending before";
    EXPECT_EQ(change("ACLConfig", {{"Action", "expunge"}}), "");
    EXPECT_EQ(change("ACLConfig", {{"Action", "aply"}}), "Invalid input data");
    EXPECT_TRUE(list("securityPolicy").empty());
    // The failed clearing and the abort must not leave a transaction open behind them.
    EXPECT_EQ(transactions().acl.id, 0);
}

TEST_F(AclTest, APolicyIsDeletedWithTheObjectThatCreatedIt)
{
    policies().defined.clear();
    // Members can be given by star, WWN, name or domain number, and ports in round or square
    // brackets. What is stored can differ from that text, so a deletion has to resolve the members
    // in the same way before it compares them. The FCS policy also holds the own switch, which
    // creation added, and still goes when edge2 alone is named.
    const std::pair<const char*, std::string> cases[] = {{"SCC_POLICY", "m=*"},
                                                         {"SCC_POLICY", "m=" + own + "|m=edge2|m=3"},
                                                         {"FCS_POLICY", "m=" + edge2},
                                                         {"DCC_POLICY_a", "m=" + own + "[0,1,2,3,4,5]"},
                                                         {"DCC_POLICY_a", "m=edge2(1)|m=" + edge2 + "(2)"},
                                                         {"DCC_POLICY_a", "m=*"}};
    for (const auto& [name, members] : cases) {
        const Values created{{"Name", name}, {"Status", "0"}, {"Members", members}};
        EXPECT_EQ(create("ACLPolicy", created), "") << members;
        EXPECT_EQ(remove("ACLPolicy", created), "") << members;
        EXPECT_TRUE(policies().defined.empty());
    }
    policies().defined = {{"SCC_POLICY", {own, edge2, edge3}}, {"FCS_POLICY", {own, edge2, edge3}}};
    // The first two lists leave out members of the policy. The third names a stranger as well,
    // which does not make up for the members missing from it.
    for (const char* name : {"SCC_POLICY", "FCS_POLICY"})
        for (const auto& part : {"m=" + edge2, "m=" + own + "|m=3", "m=" + edge2 + "|m=" + stranger})
            EXPECT_EQ(remove("ACLPolicy", {{"Name", name}, {"Status", "0"}, {"Members", part}}), extra) << part;

    // Lists of ports that are a part of the policy's, and others that are not.
    const struct {
        // Each text is put behind the WWN of the own switch, so two texts are two entries for the
        // same switch.
        std::vector<std::string> stored;
        const char* listed;
        // True means that the list leaves out something that is stored, so the removal is refused;
        // otherwise the policy is deleted. For (1,2,3), the list (1-2) lacks port 3, while
        // (3,01,2) and [1-3] name the three ports whatever their order, zeros or brackets.
        bool isPart;
    } ports[] = {
        {{"(1,2,3)"}, "(1)", true},       {{"(1,2,3)"}, "[1,2]", true},   {{"(1,2,3)"}, "(1-2)", true},
        {{"(1/5,1/6)"}, "(1/5)", true},   {{"(1,2)", ""}, "(1,2)", true}, {{"(1)", "(2)"}, "", true},
        {{"(1,2,3)"}, "(3,01,2)", false}, {{"(1,2,3)"}, "[1-3]", false},  {{"(1,2,3)"}, "(*)", false},
        {{"(1,2,3)"}, "", false},         {{"(21)"}, "(1/5)", false},     {{"(1-3)"}, "(0-999999999)", false},
    };
    for (const auto& [stored, listed, isPart] : ports) {
        std::vector<std::string> members;
        for (const auto& each : stored)
            members.push_back(own + each);
        // Set anew for each case, since a removal that succeeds leaves no policy for the next.
        policies().defined = {{"DCC_POLICY_a", members}};
        const Values named{{"Name", "DCC_POLICY_a"}, {"Status", "0"}, {"Members", "m=" + own + listed}};
        EXPECT_EQ(remove("ACLPolicy", named), isPart ? extra : "") << listed;
    }
}

TEST_F(ChassisAclTest, TheOlderFormListsDefinedActiveAndFabricWidePolicies)
{
    const auto names = [&] { return columns(list("ACLPolicy"), "Name"); };
    // The defined policies come first, then the active ones, and the fabric-wide entry closes the
    // list. That last entry is the one that goes missing when configGet fails.
    Texts all{"DCC_POLICY_hosts", "SCC_POLICY", "FCS_POLICY",    "DCC_POLICY_hosts",
              "SCC_POLICY",       "FCS_POLICY", "FABWIDE_POLICY"};
    EXPECT_EQ(names(), all);
    all.pop_back();
    tarix::fail("configGet", -1);
    EXPECT_EQ(names(), all) << "only the one that cannot be read is missing";
}

TEST_F(ChassisAclTest, ThePrimaryServerMovesAnother)
{
    EXPECT_EQ(operate({action("fcs-move", "FCS_POLICY", {edge2}, {{"FCSPosition", "1"}})}), "");
    const auto rows = list("securityDefinedFCS");
    EXPECT_EQ(rows.at(0).at("switchWWN"), edge2);
    EXPECT_EQ(rows.at(1).at("FCSPosition"), "2");
    EXPECT_EQ(rows.at(1).at("isFCSPrimary"), "1") << "until the change is activated";
    // The first object is valid and would move the own switch to the front. It must not be carried
    // out, because the second lacks its position.
    EXPECT_EQ(operate({action("fcs-move", "FCS_POLICY", {own}, {{"FCSPosition", "1"}}),
                       action("fcs-move", "FCS_POLICY", {edge2})}),
              "object: Error: Missing input 'fcs-position'");
    EXPECT_EQ(columns(list("securityDefinedFCS"), "switchWWN"), (Texts{edge2, own})) << "all are checked first";
    // If the second move were left out, edge2 would stay at position 2.
    EXPECT_EQ(operate({action("fcs-move", "FCS_POLICY", {edge2}, {{"FCSPosition", "2"}}),
                       action("fcs-move", "FCS_POLICY", {edge2}, {{"FCSPosition", "1"}})}),
              "");
    EXPECT_EQ(columns(list("securityDefinedFCS"), "switchWWN"), (Texts{edge2, own})) << "every object counts";
    EXPECT_EQ(operate({action("add", "FCS_POLICY", {stranger}, {{"FCSPosition", "1"}})}), "");
    // When the role of the switch cannot be found out, the property is left out instead of showing
    // a guess.
    tarix::fail("secIsSwitchPrimary", -1);
    EXPECT_FALSE(list("securityDefinedFCS").at(0).contains("isFCSPrimary"));
}

TEST_F(AclTest, DistributionSettingsAreTheSameInEveryForm)
{
    // Reads the setting afresh on each call, so it also shows what the other classes have written.
    const auto stored = [&] { return read("PolicyDistributeConfig")["FabricWidePolicies"]; };
    EXPECT_EQ(holdFabricWide({"strict-scc", "tolerant-dcc"}), "");
    // The suffix S marks a strict policy, and a tolerant one has none.
    EXPECT_EQ(membersOf("FABWIDE_POLICY", "1"), "FabWide=SCC:S|FabWide=DCC");
    EXPECT_EQ(holdFabricWide({"clear", "strict-fcs"}), "\"clear\" cannot be combined with policies");
    EXPECT_EQ(call("FabricWidePolicyDistribute", {{{"PolicyType", "kind="}}}), "Invalid input parameters");
    EXPECT_TRUE(holdFabricWide(Texts(40, "strict-scc")).starts_with("The Valid Policies are"));
    EXPECT_EQ(
        change("ACLPolicy", {{"Name", "FABWIDE_POLICY"}, {"Status", "1"}, {"Action", "append"}, {"Members", "m=FCS"}}),
        "The only valid action for FabWide policies is \"replace\"");
    EXPECT_EQ(stored(), "policy=strict-scc|policy=tolerant-dcc");

    // The setting also holds SCC, so a removal that names DCC alone covers just a part and is
    // refused.
    EXPECT_EQ(remove("ACLPolicy", {{"Name", "FABWIDE_POLICY"}, {"Status", "1"}, {"Members", "m=DCC"}}), extra);
    tarix::fail("fddFabwideCfgCheck", -77);
    EXPECT_EQ(change("ACLConfig", {{"Action", "APPLY"}}), "Error in fddFabwideCfgCheck");
    // The forced failure is used up by one request, so it is armed again for the second class.
    // Neither request may send anything to domain 2.
    tarix::fail("fddFabwideCfgCheck", -77);
    EXPECT_EQ(change("IPFilterConfig", {{"Action", "distribute"}, {"PolicyName", "SCC"}}),
              "fddFabwideCfgCheck call failed");
    EXPECT_TRUE(policies().receivers[2].received.empty());
    EXPECT_EQ(change("ACLConfig", {{"Action", "APPLY"}}), "");
    EXPECT_EQ(policies().receivers[2].received, (std::set<int>{DIST_DCC, DIST_PASSWORDS}));

    for (const char* entry : {"FCS=yes", "PWD=true"})
        EXPECT_EQ(change("ACLReject", {{"Name", own}, {"Distribution", entry}}),
                  "Distribution: Invalid input parameters");
    EXPECT_EQ(read("PolicyDistributeConfig")["PasswordDistributePermission"], "accept");
    EXPECT_EQ(change("ACLReject", {{"Name", own}, {"Distribution", "SCC=yes|PWD=Yes"}}),
              "Distribution: Cannot reject SCC when consistency policy is set to tolerant or strict");
    // The request before was refused because of SCC, but its entry for the password has taken
    // effect. In this class Yes means that a distribution is rejected.
    EXPECT_EQ(columns(list("ACLReject"), "Distribution"), Texts{"SCC=No|DCC=No|PWD=Yes"});
    // Kept for comparison: a setting that could not be stored must not raise an event.
    const auto events = tarix::journal(tarix::Event::Raised);
    tarix::fail("configSet", -1);
    EXPECT_EQ(change("ACLReject", {{"Name", own}, {"Distribution", "PWD=no"}}), "Set Config Failed.");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), events);
    // Counts the commits, so that the next change can be seen to make exactly one more.
    const auto commits = tarix::journal(tarix::Event::Committed).size();
    tarix::fail("configSet", 1); // which also means that the value was stored
    EXPECT_EQ(change("ACLReject", {{"Name", own}, {"Distribution", "PWD=no"}}), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), commits + 1);
    // A result of 1 from configUpdate must not be reported as an error either.
    tarix::fail("configUpdate", 1);
    EXPECT_EQ(change("ACLReject", {{"Name", own}, {"Distribution", "PWD=no"}}), "");

    // This class takes its values in lower case, whereas IPFilterConfig below reads and writes
    // Accept and Reject with a capital.
    EXPECT_EQ(change("PolicyDistributeConfig", {{"SccDistributePermission", "Accept"}}), "Invalid input parameters");
    EXPECT_EQ(change("PolicyDistributeConfig",
                     {{"PasswordDistributePermission", "accept"}, {"IPFilterDistributePermission", "reject"}}),
              "");
    // An empty policy name stands for the IP filter, whose permission was set through the other
    // class just before.
    EXPECT_EQ(read("IPFilterConfig", {{"Action", "fddcfglocal"}, {"PolicyName", ""}})["ActionParam"],
              "permission=Reject");
    EXPECT_EQ(columns(list("ACLReject"), "Distribution"), Texts{"SCC=No|DCC=No|PWD=No"});
    // A switch that rejects the filters of others may not distribute its own either.
    EXPECT_EQ(change("IPFilterConfig", {{"Action", "distribute"}}), "IPFILTER policy not set to accept distribution");
    for (const std::string permission : {"Reject", "Accept"}) {
        const Value local{"Action", "fddcfglocal"}, fcs{"PolicyName", "FCS"};
        EXPECT_EQ(change("IPFilterConfig", {local, fcs, {"ActionParam", "permission=" + permission}}), "");
        EXPECT_EQ(read("IPFilterConfig", {local, fcs})["ActionParam"], "permission=" + permission);
    }
    // The empty policy comes second, so that it clears the setting made by SCC. The last check
    // sees the same result through PolicyDistributeConfig.
    for (const std::string policy : {"SCC", ""}) {
        const Value fabricWide{"Action", "fddcfgfabwide"};
        EXPECT_EQ(change("IPFilterConfig", {fabricWide, {"ActionParam", "fabwidepolicy=" + policy}}), "");
        EXPECT_EQ(read("IPFilterConfig", {fabricWide})["ActionParam"], "fabwidepolicy=" + policy);
    }
    EXPECT_EQ(stored(), "");
}

TEST_F(AclTest, NothingIsSentUnlessEveryDestinationIsGood)
{
    EXPECT_EQ(distribute({"scc"}, {"2;3"}), "Invalid input parameters");
    EXPECT_EQ(distribute({"SCC"}, {"2"}), "Invalid input parameters");
    // The one unreachable domain comes after 200 good entries, so sending while checking would
    // already have reached domain 2. The check further down finds that it has received nothing.
    Texts many(200, "2");
    many.push_back("31");
    EXPECT_EQ(distribute({"scc"}, many), "The destination cannot be reached");
    EXPECT_EQ(sendFilters({"DestinationDomains", entries("domain-id", many)}), "The destination cannot be reached");
    EXPECT_EQ(sendFilters({"VFID", "128"}), "fid option is available only in VF mode");
    // The returned text is left open here, as the details are in ActionError. Both bad
    // destinations are named there. Cut to eight bits, 258 would be 2, a domain that exists.
    EXPECT_NE(change("IPFilterConfig",
                     {{"Action", "distribute"}, {"ActionParam", "domainId=2|domainId=258|wwn=" + stranger}}),
              "");
    EXPECT_EQ(textOf(*last->find("ActionError")),
              "Domain (258) - Should be between 0 and 255;Switch(" + stranger + ")  - Unreachable");
    tarix::fail("fgetDomainLst", -3);
    EXPECT_EQ(change("IPFilterConfig", {{"Action", "distribute"}}), "Get domains in fabric failed");
    EXPECT_TRUE(policies().receivers[2].received.empty());

    // Domain numbers may also be hexadecimal.
    EXPECT_EQ(change("IPFilterConfig", {{"Action", "distribute"}, {"ActionParam", "domainId=0x2"}}), "");
    EXPECT_EQ(policies().receivers[2].filters.size(), 2u);
    // Domain 3 now supports no distribution. The request still succeeds, and the answer for that
    // chassis says 0 while nothing is sent to it.
    policies().receivers[3].capabilities = 0;
    EXPECT_EQ(sendFilters({"DestinationDomains", "domain-id=*"}), "");
    EXPECT_EQ(columns(answers, "ChassisDistributeSupported"), (Texts{"1", "0"}));
    EXPECT_TRUE(policies().receivers[3].filters.empty());
}

TEST_F(AclTest, GatewaysGetPasswordsOnlyAlone)
{
    // The star includes the gateways just when passwords are sent alone. Together with another
    // database they are left out, and the message says so.
    EXPECT_EQ(distribute({"password", "scc"}, {"*"}), "");
    EXPECT_TRUE(columns(answers, "StatusMessage")
                    .at(0)
                    .ends_with("]. PWD policy will NOT be distributed to connected AGs in the fabric."));
    EXPECT_TRUE(policies().gatewaysWithPasswords.empty());
    // A gateway named directly cannot be left out silently, so these requests are refused.
    for (const Texts& databases : {Texts{"scc"}, Texts{"password", "scc"}})
        EXPECT_EQ(distribute(databases, {"gateway1"}), "Invalid input parameters");
    EXPECT_EQ(distribute({"password"}, {"*"}), "");
    EXPECT_TRUE(columns(answers, "StatusMessage").at(0).ends_with("]. Password Distribution completed for the AG(s):"));
    // The text before the first @ identifies the gateway, and the model uses it as its key.
    EXPECT_TRUE(policies().gatewaysWithPasswords.contains(splitList(answers.at(0)["AccessGatewayNodes"], "@").at(0)));

    // With the switches out of reach, the star leaves SCC without a destination and the request
    // fails. Passwords still have the gateways to go to.
    for (auto& [domain, other] : tarix::currentSwitch()->part<tarix::Fabric>().switches)
        other.reachable = false;
    EXPECT_EQ(distribute({"scc"}, {"*"}), "Invalid input parameters");
    EXPECT_EQ(distribute({"password"}, {"*"}), "");
}

TEST_F(ChassisAclTest, FiltersGoToTheChassisOfAVirtualFabric)
{
    // 129 is not a valid number, while 99 is valid but belongs to no fabric. The two have
    // different messages.
    EXPECT_EQ(sendFilters({"VFID", "129"}), "Invalid FID");
    EXPECT_EQ(sendFilters({"VFID", "99"}), "Specified FID doesn't exist");
    EXPECT_EQ(sendFilters({"VFID", "128"}), "");
    EXPECT_EQ(columns(answers, "ChassisName"), Texts{"rack2"});
    // The program and the library both export a variable of this name, and the dynamic linker
    // normally finds the program's first. The library must therefore use its own without that
    // lookup, or it would overwrite the 77.
    EXPECT_EQ(::domain, 77);
    // RTLD_NEXT continues the search behind the program and so returns the variable of the
    // library, which does hold the domain 2.
    EXPECT_EQ(*static_cast<const int32_t*>(dlsym(RTLD_NEXT, "domain")), 2);
    EXPECT_EQ(policies().receivers[2].filters.size(), 2u);
}

TEST_F(AclTest, AGatewayHasOnlyThePasswordSetting)
{
    // Replaces the simulated switch by a gateway, so it has to come before the requests.
    tarix::reset(tarix::Preset::Gateway);
    EXPECT_EQ(change("PolicyDistributeConfig",
                     {{"PasswordDistributePermission", "reject"}, {"SccDistributePermission", "reject"}}),
              "Invalid attribute in the request");
    // The password setting is still accept: the attribute that a gateway lacks made the whole
    // request fail, including the valid part.
    EXPECT_EQ(list("PolicyDistributeConfig"), (std::vector{Object{{"PasswordDistributePermission", "accept"}}}));
    EXPECT_EQ(distribute({"password"}, {"*"}), "Distribute Not supported in AG mode");
}

} // namespace
} // namespace mox::test
