// Questions about ports to the configuration server of any switch of the fabric.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/switch/wwn.h"

namespace mox {

struct ListedPort {
    Wwn name;
    uint8_t moduleType;
    uint8_t transmitterType;
    uint8_t portType;
};

struct AttachedPort {
    Wwn switchName;
    Wwn portName;
    int32_t number;
    int32_t type;
};

// Other statuses than these and 0 are the transport's.
enum PortQueryStatus : int32_t {
    QUERY_NOT_ENCODED = -2,
    QUERY_NO_SUCH_SWITCH = -5,
    QUERY_NOT_DECODED = -6, // also when the switch has nothing to say
};

template <typename Entry>
struct PortReply {
    int32_t status;
    std::vector<Entry> entries;
};

// Both in XDR. The target is the switch as the request's Admin Domain sees it.
PortReply<ListedPort> sapi_gpl2(const Wwn& target, const Wwn& switchName);
PortReply<AttachedPort> sapi_gapnl2(const Wwn& target, const Wwn& switchName, const Wwn& portName);

// Element ids of domain controllers; negative: none.
int32_t ownController();
int32_t controllerOf(const Wwn& switchName);

struct RawReply {
    int32_t status;
    std::optional<std::string> bytes;
};
RawReply askController(int32_t controller, int32_t command, std::string_view request);

} // namespace mox
