// Requests to the statistics daemon, which keeps the sampled histories.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

enum class MOX_DumpStatus : int32_t {
    Written = 0,
    CannotOpenFile = -1,
    NothingToReport = -2, // performance groups use NoGroupsToReport
    NoMemory = -3,
    NoBackEnd = -4,
    WrongReplySize = -5,
    InvalidThread = -6,
    TransportFailed = -7,
    TimedOut = -8,
    NoGroupsToReport = -9,
    NoGroupName = -10,
};

// The daemon writes the result of these enumerations directly into the REST response file of the calling thread.
MOX_DumpStatus dump_wyr_port_perf_file(void);
MOX_DumpStatus dump_wyr_port_stats_file(void);
MOX_DumpStatus dump_wyr_tw_port_stats_file(void); // flow statistics of the ports
MOX_DumpStatus dump_wyr_to_pg_stats_file(void);   // the traffic optimizer's performance groups

// The two functions below return 0, -5 when there was no reply for a minute, or another negative code of the transport.

// Tells the daemon to write the performance samples of the ports to its JSON file.
int32_t wyrdc_lib_dump_port_perf_json_file(void);

// Tells the daemon to behave as if the processor were busy. The two numbers are passed on to it.
int32_t simulate_wyr_cpu_busy_tm(int32_t first, int32_t second);

} // extern "C"
#pragma GCC visibility pop
