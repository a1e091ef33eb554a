// Identity, state and name servers of the switch.
#include "platform/switch/configuration.h"
#include "tests/providers/switch/switch_object_test.h"
#include <mox/classes/switch.h>
#include "tarix/standin/monitoring/monitoring.h"
#include "tarix/standin/mgmt/addresses.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& domainText = ZORVANT_SWITCH_OTHERIDENTIFYINGINFO_ID;
const auto& domainId = ZORVANT_SWITCH_OTHERIDENTIFYINGINFOINT_ID;
const auto& friendlyName = ZORVANT_SWITCH_ELEMENTNAME_ID;
const auto& enabledState = ZORVANT_SWITCH_ENABLEDSTATE_ID;
const auto& enabledStateRest = ZORVANT_SWITCH_ENABLEDSTATEREST_ID;
const auto& beacon = ZORVANT_SWITCH_BEACON_ID;
const auto& domainName = ZORVANT_SWITCH_DOMAINNAME_ID;
const auto& dnsServers = ZORVANT_SWITCH_DNSSERVERADDRESSLIST_ID;

using Texts = std::vector<std::string>;

class SwitchPropertiesTest : public SwitchObjectTest<SwitchTest> {
protected:
    tarix::LogicalSwitch& logicalSwitch() { return *tarix::currentSwitch(); }
    SwitchRecord& record() { return tarix::model().records.switches[0]; }
    static size_t count(tarix::Event event) { return tarix::journal(event).size(); }
};

// ---- Identity

TEST_F(SwitchPropertiesTest, IdentityReadsTheSameInEveryForm)
{
    auto object = read();
    EXPECT_EQ(findText(*object, domainText), "1");
    EXPECT_EQ(findText(*object, ZORVANT_SWITCH_SWITCHID_ID), "16776193");
    EXPECT_EQ(findText(*object, ZORVANT_SWITCH_SWITCHIDHEX_ID), "0xfffc01");
    EXPECT_EQ(findInteger(*object, domainId), 1);
    EXPECT_EQ(findInteger(*object, ZORVANT_SWITCH_SWITCHIDINT_ID), 0); // only REST sessions get it
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(number(domainId), 1);
    EXPECT_EQ(number(ZORVANT_SWITCH_SWITCHIDINT_ID), 0xfffc01);
}

TEST_F(SwitchPropertiesTest, RoleInTheFabric)
{
    const struct {
        int state;
        bool principal;
        bool confirmed;
    } cases[] = {{4, false, false}, {5, true, true},   {8, true, true},   {9, false, false},
                 {10, false, true}, {12, false, true}, {13, false, false}};
    for (const auto& [state, principal, confirmed] : cases) {
        record().fabricState = state;
        auto object = read();
        EXPECT_EQ(findInteger(*object, ZORVANT_SWITCH_ISPRINCIPAL_ID), principal) << state;
        EXPECT_EQ(findInteger(*object, ZORVANT_SWITCH_ISPRINCIPALSTR_ID), principal) << state;
        EXPECT_EQ(findInteger(*object, ZORVANT_SWITCH_SWITCHROLE_ID), principal ? 1 : 2) << state;
        EXPECT_EQ(findInteger(*object, ZORVANT_SWITCH_DOMAINIDCONFIRMED_ID), confirmed) << state;
    }
}

TEST_F(SwitchPropertiesTest, DomainIdsAreChecked)
{
    constexpr char enabled[] = "Switch must be disabled to modify this property";
    constexpr char invalid[] = "DomainID set failed, invalid value";
    constexpr char invalidRest[] = "Invalid value for domain-id specified in request.";
    EXPECT_EQ(errorOfChange(domainText, "1"), enabled);
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(errorOfChange(domainId, 1), ""); // already set
    EXPECT_EQ(errorOfChange(domainId, 2), enabled);

    logicalSwitch().enabled = false;
    for (const int domain : {0, 240})
        EXPECT_EQ(errorOfChange(domainId, domain), invalidRest);
    session.flags = 0;
    record().fabric.flags |= FabricParameters::DOMAIN_ZERO_ALLOWED;
    for (const char* domain : {"", "none", "-1", "240", "4294967298", "7f"})
        EXPECT_EQ(errorOfChange(domainText, domain), invalid) << domain;
    tarix::fail("configSet", -7);
    EXPECT_EQ(errorOfChange(domainText, "2"), "DomainID set failed");
    EXPECT_EQ(count(tarix::Event::Run), 0u);
    EXPECT_EQ(count(tarix::Event::Raised), 0u);

    change(domainText, "0", domainId, 1); // the number is as a Get shows it
    EXPECT_EQ(configInteger("fabric.domain", -1), 0);
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{"0x18000e DomainID updated 0"});
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{"configcommit -i 0"});
}

TEST_F(SwitchPropertiesTest, OneSetDisablesChangesTheDomainAndEnables)
{
    change(enabledState, 3, domainText, "9", enabledStateRest, true);
    EXPECT_EQ(text(domainText), "9");
    EXPECT_EQ(number(enabledState), 2);
    EXPECT_EQ(tarix::model().records.ports[5].address >> 16, 9u);

    session.flags = MOX_SESSION_REST; // such clients send all that they have read
    change(enabledState, 3, domainId, 9, enabledStateRest, true);
    EXPECT_EQ(number(enabledState), 3);
}

TEST_F(SwitchPropertiesTest, AFailedCommitIsReported)
{
    logicalSwitch().enabled = false;
    tarix::installCommand("/tarix/cliexec/configcommit", "exit 1");
    EXPECT_EQ(textOfError(change(domainText, "5")->operationError), "configcommit failed");
}

TEST_F(SwitchPropertiesTest, NamesComeInTwoParts)
{
    logicalSwitch().name = std::string(40, 'a');
    EXPECT_EQ(text(friendlyName), std::string(31, 'a'));
    logicalSwitch().name = "a%2Db%zz%2";
    EXPECT_EQ(text(friendlyName), "a-b%zz%2");
    tarix::fail("ls_get_attribute", -1);
    EXPECT_EQ(text(friendlyName), "a%2Db%zz%2"); // without the attribute, the name is shown as configured

    EXPECT_EQ(errorOfChange(friendlyName, "new"), "");
    EXPECT_EQ(text(friendlyName), "new");
    EXPECT_EQ(errorOfChange(friendlyName, ""), "Cannot set switch name- new name is invalid.");
}

// ---- State

TEST_F(SwitchPropertiesTest, EveryStateHasItsWords)
{
    const struct {
        int platform;
        int number;
        const char* text;
    } cases[] = {{1, 2, "enabled"}, {2, 3, "disabled"}, {4, 7, "testing"}, {3, 0, "unknown"}};
    for (const auto& [platform, number, text] : cases) {
        tarix::fail("fswitchStateGet", platform, 4);
        auto object = read();
        EXPECT_EQ(findInteger(*object, enabledState), number);
        EXPECT_EQ(findInteger(*object, enabledStateRest), platform == 1);
        EXPECT_EQ(findInteger(*object, ZORVANT_SWITCH_OPERATIONALSTATUSREST_ID), number);
        EXPECT_EQ(findText(*object, ZORVANT_SWITCH_OPERATIONALSTATUSRESTSTR_ID), text);
    }
}

TEST_F(SwitchPropertiesTest, TheSwitchIsEnabledAndDisabled)
{
    EXPECT_EQ(errorOfChange(enabledState, 3), "");
    EXPECT_FALSE(logicalSwitch().enabled);
    EXPECT_EQ(errorOfChange(enabledState, 4), "invalid parameter");
    EXPECT_EQ(errorOfChange(enabledStateRest, 2), "invalid parameter");
    tarix::fail("switchEnableAudit", -5);
    EXPECT_EQ(errorOfChange(enabledStateRest, true), "switchEnable failed");
    EXPECT_FALSE(logicalSwitch().enabled);
    EXPECT_EQ(errorOfChange(enabledStateRest, true), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), (Texts{"audit switch disabled", "audit switch enabled"}));

    for (const bool on : {true, false}) {
        EXPECT_EQ(errorOfChange(beacon, on), "");
        EXPECT_EQ(number(beacon), on);
    }
}

TEST_F(SwitchPropertiesTest, HealthIsThatOfTheMonitoringSuite)
{
    const auto& statusId = ZORVANT_SWITCH_OPERATIONALSTATUS_ID;
    const auto& reasonId = ZORVANT_SWITCH_STATUSREASON_ID;
    auto& monitoring = logicalSwitch().part<tarix::Monitoring>();
    const std::pair<int, int> cases[] = {{1, 6}, {2, 3}, {3, 2}, {0, 0}, {4, 0}, {-1, 0}};
    for (const auto& [health, status] : cases) {
        monitoring.health = health;
        EXPECT_EQ(number(statusId), status) << health;
    }
    monitoring.status = "MARGINAL";
    monitoring.contributors = "Fans";
    EXPECT_EQ(text(reasonId), "Switch Status is MARGINAL. Contributors:Fans");
    monitoring.status = std::string(600, 'x');
    EXPECT_EQ(text(reasonId).size(), 499u);

    tarix::fail("md_get_SSP_data", -3, 2);
    auto object = read();
    EXPECT_EQ(propertyError(*object, statusId), "md_get_SSP_data failed");
    EXPECT_EQ(findText(*object, reasonId), "Unknown");
    monitoring.enabled = false;
    EXPECT_EQ(findText(*read(), reasonId), std::nullopt);
}

// ---- Domain name and DNS servers

TEST_F(SwitchPropertiesTest, ADomainNameNeedsAServer)
{
    EXPECT_EQ(propertyError(*read(domainName), domainName), "Domain Name is not set");
    EXPECT_EQ(errorOfChange(domainName, "example.com"), "Domain name retrieval failed");
    EXPECT_EQ(errorOfChange(dnsServers, Texts{}), "domNsGet failed");
    change(domainName, "example.com", dnsServers, Texts{"10.0.0.1"});
    EXPECT_EQ(text(domainName), "example.com");
    tarix::reset();
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(errorOfChange(domainName, ""), "");
    EXPECT_EQ(errorOfChange(domainName, "example.com"),
              "Need to configure at least one DNS server IP before domain name");

    EXPECT_EQ(errorOfChange(dnsServers, Texts{"2001:db8::1"}), "");
    const std::pair<std::string, const char*> names[] = {
        {"com", "Invalid domain name size"},
        {std::string(64, 'a'), "Invalid domain name size"},
        {"example.com ", "Invalid domain name"},
        {"example\t.com", "Invalid domain name"},
        {std::string(63, 'a'), ""},
        {"a&b.com", ""},
    };
    for (const auto& [name, error] : names)
        EXPECT_EQ(errorOfChange(domainName, name), error) << name;
    EXPECT_EQ(text(domainName), "a&b.com");
    EXPECT_EQ(texts(dnsServers), Texts{"2001:db8::1"});

    // Both change in one request, in whichever order it names them.
    for (const Texts& servers : {Texts{}, Texts{"10.0.0.1"}}) {
        const char* name = servers.empty() ? "" : "example.com";
        for (const auto& object :
             {change(domainName, name, dnsServers, servers), change(dnsServers, servers, domainName, name)})
            EXPECT_EQ(propertyError(*object, domainName) + propertyError(*object, dnsServers), "");
        EXPECT_EQ(tarix::model().part<tarix::NameService>().servers.has_value(), !servers.empty());
    }

    session.flags = 0;
    for (const std::string& name : {std::string("not a name"), std::string(64, 'a')})
        EXPECT_EQ(errorOfChange(domainName, name), "Invalid domain name specified");
    EXPECT_EQ(errorOfChange(domainName, "x"), "");
}

TEST_F(SwitchPropertiesTest, DnsServers)
{
    session.flags = MOX_SESSION_REST;
    const struct {
        Texts servers;
        const char* error;
        int32_t element;
    } refused[] = {
        {{"10.0.0.1", "10.0.0.1"}, "Both DNS server IP addresses are same!", 1},
        {{"10.0.0.1", "ns"}, "invalid parameter", 1},
        {{"ns", "10.0.0.1"}, "invalid parameter", 0},
        {{"10.0.0.1", "10.0.0.2", "10.0.0.3"}, "invalid parameter", -1},
    };
    for (const auto& [servers, text, element] : refused) {
        auto object = change(dnsServers, servers);
        EXPECT_EQ(propertyError(*object, dnsServers), text);
        EXPECT_EQ(object->errorOf(find(*object, dnsServers))->library.index, element);
    }
    EXPECT_EQ(errorOfChange(dnsServers, Texts{"10.0.0.1", "10.0.0.10"}), "");
    EXPECT_EQ(texts(dnsServers), (Texts{"10.0.0.1", "10.0.0.10"}));

    auto& record = tarix::model().part<tarix::NameService>().servers;
    record->servers[0][0] = '\0';
    EXPECT_EQ(texts(dnsServers), Texts{"10.0.0.10"});

    change(domainName, "example.com");
    tarix::fail("domNsGet", -1);
    EXPECT_EQ(errorOfChange(dnsServers, Texts{"10.0.0.10"}), "");
    EXPECT_STREQ(record->domain, "example.com");
    EXPECT_EQ(errorOfChange(dnsServers, Texts{}), "domain-name has to be empty for clearing the DNS-servers");
    session.flags = 0; // plain sessions can remove the servers without the domain name
    EXPECT_EQ(errorOfChange(dnsServers, Texts{}), "");
    EXPECT_EQ(texts(dnsServers), Texts{});
    EXPECT_STREQ(record->domain, "example.com");
    change(domainName, "");
    EXPECT_EQ(errorOfChange(dnsServers, Texts{""}), "");
    EXPECT_FALSE(record);
}

} // namespace
