#include "tarix/standin/logging/frame_log.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

enum Reason : uint32_t { TIMEOUT = 1, UNROUTABLE = 2 };

DiscardRecord discarded(uint32_t type, int32_t time, uint32_t count, uint32_t txPort, uint32_t rxPort, uint32_t source,
                        uint32_t destination, const char* sourceEntity = "")
{
    auto record = usedMemory<DiscardRecord>();
    record.type = type;
    record.time = time;
    record.count = count;
    record.txPort = txPort;
    record.rxPort = rxPort;
    record.source = source;
    record.destination = destination;
    record.sourceFabric = record.destinationFabric = 128;
    strcpy(reinterpret_cast<char*>(record.sourceEntity), sourceEntity);
    record.destinationEntity[0] = 0;
    return record;
}

const PresetShare share(Stage::Settings, [](Preset) {
    model().part<FrameLog>().records = {
        discarded(TIMEOUT, 1767261600, 12, 1, 0, 0x010000, 0x010100),
        discarded(UNROUTABLE, 1767265200, 1, 2, 1, 0x010100, 0x630200, "vm-17"),
    };
});

int control(const char* function, DiscardStatus* status, void (*action)(FrameLog&))
{
    const Call call(function);
    if (call.fails)
        return call.code;
    action(model().part<FrameLog>());
    status->error = 0;
    return 0;
}

} // namespace

int traf_show_discards(const DiscardQuery* query, Discards* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& records = model().part<FrameLog>().records;
    out->error = 0;
    out->count = uint32_t(std::min({records.size(), size_t(query->count), std::size(out->records)}));
    std::copy(records.end() - out->count, records.end(), out->records);
    return 0;
}

int traf_enable_discards(int, DiscardStatus* status)
{
    return control(__func__, status, [](FrameLog&) {});
}

int traf_disable_discards(int, DiscardStatus* status)
{
    return control(__func__, status, [](FrameLog&) {});
}

int traf_clear_discards(DiscardStatus* status)
{
    return control(__func__, status, [](FrameLog& log) { log.records.clear(); });
}

void get_port_str(uint32_t, uint32_t port, char text[discardTextSize], int)
{
    const Call call(__func__);
    const auto found = model().ports.find(int(port));
    if (found == model().ports.end())
        snprintf(text, discardTextSize, "--");
    else
        snprintf(text, discardTextSize, "%d/%d", found->second.slot, found->second.portInSlot);
}

const char* type_code2name(uint32_t type)
{
    return type == TIMEOUT ? "timeout" : type == UNROUTABLE ? "unroute" : "unknown";
}

int appSrvrConvertEntityIDtoString(const uint8_t* entity, char* text, int size)
{
    snprintf(text, size, "%.255s", reinterpret_cast<const char*>(entity));
    return 0;
}
