// Port channels as the Ethernet service reports them, and the requests that change them.
#pragma once

#include "providers/ethernet/cee/requests.h"
#include "tarix/lacp.h"

namespace mox {

struct ChannelRecord {
    enum Mode : uint8_t { STATIC = 0, LACP = 1 };
    struct Member {
        std::string port;
        uint16_t sync; // 1: in sync
        bool isPrimary;
        uint16_t timeout;
    };

    std::string name;
    uint16_t key = 0;
    uint8_t mode = STATIC;
    std::string systemMac;
    uint16_t systemPriority = 0;
    uint32_t interfaceIndex = 0;
    uint16_t operationalState = 0;
    std::vector<Member> members;
};

// These refuse the request when port channels are not supported, or when the channel cannot be read.
void requirePortChannels(const ObjectRequest&);
ChannelRecord queryChannel(const ObjectRequest&, const std::string& name);

// Refuses port channels of other logical switches, as if they did not exist: those with members there and none here.
void requireOwnChannel(const ObjectRequest&, const std::string& name);

// Whether a port "slot/port" is in the current logical switch; no value when it is in none.
std::optional<bool> isPortHere(const std::string& port);

mox_obj_err_t channelError(std::string_view text);
mox_obj_err_t channelAbsent(const std::string& name);

// Whether the port channel is shown to clients: it has GE ports or no members.
bool isShown(const ChannelRecord&);

// The reply to a REST Get of a port channel that is not shown. It has only the name, because zeros would be taken for
// real values.
MOX_Result leaveValuesOut(MOX_Instance&);

using ChannelFill = MOX_Result (*)(MOX_Session*, MOX_Instance&, const ChannelRecord&);
MOX_Result enumerateChannels(MOX_Session*, const MOX_ClassId*, MOX_InstanceList* out, ChannelFill);

// What plain replies show in the two properties that add and remove members.
constexpr char noPorts[] = "0";

// A member's name as the services write it, without leading zeros in the slot.
std::string memberText(const std::string& port);

struct ChannelChange {
    enum Operation : uint32_t {
        CREATE = 0x2,
        DELETE = 0x4,
        ENABLE = 0x8,
        DISABLE = 0x10,
        AUTO_NEGOTIATION = 0x80,
        SYSTEM_PRIORITY = 0x200,
    };

    int send() const; // returns 0 or the service's status

    std::string name;
    uint32_t operations = 0;
    uint32_t systemPriority = 0;
    int32_t key = 0;
    bool isDynamic = false;
    bool negotiates = false;
};

// Create, Set and Delete of a REST or JSON request.
MOX_Result mox_processRestRequestForAllOperations(MOX_Session*, MOX_Instance&, int32_t opcode);

} // namespace mox
