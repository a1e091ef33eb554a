// FC port channels, whose members are named "slot/port".
#pragma once

extern "C" {

int verify_fclag_mbr_exist(const char* member, int* isMember, int*, char name[32]); // of the channel
int fclag_member_admin_state_change(int slot, int portInSlot, int enable);

} // extern "C"
