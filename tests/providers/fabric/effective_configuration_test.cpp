#include "tests/fixture.h"
#include <mox/classes/fabric_zoning.h>
#include "tarix/standin/fabric/zoning.h"

using namespace mox;
using namespace mox::test;

namespace {

using Texts = std::vector<std::string>;

const auto& nameId = ZORVANT_EFFECTIVECONFIGURATION_CFGNAME_ID;
const auto& accessId = ZORVANT_EFFECTIVECONFIGURATION_DEFAULTZONEACCESS_ID;
const auto& accessV2Id = ZORVANT_EFFECTIVECONFIGURATION_DEFAULTZONEACCESSV2_ID;
const auto& actionId = ZORVANT_EFFECTIVECONFIGURATION_CFGACTION_ID;
const auto& actionV2Id = ZORVANT_EFFECTIVECONFIGURATION_CFGACTIONV2_ID;
const auto& checksumId = ZORVANT_EFFECTIVECONFIGURATION_CHECKSUM_ID;

class EffectiveConfigurationTest : public SwitchTest {
protected:
    EffectiveConfigurationTest()
    {
        session.flags = MOX_SESSION_REST;
        zoning.defined = {{"day", {"cfg", {"z"}}}, {"z", {"zone", {"1,1"}}}};
    }

    struct Value {
        const MOX_PropertyDesc& id;
        const char* text; // for numbers too
    };

    // Sets the properties. Returns the error text, or an empty text.
    std::string change(const std::vector<Value>& values)
    {
        auto object = this->object(ZORVANT_EFFECTIVECONFIGURATION_ID);
        for (const auto& [id, text] : values) {
            if (id.type == mox_ptype_string)
                set(&session, *object, id, text);
            else
                set(&session, *object, id, atoi(text));
        }
        EXPECT_RESULT(MOX_SetInstance(&session, object.get(), wwn), MOX_SUCCESS, "");
        return textOfError(object->operationError);
    }

    std::string checksum() const
    {
        std::string text;
        for (const uint8_t byte : zoning.checksum)
            text += format("%02X", byte);
        return text;
    }

    static Texts notices() { return tarix::journal(tarix::Event::Run); }

    tarix::Zoning& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
};

TEST_F(EffectiveConfigurationTest, CommitsAreGuardedByTheChecksum)
{
    const std::string first = checksum();
    EXPECT_EQ(change({{nameId, "day"}, {actionV2Id, "save"}, {checksumId, first.c_str()}}), "");
    EXPECT_EQ(zoning.effectiveConfiguration, "day");
    EXPECT_EQ(zoning.effective.count("z"), 1u);
    EXPECT_EQ(change({{actionId, "2"}, {checksumId, first.c_str()}}),
              "The zoning has changed since its checksum was read");

    EXPECT_EQ(change({{actionId, "3"}}), "");
    EXPECT_FALSE(zoning.defined.empty()) << "until it is saved";
    EXPECT_EQ(change({{actionId, "1"}, {actionV2Id, "save"}, {checksumId, checksum().c_str()}}), "");
    EXPECT_TRUE(zoning.defined.empty());
    EXPECT_EQ(zoning.effectiveConfiguration, "day");
    EXPECT_EQ(change({{actionId, "2"}, {checksumId, checksum().c_str()}}), "");
    EXPECT_EQ(zoning.effectiveConfiguration, "");
    EXPECT_EQ(notices(), Texts{"notice zoning change 3"});
}

TEST_F(EffectiveConfigurationTest, DefaultAccessWaitsForTheCommit)
{
    EXPECT_EQ(change({{accessId, "0"}}), "");
    EXPECT_FALSE(zoning.defaultNoAccess);
    EXPECT_EQ(change({{actionId, "1"}, {checksumId, checksum().c_str()}}), "");
    EXPECT_TRUE(zoning.defaultNoAccess);
    EXPECT_EQ(change({{accessV2Id, "1"}, {nameId, "day"}, {checksumId, checksum().c_str()}}), "");
    EXPECT_FALSE(zoning.defaultNoAccess);
    EXPECT_EQ(notices(), (Texts{"notice zoning change 0", "notice zoning change 1"}));
}

TEST_F(EffectiveConfigurationTest, RefusedRequestsChangeNothing)
{
    constexpr char actionsDiffer[] = "'cfgaction' and 'cfgaction-v2' fields do not convey the same value";
    constexpr char accessesDiffer[] =
        "'default-zone-access' and 'default-zone-access-v2' fields do not convey the same value";
    const std::string current = checksum();
    const char* good = current.c_str();
    const std::string longName(65, 'n');
    const struct {
        std::vector<Value> values;
        const char* error;
    } cases[] = {
        {{{actionV2Id, "none"}}, "Invalid cfg-action-type specified in the request"},
        {{{actionId, "1"}, {actionV2Id, "disable"}, {checksumId, good}}, actionsDiffer},
        {{{actionId, "5"}}, "Invalid input parameters"},
        {{{accessId, "2"}, {actionId, "3"}}, "Invalid input parameters"},
        {{{nameId, longName.c_str()}, {checksumId, good}}, "Invalid input parameters"},
        {{{nameId, "day"}, {actionV2Id, "disable"}, {checksumId, good}}, "Invalid input parameters"},
        {{{nameId, "day"}, {actionV2Id, "clear"}, {checksumId, good}}, "Invalid input parameters"},
        {{{nameId, "day"}}, "Checksum is required for this zone operation"},
        {{{nameId, "day"}, {checksumId, good + 1}}, "Invalid checksum received"},
        {{{nameId, "day"}, {checksumId, "no hexadecimal digits: 012345678"}}, "Invalid checksum received"},
        {{{actionId, "3"}, {checksumId, good}}, "Checksum requires valid config action"},
        {{{actionId, "3"}, {accessId, "0"}, {accessV2Id, "1"}}, accessesDiffer},
        {{{nameId, "night"}, {checksumId, good}}, "night: There is no such object"},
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
    EXPECT_EQ(change({{actionId, "4"}}), "No transaction is open");
    EXPECT_EQ(change({{actionId, "3"}}), "");
    EXPECT_EQ(change({{actionV2Id, "transaction-abort"}, {accessId, "5"}}), "Invalid input parameters");
    EXPECT_FALSE(zoning.transaction);
    EXPECT_EQ(notices(), (Texts{"notice zoning change 3", "notice zoning change 4"}));
}

TEST_F(EffectiveConfigurationTest, TheFirstFailureEndsTheRequest)
{
    tarix::fail("zoneSetDefZoneMode_restapi", -99);
    EXPECT_EQ(change({{accessId, "0"}, {nameId, "day"}, {checksumId, checksum().c_str()}}), "The request has failed");
    EXPECT_EQ(zoning.effectiveConfiguration, "");
    EXPECT_TRUE(notices().empty());
}

// ---- Documents

TEST_F(EffectiveConfigurationTest, DocumentsMakeAndEnableZones)
{
    MOX_AuthInfo zoneAdministrator = senderWith(role::zoneAdmin);
    const auto send = [&](const std::string& document) {
        const bool isJson = document.starts_with('{');
        char* reply = nullptr;
        int32_t length = 0;
        MOX_RequestAttributes attributes{};
        const auto result = (isJson ? mox_jsonHandler : mox_xmlHandler)(
            &session, document.c_str(), static_cast<int32_t>(document.size()), &reply, &length, wwn, &zoneAdministrator,
            nullptr, isJson ? &attributes : nullptr);
        const std::string text = reply ? reply : result.text;
        for (char* owned : {reply, attributes.responseUrl, attributes.className, attributes.opname})
            free(owned);
        return text;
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
    EXPECT_NE(send(enable).find("<error-message>night: The zoning has changed since"), std::string::npos);

    // The reply has no values, because an empty name and a size of 0 would be taken for real ones.
    const auto read = send(R"({"request": {"restFormat": 2, "opcode": "GetInstance", "restOperation": 16,
        "classname": "effective-configuration", "class": {"effective-configuration": {}}}})");
    EXPECT_NE(read.find("\"effective-configuration\": {}"), std::string::npos) << read;
}

} // namespace
