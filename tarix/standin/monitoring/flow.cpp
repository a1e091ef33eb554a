#include "tarix/flow.h"

#include "tarix/standin/call.h"

using namespace tarix;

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
