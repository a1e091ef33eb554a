// The Ethernet switch service.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int vyxconfig_ethsw_supported(void); // above 0: supported

[[nodiscard]] int is_lacp_capable_switch(void); // 1: it is, as the next
[[nodiscard]] int is_switch_FCoE_capable(void);
[[nodiscard]] int mox_ValidateEnode(uint32_t count, char refusal[256]); // 0: the switch can admit so many ENodes

enum UcidService : int32_t { UCID_FCOE = 1, UCID_LACP = 3, UCID_INTERFACES = 4 };
enum UcidMode : int32_t { UCID_STATUS_QUERY = 1, UCID_REQUEST = 2 };
struct UcidError {
    int32_t number;
    int32_t reserved4;
    int32_t size;
    char source[28];
};
// Requests and replies are big-endian records. The caller frees the reply, also after a failure. NULL means no data.
[[nodiscard]] int ucid_make_vyx_ipc_call(int service, int message, const void* request, int length, void** reply,
                                         int* replyLength, int mode, UcidError*);
// The same for the standby control processor. Before the call, `reply` must point to a zeroed block. Free what it
// points to afterwards.
[[nodiscard]] int ucid_make_vyx_ipc_call_standby(int service, int message, const void* request, int length,
                                                 void** reply, int* replyLength, int mode, UcidError*);
void ucid_lib_map_errnum_to_string(int service, int message, const UcidError*, char* text, int size);

// Interfaces are named "slot/port".
constexpr int ucidIsMember = -105; // the result of the next two functions when the interface belongs to a port channel
struct UcidMembership {
    uint8_t reserved0[4];
    uint32_t priority;
    int32_t shortTimeout;
    uint8_t reserved12[4];
    char interface[48];
    uint8_t reserved64[8];
    char channel[32];
    uint8_t reserved104[8];
    uint8_t hasTimeout;
    uint8_t reserved113[7];
};
[[nodiscard]] int get_lacp_port_channel_info_for_the_eth_port(const char* interface, UcidMembership*);
[[nodiscard]] int verify_lacp_port_available(const char* interface, char channel[32], int*);
[[nodiscard]] int is_static_lag(const char* channel);

// 0: the port belongs to no port channel any more.
[[nodiscard]] int ucid_delete_port_from_lag(int slot, int portInSlot, int port);

[[nodiscard]] int mox_is_lldp_profile_exists(const char* name);            // its index; -1: there is none
[[nodiscard]] int ucid_get_fcoe_provision_for_intf(const char* interface); // negative on failure, 0 none, 3 UCS mode

} // extern "C"
