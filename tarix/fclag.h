// FC port channels, whose members are named "slot/port".
#pragma once

#include <cstdint>

extern "C" {

constexpr int fclagLimit = 96;
constexpr int fclagMemberLimit = 16;

[[nodiscard]] int verify_fclag_exist(const char* name, int* exists, int*);
[[nodiscard]] int verify_fclag_mbr_count(const char* name, int* count);
[[nodiscard]] int verify_fclag_and_fclag_mbr_exist(const char* name, const char* member, int* exists, int* isMember,
                                                   int*);

// Also stores the name of the channel that the port belongs to.
[[nodiscard]] int verify_fclag_mbr_exist(const char* member, int* isMember, int*, char name[32]);

[[nodiscard]] int fclag_member_admin_state_change(int slot, int portInSlot, int enable);

[[nodiscard]] int fclag_get_PortNum(const char* member); // -1 for an invalid name
enum FclagPortKind : int32_t { FCLAG_FC_PORT = -4, FCLAG_ICL_PORT = -6 };
[[nodiscard]] int fclag_validate_fc_port(const char* member); // an FclagPortKind, or another value for any other port

[[nodiscard]] int fclag_configGet_bm(const char* key, uint32_t* words, int bits); // 0 ok

// Sends a request to the port-channel daemon. 0 ok. The caller frees the reply. Requests and replies are big-endian.
enum FclagOperation : int32_t {
    FCLAG_CREATE = 2,
    FCLAG_DELETE = 4,
    FCLAG_ENABLE = 8,
    FCLAG_DISABLE = 16,
    FCLAG_ADD_MEMBER = 32,
    FCLAG_REMOVE_MEMBER = 64,
    FCLAG_SHOW = 256,
};
enum FclagFailure : int32_t {
    FCLAG_CONFIG_FAILED = -10003,
    FCLAG_NO_VIRTUAL_PORT = -10010,
    FCLAG_TOO_MANY = -10011,
    FCLAG_NOT_ADDED = -10014,
};
enum FclagMode : int32_t { FCLAG_QUERY = 1, FCLAG_CHANGE = 3 };
struct FclagHeader {
    int32_t reserved[3];
    char sender[28];
};
[[nodiscard]] int fclagd_make_vyx_ipc_call(int, int operation, const void* request, int length, void** reply,
                                           int* replyLength, int mode, FclagHeader*);

// The layout of FCLAG_SHOW. A request holds `oneChannel` and the name of a channel; the reply lists its members.
namespace FclagShow {
constexpr int32_t oneChannel = 512;
constexpr int32_t allChannels = 256; // used instead of oneChannel; the reply then has a record for each channel
constexpr int nameSize = 32;
constexpr int countAt = 20;
constexpr int membersAt = 88;
constexpr int memberSize = 56; // begins with "slot/port"
constexpr int linkStatusAt = 52;
} // namespace FclagShow

} // extern "C"
