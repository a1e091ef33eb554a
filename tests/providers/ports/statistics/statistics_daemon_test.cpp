/*
 * Checks how replies and transport errors of the statistics daemon become status codes. A test
 * places a raw reply or a failure in the simulated daemon, calls the dump functions and compares
 * their results. The journal of sent messages then shows what really went out.
 */
#include <mox/statistics.h>

#include "providers/ports/ports.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/ports/statistics_daemon.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

using StatisticsDaemonTest = SwitchTest;
using enum MOX_DumpStatus;

TEST_F(StatisticsDaemonTest, EachMessagePassesItsOwnRefusals)
{
    // The same code can mean different things by message: -2 is nothing to report for the port
    // dumps but counts as written for the groups, while -9 and -10 are refusals for groups alone.
    // Two words or no bytes are a wrong size.
    const struct {
        std::string reply;
        DumpStatus ports, groups;
    } cases[] = {
        {tarix::words({-1}), CannotOpenFile, CannotOpenFile},
        {tarix::words({-2}), NothingToReport, Written},
        {tarix::words({-3}), Written, Written},
        {tarix::words({-9}), Written, NoGroupsToReport},
        {tarix::words({-10}), Written, NoGroupName},
        {tarix::words({0, 0}), WrongReplySize, WrongReplySize},
        {"", WrongReplySize, WrongReplySize},
    };
    for (const auto& [reply, ports, groups] : cases) {
        tarix::model().part<tarix::StatisticsDaemon>().reply = reply;
        EXPECT_EQ(dump_wyr_port_perf_file(), ports);
        EXPECT_EQ(dump_wyr_port_stats_file(), ports);
        EXPECT_EQ(dump_wyr_tw_port_stats_file(), ports);
        EXPECT_EQ(dump_wyr_to_pg_stats_file(), groups);
    }
}

TEST_F(StatisticsDaemonTest, FailuresOfTheTransportAreNotRepeated)
{
    tarix::fail("ipcSendRcv", -5);
    EXPECT_EQ(dump_wyr_port_perf_file(), TimedOut);
    tarix::fail("ipcSendRcv", -1);
    EXPECT_EQ(dump_wyr_port_perf_file(), TransportFailed);
    tarix::fail("ipcSendRcv", -5);
    // Here the transport code is returned as it is, not turned into a dump status.
    EXPECT_EQ(simulate_wyr_cpu_busy_tm(1, 2), -5);

    EXPECT_EQ(wyrdc_lib_dump_port_perf_json_file(), 0);
    EXPECT_EQ(simulate_wyr_cpu_busy_tm(1, 2), 0);
    // Three calls failed before, yet two messages are recorded. A repeat after a failure would
    // have added an entry.
    EXPECT_EQ(tarix::journal(tarix::Event::Sent), (std::vector<std::string>{"wyrdc 1", "wyrdc 7"}));
}

} // namespace
} // namespace mox::test
