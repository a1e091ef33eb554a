#include "platform/ports/ports.h"

#include <algorithm>

#include "platform/result.h"
#include "tarix/gbic.h"
#include "tarix/trunk.h"

namespace mox {

namespace {

uint8_t membership(int32_t port)
{
    const auto* ports = portMap();
    return ports && port >= 0 && port < fcPortLimit ? ports->fc[port] : 0;
}

bool isLogical(int32_t port)
{
    return fportLogicalPort(switchHandle(), port) != 0;
}

} // namespace

const PortRecord* findPort(int32_t port)
{
    const auto* current = switchRecord();
    if (!current || !(membership(port) & PortMap::MEMBER) || port >= current->portRecords)
        return nullptr;
    return &chassisRecords()->ports[port];
}

const PortRecord* usablePort(int32_t port)
{
    const auto* record = findPort(port);
    return record && record->flags & PortRecord::VALID && !(record->attributes & PortRecord::HIDDEN) ? record : nullptr;
}

bool isUserPort(int32_t port)
{
    return port < userPortLimit() && usablePort(port);
}

bool hasKind(int32_t port, uint32_t kinds)
{
    const auto* record = usablePort(port);
    return record && record->kind & kinds;
}

uint8_t portType(int32_t port)
{
    return membership(port) & PortMap::TYPE;
}

bool hasPlainType(int32_t port)
{
    constexpr uint8_t harmlessType = 0x4;
    return (portType(port) & ~harmlessType) == 0;
}

int32_t userPortLimit()
{
    const auto* current = switchRecord();
    return current ? std::min(current->userPorts, fcPortLimit) : 0;
}

std::vector<int32_t> listedPorts(const MOX_Session* session, int32_t listing)
{
    std::vector<int32_t> ports;
    PortIterator iterator{};
    initPortIterator(&iterator, listing);
    const bool isReady = iterator.state != nullptr;
    if (isReady)
        iterator.state->sessionFlags = session ? session->flags : 0;
    bool hasPorts = false;
    while (isReady && hasNext(&iterator)) {
        int port = 0;
        hasPorts = true;
        getNext(&iterator);
        if (getUserPort(&iterator, &port) >= 0)
            ports.push_back(port);
    }
    cleanIterator(&iterator);
    if (!isReady || (hasPorts && ports.empty()))
        fail(MOX_FAILED, "The ports cannot be listed");
    return ports;
}

std::vector<Wwn> mox_GetFilteredPortList(const MOX_Session* session, int32_t listing)
{
    std::vector<Wwn> wwns;
    for (const int32_t port : listedPorts(session, listing))
        wwns.push_back(portWwn(port));
    return wwns;
}

Wwn portWwn(int32_t port)
{
    Wwn wwn{};
    fgetPortName(switchHandle(), port, wwn.data()); // zero for a port that is gone
    return wwn;
}

uint32_t getPortBM(int32_t port)
{
    if (!trunkAreaValid(port))
        return 0;
    if (portType(port) != PortMap::F_TRUNK)
        return TRUNK_AREA;
    return hasKind(port, PortRecord::F_TRUNK_MASTER) ? TRUNK_AREA | IN_F_TRUNK | LEADS_F_TRUNK
                                                     : TRUNK_AREA | IN_F_TRUNK;
}

std::string getPortMod(int32_t port)
{
    constexpr const char* none = "--";
    if (isLogical(port))
        return none;
    const char* name = gbicName(port);
    const std::string known = name ? name : none;
    MediaRecord record{};
    if (!known.starts_with("id") || !gbicSerialId(port, &record))
        return known;
    const char* decoded = gbicIdName(&record);
    return decoded ? decoded : known;
}

std::optional<Wwn> getLgcPWWNforTAEnabledPort(int32_t port)
{
    const int logicalPort = getLgcPortFromPort(port);
    if (logicalPort < 0)
        return std::nullopt;
    return portWwn(logicalPort);
}

std::optional<std::string> portaddress_fromareaid(int32_t areaId)
{
    for (int32_t port = 0; port < userPortLimit(); ++port) {
        const auto* record = usablePort(port);
        if (record && static_cast<int32_t>(record->area) == areaId)
            return format("%06X", record->address);
    }
    return std::nullopt;
}

bool portCfgBmIsSIMPort(int32_t port)
{
    uint32_t configuration[4]{};
    return usablePort(port) && !isLogical(port) && fportGetCfgBm(switchHandle(), port, configuration) >= 0 &&
           configuration[1] & PORT_SIM;
}

bool portCfgBmIsSIMPortOnline(int32_t port)
{
    const auto* record = usablePort(port);
    return record && record->state == PortRecord::ONLINE && portCfgBmIsSIMPort(port);
}

} // namespace mox
