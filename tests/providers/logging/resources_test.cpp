#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

using Resources = LoggingTest;

TEST_F(Resources, InterfacesAreThoseOfThisMachine)
{
    EXPECT_VALUES(read("Netstat_Interface_Info", {{"InterfaceName", "lo"}}), {"IpAddress", "127.0.0.1"},
                  {"Flag", "LRU"}, {"IsManagement", "0"});
    EXPECT_VALUES(read("Netstat_Interface_Info", {{"InterfaceName", "no-such-one"}}),
                  {"error", "object: cant find INTERFACENAME"});
}

TEST_F(Resources, PlainSessionsSeeTwoAreasAndRestOneObject)
{
    session.flags = 0;
    const auto area = [&](const char* number) { return read("SysMonitor", {{"Area", number}}); };
    const auto total = area("2")["TotalAvailable"];
    EXPECT_GT(std::stoi(total), 0);
    EXPECT_VALUES(area("2"), {"Limit", "0"});
    EXPECT_VALUES(area("1"), {"TotalAvailable", "0"});
    EXPECT_VALUES(area("3"), {"error", "object: Area is Invalid"});
    tarix::fail("get_cpu_details", -1);
    EXPECT_VALUES(
        area("1"),
        {"error", "object: Unable to get the monitor information; Unable to fetch the CPU details (opcode 1)"});

    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(columns(list("SysMonitor"), "TotalAvailable"), Texts{total});
    tarix::fail("hwMsGetHwHealthData", -1);
    EXPECT_EQ(columns(list("SysMonitor"), "TotalAvailable"), Texts{"0xff1002 Backend API has failed"});
}

} // namespace
} // namespace mox::test
