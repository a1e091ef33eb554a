// The ports of the presets beside those that lead to devices and into the fabric.
#include "tarix/port_link.h"
#include "tarix/standin/fabric/links.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/ports/media.h"

namespace tarix {

Media shortWaveMedia(int port)
{
    return {"sw", "ZORVANT", "SFP-32SW-01", "ZA1" + std::to_string(1000 + port)};
}

namespace {

// Links a port to a switch that is not part of the fabric.
PortRecord& linkToStranger(int port, uint32_t kind)
{
    constexpr uint32_t stranger = neighbour + 0xf0;
    Wwn& otherPort = model().ports.at(port).neighbourPort = portWwn(port, stranger);
    return bringOnline(port, kind, otherPort, switchWwn(stranger));
}

void furnishFixedPort()
{
    constexpr int zoneConflict = 4;
    auto& all = model().ports;
    for (int port = 24; port < 28; port++) // without light
        all[port].part<MediaSlot>() = shortWaveMedia(port);
    ports::recordOf(28).flags |= PortRecord::DISABLED;

    all[20].part<PortLink>() = {.length = 12, .authentication = {LINK_AUTH_DHCHAP, 4, LINK_SHA256}};
    linkToStranger(50, PortRecord::E_PORT | PortRecord::SEGMENTED);
    all[50].part<PortLink>().segmentReason = zoneConflict;
    linkToStranger(51, PortRecord::E_PORT);
    ports::setDport(51, true);
    ports::setBits(all[51], PortConfig::dport, true);
    ports::setBits(all[52], PortConfig::nport, true); // for when the switch is an Access Gateway
    all[53].capabilities[PortCapability::applicationHeader.word] |= PortCapability::applicationHeader.mask;
    addFcLag("backup", {"0/54", "0/55"});
}

const PresetShare share(Stage::Links, [](Preset preset) {
    if (preset == Preset::FixedPort)
        furnishFixedPort();
    if (preset == Preset::Chassis)
        ports::recordOf(15).attributes |= PortRecord::ICL; // no other chassis is cabled to it
});

const PresetShare lastChanges(Stage::Late, [](Preset) {
    constexpr int portsInUse = 32; // of a chip
    for (const auto& [number, port] : model().ports) {
        PortRecord& record = ports::recordOf(number);
        record.stateChange = stateChangeOf(record);
        markLogin(record);
        record.generation = ports::isOnline(number);
        record.chipInstance = port.portInSlot / portsInUse;
        record.chip = std::max(port.slot, 1) + record.chipInstance;
        record.portOfChip = port.portInSlot % portsInUse;
    }
});

} // namespace
} // namespace tarix
