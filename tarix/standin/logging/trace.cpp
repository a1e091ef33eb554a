#include "tarix/trace.h"

#include "tarix/standin/call.h"
#include "tarix/standin/logging/trace_dumps.h"

using namespace tarix;

void trace_mgmt_init()
{
}

int trace_dump_get_status(TraceDumpStatus* slots, int count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (int slot = 0; slot < count; slot++) {
        const auto found = model().part<TraceDumps>().bySlot.find(slot);
        slots[slot] = found == model().part<TraceDumps>().bySlot.end() ? TraceDumpStatus{} : found->second;
    }
    return 0;
}
