// The daemon of the FC LAGs.
#include "tarix/fclag.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "platform/big_endian.h"
#include "tarix/port.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/events.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/presets.h"

using namespace tarix;
using mox::RecordReader;
using mox::RecordWriter;

namespace {

// A lag is shown as a port with this number plus its index, so index 3 becomes port 1603.
constexpr int firstVirtualPort = 1600;

std::map<std::string, FcLag>& lags()
{
    // Stands in when there is no current switch, so callers can search and loop without a check.
    // It is cleared on each call, so an entry put into it is gone at the next one.
    static auto& none = *new std::map<std::string, FcLag>;
    none.clear();
    return currentSwitch() ? currentSwitch()->part<FcLags>().byName : none;
}

bool has(const FcLag& lag, const std::string& member)
{
    // An empty string marks a free place, so it must not count as a member, or a lag with room
    // left would seem to contain it.
    return !member.empty() && std::ranges::count(lag.members, member) > 0;
}

int memberCount(const FcLag& lag)
{
    return int(lag.members.size() - std::ranges::count(lag.members, ""));
}

int portOf(const std::string& member)
{
    const auto [slot, portInSlot] = placeOf(member);
    return fchassisUserPortNumber(slot, 0, portInSlot);
}

// Writes the keys anew from the lags, into the working and the committed configuration alike. Code
// that changes a lag has to call this afterwards.
void storeKeys(LogicalSwitch& owner)
{
    for (auto* config : {&owner.config, &owner.committedConfig}) {
        // Without this, keys of deleted lags and removed members would remain, since the loop
        // below only adds.
        std::erase_if(*config, [](const auto& entry) { return entry.first.starts_with("fclagd."); });
        for (const auto& [name, lag] : owner.part<FcLags>().byName) {
            const auto index = std::to_string(lag.index);
            int32_t places = 0;
            for (size_t place = 0; place < lag.members.size(); ++place) {
                if (lag.members[place].empty())
                    continue;
                // One bit for each place in use. Members at places 0 and 2 get names under the
                // keys 1 and 4, and the number stored for the lag is 5, a bit map and not a count.
                places |= 1 << place;
                (*config)["fclagd.fclag.port.name." + index + '.' + std::to_string(1 << place)] = lag.members[place];
            }
            (*config)["fclagd.fclag.name." + index] = name;
            (*config)["fclagd.numberof.port.configured.infclag." + index] = places;
        }
    }
}

void writeLag(RecordWriter& reply, const std::string& name, const FcLag& lag)
{
    // The members are collected apart because the fields before them in the reply include isUp,
    // which is known only after the last member.
    RecordWriter members;
    bool isUp = false;
    for (const std::string& member : lag.members) {
        const int port = portOf(member);
        // With the lag disabled, each member is shown as down, whatever the state of its port. The
        // test for a negative port has to come before the lookup.
        const bool online = lag.enabled && port >= 0 && model().records.ports[port].state == PortRecord::ONLINE;
        if (!member.empty())
            members.text(member, FclagShow::linkStatusAt).u32(online);
        isUp |= online;
    }
    // A lag without members still takes up the room of one member record.
    if (members.size() == 0)
        members.skip(FclagShow::memberSize);
    char wwn[24];
    wwnfmt_r(portWwn(firstVirtualPort + lag.index, thisSwitch).data(), wwn, sizeof wwn);
    // For index 3 the first number is 0x20000000 | 4 << 7, that is 0x20000200.
    reply.u32(2u << 28 | (lag.index + 1) << 7).i32(firstVirtualPort + lag.index).i32(memberCount(lag));
    reply.i32(lag.enabled).i32(isUp).text(wwn, sizeof wwn).text(name, FclagShow::nameSize).record(members);
}

std::string show(RecordReader request)
{
    const bool all = request.i32() == FclagShow::allChannels;
    const auto wanted = request.text(FclagShow::nameSize);
    RecordWriter reply;
    // An unknown name is no error here: the count is 0 and no records follow.
    reply.at(8).u32(uint32_t(all ? lags().size() : lags().count(wanted)));
    for (const auto& [name, lag] : lags())
        if (all || name == wanted)
            writeLag(reply, name, lag);
    // The cut comes after the count has been written, so a shortened reply still tells how many
    // lags there are. It may end within a record.
    return reply.str().substr(0, currentSwitch()->part<FcLags>().longestReply);
}

// Takes the lowest free index, so with 0 and 2 in use the new lag gets 1. A name that exists
// already makes emplace fail and leaves the old lag as it is.
int create(const std::string& name)
{
    for (int index = 0; index < fclagLimit; ++index) {
        if (std::ranges::none_of(lags(), [&](const auto& lag) { return lag.second.index == index; }))
            return lags().emplace(name, FcLag{index}).second ? 0 : FCLAG_CONFIG_FAILED;
    }
    return FCLAG_TOO_MANY;
}

// Serves both directions: adding replaces an empty place by the member, removing replaces the
// member by an empty place. It fails if there is no such place.
int replaceMember(FcLag& lag, const std::string& old, const std::string& member)
{
    const auto place = std::ranges::find(lag.members, old);
    // A member may be in one lag only, this one included. Removal passes this test because has()
    // is false for the empty string.
    if (place == lag.members.end() ||
        std::ranges::any_of(lags(), [&](const auto& other) { return has(other.second, member); }))
        return FCLAG_CONFIG_FAILED;
    *place = member;
    return 0;
}

// Changes only the lags; the callers store the keys afterwards.
int change(int operation, const std::string& name, const std::string& member)
{
    if (operation == FCLAG_CREATE)
        return create(name);
    const auto found = lags().find(name);
    if (found == lags().end())
        return FCLAG_CONFIG_FAILED;
    if (operation == FCLAG_ADD_MEMBER)
        return replaceMember(found->second, "", member);
    if (operation == FCLAG_REMOVE_MEMBER)
        return replaceMember(found->second, member, "");
    if (operation == FCLAG_DELETE)
        lags().erase(found);
    else
        found->second.enabled = operation == FCLAG_ENABLE;
    return 0;
}

// A port that moves to another switch must not stay in the lags of the one it left. The keys are
// stored for that switch, which need not be the current one.
const Listener<PortMoved> leaveLag([](const PortMoved& moved) {
    LogicalSwitch* left = findSwitch(moved.from);
    if (moved.gePort || !left)
        return;
    const auto name = interfaceOf(model().ports.at(moved.port));
    for (auto& [lagName, lag] : left->part<FcLags>().byName)
        std::ranges::replace(lag.members, name, "");
    storeKeys(*left);
});

} // namespace

// Needs a current switch, as the keys are stored there. They are written once, after the last
// member.
void tarix::addFcLag(const std::string& name, const std::vector<std::string>& members)
{
    create(name);
    change(FCLAG_ENABLE, name, "");
    for (const auto& member : members)
        change(FCLAG_ADD_MEMBER, name, member);
    storeKeys(*currentSwitch());
}

int verify_fclag_exist(const char* name, int* exists, int*)
{
    const Call call(__func__);
    *exists = !call.fails && lags().contains(name);
    return call.code;
}

int verify_fclag_mbr_count(const char* name, int* count)
{
    const Call call(__func__);
    *count = !call.fails && lags().contains(name) ? memberCount(lags().at(name)) : 0;
    return call.code;
}

int verify_fclag_and_fclag_mbr_exist(const char* name, const char* member, int* exists, int* isMember, int*)
{
    const Call call(__func__);
    *exists = !call.fails && lags().contains(name);
    *isMember = *exists && has(lags().at(name), member);
    return call.code;
}

int verify_fclag_mbr_exist(const char* member, int* isMember, int*, char name[32])
{
    const Call call(__func__);
    *isMember = 0;
    if (call.fails)
        return call.code;
    // The name is written only on a hit, cut to 31 characters, so callers have to look at isMember
    // first.
    for (const auto& [lagName, lag] : lags()) {
        if (!has(lag, member))
            continue;
        *isMember = 1;
        snprintf(name, 32, "%s", lagName.c_str());
    }
    return 0;
}

int fclag_member_admin_state_change(int, int, int)
{
    const Call call(__func__);
    return call.code;
}

int fclag_get_PortNum(const char* member)
{
    return placeOf(member).port;
}

int fclag_validate_fc_port(const char* member)
{
    const Call call(__func__);
    const int port = portOf(member);
    if (call.fails || port < 0 || !currentSwitch())
        return call.fails ? call.code : -1;
    const PortRecord& record = model().records.ports[port];
    const uint8_t membership = currentSwitch()->ports.fc[port];
    // Comes before the test of the type, so an ICL port gets its own code whatever its type or
    // membership.
    if (record.attributes & PortRecord::ICL)
        return FCLAG_ICL_PORT;
    const bool isFc = !(record.kind & PortRecord::ETHERNET) && (membership & PortMap::TYPE) != PortMap::FCOE;
    return isFc && membership & PortMap::MEMBER ? FCLAG_FC_PORT : -1;
}

int fclag_configGet_bm(const char* key, uint32_t* words, int bits)
{
    const Call call(__func__);
    if (call.fails || strcmp(key, "fclagd.numberof.fclag.configured") != 0)
        return call.fails ? call.code : -1;
    // Clears whole words, so bits has to be a multiple of 32. With 64 bits, a lag of index 35 sets
    // bit 3 of the second word.
    std::fill_n(words, bits / 32, 0);
    for (const auto& [name, lag] : lags())
        if (lag.index < bits)
            words[lag.index / 32] |= 1u << lag.index % 32;
    return 0;
}

int fclagd_make_vyx_ipc_call(int, int operation, const void* bytes, int length, void** reply, int* replyLength, int,
                             FclagHeader*)
{
    const Call call(__func__);
    if (call.fails || !currentSwitch())
        return call.fails ? call.code : -1;
    RecordReader request(bytes, length);
    if (operation == FCLAG_SHOW) {
        // The reply is a malloc'ed copy that outlives this call and passes to the caller. The
        // extra byte keeps an empty answer from asking for 0 bytes.
        const std::string answer = show(request);
        *reply = memcpy(malloc(answer.size() + 1), answer.data(), answer.size());
        *replyLength = int(answer.size());
        return 0;
    }
    const auto name = request.at(16).text(FclagShow::nameSize);
    const int status = change(operation, name, request.text(48));
    // Runs after a refused change too. The keys follow from the lags, which such a change leaves
    // alone.
    storeKeys(*currentSwitch());
    return status;
}
