// The IPsec policies of the extension service.
#pragma once

#include <cstdint>

extern "C" {

struct EsmIpsecPolicy {
    char name[32];
    int32_t processor; // -1: any
};

// 0, or a code for esm_lasterr. The third number is 0; the array comes from malloc.
[[nodiscard]] int esm_ipsec_get(int application, const EsmIpsecPolicy* key, int, EsmIpsecPolicy** out, int* count);
[[nodiscard]] int esm_ipsec_restart(int application, const EsmIpsecPolicy* key); // its IKE sessions

} // extern "C"
