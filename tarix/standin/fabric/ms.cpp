/*
 * Tells whether the platform service is on; without a current switch the answer is 0.
 */
#include "tarix/ms.h"

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

int msGetPLStatus()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return currentSwitch() && currentSwitch()->part<Fabric>().platformService;
}
