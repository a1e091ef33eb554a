#include "tarix/fdmi.h"

#include <unistd.h>

#include <cstdio>
#include <cstring>

#include "platform/big_endian.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/files.h"

using namespace tarix;
using mox::RecordWriter;

namespace {

std::string withAttributes(RecordWriter& record, const Hba::Attributes& attributes)
{
    record.u32(attributes.size());
    for (const auto& [type, value] : attributes)
        record.u16(type).u16(4 + value.size()).bytes(value);
    return record.str();
}

RecordWriter& withPorts(RecordWriter& record, const Hba& hba)
{
    record.u32(hba.ports.size());
    for (const auto& port : hba.ports)
        record.wwn(port.wwn);
    return record;
}

// A logged-in host bus adapter, or one of its ports.
struct Entry {
    const Hba* hba;
    const Hba::Port* port;
    const Device* device;

    const Wwn& name() const { return port ? port->wwn : hba->id; }

    Hba::Attributes portAttributes() const { return port->attributes.value_or(registeredAttributes(*device)); }

    Hba::Attributes hbaAttributes() const
    {
        constexpr uint16_t fabricName = 0x000f;
        auto attributes = hba->attributes;
        for (auto& [type, value] : attributes)
            if (type == fabricName)
                value = RecordWriter().wwn(currentSwitch()->wwn).str();
        return attributes;
    }

    std::string block() const
    {
        RecordWriter record;
        record.wwn(hba->id).u32(device->portId >> 16);
        return port ? withAttributes(record.wwn(port->wwn), portAttributes())
                    : withAttributes(withPorts(record, *hba), hbaAttributes());
    }
};

std::vector<Entry> entries(int kind)
{
    std::map<Wwn, const Device*> devices;
    for (const Device& device : currentFabric().devices)
        if (isLoggedIn(device))
            devices[device.portWwn] = &device;
    std::vector<Entry> found;
    for (const Hba& hba : currentFabric().hbas)
        for (const auto& port : hba.ports) {
            if (!devices.contains(port.wwn))
                continue;
            found.push_back({&hba, kind == FDMI_PORTS ? &port : nullptr, devices.at(port.wwn)});
            if (kind == FDMI_HBAS)
                break;
        }
    return found;
}

std::optional<Entry> findEntry(int kind, const uint8_t name[8])
{
    for (const Entry& entry : entries(kind))
        if (memcmp(entry.name().data(), name, sizeof(Wwn)) == 0)
            return entry;
    return {};
}

std::string blocks(int kind)
{
    RecordWriter all;
    for (const Entry& entry : entries(kind)) {
        const std::string block = entry.block();
        all.u16(kind == FDMI_HBAS ? FDMI_HBA_ENTRY : FDMI_PORT_ENTRY).u16(4 + block.size()).bytes(block);
    }
    return all.str();
}

// Identifies the current content of the dumps, so that any change to it gives another stamp.
uint64_t currentStamp()
{
    return std::hash<std::string>()(blocks(FDMI_HBAS) + blocks(FDMI_PORTS));
}

int handOver(const std::string& record, void* out, int* size)
{
    if (std::exchange(*size, int(record.size())) < int(record.size()))
        return FDMI_MORE_ROOM;
    memcpy(out, record.data(), record.size());
    return 0;
}

int getBlock(const char* function, int kind, const uint8_t name[8], void* block, int* length, int* status)
{
    const Call call(function);
    const auto entry = findEntry(kind, name);
    *status = call.fails ? FDMI_NO_ANSWER : !entry ? FDMI_NOT_REGISTERED : 0;
    if (*status == 0 && handOver(entry->block(), block, length) != 0)
        *status = FDMI_NO_MEMORY;
    return call.fails ? call.code : -*status;
}

} // namespace

int fdmix_getHbaAttributes(const uint8_t hba[8], int, void* block, int* length, int* status)
{
    return getBlock(__func__, FDMI_HBAS, hba, block, length, status);
}

int fdmix_getPortAttributes(const uint8_t portWwn[8], int, void* block, int* length, int* status)
{
    return getBlock(__func__, FDMI_PORTS, portWwn, block, length, status);
}

int ipc_max_msg_size(int)
{
    return 32 * 1024;
}

int fdmix_getBulkFdmiInfo(char* path, int* length, int tag, int kind, int, int* status)
{
    constexpr int headerSize = 16;
    static unsigned dumps = 0;
    const Call call(__func__);
    *status = call.fails ? FDMI_NO_ANSWER : 0;
    if (call.fails)
        return call.code;
    const std::string content = blocks(kind);
    RecordWriter dump;
    dump.u32(entries(kind).size()).u32(headerSize + content.size()).u64(currentStamp()).bytes(content);
    *length = snprintf(path, *length, "/tmp/fdmi.%d.%d.%u", getpid(), tag, dumps++);
    writeFile(path, currentFabric().fdmiDump.value_or(dump.str()), 0600);
    return 0;
}

int fdmix_validateCache(const uint8_t stamp[8])
{
    const Call call(__func__);
    return call.fails ? call.code : mox::RecordReader(stamp, 8).u64() != currentStamp();
}

int fdmix_getOneHba(const uint8_t hba[8], void* out, int* size)
{
    const Call call(__func__);
    const auto entry = findEntry(FDMI_HBAS, hba);
    if (call.fails || !entry)
        return call.fails ? call.code : FDMI_NONE;
    RecordWriter record;
    return handOver(withPorts(record.wwn(hba), *entry->hba).str(), out, size);
}

int fdmix_getOnePort(const uint8_t portWwn[8], void* out, int* size)
{
    const Call call(__func__);
    const auto entry = findEntry(FDMI_PORTS, portWwn);
    if (call.fails || !entry)
        return call.fails ? call.code : FDMI_NONE;
    RecordWriter record;
    return handOver(withAttributes(record.wwn(entry->hba->id).wwn(portWwn), entry->portAttributes()), out, size);
}

int fdmix_getNextNHba(const uint8_t previous[8], int, FdmiHbaList* list)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    bool isNext = !previous;
    for (const Entry& entry : entries(FDMI_HBAS)) {
        if (isNext) {
            list->count = 1;
            std::ranges::copy(entry.name(), list->hba);
            return 0;
        }
        isNext = memcmp(entry.name().data(), previous, sizeof(Wwn)) == 0;
    }
    return FDMI_NONE;
}
