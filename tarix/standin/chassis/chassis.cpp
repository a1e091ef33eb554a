#include "tarix/chassis.h"

#include "tarix/standin/call.h"

using namespace tarix;

struct SystemModule {};

int sysconModel()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.model;
}

int sysconHwBoardModel()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.boardModel;
}

int get_swbd()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.boardModel;
}

int sysconIsEmbeddedPlatform()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.embedded;
}

int sysconIs16GFCSwitch()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.speed == 16;
}

int isPizzaBoxType(int)
{
    const Call call(__func__);
    return call.fails ? call.code : !model().chassis.slotBased;
}

int isSlotBased()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slotBased;
}

int getNumberOfSlots()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slots;
}

int sysModInit_v1(SystemModule** out)
{
    const Call call(__func__);
    *out = call.fails ? nullptr : new SystemModule;
    return call.code;
}

void sysModClose(SystemModule** handle)
{
    delete *handle;
    *handle = nullptr;
}

int sysCfgIsSlotBased(SystemModule*)
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slotBased;
}

int sysCfgGetNumOfSlots(SystemModule*, int* slots)
{
    const Call call(__func__);
    if (!call.fails)
        *slots = model().chassis.slots;
    return call.code;
}
