// FC port channels, whose members are named "slot/port".
#pragma once

#include <cstdint>

extern "C" {

int verify_fclag_mbr_exist(const char* member, int* isMember, int*, char name[32]); // of the channel
int fclag_member_admin_state_change(int slot, int portInSlot, int enable);

// Asks the port-channel daemon. 0 ok; the reply comes from malloc. Requests and replies are big-endian.
enum FclagOperation : int32_t { FCLAG_SHOW = 256 };
enum FclagMode : int32_t { FCLAG_QUERY = 1, FCLAG_CHANGE = 3 };
struct FclagHeader {
    int32_t reserved[3];
    char sender[28];
};
int fclagd_make_vyx_ipc_call(int, int operation, const void* request, int length, void** reply, int* replyLength,
                             int mode, FclagHeader*);

// FCLAG_SHOW of one channel: the command and the channel's name; the reply lists its members.
namespace FclagShow {
constexpr int32_t oneChannel = 512;
constexpr int nameSize = 32;
constexpr int countAt = 20;
constexpr int membersAt = 88;
constexpr int memberSize = 56; // begins with "slot/port"
constexpr int linkStatusAt = 52;
} // namespace FclagShow

} // extern "C"
