#include "tarix/ficu.h"

#include "tarix/call.h"

using namespace tarix;

int ficu_fmsmode_get()
{
    const Call call(__func__);
    return call.fails ? call.code : currentSwitch() && currentSwitch()->ficonManaged;
}
