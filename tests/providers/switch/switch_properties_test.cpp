// Identity, state and name servers of the switch.
#include "platform/switch/configuration.h"
#include "tests/providers/switch/switch_object_test.h"
#include "tarix/standin/monitoring/monitoring.h"
#include "tarix/standin/mgmt/addresses.h"

using namespace mox;
using namespace mox::test;

namespace {

class SwitchPropertiesTest : public SwitchObjectTest {
protected:
    tarix::LogicalSwitch& logicalSwitch() { return *tarix::currentSwitch(); }
    SwitchRecord& record() { return tarix::model().records.switches[0]; }
    static size_t count(tarix::Event event) { return tarix::journal(event).size(); }
};

// ---- Identity

TEST_F(SwitchPropertiesTest, IdentityReadsTheSameInEveryForm)
{
    expectValues({{"OtherIdentifyingInfo", "1"},
                  {"SwitchID", "16776193"},
                  {"SwitchIDHex", "0xfffc01"},
                  {"OtherIdentifyingInfoInt", "1"},
                  {"SwitchIDInt", "0"}}); // only REST sessions get it
    session.flags = MOX_SESSION_REST;
    expectValues({{"OtherIdentifyingInfoInt", "1"}, {"SwitchIDInt", "16776193"}});
}

TEST_F(SwitchPropertiesTest, TheStateInTheFabricTellsThePrincipalSwitch)
{
    const struct {
        int state;
        const char* isPrincipal;
        const char* role;
        const char* isConfirmed;
    } cases[] = {{4, "0", "2", "0"},  {5, "1", "1", "1"},  {8, "1", "1", "1"}, {9, "0", "2", "0"},
                 {10, "0", "2", "1"}, {12, "0", "2", "1"}, {13, "0", "2", "0"}};
    for (const auto& [state, isPrincipal, role, isConfirmed] : cases) {
        SCOPED_TRACE(state);
        record().fabricState = state;
        expectValues({{"IsPrincipal", isPrincipal},
                      {"IsPrincipalStr", isPrincipal},
                      {"SwitchRole", role},
                      {"DomainIdConfirmed", isConfirmed}});
    }
}

TEST_F(SwitchPropertiesTest, WrongDomainIdsAreRefused)
{
    const std::string enabled = "Switch must be disabled to modify this property";
    const std::string invalid = "DomainID set failed, invalid value";
    const std::string invalidRest = "Invalid value for domain-id specified in request.";
    EXPECT_EQ(change({{"OtherIdentifyingInfo", "1"}}), "OtherIdentifyingInfo: " + enabled);
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(change({{"OtherIdentifyingInfoInt", "1"}}), ""); // already set
    EXPECT_EQ(change({{"OtherIdentifyingInfoInt", "2"}}), "OtherIdentifyingInfoInt: " + enabled);

    logicalSwitch().enabled = false;
    for (const char* domain : {"0", "240"})
        EXPECT_EQ(change({{"OtherIdentifyingInfoInt", domain}}), "OtherIdentifyingInfoInt: " + invalidRest);
    session.flags = 0;
    record().fabric.flags |= FabricParameters::DOMAIN_ZERO_ALLOWED;
    for (const char* domain : {"", "none", "-1", "240", "4294967298", "7f"})
        EXPECT_EQ(change({{"OtherIdentifyingInfo", domain}}), "OtherIdentifyingInfo: " + invalid) << domain;
    tarix::fail("configSet", -7);
    EXPECT_EQ(change({{"OtherIdentifyingInfo", "2"}}), "OtherIdentifyingInfo: DomainID set failed");
    EXPECT_EQ(count(tarix::Event::Run), 0u);
    EXPECT_EQ(count(tarix::Event::Raised), 0u);

    EXPECT_EQ(change({{"OtherIdentifyingInfo", "0"}, {"OtherIdentifyingInfoInt", "1"}}), "") << "1 is as it was read";
    EXPECT_EQ(configInteger("fabric.domain", -1), 0);
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{"0x18000e DomainID updated 0"});
    EXPECT_EQ(tarix::journal(tarix::Event::Run), Texts{"configcommit -i 0"});
}

TEST_F(SwitchPropertiesTest, OneSetDisablesChangesTheDomainAndEnables)
{
    for (const char* time : {"first", "again"}) {
        EXPECT_EQ(change({{"EnabledState", "3"}, {"OtherIdentifyingInfo", "9"}, {"EnabledStateRest", "1"}}), "");
        EXPECT_EQ(value("OtherIdentifyingInfo") + value("EnabledState"), "92") << time;
    }
    EXPECT_EQ(tarix::model().records.ports[5].address >> 16, 9u);

    session.flags = MOX_SESSION_REST; // such clients send all that they have read
    EXPECT_EQ(change({{"EnabledState", "2"}, {"OtherIdentifyingInfoInt", "9"}, {"EnabledStateRest", "0"}}), "");
    EXPECT_EQ(value("EnabledState"), "3");
}

TEST_F(SwitchPropertiesTest, AFailedCommitIsReported)
{
    logicalSwitch().enabled = false;
    tarix::installCommand("/tarix/cliexec/configcommit", "exit 1");
    EXPECT_EQ(change({{"OtherIdentifyingInfo", "5"}}), "configcommit failed");
}

TEST_F(SwitchPropertiesTest, NamesAreShownUnescapedAndCut)
{
    logicalSwitch().name = std::string(40, 'a');
    EXPECT_EQ(value("ElementName"), std::string(31, 'a'));
    logicalSwitch().name = "a%2Db%zz%2";
    EXPECT_EQ(value("ElementName"), "a-b%zz%2");
    tarix::fail("ls_get_attribute", -1);
    EXPECT_EQ(value("ElementName"), "a%2Db%zz%2"); // without the attribute, the name is shown as configured

    EXPECT_EQ(change({{"ElementName", "new"}}), "");
    EXPECT_EQ(value("ElementName"), "new");
    EXPECT_EQ(change({{"ElementName", ""}}), "ElementName: Cannot set switch name- new name is invalid.");
}

// ---- State

TEST_F(SwitchPropertiesTest, EveryStateHasItsWords)
{
    const struct {
        int platform;
        const char* number;
        const char* isEnabled;
        const char* text;
    } cases[] = {
        {1, "2", "1", "enabled"}, {2, "3", "0", "disabled"}, {4, "7", "0", "testing"}, {3, "0", "0", "unknown"}};
    for (const auto& [platform, number, isEnabled, text] : cases) {
        tarix::fail("fswitchStateGet", platform, 4);
        expectValues({{"EnabledState", number},
                      {"EnabledStateRest", isEnabled},
                      {"OperationalStatusRest", number},
                      {"OperationalStatusRestStr", text}});
    }
}

TEST_F(SwitchPropertiesTest, TheSwitchIsEnabledAndDisabled)
{
    EXPECT_EQ(change({{"EnabledState", "3"}}), "");
    EXPECT_FALSE(logicalSwitch().enabled);
    EXPECT_EQ(change({{"EnabledState", "4"}}), "EnabledState: invalid parameter");
    EXPECT_EQ(change({{"EnabledStateRest", "2"}}), "EnabledStateRest: invalid parameter");
    tarix::fail("switchEnableAudit", -5);
    EXPECT_EQ(change({{"EnabledStateRest", "1"}}), "EnabledStateRest: switchEnable failed");
    EXPECT_FALSE(logicalSwitch().enabled);
    EXPECT_EQ(change({{"EnabledStateRest", "1"}}), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), (Texts{"audit switch disabled", "audit switch enabled"}));

    for (const char* on : {"1", "0"}) {
        EXPECT_EQ(change({{"Beacon", on}}), "");
        EXPECT_EQ(value("Beacon"), on);
    }
}

TEST_F(SwitchPropertiesTest, HealthIsThatOfTheMonitoringSuite)
{
    auto& monitoring = logicalSwitch().part<tarix::Monitoring>();
    const std::pair<int, const char*> cases[] = {{1, "6"}, {2, "3"}, {3, "2"}, {0, "0"}, {4, "0"}, {-1, "0"}};
    for (const auto& [health, status] : cases) {
        monitoring.health = health;
        EXPECT_EQ(value("OperationalStatus"), status) << health;
    }
    monitoring.status = "MARGINAL";
    monitoring.contributors = "Fans";
    EXPECT_EQ(value("StatusReason"), "Switch Status is MARGINAL. Contributors:Fans");
    monitoring.status = std::string(600, 'x');
    EXPECT_EQ(value("StatusReason").size(), 499u);

    tarix::fail("md_get_SSP_data", -3, 2);
    EXPECT_EQ(value("OperationalStatus"), "OperationalStatus: md_get_SSP_data failed");
    EXPECT_EQ(value("StatusReason"), "Unknown");
    monitoring.enabled = false;
    monitoring.health = 1;
    EXPECT_EQ(value("OperationalStatus"), "0");
    EXPECT_EQ(value("StatusReason"), "");
}

// ---- Domain name and DNS servers

TEST_F(SwitchPropertiesTest, ADomainNameNeedsAServer)
{
    EXPECT_EQ(value("DomainName"), "DomainName: Domain Name is not set (warning)");
    EXPECT_EQ(change({{"DomainName", "example.com"}}), "DomainName: Domain name retrieval failed");
    EXPECT_EQ(change({{"DNSServerAddressList", ""}}), "DNSServerAddressList: domNsGet failed");
    EXPECT_EQ(change({{"DomainName", "example.com"}, {"DNSServerAddressList", "10.0.0.1"}}), "");
    EXPECT_EQ(value("DomainName"), "example.com");
    tarix::reset();
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(change({{"DomainName", ""}}), "");
    EXPECT_EQ(change({{"DomainName", "example.com"}}),
              "DomainName: Need to configure at least one DNS server IP before domain name");

    EXPECT_EQ(change({{"DNSServerAddressList", "2001:db8::1"}}), "");
    const std::pair<std::string, std::string> names[] = {
        {"com", "DomainName: Invalid domain name size"},
        {std::string(64, 'a'), "DomainName: Invalid domain name size"},
        {"example.com ", "DomainName: Invalid domain name"},
        {"example\t.com", "DomainName: Invalid domain name"},
        {std::string(63, 'a'), ""},
        {"a&b.com", ""},
    };
    for (const auto& [name, error] : names)
        EXPECT_EQ(change({{"DomainName", name}}), error) << name;
    EXPECT_EQ(value("DomainName"), "a&b.com");
    EXPECT_EQ(value("DNSServerAddressList"), "2001:db8::1");

    // Both change in one request, in whichever order it names them.
    for (const auto& [name, server] : {std::pair("", ""), {"example.com", "10.0.0.1"}}) {
        EXPECT_EQ(change({{"DomainName", name}, {"DNSServerAddressList", server}}), "");
        EXPECT_EQ(change({{"DNSServerAddressList", server}, {"DomainName", name}}), "");
        EXPECT_EQ(tarix::model().part<tarix::NameService>().servers.has_value(), *server != '\0');
    }

    session.flags = 0;
    for (const std::string& name : {std::string("not a name"), std::string(64, 'a')})
        EXPECT_EQ(change({{"DomainName", name}}), "DomainName: Invalid domain name specified");
    EXPECT_EQ(change({{"DomainName", "x"}}), "");
}

TEST_F(SwitchPropertiesTest, AtMostTwoDifferentServersAreKept)
{
    session.flags = MOX_SESSION_REST;
    const struct {
        const char* servers;
        const char* error;
        int32_t element;
    } refused[] = {
        {"10.0.0.1|10.0.0.1", "DNSServerAddressList: Both DNS server IP addresses are same!", 1},
        {"10.0.0.1|ns", "DNSServerAddressList: invalid parameter", 1},
        {"ns|10.0.0.1", "DNSServerAddressList: invalid parameter", 0},
        {"10.0.0.1|10.0.0.2|10.0.0.3", "DNSServerAddressList: invalid parameter", -1},
    };
    for (const auto& [servers, text, element] : refused) {
        EXPECT_EQ(change({{"DNSServerAddressList", servers}}), text);
        EXPECT_EQ(last->errorOf(last->find("DNSServerAddressList"))->library.index, element);
    }
    EXPECT_EQ(change({{"DNSServerAddressList", "10.0.0.1|10.0.0.10"}}), "");
    EXPECT_EQ(value("DNSServerAddressList"), "10.0.0.1|10.0.0.10");

    auto& record = tarix::model().part<tarix::NameService>().servers;
    record->servers[0][0] = '\0';
    EXPECT_EQ(value("DNSServerAddressList"), "10.0.0.10");

    EXPECT_EQ(change({{"DomainName", "example.com"}}), "");
    tarix::fail("domNsGet", -1);
    EXPECT_EQ(change({{"DNSServerAddressList", "10.0.0.10"}}), "");
    EXPECT_STREQ(record->domain, "example.com");
    EXPECT_EQ(change({{"DNSServerAddressList", ""}}),
              "DNSServerAddressList: domain-name has to be empty for clearing the DNS-servers");
    session.flags = 0; // plain sessions can remove the servers without the domain name
    EXPECT_EQ(change({{"DNSServerAddressList", ""}}), "");
    EXPECT_EQ(value("DNSServerAddressList"), "");
    EXPECT_STREQ(record->domain, "example.com");
    EXPECT_EQ(change({{"DomainName", ""}}), "");
    const auto emptied = make("Switch", withKeys({}));
    setTexts(property(&session, *emptied, ZORVANT_SWITCH_DNSSERVERADDRESSLIST_ID), Texts{""}); // one empty server
    EXPECT_RESULT(MOX_SetInstance(&session, emptied.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(errorsOf(*emptied), "");
    EXPECT_FALSE(record);
}

} // namespace
