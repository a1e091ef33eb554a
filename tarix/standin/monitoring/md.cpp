// The health of the switch, and the latency of its ports.
#include "tarix/md.h"

#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/monitoring/monitoring.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

// Reports whether monitoring is enabled, the health of the current switch and the latency of
// ports, each after a Call that may dictate a failure. Without a current switch, monitoring counts
// as disabled, whereas the health query returns -1.
int is_pelk_enabled()
{
    const Call call(__func__);
    const LogicalSwitch* current = currentSwitch();
    return call.fails ? call.code : current && current->part<Monitoring>().enabled;
}

int md_get_SSP_data(SwitchHealth* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* current = currentSwitch();
    if (!current)
        return -1;
    const Monitoring& monitoring = current->part<Monitoring>();
    *out = usedMemory<SwitchHealth>();
    out->state = monitoring.health;
    // Longer texts are cut to the field, with room kept for the terminating zero.
    snprintf(out->status, sizeof out->status, "%s", monitoring.status.c_str());
    snprintf(out->contributors, sizeof out->contributors, "%s", monitoring.contributors.c_str());
    return 0;
}

int md_get_ports_latency(PortLatencies* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    out->count = 0;
    // Goes through the ports of the whole model, not just the current switch, and leaves out those
    // with latency 0.
    for (const auto& [number, port] : model().ports)
        if (port.part<PortSettings>().latency != 0)
            out->ports[out->count++] = {number, port.part<PortSettings>().latency};
    return 0;
}
