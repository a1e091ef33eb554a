// FC ports of the current logical switch, by their user port numbers.
//
//     for (const int32_t port : portsWhere([](int32_t port) { return hasKind(port, PortRecord::E_PORT); }))
//         ...
#pragma once

#include <optional>
#include <string>
#include <vector>

#include <mox/session.h>

#include "platform/switch/switch_records.h"
#include "tarix/port.h"

namespace mox {

// Returns the port's record, or NULL when the port does not belong to the logical switch.
const PortRecord* findPort(int32_t port);
// Like findPort, but only for a port that may be used. This is nearly always the right one.
const PortRecord* usablePort(int32_t port);
// Whether a port number from a request names a usable user port.
bool isUserPort(int32_t port);
// Whether a port is usable and is of at least one of these kinds.
bool hasKind(int32_t port, uint32_t kinds);
uint8_t portType(int32_t port);  // PortMap::TYPE bits
bool hasPlainType(int32_t port); // no special one, such as FCoE or the logical port of a trunk

// All user port numbers are below this limit.
int32_t userPortLimit();

template <typename Test>
std::vector<int32_t> portsWhere(Test test)
{
    std::vector<int32_t> found;
    for (int32_t port = 0; port < userPortLimit(); ++port)
        if (test(port))
            found.push_back(port);
    return found;
}

// These return the ports of one of the port service's listings (PORTS_USER or another PortListing) in its order, as
// numbers or as WWNs.
std::vector<int32_t> listedPorts(const MOX_Session*, int32_t listing);
std::vector<Wwn> mox_GetFilteredPortList(const MOX_Session*, int32_t listing);

Wwn portWwn(int32_t port);

// The bits of getPortBM() describe a port in trunk-area mode. A port without a trunk area has none.
enum PortModeBit : uint32_t {
    TRUNK_AREA = 0x1,
    IN_F_TRUNK = 0x2,
    LEADS_F_TRUNK = 0x4,
};
uint32_t getPortBM(int32_t port);

// Returns the name of the media module, or "--" for a logical port.
std::string getPortMod(int32_t port);

// Returns the WWN of the logical port of the trunk area that a port belongs to.
std::optional<Wwn> getLgcPWWNforTAEnabledPort(int32_t port);

// Returns the FC address of the port with this area id, in six hexadecimal digits, or nothing when there is no such
// port. Users are then shown "NA".
std::optional<std::string> portaddress_fromareaid(int32_t areaId);

// Whether a port is configured as a SIM port, and whether it is also online.
bool portCfgBmIsSIMPort(int32_t port);
bool portCfgBmIsSIMPortOnline(int32_t port);

} // namespace mox
