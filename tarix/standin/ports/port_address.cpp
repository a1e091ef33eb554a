/*
 * Works out the addresses of ports and lets users bind a port to an address. A bound address is
 * kept in the PortBinding of the port and wins over the one derived from the area in its record.
 * Functions that concern one port run their work through configure, while the switch-wide
 * questions open a Call themselves. A port has one area, or four when it holds a whole 8-bit area,
 * and the listing functions spread these out from the base address.
 */
#include "tarix/port_address.h"

#include "tarix/standin/ports/configure.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

constexpr int areasOfAPort = 4; // the addresses of one 8-bit area, 0x40 apart

int addressOf(int number, const Port& port)
{
    // The area goes into the second lowest byte, so area 0x12 gives 0x1200 when nothing is bound.
    return port.part<PortBinding>().address.value_or(recordOf(number).area << 8);
}

int areaCountOf(const Port& port)
{
    return port.part<PortBinding>().hasWholeArea ? areasOfAPort : 1;
}

} // namespace

int DAA_ENABLED()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<AreaAddressing>().isDynamic;
}

int sysconIs8BitUAM()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<AreaAddressing>().has8Bits;
}

int fswitchFCoEVFPortsRdy(SwitchHandle)
{
    const Call call(__func__);
    return call.fails ? call.code : 1;
}

int fportAddressShow(SwitchHandle, int port, int* address, int* mode, int* boundByUser)
{
    return configure(__func__, port, [&](const Port& found) {
        // The mode reads *boundByUser back, so that output has to be written before it. A port can
        // have a whole area without a bound address, and then just the 8-bit flags are set.
        const PortBinding& binding = found.part<PortBinding>();
        *boundByUser = binding.address.has_value();
        *address = addressOf(port, found) | (binding.hasWholeArea ? ADDRESS_IS_8_BIT : 0);
        *mode = (binding.hasWholeArea ? ADDRESS_MODE_8_BIT : 0) | (*boundByUser ? ADDRESS_MODE_BY_USER : 0);
        return 0;
    });
}

int fportAddressBind(SwitchHandle, int port, int address, int mode, int* holder)
{
    return configure(__func__, port, [&](const Port& found) -> int {
        for (const auto& [number, other] : model().ports) {
            // A bound address counts as taken even while its port is offline, whereas a derived
            // one counts just while the port is online. Ports with different owners may share an
            // address, and a port does not collide with itself.
            const bool isBound = other.part<PortBinding>().address.has_value();
            if (number == port || !(isBound || isOnline(number)) || addressOf(number, other) != address ||
                ownerOf(number) != ownerOf(port))
                continue;
            *holder = number;
            // The holder is written on a collision alone. The code tells whether that port has the
            // address by binding or by being online with it.
            return isBound ? ADDRESS_ALREADY_BOUND : ADDRESS_IN_USE;
        }
        // Replaces the whole binding, so binding again without ADDRESS_8_BIT_MODE gives up a whole
        // area held before.
        found.part<PortBinding>() = {address, (mode & ADDRESS_8_BIT_MODE) != 0};
        return 0;
    });
}

int fportAddressUnbind(SwitchHandle, int port)
{
    return configure(__func__, port, [](const Port& found) {
        // Clears the address and the whole-area flag together, after which addressOf falls back on
        // the area in the record.
        found.part<PortBinding>() = {};
        return 0;
    });
}

void fportAddressGetErrorMsg(SwitchHandle, int code, const char** text)
{
    // The text is a string literal, so the caller must not free or change it.
    const bool isTaken = code == ADDRESS_IN_USE || code == ADDRESS_ALREADY_BOUND;
    *text = isTaken ? "The address is taken." : "The address of the port is not available.";
}

int fportGetBaseAreaPidCount(SwitchHandle, const int* port, int* baseArea, int* count)
{
    // The flag depends on whether an address is bound, not on its value, so a bound address of 0
    // is flagged too.
    return configure(__func__, *port, [&](const Port& found) {
        *baseArea = addressOf(*port, found) | (found.part<PortBinding>().address ? ADDRESS_BOUND_BY_USER : 0);
        *count = areaCountOf(found);
        return 0;
    });
}

int fportAddressMultiAreaShow(SwitchHandle, const int* port, int* list, int* count, int* mode)
{
    return configure(__func__, *port, [&](const Port& found) {
        // On entry *count is the room in the list, which needs one place more than there are
        // areas, as the first holds their number. A whole area takes 5 places. On return *count is
        // the number of places used.
        if (*count <= areaCountOf(found))
            return invalidValue;
        list[0] = areaCountOf(found);
        // A whole area at 0x1200 lists 0x1200, 0x1240, 0x1280 and 0x12c0.
        for (int i = 0; i < list[0]; i++)
            list[i + 1] = addressOf(*port, found) + i * 0x40;
        *count = list[0] + 1;
        *mode = 0;
        return 0;
    });
}

int fportGetDaaDevInfo16bList(SwitchHandle, int port, PortAreas* out, int)
{
    return configure(__func__, port, [&](const Port& found) {
        out->count = areaCountOf(found);
        // The entries hold the low 16 bits of the address, so 0x011200 is listed as 0x1200.
        for (int i = 0; i < out->count; i++)
            out->areas[i] = {uint16_t(addressOf(port, found) + i * 0x40), 0};
        return 0;
    });
}
