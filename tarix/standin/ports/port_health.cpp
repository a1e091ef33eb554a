#include "tarix/port_health.h"

#include <cstdio>
#include <cstdlib>

#include "tarix/standin/logging/resources.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

PortSample::State healthOf(const PortRecord& record)
{
    if (record.state == PortRecord::FAULTY)
        return PortSample::FAULTY;
    if (record.state != PortRecord::ONLINE)
        return PortSample::OFFLINE;
    return record.flags & PortRecord::DEGRADED ? PortSample::MARGINAL : PortSample::ONLINE;
}

} // namespace

const StringMap portStateMap[] = {
    {PortSample::FAULTY, "FAULTY"},   {PortSample::ERROR, "ERROR"},       {PortSample::ONLINE, "HEALTHY"},
    {PortSample::OFFLINE, "OFFLINE"}, {PortSample::MARGINAL, "MARGINAL"}, {0, nullptr},
};

const char* getString(int value, const StringMap* table)
{
    const Call call(__func__);
    while (table->text && table->value != value)
        table++;
    return call.fails ? nullptr : table->text;
}

int getSamData(PortSamples** out)
{
    constexpr uint32_t day = 86'400;
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *out = static_cast<PortSamples*>(malloc(sizeof(PortSamples)));
    for (int number = 0; number < fcPortLimit; number++) {
        PortSample& sample = (*out)->ports[number] = usedMemory<PortSample>();
        sample.state = 0;
        sample.totalTime = sample.downCount = sample.downTime = 0;
        sample.times[0] = sample.times[1] = {};
        if (!model().ports.contains(number))
            continue;
        const PortRecord& record = recordOf(number);
        sample.state = healthOf(record);
        sample.totalTime = day;
        sample.downCount = record.transitions / 2;
        (isOnline(number) ? sample.times[0].up : sample.times[0].offline) = day;
    }
    return 0;
}

int hwMsGetHwHealthData(void** out, int kind)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (kind != HARDWARE_HEALTH_OF_PORTS)
        return readResourceHealth(out, kind);
    auto* table = static_cast<PortHardwareHealth*>(malloc(sizeof(PortHardwareHealth)));
    *out = table;
    *table = usedMemory<PortHardwareHealth>();
    table->error = table->count = 0;
    for (const auto& [number, port] : model().ports) {
        auto& entry = table->ports[table->count++];
        entry.port = number;
        entry.state = healthOf(recordOf(number));
    }
    return 0;
}

uint32_t getPortLedState(int port)
{
    enum { Dark = 0, SlowYellow = 2, FastYellow = 3, Green = 4, SlowGreen = 5, YellowGreen = 8 };
    return configure(__func__, port, [&](const Port& found) -> int {
        const PortRecord& record = recordOf(port);
        if (record.flags & PortRecord::BEACON || settingsOf(found).peerBeacon)
            return YellowGreen;
        if (record.flags & PortRecord::DISABLED)
            return SlowYellow;
        if (isOnline(port))
            return record.kind & PortRecord::SEGMENTED ? SlowGreen : Green;
        return record.state == PortRecord::FAULTY ? FastYellow : Dark;
    });
}

int portBeaconSet(int port, int enable, int, char text[128])
{
    snprintf(text, 128, "The beacon of the port was not changed");
    return configure(__func__, port, [&](const Port&) {
        uint32_t& flags = recordOf(port).flags;
        flags = enable ? flags | PortRecord::BEACON : flags & ~PortRecord::BEACON;
        return 0;
    });
}

int porte2eBeaconSet(const PeerBeaconRequest* request, char* text, int size)
{
    snprintf(text, size, "The other end of the link does not answer");
    return configure(__func__, request->port, [&](const Port& found) {
        if (request->enable && !isOnline(request->port))
            return notSupported;
        settingsOf(found).peerBeacon = request->enable != 0;
        return 0;
    });
}

int fportLCBeaconGet(SwitchHandle, int port, int* isOn)
{
    return readBack(__func__, port, &PortSettings::peerBeacon, isOn);
}

int isPeerBeaconEnabled(int port)
{
    return configure(__func__, port, [](const Port& found) { return settingsOf(found).peerBeacon; });
}

int port_peer_beacon_check(int size, char* text)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [number, port] : model().ports) {
        if (!settingsOf(port).peerBeacon)
            continue;
        snprintf(text, size, "The peer beacon of port %d is on", number);
        return number;
    }
    return -1;
}
