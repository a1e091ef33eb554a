// What the ports family offers to the others.
#pragma once

#include <span>

#include "core/kit/provider.h"

namespace mox {

// The keys of the modules in the GE ports, as objects of Zorvant_Media.
MOX_Result mox_EnumerateGigeMediaInstanceKeys(MOX_Session*, MOX_InstanceList* out);

// ---- The statistics daemon
//
// It keeps the sampled histories, and writes the answer to their enumerations itself: into the REST response
// file of the calling thread.

enum class DumpStatus : int32_t {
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

DumpStatus dump_wyr_port_perf_file();
DumpStatus dump_wyr_port_stats_file();
DumpStatus dump_wyr_tw_port_stats_file(); // flow statistics of the ports
DumpStatus dump_wyr_to_pg_stats_file();   // the traffic optimizer's performance groups

struct DumpFailure {
    DumpStatus status;
    const char* text;
    int32_t code = 0xff1509;
};

// The answer of an enumeration whose dump came to that status: no list, the empty list, or an error. `ownWords`
// are the failures that the class reports otherwise than the history of the port counters does.
MOX_Result answerToDump(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out, DumpStatus,
                        std::span<const DumpFailure> ownWords = {});

} // namespace mox
