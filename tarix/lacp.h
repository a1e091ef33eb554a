// Port channels of Ethernet and GE ports, by name. Members are named "slot/port".
#pragma once

#include <cstdint>

// Models (see sysconModel) with differences in their port channels.
namespace ChannelModels {
constexpr int pelgrin = 201; // its members may be named without a slot
constexpr int pelgrinBlade = 211;
constexpr int quorbel = 202; // supports port channels in the default switch only
constexpr int withFixedAutoNegotiation[] = {203, 204};
} // namespace ChannelModels

extern "C" {

enum LacpCode : int32_t {
    LACP_EXISTS = -102,
    LACP_ABSENT = -103,
    LACP_IS_MEMBER = -105,
    LACP_NO_MEMBER = -106,
    LACP_NAME_TOO_LONG = -109,
    LACP_NAME_CHARACTERS = -110,
    LACP_NAME_START = -111,
    LACP_EMPTY = -139,
    LACP_NAME_OF_VLAN = -155,
};

constexpr int channelNameSize = 32;
constexpr int channelMemberLimit = 16;

[[nodiscard]] int is_ol2_capable_switch(void); // not 0: a query for dynamic channels also returns the static ones
[[nodiscard]] int is_ge_blade(int bladeId);
[[nodiscard]] int verify_num_lags_on_system(void); // negative: no further channel is possible

[[nodiscard]] int is_valid_agg_name(const char* channel);      // 0, or a LACP_NAME code
[[nodiscard]] int verify_lacp_agg_exists(const char* channel); // LACP_EXISTS or LACP_ABSENT, as the next
[[nodiscard]] int verify_lacp_agg_exists_key(int key);
[[nodiscard]] int get_lag_key_from_name(const char* channel); // above 0 when it exists
[[nodiscard]] int is_fcip_lag(const char* channel);           // not 0: its members are GE ports
[[nodiscard]] int get_lag_admin_state(const char* channel);   // 0: disabled
[[nodiscard]] int get_lag_oper_status(const char* channel);
[[nodiscard]] int check_for_empty_portchannel(const char* channel); // LACP_EMPTY or 0

constexpr int fastestNegotiatingSpeed = 9;
[[nodiscard]] int getPortchannelSpeed(const char* channel); // a speed code; 0: none, as the next
[[nodiscard]] int get_lag_speed_and_count(const char* channel, int* dynamicChannels, int* staticChannels);
uint64_t get_portchannel_speed_rest(const char* channel);        // bit/s
const char* get_portchannel_protocol_speed(const char* channel); // NULL: none
[[nodiscard]] int getPortchannelAutonegCfg(const char* channel);
[[nodiscard]] int verify_pelgrin_specific_autoneg_check(const char* channel); // not 0: it cannot be changed

// Single ports. With wantsBlade, get_slot returns the id of the blade, else 0. get_slot and get_PortNum return -1 for
// an invalid text.
[[nodiscard]] int get_slot(int* slot, const char** text, int wantsBlade);
[[nodiscard]] int get_PortNum(const char* text);
[[nodiscard]] int validate_fc_port(const char* name); // "3/ge5" or "1/5"; negative: no Ethernet or GE port
[[nodiscard]] int get_port_speed(int bladeId, int slot, int portInSlot);
[[nodiscard]] int validate_lan_mode(int slot, int portInSlot, int* autoNegotiation); // 0: it is in LAN mode
[[nodiscard]] int get_lag_name_from_member_port(const char* port, char channel[channelNameSize]); // or LACP_NO_MEMBER

// Lists of members. Empty entries are ignored.
using LacpMember = char[49];
enum LacpMemberChange : int32_t { LACP_ADD = 1, LACP_ADD_AT_CREATION = 2, LACP_REMOVE = 3 };
// 0, LACP_IS_MEMBER, LACP_NO_MEMBER or FCOE_MEMBERS_CONFLICT.
[[nodiscard]] int validate_member_ports(const LacpMember*, int count, const char* channel, int change, int);
// Negative on failure, as the next three.
[[nodiscard]] int validate_member_ports_rest(const LacpMember*, int count, const char* channel, int change, int bladeId,
                                             char refusal[1024]);
[[nodiscard]] int process_member_ports_to_back_end(const LacpMember*, int count, int change, int speed,
                                                   const char* channel, int autoNegotiation);
[[nodiscard]] int mox_add_range_ports(const char* channel, const char* range, char refusal[256]); // "3/4-7,3/9"
[[nodiscard]] int mox_delete_range_ports(const char* channel, const char* range, char refusal[256]);

struct LagCounters {
    struct Direction {
        uint64_t frames;
        uint64_t bytes;
        uint64_t unicast;
        uint8_t reserved24[8];
        uint64_t multicast;
        uint64_t broadcast;
        uint64_t vlan;
        uint32_t pause;
        uint8_t reserved60[4];
    };

    Direction in;
    uint8_t reserved64[16];
    Direction out;
    uint8_t reserved144[12];
    uint32_t crcErrors;
    uint32_t carrierLosses;
    uint32_t jabbers;
};
void get_fcip_lag_stats(const char* channel, LagCounters*, int);
[[nodiscard]] int get_fcip_lag_stats_clear(const char channel[channelNameSize], int); // 0 ok

} // extern "C"
