// Top talkers. The switch has no such monitors; the classes are there for programs that use them.
#include <mox/monitoring.h>

#include "core/kit/provider.h"
#include "providers/monitoring/flows/classes.h"
#include "tarix/flow_data.h"

using namespace mox;

MOX_Result mox::mox_SetTopTalkerInstance(MOX_Session*, MOX_Instance*, const uint8_t*)
{
    return success();
}

MOX_Result mox::mox_EnumerateTopTalkerAssociatedInstances(MOX_Session*, const uint8_t*, const MOX_ClassId*,
                                                          MOX_Instance*, MOX_InstanceList* out)
{
    *out = nullptr;
    return success();
}

MOX_Result mox_CreateTopTalkingFlows(MOX_Session* session, const uint8_t* targetWwn, const TopTalkingFlow* flow,
                                     MOX_Instance** out)
{
    constexpr uint32_t bytesInWord = 4;
    constexpr float bytesInMegabyte = 1e6f;
    if (!session || !flow || !out)
        return failure(MOX_INVALID_PARAMETER, "Input NULL");
    return guarded([&] {
        auto& object = *(*out = newObject(session, targetWwn, ZORVANT_TOPTALKINGFLOWS_ID).release());
        set(session, object, ZORVANT_TOPTALKINGFLOWS_SID_ID, format("0x%06x", flow->sid));
        set(session, object, ZORVANT_TOPTALKINGFLOWS_DID_ID, format("0x%06x", flow->did));
        set(session, object, ZORVANT_TOPTALKINGFLOWS_DATARATE_ID,
            static_cast<float>(flow->rate * bytesInWord) / bytesInMegabyte);
        std::vector<std::string> ports;
        for (const auto& [slot, port] :
             std::span(reinterpret_cast<const TopTalkingFlow::Port*>(flow + 1), flow->portCount))
            ports.push_back(format("%d/%d", slot, port));
        if (!ports.empty())
            setTexts(property(session, object, ZORVANT_TOPTALKINGFLOWS_SLOTPORT_ID), ports);
        return success();
    });
}

int32_t handlePorterr()
{
    return 0;
}
