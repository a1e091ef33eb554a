// Zorvant_Chassis: its keys, and the list of frames that its ports have discarded.
#include <memory>

#include <mox/classes/logging_frame_viewer.h>

#include "core/kit/enumeration.h"
#include "platform/log.h"
#include "platform/text/words.h"
#include "providers/chassis/classes.h"
#include "providers/logging/frame_viewer/frame_viewer.h"
#include "tarix/chassis_services.h"

using namespace mox;

namespace {

InstancePtr mox_CreateChassisObjectKeys(MOX_Session* session, const uint8_t* targetWwn)
{
    auto chassis = newObject(session, targetWwn, ZORVANT_CHASSIS_ID);
    set(session, *chassis, ZORVANT_CHASSIS_CREATIONCLASSNAME_ID, "Zorvant_Chassis");
    Wwn identifier{};
    if (const int status = license_id(identifier.data()); status < 0)
        fail(MOX_NOT_FOUND, "failed to get chassis identifier", status);
    set(session, *chassis, ZORVANT_CHASSIS_TAG_ID, wwnText(identifier.data()));
    return chassis;
}

MOX_Result mox_Assoc_Zorvant_FrameViewerSummary(MOX_Session* session, MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_FRAMEVIEWERSUMMARY_ID, out);
    const DiscardQuery query;
    const auto discards = std::make_unique<Discards>();
    if (const int status = traf_show_discards(&query, discards.get()); status < 0 || discards->error != 0) {
        MOX_LOG(Info, "traf_show_discards failed: errDiscards:%d, errCode:%d", discards->error, status);
        return success();
    }
    const size_t count = std::min<size_t>(discards->count, std::size(discards->records));
    for (uint32_t i = 0; i < count; ++i)
        list.add([&](MOX_Instance& frame) { return mox_GetFrameViewerSummary(session, frame, discards.get(), i); });
    return list.finish(IfNone::NoEntries);
}

} // namespace

MOX_Result mox::mox_EnumerateChassisInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    *out = nullptr;
    *out = listOf(mox_CreateChassisObjectKeys(session, targetWwn));
    return success();
}

MOX_Result mox::mox_EnumerateChassisAssociatedInstances(MOX_Session* session, const uint8_t*,
                                                        const MOX_ClassId* associated, MOX_Instance* instance,
                                                        MOX_InstanceList* out)
{
    *out = nullptr;
    if (!matchesWord(associated->name, "Summary", Match::LeadingAnyCase))
        ObjectRequest(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES)
            .refuse(MOX_NOT_SUPPORTED, "FrameViewer association class not recognized\n");
    return mox_Assoc_Zorvant_FrameViewerSummary(session, out);
}
