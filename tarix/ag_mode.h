// Access Gateway: the mode itself, its policies, and how it balances its ports.
#pragma once

#include <cstdint>

extern "C" {

enum AgOperation : int32_t { AG_ANY_OPERATION = 1, AG_DISABLING = 2, AG_ENABLING = 3 }; // for ag_errto_string

[[nodiscard]] int ag_mode_supported(void);
[[nodiscard]] int agd_mode_set(int enable); // 0, or a set of error bits; the switch has to be rebooted afterwards
[[nodiscard]] int agd_get_error_code_from_error_bitmap(int bits);
[[nodiscard]] int snmpAGCfgUpdate(int enable);

constexpr int AG_ADS_POLICY = 4;                           // Advanced Device Security
[[nodiscard]] int aglib_setpolicy(int policy, int enable); // 0 ok

enum AgBalancing : int32_t { AG_BALANCING_ENABLE = 1, AG_BALANCING_DISABLE = 2, AG_BALANCING_FORCE = 4 };
enum AgPortKind : int32_t { AG_F_PORTS = 6, AG_N_PORTS = 7 };
constexpr int AG_BALANCING_NOT_APPLICABLE = -36;
// Scope and group are -1 for the whole switch. With AG_BALANCING_FORCE the kind is -1 as well.
[[nodiscard]] int agd_automapbalance(int action, int kind, int scope, int group);
[[nodiscard]] int agd_is_automapbal_fport_enabled(void); // 1, 0, not applicable, or a code of the service
[[nodiscard]] int agd_is_automapbal_nport_enabled(void);

} // extern "C"
