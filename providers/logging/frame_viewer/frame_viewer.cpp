#include "providers/logging/frame_viewer/frame_viewer.h"

#include <ctime>

#include "core/kit/fill_from.h"
#include "core/kit/provider.h"
#include "platform/log.h"
#include "providers/logging/frame_viewer/classes.h"

using namespace mox;

namespace {

using FrameGet = GetFrom<DiscardRecord>;

void getTimeStamp(FrameGet& get)
{
    const time_t time = get.from.time;
    tm local{};
    char text[60] = "";
    if (localtime_r(&time, &local))
        strftime(text, sizeof text, "%b %d %H:%M:%S", &local);
    get.value(text);
}

void getPort(FrameGet& get, uint32_t port, bool receives)
{
    char text[discardTextSize + 1] = "";
    get_port_str(get.from.type, port, text, receives);
    get.value(text);
}

void getEntity(FrameGet& get, const uint8_t* entity)
{
    char text[discardTextSize + 1] = "N/A";
    if (entity[0] != 0)
        bestEffort(appSrvrConvertEntityIDtoString(entity, text, discardTextSize)); // the text stays "N/A" on failure
    get.value(text);
}

constexpr FillRule<DiscardRecord> rules[] = {
    {FRAMEVIEWERSUMMARY_TIMESTAMP, getTimeStamp},
    {FRAMEVIEWERSUMMARY_TXPORT, [](auto& get) { getPort(get, get.from.txPort, false); }},
    {FRAMEVIEWERSUMMARY_RXPORT, [](auto& get) { getPort(get, get.from.rxPort, true); }},
    {FRAMEVIEWERSUMMARY_SID, [](auto& get) { get.value(format("0x%06x", get.from.source)); }},
    {FRAMEVIEWERSUMMARY_DID, [](auto& get) { get.value(format("0x%06x", get.from.destination)); }},
    {FRAMEVIEWERSUMMARY_SFID, showField<&DiscardRecord::sourceFabric>},
    {FRAMEVIEWERSUMMARY_DFID, showField<&DiscardRecord::destinationFabric>},
    {FRAMEVIEWERSUMMARY_TYPE, [](auto& get) { get.value(type_code2name(get.from.type)); }},
    {FRAMEVIEWERSUMMARY_COUNT, showField<&DiscardRecord::count>},
    {FRAMEVIEWERSUMMARY_SUID, [](auto& get) { getEntity(get, get.from.sourceEntity); }},
    {FRAMEVIEWERSUMMARY_DUID, [](auto& get) { getEntity(get, get.from.destinationEntity); }},
};

} // namespace

MOX_Result mox::mox_GetFrameViewerSummary(MOX_Session* session, MOX_Instance& instance, const Discards* discards,
                                          uint32_t index)
{
    if (!discards || index >= std::size(discards->records)) {
        MOX_LOG(Info, "Received NULL value for discards");
        return success();
    }
    return fillFrom(session, instance, discards->records[index], rules);
}
