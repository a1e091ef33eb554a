// Access Gateway: N-ports that reach the fabric for F-ports.
#pragma once

#include <cstdint>

extern "C" {

int aglib_get_nport_master(int port); // of an N-port trunk; 255: none

// The F-ports that are mapped to an N-port, all anew. 0 ok.
int agd_portcfgnporttopo(int nPort, const uint8_t* fPorts, int count);

// Makes a port an N-port, or one of the others again. 0 ok, -34 when it is so already.
int agd_portcfgnport(int port, int enable);

// Why an operation failed: 1 any, 2 disabling and 3 enabling Access Gateway mode.
void ag_errto_string(int operation, int code, char* text, int size);

} // extern "C"
