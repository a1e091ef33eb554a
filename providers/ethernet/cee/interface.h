// What reading and changing an Ethernet port share.
#pragma once

#include "providers/ethernet/cee/requests.h"
#include "tarix/ethernet_port.h"

namespace mox {

struct InterfaceSpeed {
    uint32_t gigabits;
    EthernetSpeed code;
};
constexpr InterfaceSpeed interfaceSpeeds[] = {{10, ETHERNET_10G}, {25, ETHERNET_25G}, {40, ETHERNET_40G}};

enum PortStateValue : uint32_t { PORT_STATE_ENABLED = 1, PORT_STATE_DISABLED = 2 };

// Both refuse the request when the port does not exist. The second also refuses ports of other logical switches.
std::string interfaceNameOf(const ObjectRequest&, const SlotPort&);
void requireUserPort(const ObjectRequest&, int32_t port);

} // namespace mox
