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

// The status of a query. Any other value except 0 is a code of the transport.
enum PortQueryStatus : int32_t {
    QUERY_NOT_ENCODED = -2,
    QUERY_NO_SUCH_SWITCH = -5,
    QUERY_NOT_DECODED = -6, // also when the reply is empty
};

template <typename Entry>
struct PortReply {
    int32_t status;
    std::vector<Entry> entries;
};

// These send their queries in XDR. The target is the switch's WWN as seen by the request's Admin Domain.
PortReply<ListedPort> sapi_gpl2(const Wwn& target, const Wwn& switchName);
PortReply<AttachedPort> sapi_gapnl2(const Wwn& target, const Wwn& switchName, const Wwn& portName);

// The element ids of domain controllers; negative when there is none.
int32_t ownController();
int32_t controllerOf(const Wwn& switchName);

struct RawReply {
    int32_t status;
    std::optional<std::string> bytes;
};
RawReply askController(int32_t controller, int32_t command, std::string_view request);

} // namespace mox
