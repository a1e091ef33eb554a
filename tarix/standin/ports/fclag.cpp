#include "tarix/fclag.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "tarix/port.h"
#include "tarix/standin/call.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/ports/trunks.h"

using namespace tarix;

namespace {

bool isUp(const std::string& member)
{
    int slot = -1;
    int portInSlot = -1;
    sscanf(member.c_str(), "%d/%d", &slot, &portInSlot);
    const int port = fchassisUserPortNumber(slot, 0, portInSlot);
    return port >= 0 && model().records.ports[port].state == PortRecord::ONLINE;
}

std::string showChannel(const std::vector<std::string>& members)
{
    std::string reply = std::string(FclagShow::countAt, '\0') + words({int32_t(members.size())});
    reply.resize(FclagShow::membersAt);
    for (const std::string& member : members) {
        std::string name = member;
        name.resize(FclagShow::linkStatusAt);
        reply += name + words({isUp(member)});
    }
    return reply;
}

} // namespace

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

int fclagd_make_vyx_ipc_call(int, int operation, const void* request, int length, void** reply, int* replyLength, int,
                             FclagHeader*)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string asked(static_cast<const char*>(request), length);
    if (operation != FCLAG_SHOW || wordOf(asked, 0) != FclagShow::oneChannel)
        return -1;
    const auto& channels = model().part<Trunks>().channels;
    const auto channel = channels.find(asked.c_str() + sizeof(int32_t));
    if (channel == channels.end())
        return -1;
    const std::string answer = showChannel(channel->second);
    *reply = memcpy(malloc(answer.size()), answer.data(), answer.size());
    *replyLength = int(answer.size());
    return 0;
}
