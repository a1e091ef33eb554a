// FCPing's question whether two devices are zoned together.
#include "platform/switch/wwn.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zoning.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

class ZoneCheck : public ObjectTest {
protected:
    void create(int type, const char* name, const std::string& members)
    {
        EXPECT_EQ(groupCreate_restapi(type, name, members.c_str(), &status, 1), 0) << status.message;
    }
    void enable(const char* name)
    {
        EXPECT_EQ(cfgEnable_restapi(name, &status, zoning().checksum.data(), 1), 0) << status.message;
    }
    std::string isZoned()
    {
        const auto errors = call("FCPing", {{{"srcPortWWN", wwnText(host.portWwn.data())},
                                             {"dstPortWWN", wwnText(storage.portWwn.data())},
                                             {"zoneCheck", "1"}}});
        return errors.empty() ? answers.at(0)["isZoned"] : errors;
    }
    static tarix::Zoning& zoning() { return tarix::currentSwitch()->part<tarix::Zoning>(); }

    const tarix::Device& host = tarix::currentFabric().devices.at(0);
    const tarix::Device& storage = tarix::currentFabric().devices.at(1);
    ZoneRestStatus status{};
};

TEST_F(ZoneCheck, MembersAreKnownInEveryFormAndAliasesAsTheyWereEnabled)
{
    std::string hostWwn = wwnText(host.portWwn.data());
    std::ranges::transform(hostWwn, hostWwn.begin(), toupper);
    create(ZONING_ALIAS, "array", wwnText(storage.nodeWwn.data()));
    create(ZONING_ZONE, "pair", hostWwn + ";array");
    create(ZONING_CONFIGURATION, "day", "pair");
    enable("day");
    EXPECT_EQ(isZoned(), "1");

    EXPECT_EQ(groupRemove_restapi(ZONING_ALIAS, "array", wwnText(storage.nodeWwn.data()).c_str(), &status, 1), 0);
    EXPECT_EQ(cfgSave_restapi(&status, zoning().checksum.data(), 1), 0);
    EXPECT_EQ(isZoned(), "1") << "saved, but not enabled";
    enable("day");
    EXPECT_EQ(isZoned(), "0");
}

} // namespace
} // namespace mox::test
