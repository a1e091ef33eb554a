// Security databases that the switches of a fabric hand to each other.
#pragma once

#include <cstdint>

extern "C" {

constexpr int lastDistributedDatabase = 7; // 1 is that of the SCC policy, 2 of the DCC policy
int acceptDist(int database);              // 1: the switch accepts it, 0: it does not

} // extern "C"
