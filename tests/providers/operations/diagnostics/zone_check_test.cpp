// FCPing's question whether two devices are zoned together.
#include "platform/switch/wwn.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zoning.h"
#include "tests/providers/operations/diagnostics/documents.h"

namespace mox::test {
namespace {

class ZoneCheck : public Documents {
protected:
    void create(int type, const char* name, const std::string& members)
    {
        EXPECT_EQ(groupCreate_restapi(type, name, members.c_str(), &status, 1), 0) << status.message;
    }
    void enable(const char* name)
    {
        EXPECT_EQ(cfgEnable_restapi(name, &status, zoning().checksum.data(), 1), 0) << status.message;
    }
    bool isZoned()
    {
        const auto reply =
            xml("FCPing", "FCPingZoneParams",
                {given("srcPortWWN", wwnText(host.portWwn.data())) +
                 given("dstPortWWN", wwnText(storage.portWwn.data())) + given("zoneCheck", "1", "boolean")});
        const auto place = reply.find("<Value>", reply.find("isZoned"));
        return reply.substr(place, 8) == "<Value>1";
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
    EXPECT_TRUE(isZoned());

    EXPECT_EQ(groupRemove_restapi(ZONING_ALIAS, "array", wwnText(storage.nodeWwn.data()).c_str(), &status, 1), 0);
    EXPECT_EQ(cfgSave_restapi(&status, zoning().checksum.data(), 1), 0);
    EXPECT_TRUE(isZoned()) << "saved, but not enabled";
    enable("day");
    EXPECT_FALSE(isZoned());
}

} // namespace
} // namespace mox::test
