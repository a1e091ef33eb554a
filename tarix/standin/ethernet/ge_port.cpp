#include "tarix/ge_port.h"

#include <cstring>

#include "tarix/standin/call.h"

using namespace tarix;

int IsESMCapableFCIPSwitch(uint32_t)
{
    const Call call(__func__);
    return call.fails ? call.code : !model().gePorts.empty();
}

int fswitchGeUserPortNumber(int slot, int, int portInSlot)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [number, port] : model().gePorts)
        if (port.slot == slot && port.portInSlot == portInSlot)
            return number;
    return -1;
}

int fgetGeMac(SwitchHandle, int gePort, uint8_t mac[6])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().gePorts.contains(gePort))
        return -1;
    const uint8_t address[] = {0x02, 0x0a, 0x0b, 0x00, 0x01, uint8_t(gePort)};
    memcpy(mac, address, sizeof address);
    return 0;
}
