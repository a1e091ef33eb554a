// Sampled statistics of flows and performance groups. The statistics daemon writes the answer itself.
#include "providers/monitoring/optimizer/classes.h"
#include "providers/monitoring/optimizer/optimizer.h"
#include "providers/ports/ports.h"

namespace mox {
namespace {

using namespace optimizer;

// Texts for failures of the group statistics dump. The second row names no result code and so
// takes the default of DumpFailure.
constexpr DumpFailure groupFailures[] = {
    {DumpStatus::NoMemory, "Memory allocation failure", MOX_NO_RESOURCES},
    {DumpStatus::NoBackEnd, "Backend ptr is NULL."},
};

} // namespace

MOX_Result mox_EnumerateTwportstatsInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    // The dump call is an argument, so it has finished before answerToDump() starts with its
    // status.
    return answerToDump(session, id, targetWwn, out, dump_wyr_tw_port_stats_file());
}

MOX_Result mox_EnumerateTrafOptWyrStatsInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    // Tested before the dump is requested. Only MonitorOff stops the request; with the scale limit
    // reached, statistics are still returned.
    if (get_tq_scale_limit() == ScaleLimit::MonitorOff)
        return ListBuilder(session, id, targetWwn, out)
            .error(libraryError(MOX_NO_DATA, monitorIsOff), MOX_OP_ENUMERATE_INSTANCES);
    return answerToDump(session, id, targetWwn, out, dump_wyr_to_pg_stats_file(), groupFailures);
}

} // namespace mox
