// FC ports of the current logical switch, by user port number.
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

// The record of a port that belongs to the logical switch; else NULL.
const PortRecord* findPort(int32_t port);
// The same when the port may be used: nearly always what is asked.
const PortRecord* usablePort(int32_t port);
// The same test for a number that a request names: it also has to be a user port.
bool isUserPort(int32_t port);
// Whether a port is usable and of any of the kinds.
bool hasKind(int32_t port, uint32_t kinds);
uint8_t portType(int32_t port); // PortMap::TYPE bits

// Port numbers to walk: user ports lie below it.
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

// The ports that the port service lists, in its order: PORTS_USER, or another PortListing. Their numbers,
// and their WWNs.
std::vector<int32_t> listedPorts(const MOX_Session*, int32_t listing);
std::vector<Wwn> mox_GetFilteredPortList(const MOX_Session*, int32_t listing);

Wwn portWwn(int32_t port);

// Bits that say whether a port is in trunk-area mode: none for a port without a trunk area.
enum PortModeBit : uint32_t {
    TRUNK_AREA = 0x1,
    IN_F_TRUNK = 0x2,
    LEADS_F_TRUNK = 0x4,
};
uint32_t getPortBM(int32_t port);

// The name of the media module; "--" for a logical port.
std::string getPortMod(int32_t port);

// The logical port that carries a port in trunk-area mode.
std::optional<Wwn> getLgcPWWNforTAEnabledPort(int32_t port);

// The FC address of the port with an area id, in six hexadecimal digits; none when no such port is
// online ("NA" is what users are shown then).
std::optional<std::string> portaddress_fromareaid(int32_t areaId);

// Whether a port is configured as a SIM port, and whether it is one that is online.
bool portCfgBmIsSIMPort(int32_t port);
bool portCfgBmIsSIMPortOnline(int32_t port);

} // namespace mox
