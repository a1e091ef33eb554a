// Routing in the fabric.
#pragma once

extern "C" {

int fspfClearDb(void);

// The links between switches as lines of six numbers, "%d,%d,%d,%d,%d,%d": domain and
// neighbour's domain, port and neighbour's port, cost, speed.
int fspfGetTopoSize(void); // bytes with the NUL; below 1: there are no links
int fspfGetTopology(char* text, int size, int* links); // the number of links too

} // extern "C"
