// The host bus adapters of the presets' devices: what they register, and how their agents answer.
#include "platform/big_endian.h"
#include "tarix/standin/fabric/hba_agents.h"
#include "tarix/standin/fabric/links.h"
#include "tarix/standin/presets.h"

using mox::RecordWriter;

namespace tarix {
namespace {

// The bits of speedOf() for 8, 16 and 32 Gbit/s together: 0x10 | 0x20 | 0x40.
constexpr uint32_t speeds8To32 = 0x70;

std::string word(uint32_t value)
{
    return RecordWriter().u32(value).str();
}

std::string bytesOf(const Wwn& wwn)
{
    return RecordWriter().wwn(wwn).str();
}

// A text with its NUL, padded to a multiple of four bytes.
std::string text(const std::string& value)
{
    // The division rounds down before 4 is added, which leaves room for the NUL even at a multiple
    // of four: "fc0" takes 4 bytes, "12.8" takes 8.
    return RecordWriter().text(value, value.size() / 4 * 4 + 4).str();
}

uint32_t speedOf(const Device& device)
{
    // The bits do not rise with the speed: 10 Gbit/s has 0x4, below the 0x8 of 4 Gbit/s. So they
    // are looked up, and a speed that is not listed gives 0.
    constexpr std::pair<int, uint32_t> bits[] = {{1, 0x1},  {2, 0x2},   {4, 0x8},   {8, 0x10},
                                                 {10, 0x4}, {16, 0x20}, {32, 0x40}, {64, 0x80}};
    // A negative port number means that the device is at no port of this chassis.
    const int gigabits = device.port >= 0 ? model().ports.at(device.port).speed : model().chassis.speed;
    const auto* found = std::ranges::find(bits, gigabits, &std::pair<int, uint32_t>::first);
    return found != std::end(bits) ? found->second : 0;
}

// Answers a request for the counters of a port. The reply has each counter as {type, length, value}.
std::optional<std::string> answerAsAgent(const CtUnit& request)
{
    constexpr uint16_t getCounters = 0x120;
    constexpr uint16_t accepted = 0x8002;
    constexpr int counters = 29;
    // Held until the reply is built, since devices, adapters and counters are read from the shared
    // model.
    const std::lock_guard lock(mutex());
    const Device* addressed = findDevice(destinationOf(request));
    // The frame header names the adapter that answers, the payload the port whose counters are
    // wanted. The two may differ.
    const Device* asked = findDevice(mox::RecordReader(request.payload, request.payloadLength).wwn().data());
    if (!addressed || !asked || mox::RecordReader(request.header, request.headerLength).at(8).u16() != getCounters)
        return {};
    const auto& hbas = currentFabric().hbas;
    // registerHba() takes the port WWN as the adapter's id. NPIV logins get no adapter of their
    // own, so a request to one of them stays without an answer.
    const auto hba = std::ranges::find(hbas, addressed->portWwn, &Hba::id);
    if (hba == hbas.end() || !hba->hasAgent)
        return {};

    // The adapter has sent what the switch port received, and the other way round.
    const PortCounters seen = asked->port >= 0 ? model().records.ports[asked->port].counters : PortCounters{};
    // The place gives the type: values[5], the frames that the switch port received, goes out as
    // type 6. The 18 types without an initializer are 0. Types 10 and 11 are words divided by 256:
    // 4'000'000 received words make 15'625.
    const uint64_t values[counters] = {86'400,
                                       0,
                                       0,
                                       0,
                                       0,
                                       seen.rxFrames,
                                       seen.txFrames,
                                       seen.rxWords,
                                       seen.txWords,
                                       seen.rxWords / 256,
                                       seen.txWords / 256};
    RecordWriter reply;
    // The count comes after the 16 bytes of the header. A counter takes 12 bytes, of which its
    // length field counts the 8 of the value, so the reply has 16 + 4 + 29 * 12 = 368 bytes.
    reply.at(8).u16(accepted).at(16).u32(counters);
    for (int type = 1; type <= counters; type++)
        reply.u16(type).u16(8).u64(values[type - 1]);
    return reply.str();
}

const PresetShare agents(Stage::Links, [](Preset) { model().part<HbaAgents>().answer = answerAsAgent; });

} // namespace

// Needs a current switch, as its WWN is one of the values, and a device that already has its port
// id.
Hba::Attributes registeredAttributes(const Device& device)
{
    const std::string fcp = RecordWriter(32).u32(1 << 8).str();
    Hba::Attributes attributes = {
        {0x0001, fcp},
        {0x0002, word(speeds8To32)},
        {0x0003, word(speedOf(device))},
        {0x0004, word(2112)}, // frame size
        {0x0005, text("fc0")},
        {0x0006, text(device.symbolicName)},
        {0x0007, bytesOf(device.nodeWwn)},
        {0x0008, bytesOf(device.portWwn)},
        {0x0009, text(device.symbolicName)},
        {0x000a, word(1)},      // an N-port
        {0x000b, word(1 << 3)}, // class 3
        {0x000c, bytesOf(currentSwitch()->wwn)},
        {0x000d, fcp},
        {0x0101, word(2)}, // online
        {0x0102, word(4)}, // number of discovered ports
        {0x0103, word(device.portId)},
    };
    if (device.type & NS_TARGET)
        attributes.insert(attributes.end(), {{0xf100, text("Storage")},
                                             {0xf104, word(1)},
                                             {0xf108, text("Zorvant Array")},
                                             {0xf109, text(device.symbolicName)},
                                             {0xf10c, word(2)},
                                             {0xf10d, text("left right")}});
    return attributes;
}

// Registers an adapter with one port, both under the port WWN, by which the agent and the moves
// between logical switches find it. The port id becomes part of a text here and so must be set
// before: 0x020400 gives "ZH132096".
void registerHba(int logicalSwitch, const Device& device)
{
    const LogicalSwitch& owner = model().switches.at(logicalSwitch);
    owner.part<Fabric>().hbas.push_back({
        .id = device.portWwn,
        .attributes = {{0x0001, bytesOf(device.nodeWwn)},
                       {0x0002, text("Zorvant")},
                       {0x0003, text("ZH" + std::to_string(device.portId))},
                       {0x0004, text("ZH-32")},
                       {0x0005, text("32G Fibre Channel adapter")},
                       {0x0006, text("B")},
                       {0x0007, text("4.2.0")},
                       {0x0009, text("12.8")},
                       {0x000a, text("Linux 6.1")},
                       {0x000b, word(2048)}, // the largest CT payload
                       {0x000c, text(device.nodeSymbolicName)},
                       {0x000e, word(1)}, // ports
                       {0x000f, bytesOf(owner.wwn)},
                       {0x0011, word(0)}}, // does not boot from the fabric
        .ports = {{device.portWwn, {}}},
        .hasAgent = (device.type & NS_INITIATOR) != 0,
    });
}

} // namespace tarix
