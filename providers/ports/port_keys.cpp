#include "providers/ports/port_keys.h"

#include <string>

#include "platform/ports/port_lists.h"
#include "platform/ports/ports.h"
#include "providers/ports/port_objects.h"
#include "tarix/ad.h"
#include "tarix/chassis.h"
#include "tarix/trunk.h"

namespace mox {

const mox_obj_err_t reservedForEncryption =
    libraryError(MOX_INVALID_PORT, "This request is not allowed on ports 44-47 reserved for Encryption Support");

// The platform also knows the ports of other switches, so the local port with the returned number must have the WWN.
int32_t portWithWwn(const Wwn& wwn)
{
    const int32_t port = getPortByPWWN(wwn.data());
    if (port < 0 || port >= fcPortLimit)
        return -1;
    const Wwn own = portWwn(port);
    const bool isAbsent = own == Wwn{} && !usablePort(port); // a port that is not there yet has no WWN to compare
    return own == wwn || isAbsent ? port : -1;
}

std::optional<int32_t> namedPort(const MOX_Instance& instance, const PortKeys& keys)
{
    if (const auto text = findText(instance, keys.deviceId)) {
        Wwn wwn{};
        mox_string_to_wwn(std::string(*text).c_str(), wwn.data());
        return portWithWwn(wwn);
    }
    const auto place = process_slotport_str(findText(instance, keys.slotPort).value_or(""));
    return place ? std::optional(userPortOf(place)) : std::nullopt;
}

bool isReservedForEncryption(int32_t port)
{
    constexpr int32_t modelWithEncryption = 162;
    return port >= 44 && port <= 47 && sysconModel() == modelWithEncryption &&
           !portsWhere([](int32_t other) { return hasKind(other, PortRecord::ENCRYPTION_RESERVED); }).empty();
}

bool mayChangePort(int32_t port)
{
    return ad_has_port_ctrl_by_area(fgetMyDomain(switchHandle()) & 0xff, getIndexFromBoundPort(port, 0)) > 0;
}

int32_t getDefaultIndex(int32_t port)
{
    return placeOf(port).slot > 0 ? port : destinationIndex(port);
}

int32_t destinationIndex(int32_t port)
{
    if (port < 256)
        return port;
    const int board = sysconHwBoardModel();
    const int32_t limit = board == 50 || board == 118 || board == 140 ? 736 : 768;
    if (port >= limit)
        return port - limit;
    return port - (port & 0x8 ? 136 : 120); // the indexes from 128 up, with groups of eight swapped
}

} // namespace mox
