// Programs that call the operations directly use an object of one call for the next.
#include "platform/switch/configuration.h"
#include "platform/switch/wwn.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tarix/standin/ports/configure.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

struct ObjectsUsedAgain : ObjectTest {
    explicit ObjectsUsedAgain(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset)
    {
        session.flags = MOX_SESSION_JSON;
    }

    // Sets values in an object that was read, as a program does: what the Get has marked as unsupported stays marked.
    std::string readAndChange(const std::string& name, const Values& keys, const Values& changes)
    {
        run(MOX_OP_GET, name, keys);
        for (const auto& [changed, value] : changes) {
            auto& property = *last->find(changed.c_str());
            fill(property, value);
            property.unsupported = 1;
        }
        EXPECT_EQ(MOX_SetInstance(&session, last.get(), wwn).code, MOX_SUCCESS);
        return errorsOf(*last);
    }
};

TEST_F(ObjectsUsedAgain, ASetCarriesOutAZeroThatTheGetHasMarked)
{
    const Value module = {"ModuleId", "PORT"}, port = {"Name", "0/51"};
    EXPECT_EQ(readAndChange("LogModule", {module, {"LogEnabled", ""}}, {{"LogEnabled", "0"}}), "");
    EXPECT_EQ(configText("raslog.mod.filter"), ",63");

    const auto& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    std::string checksum;
    for (const uint8_t byte : zoning.checksum)
        checksum += format("%02X", byte);
    const Values changes = {{"defaultZoneAccess", "0"}, {"cfgAction", "1"}, {"checkSum", checksum}};
    EXPECT_EQ(readAndChange("effectiveConfiguration", changes, changes), "");
    EXPECT_TRUE(zoning.defaultNoAccess);

    const auto trunks = [] { return tarix::ports::has(tarix::model().ports.at(16), PortConfig::trunking); };
    EXPECT_HOLDS(readAndChange("ConfigureSwitch", {}, {{"EdgeHoldTime", "300"}}), "TrunkEnabled: Trunking stays");
    EXPECT_EQ(read("ConfigureSwitch")["EdgeHoldTime"], "300");
    EXPECT_TRUE(trunks()) << "the whole object has a 0 that nobody has written";
    EXPECT_EQ(readAndChange("ConfigureSwitch", {{"TrunkEnabled", ""}}, {{"TrunkEnabled", "0"}}), "");
    EXPECT_FALSE(trunks());

    EXPECT_EQ(readAndChange("PortDiag", {port, {"DiagStart", ""}}, {{"DiagStart", "0"}}), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Sent), (Texts{"tessilor 19", "dport 0 51"}));
}

struct ObjectsUsedAgainOnChassis : ObjectsUsedAgain {
    ObjectsUsedAgainOnChassis() : ObjectsUsedAgain(tarix::Preset::Chassis) {}
};

TEST_F(ObjectsUsedAgainOnChassis, AGetLeavesNothingOfAFormerOne)
{
    tarix::currentSwitch()->part<tarix::Dashboard>().quarantinedPorts.clear();
    const Value account = {"Name", "user"}, device = {"Name", wwnText(wwn)};
    const struct {
        const char* name;
        Values keys;
        Value former;
    } cases[] = {
        {"UserConfig", {account}, {"ChassisAccess", "admin"}},
        {"UserConfig", {account}, {"AccessStartTime", "08:00"}},
        {"UserConfig", {account}, {"AccessEndTime", "17:30"}},
        {"Switch", {device}, {"DomainName", "example.com"}},
        {"Switch", {device}, {"DNSServerAddressList", "10.0.0.1"}},
        {"LogQuietControl", {{"LogType", "audit"}}, {"day", "day=mon"}},
        {"DashboardInfoParams", {}, {"FencedPorts", "port=1/3"}},
        {"DashboardInfoParams", {}, {"DecommissionedPorts", "port=1/3"}},
        {"DashboardInfoParams", {}, {"QuarantinedPorts", "port=1/3"}},
    };
    for (const auto& [name, keys, former] : cases)
        EXPECT_EQ(read(name, keys + Values{former})[former.first], "") << name << ' ' << former.first;
}

TEST_F(ObjectsUsedAgain, AGetAfterAPlainOneShowsLists)
{
    auto& dashboard = tarix::currentSwitch()->part<tarix::Dashboard>();
    const auto info =
        make("DashboardInfoParams", {{"FencedPorts", ""}, {"DecommissionedPorts", ""}, {"QuarantinedPorts", ""}});
    for (const bool hasPorts : {true, false}) {
        dashboard.fencedPorts = dashboard.quarantinedPorts = hasPorts ? std::set{30} : std::set<int>{};
        for (const uint32_t flags : {0u, uint32_t{MOX_SESSION_JSON}}) {
            session.flags = flags;
            EXPECT_RESULT(MOX_GetInstance(&session, wwn, info.get()), MOX_SUCCESS, "");
        }
        const std::string ports = hasPorts ? "port=0/30" : "";
        EXPECT_VALUES(shown(*info), {"FencedPorts", ports}, {"DecommissionedPorts", ""}, {"QuarantinedPorts", ports});
    }
}

} // namespace
} // namespace mox::test
