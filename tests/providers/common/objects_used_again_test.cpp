// Programs that call the operations directly use an object of one call for the next.
#include "platform/switch/configuration.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tarix/standin/ports/configure.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

struct ObjectsUsedAgain : ObjectTest {
    ObjectsUsedAgain() { session.flags = MOX_SESSION_JSON; }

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

} // namespace
} // namespace mox::test
