// The filter of SNMP traps, which lists entries and their SNMP versions.
#pragma once

#include <cstdint>

namespace mox {

// Adds a pair to the filter's 56-byte text or removes it. The text has an entry and a version for each pair,
// "2,3;1,1;", or is "0,0;" when there is none.
enum TrapFilterChange : int32_t { TRAP_FILTER_ADD = 1, TRAP_FILTER_REMOVE = 2 };
int32_t MOXsnmpTrapFilterFlag(int32_t entry, char* text, uint32_t size, int32_t change, int32_t version);

} // namespace mox
