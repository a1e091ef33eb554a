// GE ports and texts for the codes of the extension service, for classes of extension tunnels and circuits.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// ---- GE ports of the current logical switch

// Calls the visitor for each enabled GE port until it fails, and returns that failure. `visited` receives the number of
// successful calls.
typedef MOX_Result MOX_GigePortVisitor(int32_t index, int32_t slot, int32_t port, void* context);
MOX_Result for_each_GigE_port(MOX_GigePortVisitor*, int32_t* visited, void* context);

// The index of the next GE port that can carry tunnels, or -1 after the last. Begin with -1.
int32_t getNextGigePort(int32_t previous);

// Makes an object with the keys of the class "ZORVANT_FCIPStats". A plug-in module must provide that class.
MOX_Result createFCIPPortStatsObjectKeys(MOX_Session*, const uint8_t targetWwn[8], MOX_Instance** out, int32_t slot,
                                         int32_t port, int32_t index);

// ---- Codes and their texts, which are constants

// For an unknown code these return "invalid", "unknown" or "not-applicable", never NULL.
const char* mox_esmtcp_operation_mode(uint32_t code);
const char* mox_esm_hacfg_ntos(uint32_t code);
const char* mox_esm_dp_state_ntos(uint32_t code);
const char* mox_esm_dp_hastate_ntos(uint32_t code);
const char* mox_esm_hclstage_ntos(uint32_t code);
const char* mox_esm_dpcom_ntos(uint32_t code);
const char* mox_esm_qos_str(uint32_t code);
const char* mox_esm_arl_type(uint32_t code);
const char* mox_esm_tnlcir_op_status(uint32_t code);
const char* mox_esm_llalg_ntos(uint32_t code);
const char* mox_esm_ntos_peerboardtype(uint32_t boardType);

// NULL for an unknown code.
const char* mox_esm_cir_admin_status_ntos(uint32_t code);

// These two convert in both directions. For a code they return its text, or NULL. With the code MOX_CODE_OF_TEXT they
// look up the given text instead: they store its code in `out` and return the text, or NULL for an unknown text.
enum : int32_t { MOX_CODE_OF_TEXT = static_cast<int32_t>(0xDEADBEEF) };
const char* mox_esm_arl_algo_ntos(int32_t code, const char* text, int32_t* out);
const char* mox_esm_compression_ntos(int32_t code, const char* text, int32_t* out);

// The code of a text; -1 for an unknown one.
int32_t mox_get_hacfg_val(const char* text);
int32_t mox_get_qos_val(const char* text);

} // extern "C"
#pragma GCC visibility pop
