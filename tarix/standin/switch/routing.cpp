// Routing policies, load sharing and in-order delivery.
#include <cstdio>

#include "tarix/routing.h"
#include "tarix/standin/call.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

Routing& routing()
{
    return servedSwitch().part<Routing>();
}

// Changes a setting. The returned status tells whether it had another value before.
int turn(bool& setting, bool on, int changed, int unchanged)
{
    return std::exchange(setting, on) == on ? unchanged : changed;
}

} // namespace

int frteGetCapabilities(SwitchHandle handle, RouteCapabilities* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& state = servedSwitch(findSwitch(handle)).part<Routing>();
    *out = usedMemory<RouteCapabilities>();
    out->version = 1;
    out->count = 0;
    out->option = 0;
    for (const int policy : {APT_PORT_BASED, APT_DEVICE_BASED, APT_EXCHANGE_BASED}) {
        if (policy == state.policy)
            out->current = out->count;
        out->policies[out->count].id = uint32_t(policy);
        out->policies[out->count++].supported = state.supportedPolicies.contains(policy);
    }
    return 0;
}

int rteSetAptPolicy(RouteCapabilities*, int policy, int, int, char[100], int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    routing().policy = policy;
    routing().dls |= policy != APT_PORT_BASED;
    return 0;
}

int dlsIsSet()
{
    const Call call(__func__);
    return call.fails ? call.code : routing().dls;
}

int losslessIsSet()
{
    const Call call(__func__);
    return call.fails ? call.code : routing().lossless;
}

int fspfGetTwohopLossless()
{
    const Call call(__func__);
    return call.fails ? call.code : routing().twoHop;
}

int fspfGetDls()
{
    const Call call(__func__);
    return call.fails ? call.code : routing().dls + routing().lossless;
}

int fswitchSupportLosslessDls(SwitchHandle)
{
    const Call call(__func__);
    return call.fails ? call.code : 1;
}

int dlsSet(int operation, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    Routing& state = routing();
    switch (operation) {
    case DLS_ON:
        return turn(state.dls, true, DLS_IS_ON, DLS_WAS_ON);
    case DLS_LOSSLESS_ON:
        state.dls = true;
        return turn(state.lossless, true, DLS_IS_LOSSLESS, DLS_WAS_LOSSLESS);
    case DLS_LOSSLESS_OFF:
        state.lossless = state.twoHop = false;
        return DLS_IS_ON;
    case DLS_TWO_HOP_ON:
        state.twoHop = state.lossless;
        return state.twoHop ? DLS_TWO_HOP_IS_ON : -1;
    case DLS_TWO_HOP_OFF:
        state.twoHop = false;
        return DLS_TWO_HOP_IS_OFF;
    default:
        return -1;
    }
}

int dlsReset()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    Routing& state = routing();
    if (state.policy != APT_PORT_BASED)
        return DLS_NEEDED_BY_POLICY;
    state.lossless = state.twoHop = false;
    return turn(state.dls, false, DLS_IS_OFF, DLS_WAS_OFF);
}

void dls_err2str(int status, char* text, int size)
{
    const Call call(__func__);
    if (!call.fails)
        snprintf(text, size, "Load sharing was not changed (%d)", status);
}

int iodIsSet()
{
    const Call call(__func__);
    return call.fails ? call.code : routing().inOrder;
}

int iodSet()
{
    const Call call(__func__);
    return call.fails ? call.code : turn(routing().inOrder, true, 0, 1);
}

int iodReset()
{
    const Call call(__func__);
    return call.fails ? call.code : turn(routing().inOrder, false, 0, 1);
}

int iodDelayShow(int, IodDelays* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    out->count = 0;
    for (const auto& [domain, delay] : routing().delays)
        out->entries[out->count++] = {domain, delay};
    return 0;
}

int iodDelaySetReset(int domain, int delay, int reset)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (domain < 1 || domain > 239 || delay < 0 || delay > 2000)
        return -1;
    if (reset)
        routing().delays.erase(domain);
    else
        routing().delays[domain] = delay;
    return 0;
}

void iodDelayErrorToString(int, char text[256])
{
    const Call call(__func__);
    snprintf(text, 256, "The domain or the delay is out of range");
}
