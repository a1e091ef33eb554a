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

enum AgPortType : int32_t { AG_F_PORT = 0, AG_N_PORT = 1, AG_OFFLINE_PORT = 0xff };
int agd_get_port_type(int port);

constexpr int AG_AUTO_POLICY = 2;     // ports find out by themselves whether they are F- or N-ports
int agd_is_policyenabled(int policy); // not 0: it is

// These three come from malloc; NULL for a port of another type.
struct AgFPortInfo {
    int32_t port;
    uint32_t address;
};
AgFPortInfo* agd_get_fport_info(int port);
struct AgNPortInfo {
    int32_t port;
    uint32_t address;
};
AgNPortInfo* agd_get_nport_info(int port);
struct AgDevice {
    uint8_t portWwn[8];
};
struct AgDevices {
    int32_t count;
    AgDevice* devices; // in the same block
};
AgDevices* agd_get_fport_wwninfo(int port);

} // extern "C"
