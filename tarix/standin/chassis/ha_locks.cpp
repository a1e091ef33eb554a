#include "tarix/standin/call.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/ham.h"

using namespace tarix;

namespace {

int take(int transaction)
{
    return model().part<HighAvailability>().locks.insert(transaction).second ? 0 : -1;
}

} // namespace

int ha_lock(int transaction, int, const char*)
{
    const Call call(__func__);
    return call.fails ? call.code : take(transaction);
}

int ha_restart_lock(int transaction, int, const char*)
{
    const Call call(__func__);
    return call.fails ? call.code : take(transaction);
}

int ha_unlock(int transaction)
{
    const Call call(__func__);
    if (!call.fails)
        model().part<HighAvailability>().locks.erase(transaction);
    return call.code;
}
