#include "tarix/ham.h"

#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/chassis/processors.h"

using namespace tarix;

namespace {

const ControlProcessor* processor(size_t place)
{
    const auto& processors = model().part<HighAvailability>().processors;
    return place < processors.size() ? &processors[place] : nullptr;
}

int statusOf(size_t place, CpStatus* status)
{
    if (!processor(place))
        return -1;
    *status = processor(place)->status;
    return 0;
}

constexpr size_t active = 0;
constexpr size_t standby = 1;

} // namespace

int getHAMStat()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<HighAvailability>().status;
}

int getActiveStatus(CpStatus* status)
{
    const Call call(__func__);
    return call.fails ? call.code : statusOf(active, status);
}

int getStandbyStatus(CpStatus* status)
{
    const Call call(__func__);
    return call.fails ? call.code : statusOf(standby, status);
}

int getThisCPNum()
{
    const Call call(__func__);
    return call.fails ? call.code : processor(active)->status.number;
}

int getThisCPSlot()
{
    const Call call(__func__);
    return call.fails ? call.code : processor(active)->status.slot;
}

int getPeerCPNum()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return processor(standby) ? processor(standby)->status.number : -1;
}

int getPeerCPSlot()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return processor(standby) ? processor(standby)->status.slot : -1;
}

int get_peer_ip_str(char text[peerAddressSize])
{
    const Call call(__func__);
    if (call.fails || !processor(standby))
        return call.fails ? call.code : -1;
    snprintf(text, peerAddressSize, "%s", processor(standby)->address.c_str());
    return 0;
}

int ham_get_state()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<HighAvailability>().status;
}
