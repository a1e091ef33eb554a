#include "tarix/dns.h"

#include <cstring>

#include "tarix/call.h"

using namespace tarix;

int domNsGet(NameServers* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().chassis.nameServers)
        return -1;
    *out = *model().chassis.nameServers;
    return 0;
}

int domNsSet(const NameServers* wanted)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (strchr(wanted->domain, ' '))
        return -1;
    model().chassis.nameServers = *wanted;
    return 0;
}

int domNsReset()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    model().chassis.nameServers.reset();
    return 0;
}
