// What the ports can do for flow monitoring.
#include "tarix/flow.h"

#include "tarix/port_config.h"
#include "tarix/standin/call.h"

using namespace tarix;

// Answers queries about flow monitoring through a Call made under the function's own name, whose
// failure settles the result first; the port queries then consult the model's ports.
void traflib_init()
{
}

int tqIsSupportedPlatform()
{
    const Call call(__func__);
    return call.code;
}

int tqGetStatus()
{
    const Call call(__func__);
    return call.code;
}

int tqGetPortCapability(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return model().ports.contains(port) ? 0x3 : -2518;
}

int tqIsPortMirrorPort(int port)
{
    const Call call(__func__);
    const auto found = model().ports.find(port);
    if (call.fails || found == model().ports.end())
        return call.code;
    // The mask may select a high bit, so the comparison reduces it to 0 or 1.
    return (found->second.configuration[PortConfig::mirror.word] & PortConfig::mirror.mask) != 0;
}
