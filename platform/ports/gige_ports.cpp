#include "platform/ports/gige_ports.h"

#include <algorithm>

#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "tarix/em.h"
#include "tarix/esm.h"
#include "tarix/port.h"

namespace mox {

namespace {

int32_t portLimit()
{
    const auto* current = switchRecord();
    return current ? std::min(current->gePorts, gePortLimit) : 0;
}

} // namespace

const GePortRecord* findGePort(int32_t port)
{
    if (port < 0 || port >= portLimit() || !portMap() || !(portMap()->ge[port] & PortMap::MEMBER))
        return nullptr;
    const auto& record = chassisRecords()->gePorts[port];
    return record.flags & GePortRecord::VALID ? &record : nullptr;
}

std::vector<GigePort> gigePorts()
{
    std::vector<GigePort> ports;
    for (int32_t index = 0; index < portLimit(); ++index) {
        GigePort port{index, -1, -1};
        if (findGePort(index) && fgePortGetSlot(switchHandle(), index, &port.slot, nullptr, &port.port) != -1)
            ports.push_back(port);
    }
    return ports;
}

std::string getGigePortname(int32_t slot, int32_t port, const uint32_t* capabilities)
{
    constexpr int32_t bladeWithTwoNumberings = 75;
    EmInventory blade{};
    if (capabilities && capabilities[0] & GE_10G && em_GetOneInventory(EM_CLASS_BLADE, slot, &blade) == 0 &&
        getBladeId(blade.bladeType) == bladeWithTwoNumberings)
        return format("xge%d", port % 10);
    return format("ge%d", port);
}

int32_t get_esm_port_type_from_slot_port(int32_t slot, int32_t port)
{
    for (const int32_t kind : {ESM_LAN_PORT, ESM_XGE_PORT}) {
        const int first = esm_get_min_port(slot, -1, -1, kind);
        if (first >= 0 && port >= first && port <= esm_get_max_port(slot, -1, -1, kind))
            return kind;
    }
    return ESM_GE_PORT;
}

} // namespace mox
