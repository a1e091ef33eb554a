// The zoning in force: enabling a configuration, and the actions on the whole zoning database.
#include "tarix/standin/fabric/zoning.h"
#include "tests/documents.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

class EffectiveConfigurationTest : public ObjectTest {
protected:
    EffectiveConfigurationTest()
    {
        session.flags = MOX_SESSION_REST;
        zoning.defined = {{"day", {"cfg", {"z"}}}, {"z", {"zone", {"1,1"}}}};
    }

    std::string change(const Values& values)
    {
        const auto errors = ObjectTest::change("effectiveConfiguration", values);
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        return errors;
    }

    Value checksum() const
    {
        std::string text;
        for (const uint8_t byte : zoning.checksum)
            text += format("%02X", byte);
        return {"checkSum", text};
    }

    static Texts notices() { return tarix::journal(tarix::Event::Run); }

    tarix::Zoning& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
};

TEST_F(EffectiveConfigurationTest, CommitsAreGuardedByTheChecksum)
{
    const auto first = checksum();
    EXPECT_EQ(change({{"cfgName", "day"}, {"cfgActionV2", "save"}, first}), "");
    EXPECT_EQ(zoning.effectiveConfiguration, "day");
    EXPECT_EQ(zoning.effective.count("z"), 1u);
    EXPECT_EQ(change({{"cfgAction", "2"}, first}), "The zoning has changed since its checksum was read");

    EXPECT_EQ(change({{"cfgAction", "3"}}), "");
    EXPECT_FALSE(zoning.defined.empty()) << "until it is saved";
    EXPECT_EQ(change({{"cfgAction", "1"}, {"cfgActionV2", "save"}, checksum()}), "");
    EXPECT_TRUE(zoning.defined.empty());
    EXPECT_EQ(zoning.effectiveConfiguration, "day");
    EXPECT_EQ(change({{"cfgAction", "2"}, checksum()}), "");
    EXPECT_EQ(zoning.effectiveConfiguration, "");
    EXPECT_EQ(notices(), Texts{"notice zoning change 3"});
}

TEST_F(EffectiveConfigurationTest, DefaultAccessWaitsForTheCommit)
{
    EXPECT_EQ(change({{"defaultZoneAccess", "0"}}), "");
    EXPECT_FALSE(zoning.defaultNoAccess);
    EXPECT_EQ(change({{"cfgAction", "1"}, checksum()}), "");
    EXPECT_TRUE(zoning.defaultNoAccess);
    EXPECT_EQ(change({{"defaultZoneAccessV2", "1"}, {"cfgName", "day"}, checksum()}), "");
    EXPECT_FALSE(zoning.defaultNoAccess);
    EXPECT_EQ(notices(), (Texts{"notice zoning change 0", "notice zoning change 1"}));
}

TEST_F(EffectiveConfigurationTest, RefusedRequestsChangeNothing)
{
    constexpr char actionsDiffer[] = "'cfgaction' and 'cfgaction-v2' fields do not convey the same value";
    constexpr char accessesDiffer[] =
        "'default-zone-access' and 'default-zone-access-v2' fields do not convey the same value";
    const auto good = checksum();
    const std::string longName(65, 'n');
    const struct {
        Values values;
        const char* error;
    } cases[] = {
        {{{"cfgActionV2", "none"}}, "Invalid cfg-action-type specified in the request"},
        {{{"cfgAction", "1"}, {"cfgActionV2", "disable"}, good}, actionsDiffer},
        {{{"cfgAction", "5"}}, "Invalid input parameters"},
        {{{"defaultZoneAccess", "2"}, {"cfgAction", "3"}}, "Invalid input parameters"},
        {{{"cfgName", longName}, good}, "Invalid input parameters"},
        {{{"cfgName", "day"}, {"cfgActionV2", "disable"}, good}, "Invalid input parameters"},
        {{{"cfgName", "day"}, {"cfgActionV2", "clear"}, good}, "Invalid input parameters"},
        {{{"cfgName", "day"}}, "Checksum is required for this zone operation"},
        {{{"cfgName", "day"}, {"checkSum", good.second.substr(1)}}, "Invalid checksum received"},
        {{{"cfgName", "day"}, {"checkSum", "no hexadecimal digits: 012345678"}}, "Invalid checksum received"},
        {{{"cfgAction", "3"}, good}, "Checksum requires valid config action"},
        {{{"cfgAction", "3"}, {"defaultZoneAccess", "0"}, {"defaultZoneAccessV2", "1"}}, accessesDiffer},
        {{{"cfgName", "night"}, good}, "night: There is no such object"},
    };
    for (const auto& [values, error] : cases) {
        EXPECT_EQ(change(values), error);
        EXPECT_FALSE(zoning.transaction) << error;
        EXPECT_EQ(zoning.effectiveConfiguration, "") << error;
    }
    EXPECT_TRUE(notices().empty());
}

TEST_F(EffectiveConfigurationTest, AnAbortComesFirst)
{
    EXPECT_EQ(change({{"cfgAction", "4"}}), "No transaction is open");
    EXPECT_EQ(change({{"cfgAction", "3"}}), "");
    EXPECT_EQ(change({{"cfgActionV2", "transaction-abort"}, {"defaultZoneAccess", "5"}}), "Invalid input parameters");
    EXPECT_FALSE(zoning.transaction);
    EXPECT_EQ(notices(), (Texts{"notice zoning change 3", "notice zoning change 4"}));
}

TEST_F(EffectiveConfigurationTest, TheFirstFailureEndsTheRequest)
{
    tarix::fail("zoneSetDefZoneMode_restapi", -99);
    EXPECT_EQ(change({{"defaultZoneAccess", "0"}, {"cfgName", "day"}, checksum()}), "The request has failed");
    EXPECT_EQ(zoning.effectiveConfiguration, "");
    EXPECT_TRUE(notices().empty());
}

// ---- Documents

TEST_F(EffectiveConfigurationTest, DocumentsMakeAndEnableZones)
{
    MOX_AuthInfo zoneAdministrator = senderWith(role::zoneAdmin);
    const auto send = [&](const std::string& document) {
        return replyTo(session, wwn, document, &zoneAdministrator).reply;
    };
    send(R"({"request": {"restFormat": 2, "opcode": "CreateInstance", "restOperation": 48, "classname": "zone,cfg",
        "class": {"zone": {"zone-name": "y", "member-entry": {"entry-name": ["1,2", "1,3"]}},
                  "cfg": [{"cfg-name": "night", "member-zone": {"zone-name": ["y"]}},
                          {"cfg-name": "empty", "member-zone": {"zone-name": []}}]}}})");
    session.flags = 0;
    send(R"(<Request opcode="SetInstance" objectCount="1"><Class name="Zorvant_zone" majorVersion="1"
        minorVersion="3" propertyCount="2">
        <Property name="zoneName" type="string"><Value>y</Value></Property>
        <Property name="zoneMember" type="valuemap_array" itemCount="1"><Value mapId="entry-name">1,4</Value></Property>
        </Class></Request>)");
    session.flags = MOX_SESSION_REST;
    const std::string enable = R"(<Request opcode="SetInstance" restFormat="1" restOperation="32" objectCount="1">
        <Class name="effective-configuration"><effective-configuration><cfg-name>night</cfg-name>
        <checksum>01000000000000000000000000000000</checksum></effective-configuration></Class></Request>)";
    send(enable);
    EXPECT_EQ(zoning.effectiveConfiguration, "night");
    EXPECT_EQ(zoning.effective["y"].members, Texts{"1,4"});
    EXPECT_EQ(zoning.defined.count("empty"), 1u);
    EXPECT_HOLDS(send(enable), "<error-message>night: The zoning has changed since");

    // The reply has no values, because an empty name and a size of 0 would be taken for real ones.
    EXPECT_HOLDS(send(R"({"request": {"restFormat": 2, "opcode": "GetInstance", "restOperation": 16,
        "classname": "effective-configuration", "class": {"effective-configuration": {}}}})"),
                 "\"effective-configuration\": {}");
}

} // namespace
} // namespace mox::test
