// Requests to the statistics daemon for the switch's own programs. Both give what the transport says: 0, or -5
// when a minute has passed without a reply, or another negative failure.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// Has the daemon write the performance samples of the ports into its JSON file.
int32_t wyrdc_lib_dump_port_perf_json_file(void);

// Has the daemon act as if the processor were busy. The meaning of the two numbers is the daemon's.
int32_t simulate_wyr_cpu_busy_tm(int32_t first, int32_t second);

} // extern "C"
#pragma GCC visibility pop
