/*
 * Reports the modelled platform service unless the call fails.
 */
#include "tarix/ms.h"

#include "tarix/call.h"

using namespace tarix;

int msGetPLStatus()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Without a current switch, 0.
    return currentSwitch() && currentSwitch()->platformService;
}
