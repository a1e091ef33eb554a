/*
 * Answers queries about the slots' trace dumps from the model of the chassis.
 */
#include "tarix/trace.h"

#include "tarix/call.h"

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
        const auto found = model().chassis.traceDumps.find(slot);
        // A slot without an entry gets zeros, and a time of 0 means no dump.
        slots[slot] = found == model().chassis.traceDumps.end() ? TraceDumpStatus{} : found->second;
    }
    return 0;
}
