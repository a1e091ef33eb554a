#include "providers/ethernet/cee/requests.h"

#include "platform/ports/ports.h"
#include "tarix/ge_port.h"
#include "tarix/port_state.h"

namespace mox::inline cee {

void mox_err_vyx_print(const ObjectRequest& request, int32_t area, std::string_view text, int32_t code)
{
    request.refuse(serviceError(code, text, area));
}

bool isNamed(const MOX_ValueMapEntry& entry, std::string_view word)
{
    return !idOfEntry(entry).empty() && word.starts_with(idOfEntry(entry));
}

bool isGePortHere(const SlotPort& at)
{
    const int32_t port = fswitchGeUserPortNumber(at.slot, 0, at.port);
    return portMap() && port >= 0 && port < gePortLimit && portMap()->ge[port] & PortMap::MEMBER;
}

std::optional<std::vector<EthernetPort>> ethernetPorts()
{
    std::vector<EthernetPort> ports;
    PortIterator iterator{};
    initPortIterator(&iterator, PORTS_USER);
    bool isListed = iterator.state != nullptr, anyWithoutPlace = false;
    while (isListed && hasNext(&iterator)) {
        EthernetPort port{};
        getNext(&iterator);
        isListed = getUserPort(&iterator, &port.number) >= 0;
        if (!isListed || !hasKind(port.number, PortRecord::ETHERNET))
            continue;
        port.at = placeOf(port.number);
        if (port.at.slot >= 0)
            ports.push_back(port);
        else
            anyWithoutPlace = true;
    }
    cleanIterator(&iterator);
    return isListed && !(ports.empty() && anyWithoutPlace) ? std::optional(ports) : std::nullopt;
}

mox_obj_err_t portsNotListed()
{
    return libraryError(MOX_NOT_FOUND, "Failed to get the list of ports");
}

void enablePortAudited(PropertySet& set, int32_t port, bool enable)
{
    const int code = enable ? portEnableAudit(port) : portDisableAudit(port);
    if (code == 0)
        return;
    const char* text = portOpErrMsg(code);
    const char* otherwise = enable ? "Port Enable Failed" : "Port Disable Failed";
    set.report(serviceError(code, text ? text : otherwise, MOX_AREA_PLATFORM_PORT));
}

} // namespace mox::inline cee
