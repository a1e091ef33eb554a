// The management server's FICON records, and the FICON logical switch of the chassis preset.
#include "tarix/ms_ficon.h"

#include <cstring>

#include "platform/big_endian.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/presets.h"

using namespace tarix;
using mox::RecordWriter;

namespace {

using Entries = std::vector<RecordWriter>;

// Set in the flags of a node that is a channel; nodeData() chooses the type number by it.
constexpr uint8_t channelNode = 0x10;

const Ficon& ficon()
{
    return currentSwitch()->part<Ficon>();
}

// Fills exactly 32 bytes: 1 + 3 + 6 + 3 + 3 + 2 + 12 + 2. The texts therefore have to keep their
// lengths, and the type needs six characters.
RecordWriter nodeData(uint8_t flags, const char* type, uint32_t number)
{
    // Twelve digits and the null; a 32-bit number has at most ten digits, so it is padded and not
    // cut.
    char sequence[13];
    snprintf(sequence, sizeof sequence, "%012u", number);
    RecordWriter data(32);
    // The last field is the middle byte of a port address: 0x010500 gives 0x05. For a domain id
    // below 256 it is 0.
    return data.u8(flags).u24(0x000100).bytes(type).bytes("001").bytes("ZVT").bytes("02").bytes(sequence).u16(
        number >> 8 & 0xff);
}

RecordWriter nodeData(const Device& device, uint8_t flags)
{
    return nodeData(flags, flags & channelNode ? "007100" : "007200", device.portId);
}

RecordWriter switchData(int domain)
{
    return nodeData(0, "007300", domain);
}

Entries nodes()
{
    Entries entries;
    // The flags stay registered when a device logs out, so the device is looked up anew, and the
    // record takes its present address and not the key of the map.
    for (const auto& [address, flags] : ficon().nodeFlags) {
        if (const Device* device = deviceAt(address))
            entries.emplace_back(MS_RNID_SIZE)
                .at(4)
                .wwn(device->portWwn)
                .wwn(device->nodeWwn)
                .at(36)
                .u32(device->portId)
                .u32(MS_FICON_FORMAT | MS_N_PORT)
                .record(nodeData(*device, flags));
    }
    return entries;
}

Entries switches()
{
    Entries entries;
    // The current switch comes first, from its own data; the others are taken from the fabric.
    entries.emplace_back(MS_SWITCH_RNID_SIZE).at(4).wwn(currentSwitch()->wwn).record(switchData(currentDomain()));
    for (const auto& [domain, other] : currentSwitch()->part<Fabric>().switches)
        entries.emplace_back(MS_SWITCH_RNID_SIZE).at(4).wwn(other.wwn).record(switchData(domain));
    return entries;
}

Entries listeners()
{
    Entries entries;
    for (const auto& [address, flags] : ficon().listeners) {
        if (const Device* device = deviceAt(address))
            entries.emplace_back(MS_LIRR_SIZE)
                .at(4)
                .wwn(fabricPortOf(*device))
                .wwn(device->portWwn)
                .u32(device->portId)
                .u32(flags);
    }
    return entries;
}

Entries incidents()
{
    constexpr uint8_t fPort = 0x81;
    Entries entries;
    // An incident of a device that is not logged in is skipped but stays stored.
    for (const auto& incident : ficon().incidents) {
        const Device* device = deviceAt(incident.portAddress);
        if (!device)
            continue;
        auto& entry = entries.emplace_back(MS_RLIR_SIZE);
        // The format is one byte here, the top one of the constant that nodes() writes as a whole
        // word.
        entry.at(4).u8(MS_FICON_FORMAT >> 24).at(8).wwn(fabricPortOf(*device)).wwn(currentSwitch()->wwn);
        entry.u8(fPort).u16(device->portId >> 8).at(28).wwn(device->portWwn).wwn(device->nodeWwn);
        // The code goes into the upper half of the word: 3 becomes 0x00030000.
        entry.at(52).i32(device->port).u32(incident.count).at(64).u32(incident.time).at(72).u32(incident.code << 16);
        // Two node records of 32 bytes, first the switch and then the device, take bytes 80 to
        // 143.
        entry.at(80).record(switchData(currentDomain())).record(nodeData(*device, 0));
    }
    return entries;
}

// Answers with one group that has all records. This is also a table for msGetAllLIRR: both count the records at byte 8.
int answer(const char* function, Entries (*collect)(), void** buffer, int* length)
{
    const Call call(function);
    if (call.fails || !currentSwitch())
        return call.fails ? call.code : -1;
    // Runs only after the check for a switch, because the collectors use the current one without a
    // test.
    const auto entries = collect();
    RecordWriter bytes;
    // Three words of four bytes: one group, the domain, and the number of records, which thus
    // lands at byte 8. The records follow without gaps.
    bytes.u32(1).i32(currentDomain()).u32(static_cast<uint32_t>(entries.size()));
    for (const auto& entry : entries)
        bytes.record(entry);
    *length = static_cast<int>(bytes.size());
    *buffer = memcpy(malloc(bytes.size()), bytes.str().data(), bytes.size());
    return 0;
}

// Fills in the FICON data of a switch. Its first device is the channel of a mainframe, the others are storage.
void furnish(LogicalSwitch& mainframe)
{
    // The switch needs at least one device, since front() and back() are used below.
    const auto& devices = mainframe.part<Fabric>().devices;
    const uint32_t channel = devices.front().portId;
    auto& state = mainframe.part<Ficon>();
    state.managed = true;
    // Omitted members take their defaults, so image 2 is operational and does not report. Image 3
    // is in reset: choosing it in ficu_lp_reporting_path_set_ipc_call gives PATH_IS_RESET.
    state.paths = {
        {channel, 1, LogicalPath::OPERATIONAL, LogicalPath::CURRENT}, {channel, 2}, {channel, 3, LogicalPath::RESET}};
    for (const auto& device : devices)
        state.nodeFlags[device.portId] = device.portId == channel ? channelNode : 0;
    state.listeners[channel] = MS_FICON_FORMAT | MS_N_PORT | MS_CONDITIONAL | MS_CURRENT_LISTENER;
    state.incidents = {{devices.back().portId, 3, 2, 1'700'000'000}};

    auto& file = state.files["IPL"];
    // The assignment zeroes the names, so those copied below are followed by nulls unless they
    // fill the field.
    file = {.codePage = state.codePage, .portCount = 64, .fileName = "IPL", .description = "Initial program load"};
    for (uint32_t port = 0; port < file.portCount; ++port) {
        if (mainframe.ports.fc[port] & PortMap::MEMBER)
            model().ports.at(port).name.copy(file.ports[port].name, sizeof file.ports[port].name);
    }
}

// Has to run after the devices of the fabric are in the model, because furnish() takes the
// addresses from them.
const PresetShare share(Stage::Late, [](Preset) {
    for (auto& [number, logicalSwitch] : model().switches) {
        if (logicalSwitch.ficon)
            furnish(logicalSwitch);
    }
});

} // namespace

const Device* tarix::deviceAt(uint32_t address)
{
    // Keeps the lower 16 bits and puts in the present domain: in domain 1, 0x020500 finds the
    // device at 0x010500. This is why paths, flags and incidents need no rewriting when the domain
    // changes.
    return findDevice(currentDomain() << 16 | (address & 0xffff));
}

int ms_getFabricAllRNID(const MsFabricRequest*, void** buffer, int* length, int*)
{
    return answer(__func__, nodes, buffer, length);
}

int ms_getFabricAllSwitchRNID(const MsFabricRequest*, void** buffer, int* length)
{
    return answer(__func__, switches, buffer, length);
}

int ms_getFabricAllLIRR(const MsFabricRequest*, void** buffer, int* length)
{
    return answer(__func__, listeners, buffer, length);
}

int ms_getFabricAllRLIR(const MsFabricRequest*, void** buffer, int* length)
{
    return answer(__func__, incidents, buffer, length);
}

void ms_ficon_free(void* buffer, int, const char*, int)
{
    // Fits the buffers of answer(), which come from malloc.
    free(buffer);
}

int msGetAllLIRR(int*, void** table, int* length)
{
    return answer(__func__, listeners, table, length);
}
