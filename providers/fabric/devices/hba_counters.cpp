// Zorvant_HBAFCPortStats: the counters that a host bus adapter keeps for its ports.
#include <set>

#include "platform/big_endian.h"
#include "platform/ports/hba_ct.h"
#include "providers/fabric/devices/classes.h"
#include "providers/fabric/devices/devices.h"
#include "tarix/fdmi.h"

namespace mox {
namespace {

constexpr uint16_t getPortCounters = 0x120;
constexpr uint32_t probeTimeLimit = 2000;

using Counters = std::array<int64_t, 30>; // indexed by the counter's type in the reply, which starts at 1

Counters countersIn(const CtUnit& reply)
{
    constexpr size_t optionsPlace = 6;
    constexpr uint8_t hasExtendedPreamble = 0x20;
    constexpr size_t extendedPreambleSize = 88;
    RecordReader block(reply.payload, std::max(reply.payloadLength, 0));
    if (RecordReader(reply.header, reply.headerLength).at(optionsPlace).u8() & hasExtendedPreamble)
        block.skip(extendedPreambleSize);
    Counters counters{};
    for (int32_t left = block.i32(); left > 0 && block.ok(); --left) {
        const uint16_t type = block.u16();
        const auto bytes = block.bytes(block.u16()).substr(0, sizeof(int64_t));
        const auto value = std::string(sizeof(int64_t) - bytes.size(), '\0').append(bytes);
        if (type < counters.size())
            counters[type] = static_cast<int64_t>(RecordReader(value).u64());
    }
    return counters;
}

// The properties are in the order of the types, but there are none for the types 22 to 24.
size_t typeOfCounter(int32_t index)
{
    return index < HBAFCPORTSTATS_RXPBSY ? index - HBAFCPORTSTATS_SECONDSSINCELASTRESET + 1
                                         : index - HBAFCPORTSTATS_RXPBSY + 25;
}

Wwn requiredWwn(const ObjectRequest& request, const MOX_PropertyDesc& key, const char* missing, const char* invalid)
{
    const auto wwn = parseWwn(request.requiredText(key, missing));
    if (!wwn)
        request.refuse(MOX_INVALID_PARAMETER, invalid);
    return *wwn;
}

std::vector<Wwn> portsOfHba(const uint8_t hba[8])
{
    const auto [status, bytes] = readFdmiRecord(fdmix_getOneHba, hba);
    if (status != 0)
        fail(MOX_NO_RESOURCES, "cannot allocate memory for object array");
    RecordReader record(bytes);
    const int32_t count = record.at(sizeof(Wwn)).i32();
    std::vector<Wwn> ports;
    for (auto port : record.records(sizeof(Wwn), std::max(count, 0)))
        ports.push_back(port.wwn());
    return ports;
}

} // namespace

MOX_Result mox_GetHBAFCPortStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_NONE);
    const Wwn hba =
        requiredWwn(request, ZORVANT_HBAFCPORTSTATS_HBANAME_ID, "missing HBANAME property", "invalid HBANAME property");
    const Wwn port = requiredWwn(request, ZORVANT_HBAFCPORTSTATS_PORTNAME_ID, "missing PORTNAME property",
                                 "invalid PORTNAME property");
    const auto* record = switchRecord();
    const auto answer = mox_HBASendCT(hba.data(), getPortCounters, port, record ? record->fabric.hbaTimeout : 0);
    if (answer.result != 0)
        request.refuse(MOX_NOT_FOUND, "could not get hba stats");
    const auto counters = countersIn(*answer.reply);
    for (const auto& property : instance->properties)
        if (const int32_t index = property->id->index;
            index >= HBAFCPORTSTATS_SECONDSSINCELASTRESET && index <= HBAFCPORTSTATS_LOOPARBITRATIONTIMEOUT)
            setInteger(*property, counters[typeOfCounter(index)]);
    return success();
}

MOX_Result mox_EnumerateHBAFCPortStatsInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    std::set<Wwn> seen; // ends the loop when the server returns a port twice
    FdmiHbaList next{};
    for (Wwn hba{};;) {
        const int status = fdmix_getNextNHba(seen.empty() ? nullptr : hba.data(), 1, &next);
        if (status == FDMI_NONE)
            break;
        if (status < 0)
            fail(MOX_NOT_FOUND, "could not get the list of HBAs", status);
        hba = std::to_array(next.hba);
        if (!seen.insert(hba).second)
            break;
        for (const Wwn& port : portsOfHba(hba.data())) {
            if (mox_HBASendCT(hba.data(), getPortCounters, port, probeTimeLimit).result != 0)
                continue;
            auto& object = list.addBare();
            set(session, object, ZORVANT_HBAFCPORTSTATS_HBANAME_ID, wwnText(hba.data()));
            set(session, object, ZORVANT_HBAFCPORTSTATS_PORTNAME_ID, wwnText(port.data()));
        }
    }
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
