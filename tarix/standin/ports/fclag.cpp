#include "tarix/fclag.h"

#include <algorithm>
#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/ports/trunks.h"

using namespace tarix;

int verify_fclag_mbr_exist(const char* member, int* isMember, int*, char name[32])
{
    const Call call(__func__);
    *isMember = 0;
    if (call.fails)
        return call.code;
    for (const auto& [channel, members] : model().part<Trunks>().channels) {
        if (std::ranges::find(members, member) == members.end())
            continue;
        *isMember = 1;
        snprintf(name, 32, "%s", channel.c_str());
    }
    return 0;
}

int fclag_member_admin_state_change(int, int, int)
{
    const Call call(__func__);
    return call.code;
}
