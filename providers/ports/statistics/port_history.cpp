// Zorvant_FCPortPerformance and Zorvant_FcPortStats: the samples that the statistics daemon keeps of the FC ports.
#include "providers/ports/ports.h"
#include "providers/ports/statistics/classes.h"

using namespace mox;

MOX_Result mox::mox_EnumerateFcPortPerforamnceInstances(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    constexpr DumpFailure ownWords[] = {
        {DumpStatus::InvalidThread, "Error in dumping the file because invalid thread ID received from tessilor."}};
    *out = nullptr;
    const auto status = dump_wyr_port_perf_file();
    return answerToDump(session, id, targetWwn, out, status, ownWords);
}

MOX_Result mox::mox_EnumeratefcportstatsInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    *out = nullptr;
    return answerToDump(session, id, targetWwn, out, dump_wyr_port_stats_file());
}
