// Zorvant_HBAFCPortStats: the counters that a host bus adapter keeps for its ports. Only its management agent knows
// them, and too little is known of the switch OS's record for requests to agents to send one.
#include "core/kit/enumeration.h"
#include "providers/fabric/devices/classes.h"

namespace mox {
namespace {

constexpr char cannotAsk[] = "The switch cannot ask host bus adapters for their counters";

} // namespace

MOX_Result mox_GetHBAFCPortStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    ObjectRequest(session, *instance, MOX_OP_GET).refuse(MOX_NOT_SUPPORTED, cannotAsk);
}

MOX_Result mox_EnumerateHBAFCPortStatsInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return ListBuilder(session, id, targetWwn, out).error(libraryError(MOX_NOT_SUPPORTED, cannotAsk));
}

} // namespace mox
