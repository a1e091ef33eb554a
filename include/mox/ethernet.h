// The Ethernet side of the switch, for front ends and plug-in modules.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Error records for codes of the FCoE daemon and of the Ethernet library.
mox_obj_err_t mox_get_fcoe_errstr(int32_t code);
mox_obj_err_t mox_get_dce_errstr(int32_t code);

uint64_t getCEEPortSpeed(uint32_t code);   // bit/s; 0 for a code that is none
const char* get_mode_string(int32_t mode); // "L3", "L2" or "None"

// The start of an interface's record.
struct MOX_CeeInterface {
    int32_t reserved0[3];
    int32_t mode; // 1: layer 2
    int32_t reserved16;
    int32_t layer2Type;
};
const char* get_L2Type_string(const MOX_CeeInterface*); // "Access", "Converged", "Trunk", "Invalid" or "NA"

// Writes "0011.2200.0a01", 15 bytes, and returns the text.
char* dce_macprint(const uint8_t mac[6], char* text);

// Hands two words to the daemon. 0 when it has taken them, else -1.
int32_t moxd_ipi_send_req(uint32_t first, uint32_t second);

// The daemon's interfaces, from malloc: an int32 count, four zero bytes, and records of 128 bytes. Else -1, or the
// status of the transport or of the daemon.
int32_t getAllCEEPhyTEInterface(void** out);

// Provisions a port channel for FCoE (operation 1) or takes that away (0). Negative on failure, which the message
// explains. The unnamed arguments are not used.
int32_t mox_SetFcoePropertiesOnLAG(const void*, const void*, const void*, const char* name, int32_t operation,
                                   int32_t fcoeMode, int32_t, char* message, int32_t messageSize);

// The blade of the first member of one of the Ethernet service's port-channel records; -1: not known.
int32_t mox_get_fclag_bl_id(const void* records, int32_t index, int32_t* noMember);

// These check platform and key, and change nothing: the method LLDPOperations clears counters and neighbours.
MOX_Result mox_SetLLDPStatsInstance(MOX_Session*, MOX_Instance*);
MOX_Result mox_SetLLDPNbrInstance(MOX_Session*, MOX_Instance*);

} // extern "C"
#pragma GCC visibility pop
