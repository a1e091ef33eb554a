// What the functions of the FC router service share.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "tarix/standin/call.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/standin/used_memory.h"

namespace tarix {

// Runs a function of the service. The body is called only if there is a router.
template <typename Body>
int withRouter(const char* function, Body body)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    auto& router = model().part<RouterService>();
    return router ? body(*router) : ISW_NOT_RUNNING;
}

template <typename Record>
int handOver(const std::vector<Record>& records, IswList<Record>** out)
{
    *out = static_cast<IswList<Record>*>(malloc(offsetof(IswList<Record>, records) + records.size() * sizeof(Record)));
    if (!*out)
        return ISW_NO_MEMORY;
    (*out)->count = int32_t(records.size());
    std::ranges::copy(records, (*out)->records);
    return 0;
}

uint16_t backboneOf(const Router&); // its fabric id

// The routes through EX-ports that are online.
std::vector<IswRoute> routesOf(const Router&);

inline bool isOnlineExPort(int port)
{
    const PortRecord& record = model().records.ports[port];
    return record.kind & PortRecord::EX_PORT && record.state == PortRecord::ONLINE;
}

// The first EX-port that has a link to the fabric; -1 without one.
int exPortTo(const Router&, int fabricId);

// Whether a front domain currently presents the translate domain.
bool isPresented(const Router&, const IswTranslateDomain&);

// Every member of an LSAN zone, as the zone's fabric sees it.
std::vector<IswLsanDevice> lsanDevices(const Router&);

} // namespace tarix
