#include "providers/logging/frame_viewer/frame_viewer.h"

#include <ctime>

#include "core/kit/provider.h"
#include "platform/log.h"
#include "providers/logging/frame_viewer/classes.h"

using namespace mox;

namespace {

struct FrameGet : PropertyGet {
    FrameGet(MOX_Session* session, MOX_Instance& instance, const DiscardRecord& frame)
        : PropertyGet(session, instance), frame(frame)
    {
    }

    const DiscardRecord& frame;
};

void getTimeStamp(FrameGet& get)
{
    const time_t time = get.frame.time;
    tm local{};
    char text[60] = "";
    if (localtime_r(&time, &local))
        strftime(text, sizeof text, "%b %d %H:%M:%S", &local);
    get.value(text);
}

void getPort(FrameGet& get, uint32_t port, bool receives)
{
    char text[discardTextSize + 1] = "";
    get_port_str(get.frame.type, port, text, receives);
    get.value(text);
}

void getEntity(FrameGet& get, const uint8_t* entity)
{
    char text[discardTextSize + 1] = "N/A";
    if (entity[0] != 0)
        bestEffort(appSrvrConvertEntityIDtoString(entity, text, discardTextSize)); // the text stays "N/A" on failure
    get.value(text);
}

constexpr PropertyRule<FrameGet> rules[] = {
    {FRAMEVIEWERSUMMARY_TIMESTAMP, getTimeStamp},
    {FRAMEVIEWERSUMMARY_TXPORT, [](FrameGet& get) { getPort(get, get.frame.txPort, false); }},
    {FRAMEVIEWERSUMMARY_RXPORT, [](FrameGet& get) { getPort(get, get.frame.rxPort, true); }},
    {FRAMEVIEWERSUMMARY_SID, [](FrameGet& get) { get.value(format("0x%06x", get.frame.source)); }},
    {FRAMEVIEWERSUMMARY_DID, [](FrameGet& get) { get.value(format("0x%06x", get.frame.destination)); }},
    {FRAMEVIEWERSUMMARY_SFID, [](FrameGet& get) { get.value(get.frame.sourceFabric); }},
    {FRAMEVIEWERSUMMARY_DFID, [](FrameGet& get) { get.value(get.frame.destinationFabric); }},
    {FRAMEVIEWERSUMMARY_TYPE, [](FrameGet& get) { get.value(type_code2name(get.frame.type)); }},
    {FRAMEVIEWERSUMMARY_COUNT, [](FrameGet& get) { get.value(get.frame.count); }},
    {FRAMEVIEWERSUMMARY_SUID, [](FrameGet& get) { getEntity(get, get.frame.sourceEntity); }},
    {FRAMEVIEWERSUMMARY_DUID, [](FrameGet& get) { getEntity(get, get.frame.destinationEntity); }},
};

} // namespace

MOX_Result mox::mox_GetFrameViewerSummary(MOX_Session* session, MOX_Instance& instance, const Discards* discards,
                                          uint32_t index)
{
    if (!discards || index >= std::size(discards->records)) {
        MOX_LOG(Info, "Received NULL value for discards\n");
        return success();
    }
    FrameGet get(session, instance, discards->records[index]);
    return getProperties(get, rules);
}
