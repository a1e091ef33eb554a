// The less usual modules of the presets, their trunks towards devices and fabrics, and what the ports have counted.
#include "tarix/standin/fabric/links.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/ports/media.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/presets.h"

namespace tarix {
namespace {

// One fixed time stamps the counters and the modules, so the readings are the same in each
// process.
constexpr uint32_t lastPoll = 1'700'000'000;

// Works on a copy of the module, so one template can go into several ports. The serial number
// follows from the place: slot 1, port 28 gives 100,000 + 100 + 28, so "ZB100128".
void plug(const auto& port, Media media)
{
    media.vendor = "ZORVANT";
    media.serialNumber = "ZB" + std::to_string(100'000 + port.slot * 100 + port.portInSlot);
    port.template part<MediaSlot>() = media;
}

const Media longWave{.type = "lw", .partNumber = "SFP-32LW-25"};
const Media quad{.type = "sw", .partNumber = "QSFP-128SW-01", .isQuad = true};
const Media copper{.type = "cu", .partNumber = "SFP-CU-3M"};
const Media ethernet{.type = "sw", .partNumber = "SFP-10GE-SR", .bytes = {{3, 0x10}}};

// In the logical switch "production", a host has a trunk at 1/28 and 1/29. The trunk area of 1/30 and 1/31 has none.
void furnishChassis()
{
    auto& gePorts = model().gePorts;
    plug(gePorts.at(0), ethernet);
    plug(gePorts.at(1), longWave);
    plug(gePorts.at(2), copper);
    plug(model().ports.at(13), quad);
    for (const int port : {10, 11, 14})
        plug(model().ports.at(port), ethernet);

    // The first name differs by port, but the second is made from firstDevice + 28 for both, so
    // that the two links lead to one node.
    for (const int port : {28, 29})
        bringOnline(port, PortRecord::F_PORT, wwnOf(0x10, 0, firstDevice + port), wwnOf(0x20, 0, firstDevice + 28));
    // Has to follow bringOnline(), because formTrunkArea() replaces the kind of both records with
    // that of trunk members.
    formTrunkArea(28, {28, 29}, 28);
    // Written straight into the switch that owns the upper half of slot 1. formTrunkArea() would
    // put ports 30 and 31 online and give them a master.
    findSwitch(1)->part<Trunks>().areas[30] = {{30, 31}, 30};
}

const PresetShare modulesAndTrunks(Stage::Settings, [](Preset preset) {
    auto& all = model().ports;
    if (preset == Preset::Chassis)
        return furnishChassis();
    // Guards the at() calls below, which throw for a port that does not exist.
    if (all.contains(58)) {
        plug(all.at(56), longWave);
        plug(all.at(57), quad);
        plug(all.at(58), copper);
    }
    // The master names itself as its master too, so a search for ports with trunkMaster 18 finds
    // both members.
    if (preset == Preset::Gateway)
        all.at(18).trunkMaster = all.at(19).trunkMaster = 18;
});

// Rates rise with the port number, so that ports can be told apart. Port 10 sends 200,010 frames
// and thus 409,620,480 bytes per second; each peak is twice its rate.
void countTraffic(int port, PortCounters& counters)
{
    constexpr uint64_t frameSize = 2048;
    counters.txFrameRate = 200'000 + port;
    counters.rxFrameRate = 150'000 + port;
    counters.txPeakFrameRate = 2 * counters.txFrameRate;
    counters.rxPeakFrameRate = 2 * counters.rxFrameRate;
    counters.txByteRate = frameSize * counters.txFrameRate;
    counters.rxByteRate = frameSize * counters.rxFrameRate;
    counters.txPeakByteRate = 2 * counters.txByteRate;
    counters.rxPeakByteRate = 2 * counters.rxByteRate;
    // rxFrames is read and not set here, so it must have its value before this runs.
    counters.rxClass3Frames = counters.rxFrames;
    counters.bbCreditZero = 40 + port;
    counters.txLinkResets = counters.rxLinkResets = counters.linkFailures = counters.lossOfSync = 1;
    // Ports whose number is a multiple of 4 have no errors; port 30 has 2.
    counters.crcErrors = counters.rxCrcErrors = port % 4;
}

// Runs in the last stage, since it looks at which ports have modules and are online by then.
const PresetShare lastReadings(Stage::Late, [](Preset) {
    for (const auto& [number, port] : model().ports) {
        PortRecord& record = ports::recordOf(number);
        record.countersTime = lastPoll;
        record.mediaPollTime = port.part<MediaSlot>() ? lastPoll : 0;
        if (!ports::isOnline(number))
            continue;
        countTraffic(number, record.counters);
        record.peer.voltageLimits = {36'300, 29'700, 34'650, 31'350};
        // The cast keeps the 16-bit pattern of -5, which is 65,531 as an unsigned number.
        record.peer.temperatureLimits = {75, uint16_t(-5), 70, 0};
        record.peer.currentLimits = {6'000, 1'000, 5'750, 1'250};
        record.peer.txPowerLimits = record.peer.rxPowerLimits = {19'950, 1'260, 15'850, 2'510};
    }
    for (const auto& [number, port] : model().gePorts)
        model().records.gePorts[number].mediaPollTime = port.part<MediaSlot>() ? lastPoll : 0;
});

} // namespace
} // namespace tarix
