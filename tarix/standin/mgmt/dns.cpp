/*
 * Keeps the name servers as an optional part of the model: setting replaces them whole, resetting
 * empties the optional, and getting copies them out, or returns -1 while none are set.
 */
#include "tarix/dns.h"

#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/mgmt/addresses.h"

using namespace tarix;

int domNsGet(NameServers* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<NameService>().servers)
        return -1;
    *out = *model().part<NameService>().servers;
    return 0;
}

int domNsSet(const NameServers* wanted)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // A domain with a space is refused before the model changes, so the earlier servers stay.
    if (strchr(wanted->domain, ' '))
        return -1;
    model().part<NameService>().servers = *wanted;
    return 0;
}

int domNsReset()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    model().part<NameService>().servers.reset();
    return 0;
}
