#include <gtest/gtest.h>

#include <mox/agents.h>

#include "platform/system/files.h"
#include "tarix/standin/control.h"

namespace mox {
namespace {

class SnmpPortMapTest : public testing::Test {
protected:
    SnmpPortMapTest()
    {
        tarix::reset();
        auto& ports = tarix::model().ports;
        ports.erase(ports.find(2), ports.end());
        ports[1].capabilities[1] = 0x20; // an internal port
        EXPECT_EQ(getPortDynamicmapping(), 0);
    }
};

TEST_F(SnmpPortMapTest, WalksAllInterfaces)
{
    const int32_t expected[][3] = {{1, 1, 1}, {1, 2, 251}, {1, 4, 2}, {1, 5, 252}, {2, 2, 253}};
    int32_t relative = 0, type = 0, ifIndex = 0;
    for (const auto& row : expected) {
        ASSERT_EQ(getNextRelativePort(&relative, &type, &ifIndex), 0);
        EXPECT_EQ(relative, row[0]);
        EXPECT_EQ(type, row[1]);
        EXPECT_EQ(ifIndex, row[2]);
        ++type;
    }
    EXPECT_EQ(getNextRelativePort(&relative, &type, &ifIndex), -1);
    EXPECT_EQ(getNextRelativePort(nullptr, &type, &ifIndex), -1);
}

TEST_F(SnmpPortMapTest, ConvertsNumbers)
{
    int32_t count4 = 0, count1 = 0;
    EXPECT_EQ(getSnmpPort(1, 5, &count4, &count1), 252);
    EXPECT_EQ(count4, 1);
    EXPECT_EQ(count1, 1);
    EXPECT_EQ(getSnmpPort(2, 1, &count4, &count1), -1);
    EXPECT_EQ(getRelativePort(253, &count4, &count1), 2);
    EXPECT_EQ(getRelativePort(3, &count4, &count1), -1);
}

TEST_F(SnmpPortMapTest, TellsTheProgressOfADownload)
{
    EXPECT_EQ(snmp_getFwdlStatus(), -2);
    const std::pair<const char*, int32_t> lines[] = {{"Installing (45%)\n(9%)", 45}, {"(100%)", 100}, {"Starting", 0}};
    for (const auto& [text, percentage] : lines) {
        ASSERT_TRUE(writeFile("/tmp/fwdl_prog.txt", text));
        EXPECT_EQ(snmp_getFwdlStatus(), percentage);
    }
}

} // namespace
} // namespace mox
