// States and settings of extension tunnels, circuits and data processors: codes and texts.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace mox {

// Never NULL: codes without a text give the table's "invalid" or "unknown".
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

// NULL for codes without a text.
const char* mox_esm_cir_admin_status_ntos(uint32_t code);
const char* mox_esm_arl_algo_ntos(uint32_t code);
const char* mox_esm_compression_ntos(int32_t code);

// The codes of texts in requests, which have to be written exactly so.
std::optional<int32_t> arlAlgorithm(std::string_view text);
std::optional<int32_t> compressionMode(std::string_view text);
int32_t mox_get_hacfg_val(std::string_view text); // -1: no such text
int32_t mox_get_qos_val(std::string_view text);

// Return codes of the extension manager's set calls: 32 means success as well.
int32_t mox_esm_get_set_error(int32_t rc);

} // namespace mox
