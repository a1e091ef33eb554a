#include "tarix/ucid.h"

#include "tarix/standin/call.h"

using namespace tarix;

int vyxconfig_ethsw_supported()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.ethernetService;
}
