// Requests to the statistics daemon, which keeps the sampled histories.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

enum class MOX_DumpStatus : int32_t {
    Written = 0,
    CannotOpenFile = -1,
    NothingToReport = -2, // but for performance groups
    NoMemory = -3,
    NoBackEnd = -4,
    WrongReplySize = -5,
    InvalidThread = -6,
    TransportFailed = -7,
    TimedOut = -8,
    NoGroupsToReport = -9,
    NoGroupName = -10,
};

// The daemon answers an enumeration itself: it writes into the REST response file of the calling thread.
MOX_DumpStatus dump_wyr_port_perf_file(void);
MOX_DumpStatus dump_wyr_port_stats_file(void);
MOX_DumpStatus dump_wyr_tw_port_stats_file(void); // flow statistics of the ports
MOX_DumpStatus dump_wyr_to_pg_stats_file(void);   // the traffic optimizer's performance groups

// The two below give what the transport says: 0, or -5 when a minute has passed without a reply, or another
// negative failure.

// Has the daemon write the performance samples of the ports into its JSON file.
int32_t wyrdc_lib_dump_port_perf_json_file(void);

// Has the daemon act as if the processor were busy. The meaning of the two numbers is the daemon's.
int32_t simulate_wyr_cpu_busy_tm(int32_t first, int32_t second);

} // extern "C"
#pragma GCC visibility pop
