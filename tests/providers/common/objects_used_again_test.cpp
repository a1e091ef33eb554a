// Programs that call the operations directly use an object of one call for the next.
#include "platform/switch/configuration.h"
#include "platform/switch/wwn.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/ports/configure.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

struct ObjectsUsedAgain : ObjectTest {
    ObjectsUsedAgain() { session.flags = MOX_SESSION_JSON; }

    // Changes values in an object that was read, as a program does: what the Get has marked as unsupported stays so.
    std::string readAndChange(const std::string& name, const Values& keys, const Values& changes)
    {
        run(MOX_OP_GET, name, keys + changes);
        for (const auto& [changed, value] : changes) {
            auto& property = *last->find(changed.c_str());
            const int32_t mark = property.unsupported;
            fill(property, value);
            property.unsupported = mark;
        }
        MOX_SetInstance(&session, last.get(), wwn);
        return errorsOf(*last);
    }
};

TEST_F(ObjectsUsedAgain, ASetCarriesOutAZeroThatTheGetHasMarked)
{
    EXPECT_EQ(readAndChange("LogModule", {{"ModuleId", "PORT"}}, {{"LogEnabled", "0"}}), "");
    EXPECT_EQ(configText("raslog.mod.filter"), ",63");

    const auto& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    std::string checksum;
    for (const uint8_t byte : zoning.checksum)
        checksum += format("%02X", byte);
    const Values save = {{"cfgAction", "1"}, {"checkSum", checksum}};
    EXPECT_EQ(readAndChange("effectiveConfiguration", {}, save + Values{{"defaultZoneAccess", "0"}}), "");
    EXPECT_TRUE(zoning.defaultNoAccess);

    const auto trunks = [] { return tarix::ports::has(tarix::model().ports.at(16), PortConfig::trunking); };
    EXPECT_HOLDS(readAndChange("ConfigureSwitch", {}, {{"TrunkEnabled", "0"}, {"EdgeHoldTime", "300"}}), "(warning)");
    EXPECT_EQ(read("ConfigureSwitch")["EdgeHoldTime"], "300");
    EXPECT_TRUE(trunks()) << "nobody may have written the 0";
    EXPECT_EQ(readAndChange("ConfigureSwitch", {}, {{"TrunkEnabled", "0"}}), "");
    EXPECT_FALSE(trunks());
    EXPECT_EQ(readAndChange("ConfigureSwitch", {}, {{"TrunkEnabled", "1"}, {"EdgeHoldTime", "220"}}), "");
    EXPECT_TRUE(trunks());

    EXPECT_EQ(readAndChange("PortDiag", {{"Name", "0/51"}}, {{"DiagStart", "0"}}), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Sent), (Texts{"tessilor 19", "dport 0 51"}));
}

TEST_F(ObjectsUsedAgain, AGetLeavesNothingOfAFormerOne)
{
    EXPECT_VALUES(read("Switch", {{"Name", wwnText(wwn)}, {"DomainName", "a.com"}, {"DNSServerAddressList", "::1"}}),
                  {"DomainName", ""}, {"DNSServerAddressList", ""},
                  {"error", "DomainName: Domain Name is not set (warning); "
                            "DNSServerAddressList: DNS Servers are not set (warning)"});
    EXPECT_VALUES(read("LogQuietControl", {{"LogType", "audit"}, {"day", "day=mon"}}), {"day", ""});
    tarix::reset(tarix::Preset::Chassis); // its accounts have a role on the chassis
    const Values former = {{"ChassisAccess", "admin"}, {"AccessStartTime", "08:00"}, {"AccessEndTime", "17:30"}};
    EXPECT_EQ(columns({read("UserConfig", Values{{"Name", "user"}} + former)},
                      "Name ChassisAccess AccessStartTime AccessEndTime"),
              Texts{"user   "});

    const std::string x = "of the former";
    EXPECT_VALUES(read("seccert_show", {{"certificateEntity", "csr"},
                                        {"certificateType", "https"},
                                        {"certificate", x},
                                        {"certificateHexdump", x},
                                        {"certificateVerbose", x}}),
                  {"certificate", ""}, {"certificateHexdump", ""}, {"certificateVerbose", ""});
    EXPECT_VALUES(read("ACLPolicy", {{"Name", "SCC_POLICY"}, {"Status", "1"}, {"PrimaryFCS", x}, {"Action", "append"}}),
                  {"PrimaryFCS", ""}, {"Action", "append"});
}

TEST_F(ObjectsUsedAgain, AGetAfterAPlainOneShowsLists)
{
    auto& dashboard = tarix::currentSwitch()->part<tarix::Dashboard>();
    const auto info = make("DashboardInfoParams", {{"FencedPorts", ""}, {"QuarantinedPorts", ""}});
    const auto get = [&](uint32_t flags) {
        session.flags = flags;
        MOX_GetInstance(&session, wwn, info.get());
        return shown(*info);
    };
    dashboard.fencedPorts = dashboard.quarantinedPorts = {30};
    EXPECT_VALUES(get(0), {"FencedPorts", "0/30"}, {"QuarantinedPorts", "0/30"});
    EXPECT_VALUES(get(MOX_SESSION_JSON), {"FencedPorts", "port=0/30"}, {"QuarantinedPorts", "port=0/30"});
    dashboard.fencedPorts = dashboard.quarantinedPorts = {};
    EXPECT_VALUES(get(MOX_SESSION_JSON), {"FencedPorts", ""}, {"QuarantinedPorts", ""});
}

TEST_F(ObjectsUsedAgain, AGetShowsNothingOfTheObjectReadBefore)
{
    using enum tarix::Preset;
    const Value hostKey{"keyType", "host-key"};
    const struct {
        tarix::Preset preset;
        uint32_t flags;
        const char* name;
        Values first, second;
        const char* onlyFirst; // a property for which the second has nothing to show
    } rows[] = {
        {Gateway, 0, "AGFPort", {{"FportFPort", "0/4"}}, {{"FportFPort", "0/0"}}, "PortGroupName"},
        {Gateway,
         MOX_SESSION_JSON,
         "AGNPort",
         {{"NportmapNport", "0/16"}},
         {{"NportmapNport", "0/20"}},
         "NportmapNportinfo"},
        {Chassis, 0, "PortModule", {{"DeviceID", "1"}}, {{"DeviceID", "4"}}, "PortList"},
        {FixedPort,
         MOX_SESSION_JSON,
         "sshutilKey",
         {hostKey, {"algorithmType", "rsa"}},
         {hostKey, {"algorithmType", "dsa"}},
         "fingerPrint"},
    };
    for (const auto& [preset, flags, name, first, second, onlyFirst] : rows) {
        SCOPED_TRACE(name);
        tarix::reset(preset);
        session.flags = flags;
        const auto expected = read(name, second);
        EXPECT_NE(read(name, first)[onlyFirst], "");
        for (const auto& [key, value] : second)
            fill(*last->find(key.c_str()), value);
        MOX_GetInstance(&session, wwn, last.get());
        EXPECT_EQ(shown(*last), expected);
    }
}

} // namespace
} // namespace mox::test
