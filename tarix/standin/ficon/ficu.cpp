#include "tarix/ficu.h"

#include "tarix/standin/call.h"
#include "tarix/standin/ficon/ficon.h"

using namespace tarix;

int ficu_fmsmode_get()
{
    const Call call(__func__);
    return call.fails ? call.code : currentSwitch() && currentSwitch()->part<Ficon>().managed;
}
