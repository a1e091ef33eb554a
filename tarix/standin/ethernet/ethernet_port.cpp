// FC ports that run as Ethernet ports.
#include "tarix/ethernet_port.h"

#include <cstdio>
#include <cstring>

#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

// Reads and changes the Ethernet settings of a port in the model, such as speed, breakout mode and
// counters. Functions that take a port number pass configure their own name and a lambda, and the
// lambda works on the port that was found. Breakout and speed live in the port's configuration and
// depend on each other, while names and priority bitmaps are plain text conversions.
bool isSplit(const Port& port)
{
    return EthernetConfig::breakout.numberIn(port.configuration.data()) == 1;
}

} // namespace

const char* dce_api_err_code2str(int code)
{
    return code == 0 ? "Success" : code == -2 ? "No such interface" : "Unknown error of the Ethernet library";
}

// The name is a strdup copy that the caller must free. On failure the caller's pointer stays
// untouched.
int get_ifname(const char* slotPort, char** interface)
{
    const Call call(__func__);
    if (call.fails || ethernetPortOf(slotPort) < 0)
        return call.fails ? call.code : noSuchPort;
    *interface = strdup(slotPort);
    return 0;
}

void convert_ifname_to_slotport(const char* interface, char slotPort[64])
{
    snprintf(slotPort, 64, "%s", interface);
}

// Bit n stands for priority n, so 0x09 gives "0 3" and 0 gives an empty text.
void get_fcoe_prio_bmap(char* text, int size, uint8_t priorities, int)
{
    std::string numbers;
    for (int priority = 0; priority < 8; ++priority)
        if (priorities >> priority & 1)
            numbers += (numbers.empty() ? "" : " ") + std::to_string(priority);
    snprintf(text, size, "%s", numbers.c_str());
}

int portcfg_get(int port, uint32_t words[5], int)
{
    return configure(__func__, port, [&](const Port& found) {
        constexpr auto disabled = EthernetConfig::persistentlyDisabled;
        std::ranges::copy(found.configuration, words);
        // Must follow the copy, which would otherwise overwrite the bit. It only adds the bit and
        // never clears one that the configuration already has.
        words[disabled.word] |= settingsOf(found).persistentlyDisabled ? disabled.mask : 0;
        return 0;
    });
}

int portCfgSetEthSpeed(int port, int speed, int, PortConfigText*, int)
{
    return configure(__func__, port, [&](Port& found) { return setNumber(found, EthernetConfig::speed, speed); });
}

int fportGetBreakoutMode(SwitchHandle, int port)
{
    return configure(__func__, port,
                     [](const Port& found) -> int { return isSplit(found) ? BREAKOUT_ENABLED : BREAKOUT_DISABLED; });
}

int fportValidateBreakoutPort(SwitchHandle, int port, int, char* text, int size)
{
    return configure(__func__, port, [&](const Port& found) {
        if (!channelOf(interfaceOf(found)))
            return 0;
        snprintf(text, size, "%s", "The port is a member of a port channel");
        return notTogether;
    });
}

int fportBreakoutPort(SwitchHandle, int port, int enable, char*, int)
{
    return configure(__func__, port, [&](Port& found) {
        // The speed is reset only when the mode really changes, so repeating a request keeps a
        // speed that was set since. Any nonzero enable is stored as 1, the value isSplit looks
        // for.
        if (setNumber(found, EthernetConfig::breakout, enable != 0) != unchanged)
            setNumber(found, EthernetConfig::speed, enable ? ETHERNET_10G : ETHERNET_40G);
        return 0;
    });
}

int fportAdmin(SwitchHandle, int port, int command, void* record)
{
    return configure(__func__, port, [&](const Port& found) {
        if (command != PORT_READ_ETHERNET_COUNTERS)
            return notSupported;
        static_assert(sizeof(EthernetFrames::counters) == offsetof(EthernetCounters, reserved136));
        *static_cast<EthernetCounters*>(record) = usedMemory<EthernetCounters>();
        // Overwrites just the front of the prefilled record. The assertion above ensures that the
        // copy ends exactly where reserved136 begins.
        memcpy(record, found.part<EthernetFrames>().counters.data(), sizeof(EthernetFrames::counters));
        return 0;
    });
}
