// IP filter policies and rules, for REST and for other clients.
#include "tests/documents.h"
#include "tests/providers/security/policies/policy_test.h"

namespace mox::test {
namespace {

class IpFilterTest : public PolicyTest {
protected:
    void cloneDefault()
    {
        // A failed ASSERT leaves this helper but not the test that called it, so later checks
        // still run without the policy.
        ASSERT_EQ(change("IPFilterPolicyCfg", {{"Name", "default_ipv4"}, {"Action", "Clone"}, {"ActionParam", "site"}}),
                  "");
    }

    // Names rule 1 of the cloned policy; with no further values it is just the key for reading or
    // deleting.
    static Values rule(const Values& more) { return Values{{"Name", "site"}, {"RuleNumber", "1"}} + more; }

    // Gives null while the policy exists only among the defined ones, which is how the tests tell
    // a pending change from a saved one.
    static const tarix::FilterPolicy* saved(const char* name) { return tarix::findPolicy(filters().saved, name); }

    // The ports of the rules, in order.
    static std::vector<int> portsLeft()
    {
        std::vector<int> ports;
        // The policy must be defined, as the result of the search is used without a check. A range
        // shows up by its first port.
        for (const auto& rule : tarix::findPolicy(filters().defined, "site")->rules)
            ports.push_back(rule.firstPort);
        return ports;
    }

    // Adds a rule as a client without REST. An empty permission is left out.
    std::string addRule(const std::string& ports, const std::string& permission)
    {
        // Number 1 puts the new rule ahead of the others, so firstRule() can read it back.
        Values values{{"RuleNumber", "1"}, {"SourceIP", "192.0.2.0/24"}, {"Protocol", "TCP"}, {"DestPort", ports}};
        if (!permission.empty())
            values.push_back({"Permission", permission});
        const auto added = make("IPFilterRule", values);
        // The null entry ends the array, as the C interface gets no count.
        MOX_Instance* rules[] = {added.get(), nullptr};
        // The call itself succeeds even when the rule is refused. The reason is then found on the
        // rule instance, which is what the helper returns.
        EXPECT_RESULT(MOX_CreateAssociatedInstances(&session, wwn, site().get(), &association, rules), MOX_SUCCESS, "");
        return errorsOf(*added);
    }

    std::string deleteRules(std::initializer_list<const char*> numbers)
    {
        InstanceList rules;
        // An empty text makes a rule without a number, for the check of the missing key.
        for (const char* number : numbers)
            rules.add(make("IPFilterRule", *number ? Values{{"RuleNumber", number}} : Values{}));
        // The C call needs the bare list. It must stay alive after the call, because the errors
        // are read from its instances.
        auto* list = rules.release();
        EXPECT_RESULT(MOX_DeleteAssociatedInstances(&session, wwn, site().get(), &association, list), MOX_SUCCESS, "");
        std::string errors;
        for (const auto& each : owned(list))
            errors += errorsOf(*each);
        return errors;
    }

    InstancePtr site() { return make("IPFilterPolicy", {{"Name", "site"}}); }

    // The first rule as clients without REST see it: its ports and its permission.
    std::string firstRule()
    {
        // With no rules in the policy, at(0) throws and the test fails there.
        return columns(follow("IPFilterPolicy", {{"Name", "site"}}, association.name), "DestPort Permission").at(0);
    }

    const MOX_ClassId association{-1, "RulesInPolicy", ""};
};

TEST_F(IpFilterTest, ACopyIsChangedActivatedAndReadInBothForms)
{
    cloneDefault();
    EXPECT_EQ(create("IPFilterRuleCfg",
                     rule({{"SourceIP", "any"}, {"DestStartPort", "23"}, {"Protocol", "TCP"}, {"Permission", "deny"}})),
              "");
    EXPECT_EQ(change("IPFilterPolicyCfg", {{"Name", "site"}, {"Action", "activate"}}), "");
    // The three policies are default_ipv4, default_ipv6 and site. Activating site takes
    // default_ipv4 out of use, since both are IPv4, and leaves the IPv6 one active.
    EXPECT_EQ(columns(list("IPFilterPolicyCfg"), "Status"), (Texts{"0", "1", "1"}));
    EXPECT_EQ(read("IPFilterPolicy", {{"Name", "site"}}), (Object{{"Name", "site"},
                                                                  {"Type", "IPv4"},
                                                                  {"Status", "Active"},
                                                                  {"isReadOnly", "0"},
                                                                  {"Action", ""},
                                                                  {"ActionParam", ""}}));
    // Only the start port was sent, so the end port takes the same value. The protocol comes back
    // in lower case and the destination address defaults to any.
    EXPECT_EQ(read("IPFilterRuleCfg", rule({})), (Object{{"Name", "site"},
                                                         {"RuleNumber", "1"},
                                                         {"SourceIP", "any"},
                                                         {"DestStartPort", "23"},
                                                         {"DestEndPort", "23"},
                                                         {"Protocol", "tcp"},
                                                         {"Permission", "deny"},
                                                         {"DestinationIP", "any"}}));
    EXPECT_EQ(firstRule(), "port=23 Drop");
    // Six rules in each default policy and seven in site, which has the six cloned ones and the
    // new one, make 19.
    EXPECT_EQ(list("IPFilterRuleCfg").size(), 19u);

    EXPECT_EQ(remove("IPFilterRuleCfg", rule({})), "");
    EXPECT_EQ(saved("site")->rules.size(), 6u) << "a change of the active policy lasts";
    // An id of 0 means that no transaction is open, so the request ended the one it began.
    EXPECT_EQ(transactions().ipFilter.id, 0);

    const auto restore = [&](const char* action) { return call("securityIpfilterOperation", {{{"action", action}}}); };
    // The action is compared with its case, so the capital letter is enough to refuse it.
    EXPECT_EQ(restore("Default"), "Invalid ipfilter operation property.");
    EXPECT_EQ(restore("default"), "");
    // Going back to the defaults drops site and makes both default policies active again.
    EXPECT_EQ(columns(list("IPFilterPolicy"), "Status"), (Texts{"Active", "Active"}));
}

TEST_F(IpFilterTest, OneRequestDeletesTheRulesThatItNames)
{
    cloneDefault();
    // The two numbers are filled in later by format(), one for each copy of this element.
    const std::string rule = "<ipfilter-rule><policy-name>site</policy-name><index>%d</index></ipfilter-rule>";
    const auto removeTwo = [&](int first, int second) {
        const std::string document = R"(<Request opcode="DeleteInstance" objectCount="2" restFormat="1">)"
                                     R"(<Class name="ipfilter-rule">)" +
                                     rule + rule + "</Class></Request>";
        session.flags = MOX_SESSION_REST;
        return answerTo(session, wwn, format(document.c_str(), first, second)).result;
    };
    // Both numbers count from the list as it was before the request, so 22 and 23 go. Deleting 1
    // and then 2 in turn would take 22 and 80 instead.
    EXPECT_RESULT(removeTwo(1, 2), MOX_SUCCESS, "");
    EXPECT_EQ(portsLeft(), (std::vector{80, 443, 161, 123}));
    // A number given twice deletes two rules, here 80 and 443. Working from the highest number
    // down fits both this result and the one before.
    EXPECT_RESULT(removeTwo(1, 1), MOX_SUCCESS, "");
    EXPECT_EQ(portsLeft(), (std::vector{161, 123}));
}

TEST_F(IpFilterTest, BadRequestsChangeNothing)
{
    cloneDefault();
    const Value any{"SourceIP", "any"}, ssh{"DestStartPort", "22"}, permit{"Permission", "permit"};
    // The port 65558 is 65536 + 22, so a value cut to 16 bits would pass as port 22. The range is
    // therefore checked on the full number. The last row has an IPv6 address for an IPv4 policy.
    EXPECT_REFUSALS(
        create, "IPFilterRuleCfg", {rule({any, ssh}), "Invalid Permission Value. It should be permit or deny"},
        {rule({any, permit, {"DestStartPort", "65558"}}),
         "Invalid Destination port. Please use a port from range(1-65535)"},
        {rule({any, permit, {"DestEndPort", "22"}}), "Missing start port number"},
        {rule({any, permit, ssh, {"DestEndPort", "21"}}), "Invalid port number(range) for IP filter policy rule"},
        {rule({permit, ssh}), "Invalid arguments to function"},
        {rule({{"SourceIP", std::string(51, '1')}}), "Ipaddress string exceeds the maximum length"},
        {rule({any, permit, ssh, {"Protocol", "tcp6"}}), "Invalid protocol type"},
        {rule({{"SourceIP", "2001:db8::1"}, permit, ssh}), "The address is not valid for this policy"});
    EXPECT_REFUSALS(
        change, "IPFilterPolicyCfg", {{{"Name", "site"}, {"Action", "clone"}}, "Missing destination name."},
        {{{"Name", "site"}, {"Action", "activate"}, {"ActionParam", "x"}}, "Invalid or extra input property"},
        {{{"Name", "site"}, {"Type", "IPv6"}}, extra});
    const auto policies = list("IPFilterPolicyCfg");
    // A clone onto its own name is accepted but does nothing, which the comparison with the list
    // taken just before shows.
    EXPECT_EQ(change("IPFilterPolicyCfg", {{"Name", "site"}, {"Action", "clone"}, {"ActionParam", "site"}}), "");
    EXPECT_EQ(list("IPFilterPolicyCfg"), policies);
    EXPECT_REFUSALS(create, "IPFilterPolicyCfg",
                    {{{"Name", "new"}, {"Type", "IPv6x"}}, "Type can be either ipv4 or ipv6 only"});
    EXPECT_EQ(read("IPFilterRuleCfg", {{"Name", "site"}, {"RuleNumber", "7"}})["error"],
              "Incorrect rule number specified");

    tarix::fail("ad_get_switch_access_ng", 0);
    EXPECT_EQ(remove("IPFilterPolicyCfg", {{"Name", "site"}}), "object: input parameters failed ad check.");
    for (const auto& [call, error] : {std::pair{"ipfTransGet", "object: Unable to get transaction ID"},
                                      {"ipfTransBegin", "object: Unable to start transaction."}}) {
        // A set failure is used up by the call that meets it, so each round needs its own.
        tarix::fail(call, -90);
        EXPECT_EQ(create("IPFilterPolicyCfg", {{"Name", "new"}, {"Type", "IPv6"}}), error);
    }
    tarix::fail("ipfPolicySave", -90);
    EXPECT_EQ(remove("IPFilterPolicyCfg", {{"Name", "site"}}), "object: ipfPolicySave call failed");
    // The name has 64 characters, 4 and 60, and is refused before any policy is looked for.
    EXPECT_EQ(remove("IPFilterPolicyCfg", {{"Name", "site" + std::string(60, 'x')}}), "Invalid input parameters");
    // After all the failures the policies must read as they did before them, with no transaction
    // left behind.
    EXPECT_EQ(list("IPFilterPolicyCfg"), policies);
    EXPECT_EQ(transactions().ipFilter.id, 0);
}

TEST_F(IpFilterTest, SomebodyElsesTransactionIsJoinedButNeverEnded)
{
    // Stands for another client that has a transaction open while the requests below arrive.
    const int id = ipfTransBegin();
    // The older form takes this text as IPv6, whereas the Cfg form refuses a type such as IPv6x.
    EXPECT_EQ(create("IPFilterPolicy", {{"Name", "pending"}, {"Type", "ipv6 only"}}), "");
    EXPECT_EQ(read("IPFilterPolicyCfg", {{"Name", "none"}})["error"], "The IP filter policy does not exist");
    EXPECT_EQ(read("IPFilterRuleCfg", rule({}))["error"], "The IP filter policy does not exist");
    EXPECT_EQ(remove("IPFilterPolicyCfg", {{"Name", "default_ipv4"}}), "A default policy cannot be changed");
    cloneDefault();
    // The same id shows that the clone worked inside the open transaction and did not end it.
    EXPECT_EQ(transactions().ipFilter.id, id);
    EXPECT_EQ(ipfTransAbort(id), 0);
    // The abort takes back pending, which was just defined, but not site, which the Cfg form had
    // already saved.
    EXPECT_EQ(columns(list("IPFilterPolicy"), "Name"), (Texts{"default_ipv4", "default_ipv6", "site"}));

    tarix::fail("ipfTransEnd", -90);
    EXPECT_EQ(remove("IPFilterPolicyCfg", {{"Name", "site"}}), "object: ipfTransEnd call failed");
}

TEST_F(IpFilterTest, ATransactionTakesBackOnlyItsOwnChanges)
{
    const auto names = [&] { return columns(list("IPFilterPolicy"), "Name"); };
    Texts expected{"default_ipv4", "default_ipv6", "pending"};
    // Made in the older form, this policy is defined but not saved, and the later requests must
    // neither lose it nor save it.
    EXPECT_EQ(create("IPFilterPolicy", {{"Name", "pending"}, {"Type", "IPv4"}}), "");
    EXPECT_EQ(create("IPFilterPolicyCfg", {{"Name", "pending"}, {"Type", "IPv4"}}),
              "The IP filter policy already exists");
    // The save fails after the policy has been defined, so the request has to take failed back
    // without touching pending.
    tarix::fail("ipfPolicySave", -90);
    EXPECT_EQ(create("IPFilterPolicyCfg", {{"Name", "failed"}, {"Type", "IPv4"}}), "object: ipfPolicySave call failed");
    EXPECT_EQ(names(), expected);
    cloneDefault();
    expected.push_back("site");
    EXPECT_EQ(names(), expected);
    // Saving site must not carry along the unsaved policy of somebody else.
    EXPECT_EQ(saved("pending"), nullptr);

    // Inside an open transaction the older form can be undone: the abort brings pending back and
    // removes other.
    const int id = ipfTransBegin();
    EXPECT_EQ(remove("IPFilterPolicy", {{"Name", "pending"}}), "");
    EXPECT_EQ(create("IPFilterPolicy", {{"Name", "other"}, {"Type", "IPv4"}}), "");
    EXPECT_EQ(ipfTransAbort(id), 0);
    EXPECT_EQ(names(), expected);
}

TEST_F(IpFilterTest, TheOlderFormSavesWhenItIsAsked)
{
    // The older form wraps the new name in polName=, where the Cfg form takes the bare name.
    EXPECT_EQ(
        change("IPFilterPolicy", {{"Name", "default_ipv4"}, {"Action", "clone"}, {"ActionParam", "polName=site"}}), "");
    const char noPort[] = "Invalid Destination port. Please use a port from range(1-65535)";
    EXPECT_EQ(addRule("port=22", ""), "Invalid Permission Value. It should be Accept or Drop");
    EXPECT_EQ(addRule("port=65558", "Accept"), noPort);
    EXPECT_EQ(addRule("port=22x", "Accept"), noPort);
    EXPECT_EQ(addRule("service=65558", "Accept"), "Failed to convert service name");
    EXPECT_EQ(addRule("service=no-such-service", "Accept"), "Failed to convert service name");
    EXPECT_EQ(addRule("port=1|service=2", "Accept"), "Invalid mapid for DestPort");
    // Two ports joined by a bar are the ends of one range, 600 to 1023. The permission is taken in
    // any case here and reads back as Accept.
    EXPECT_EQ(addRule("port=600|port=1023", "ACCEPT"), "");
    EXPECT_EQ(firstRule(), "port=600|port=1023 Accept");
    // A full copy, since the deletions below must be undone before the rules are saved and
    // counted.
    const auto before = filters().defined;
    EXPECT_EQ(portsLeft(), (std::vector{600, 22, 23, 80, 443, 161, 123}));
    // Numbers 1 and 2 are good, but the missing third one refuses the whole list, as the number 8
    // of seven rules does next. All seven rules remain.
    EXPECT_EQ(deleteRules({"1", "2", ""}), "Missing RuleNumber property");
    EXPECT_EQ(deleteRules({"1", "8"}), "The rule number is not valid");
    EXPECT_EQ(portsLeft().size(), 7u);
    // Of 600, 22, 23, 80, 443, 161 and 123, the rules 1, 2 and 5 are 600, 22 and 443. The numbers
    // again refer to the list before the request.
    EXPECT_EQ(deleteRules({"1", "2", "5"}), "");
    EXPECT_EQ(portsLeft(), (std::vector{23, 80, 161, 123}));
    EXPECT_EQ(deleteRules({"1", "1"}), "");
    EXPECT_EQ(portsLeft(), (std::vector{161, 123}));
    filters().defined = before;

    // The clone and the new rule are so far only defined, and the save below is what stores them.
    EXPECT_EQ(saved("site"), nullptr);
    EXPECT_EQ(change("IPFilterPolicy", {{"Name", "site"}, {"Action", "save"}}), "");
    ASSERT_NE(saved("site"), nullptr);
    EXPECT_EQ(saved("site")->rules.size(), 7u);
    // The answer is an error, yet the policy has been activated and saved, as the state checked
    // next shows.
    EXPECT_EQ(change("IPFilterPolicy", {{"Name", "site"}, {"Action", "commitAfterActivate"}}), "Txn Id not found");
    EXPECT_EQ(saved("site")->state, IPF_ACTIVE);
}

} // namespace
} // namespace mox::test
