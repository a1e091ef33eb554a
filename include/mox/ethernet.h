// Ethernet ports and port channels, for front ends and plug-in modules.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Build an error record for an error code of the FCoE daemon or of the Ethernet library.
mox_obj_err_t mox_get_fcoe_errstr(int32_t code);
mox_obj_err_t mox_get_dce_errstr(int32_t code);

uint64_t getCEEPortSpeed(uint32_t code);   // bit/s; 0 for an unknown code
const char* get_mode_string(int32_t mode); // "L3", "L2" or "None"

// The first fields of the record of an Ethernet interface.
struct MOX_CeeInterface {
    int32_t reserved0[3];
    int32_t mode; // 1: layer 2
    int32_t reserved16;
    int32_t layer2Type;
};
const char* get_L2Type_string(const MOX_CeeInterface*); // "Access", "Converged", "Trunk", "Invalid" or "NA"

// Writes "0011.2200.0a01", 15 bytes, and returns the text.
char* dce_macprint(const uint8_t mac[6], char* text);

// Sends two words to the daemon. 0 when the daemon has accepted them, else -1.
int32_t moxd_ipi_send_req(uint32_t first, uint32_t second);

// Fetches the Ethernet interfaces that the daemon knows, in a block for the caller to free: an int32_t count, four zero
// bytes, then a record of 128 bytes for each. Returns 0, -1, or the error code of the transport or the daemon.
int32_t getAllCEEPhyTEInterface(void** out);

// Provisions a port channel for FCoE (operation 1) or removes the provisioning (0). A negative result is a failure,
// which the message explains. Unnamed arguments are ignored.
int32_t mox_SetFcoePropertiesOnLAG(const void*, const void*, const void*, const char* name, int32_t operation,
                                   int32_t fcoeMode, int32_t, char* message, int32_t messageSize);

// The id of the blade that holds the first member of a port channel, or -1. `records` are port-channel records of the
// Ethernet service.
int32_t mox_get_fclag_bl_id(const void* records, int32_t index, int32_t* noMember);

// These only check the platform and the key. To clear LLDP counters or neighbours, use the method LLDPOperations.
MOX_Result mox_SetLLDPStatsInstance(MOX_Session*, MOX_Instance*);
MOX_Result mox_SetLLDPNbrInstance(MOX_Session*, MOX_Instance*);

} // extern "C"
#pragma GCC visibility pop
