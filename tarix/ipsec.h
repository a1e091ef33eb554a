// The IPsec policies of the extension service.
#pragma once

#include <cstdint>

extern "C" {

// As a key, it has zeros behind the processor.
struct EsmIpsecPolicy {
    char name[32];
    int32_t processor; // -1: any
    uint8_t reserved36[380];
};

// Return 0, or a code that esm_lasterr explains. The caller frees the array.
[[nodiscard]] int esm_ipsec_get(int application, const EsmIpsecPolicy* key, int, EsmIpsecPolicy** out, int* count);

// Restarts the IKE sessions of the policy.
[[nodiscard]] int esm_ipsec_restart(int application, const EsmIpsecPolicy* key);

} // extern "C"
