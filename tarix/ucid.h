// The Ethernet switch service.
#pragma once

#include <cstdint>

extern "C" {

int vyxconfig_ethsw_supported(void); // above 0: supported

int is_lacp_capable_switch(void); // 1: it is, as the next
int is_switch_FCoE_capable(void);
int mox_ValidateEnode(uint32_t count, char refusal[256]); // 0: the switch can admit so many ENodes

enum UcidService : int32_t { UCID_FCOE = 1, UCID_LACP = 3, UCID_INTERFACES = 4 };
enum UcidMode : int32_t { UCID_STATUS_QUERY = 1, UCID_REQUEST = 2 };
struct UcidError {
    int32_t number;
    int32_t reserved4;
    int32_t size;
    char source[28];
};
// Requests and replies are big-endian records. The reply comes from malloc, also after a failure; NULL: no data.
int ucid_make_vyx_ipc_call(int service, int message, const void* request, int length, void** reply, int* replyLength,
                           int mode, UcidError*);

} // extern "C"
