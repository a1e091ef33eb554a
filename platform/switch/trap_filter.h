// The filter of SNMP traps: which entry gets which version.
#pragma once

#include <cstdint>

namespace mox {

// Works on the filter's 56-byte field: "2,3;1,1;" (entry and version), "0,0;" for none.
enum TrapFilterChange : int32_t { TRAP_FILTER_ADD = 1, TRAP_FILTER_REMOVE = 2 };
int32_t MOXsnmpTrapFilterFlag(int32_t entry, char* text, uint32_t size, int32_t change, int32_t version);

} // namespace mox
