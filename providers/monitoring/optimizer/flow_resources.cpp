// The number of flows that the flow monitor has, and its limits, which cannot be changed.
#include "tarix/flow_resources.h"

#include <cerrno>
#include <ctime>

#include "providers/monitoring/entries.h"
#include "providers/monitoring/optimizer/classes.h"
#include "tarix/flow_data.h"

namespace mox {
namespace {

using namespace monitoring;

void showUse(PropertyGet& get, uint32_t used, uint32_t maximum)
{
    const MapEntry entries[] = {{"Used", std::to_string(used)}, {"Maximum", std::to_string(maximum)}};
    get.maps(entries);
}

void getLunFlows(GetFrom<FlowResourceCounts>& get)
{
    if (get.from.status & FlowResourceCounts::HAS_ITL)
        showUse(get, get.from.itlUsed, get.from.itlMaximum);
}

constexpr FillRule<FlowResourceCounts> rules[] = {
    {RESOURCERESERVATION_IT_CONFIGURATION, [](auto& get) { showUse(get, get.from.itUsed, get.from.itMaximum); }},
    {RESOURCERESERVATION_ITL_CONFIGURATION, getLunFlows},
};

} // namespace

MOX_Result mox_GetResourceReservationInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    if (time(nullptr) == -1)
        request.refuse(errno ? std::exchange(errno, 0) : int(MOX_FAILED), "Unable to get the current time");
    FlowResourceCounts counts{};
    const int answer = tqMoxGetResourceItItlCount(&counts);
    if (const int status = counts.status < 0 ? counts.status : answer) {
        char text[200] = {};
        tqLibStatus2ErrStrConversion(status, sizeof text, text);
        request.refuse(platformError(status, textOfField(text), MOX_ERROR, MOX_AREA_TREVANE));
    }
    return fillFrom(session, *instance, counts, rules);
}

MOX_Result mox_SetResourceReservationInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    char text[1024] = {};
    tqLibStatus2CompleteErrMsgConversion(TQ_RESERVATION_FIXED, sizeof text, text);
    request.refuse(platformError(TQ_RESERVATION_FIXED, textOfField(text), MOX_ERROR, MOX_AREA_TREVANE));
}

} // namespace mox
