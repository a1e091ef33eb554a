#include "tarix/platform_kinds.h"

#include "tarix/standin/call.h"

using namespace tarix;

int isItPizzaBox(int)
{
    const Call call(__func__);
    return call.fails ? call.code : !model().chassis.slotBased;
}

int is_r4_platform()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.speed == 32;
}

int is_r4_plus_platform()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.speed >= 32;
}

int isItR5Platform()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.speed == 64;
}

int is_be_port_plt()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slotBased;
}

int isSystemXFCIPCapable()
{
    const Call call(__func__);
    return call.fails ? call.code : !model().gePorts.empty();
}

int getMyPic()
{
    return 0;
}
