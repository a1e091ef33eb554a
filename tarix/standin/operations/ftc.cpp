// The traffic controller tracks the devices that are logged in at this switch's ports.
#include <algorithm>
#include <cstdlib>

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tarix/standin/presets.h"

using namespace tarix;

namespace {

// Starts from the entry kept for the port, then fills in what belongs to the device. Devices at
// the same port therefore share all other values. The device's port must be in the model, as at()
// throws otherwise.
FtcDeviceEntry entryOf(const Device& device)
{
    FtcDeviceEntry entry = model().ports.at(device.port).part<TrafficControl>().entry;
    entry.portId = device.portId;
    entry.portIndex = portIndexOf(device);
    std::ranges::copy(device.portWwn, entry.nPortWwn);
    std::ranges::copy(fabricPortOf(device), entry.fPortWwn);
    return entry;
}

// Hosts have registered for notifications and exchanged their capabilities; storage has not.
const PresetShare share(Stage::Late, [](Preset) {
    constexpr FtcSignals signals{{2, 10, 2}, {1, 10, 2}};
    for (const auto& [number, logicalSwitch] : model().switches) {
        for (const Device& device : logicalSwitch.part<Fabric>().devices) {
            // Skips devices without a port here, those that are not initiators, and those with a
            // permanent WWN.
            if (device.port < 0 || !(device.type & NS_INITIATOR) || device.permanentWwn)
                continue;
            // A reference into the model. If several hosts share a port, the last one becomes the
            // owner.
            FtcDeviceEntry& entry = model().ports.at(device.port).part<TrafficControl>().entry;
            entry.edcOwner = device.portId;
            entry.registrations = FtcDeviceEntry::FPIN_CONGESTION | FtcDeviceEntry::FPIN_LINK_INTEGRITY;
            entry.congestion.sent = 3;
            entry.nPortSignals = entry.fPortSignals = entry.appliedSignals = signals;
            entry.nPortFaults = entry.fPortFaults = {200, 100, 1000};
        }
    }
});

} // namespace

// Returns the number of entries, or 0 with the output pointer left as it was. The array comes from
// calloc, so the caller must release it with free().
int ftcLibGetAllEntries(FtcDeviceEntry** out, uint32_t*)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::vector<FtcDeviceEntry> entries;
    for (const Device& device : currentFabric().devices)
        if (device.port >= 0 && isLoggedIn(device))
            entries.push_back(entryOf(device));
    if (entries.empty())
        return 0;
    *out = static_cast<FtcDeviceEntry*>(calloc(entries.size(), sizeof(FtcDeviceEntry)));
    std::ranges::copy(entries, *out);
    return int(entries.size());
}

// Returns 1 if the entry was filled, and 0 for an unknown address or a device that has no port
// here.
int ftcLibGetOneEntryByPortID(uint32_t portId, FtcDeviceEntry* out, uint32_t*)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const Device* device = findDevice(portId);
    if (!device || device->port < 0)
        return 0;
    *out = entryOf(*device);
    return 1;
}
