// Data and settings of the chassis that are only available through commands of the switch OS.
#pragma once

#include <array>

#include "core/kit/provider.h"

namespace mox {

struct IdleTimeouts { // in minutes; 0 for no time-out, no value if it is not known
    std::optional<uint32_t> shell;
    std::optional<uint32_t> session;
};

struct SystemLoad {
    int32_t users = 0;
    double averages[3] = {}; // over 1, 5 and 15 minutes
};

enum MemoryFigure { TOTAL_MEMORY, USED_MEMORY, FREE_MEMORY, SHARED_MEMORY, CACHE_MEMORY, AVAILABLE_MEMORY };
using MemoryFigures = std::array<uint64_t, 6>; // KiB

// These refuse the request if the command fails or its output cannot be read.
IdleTimeouts readIdleTimeouts(const ObjectRequest&);
SystemLoad readSystemLoad(const ObjectRequest&);
MemoryFigures readMemoryFigures(const ObjectRequest&);

// These report a failure as an error of the operation, but a TCP level outside 1 to 5 as an error of the object.
bool setShellTimeout(const ObjectRequest&, uint32_t minutes);
bool setSessionTimeout(const ObjectRequest&, uint32_t minutes);
std::optional<uint32_t> mox_GetTcpTimeoutLevel(const ObjectRequest&);
bool mox_SetTcpTimeoutLevel(const ObjectRequest&, int32_t level);

} // namespace mox
