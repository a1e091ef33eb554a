/*
 * Answers name server queries from the devices of the current fabric, and converts between port
 * ids, ports and areas. Queries for several devices go through list(), which filters, sorts and
 * describes them in an array for the caller; queries for one device fill an entry that the caller
 * provides. Both end in the describe() for their entry type, and the two overloads share
 * describeCommonPart(). Apart from fabGetDomain(), the public functions start with a Call and
 * return its code if it is to fail.
 */
#include "tarix/name_server.h"

#include <algorithm>
#include <cstdlib>

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

constexpr uint8_t nPort = 1;
constexpr int fcp = 8; // the FC-4 type of all devices
constexpr uint32_t class3 = 1 << 3;
constexpr uint32_t fullRegistration = 3;

// Cuts a text that is longer than the field. One that fills the field has no NUL, so readers have
// to go by the length.
NsSymbolicName symbolic(const std::string& text)
{
    NsSymbolicName name{};
    name.length = text.copy(name.text, sizeof name.text);
    return name;
}

void describeCommonPart(const Device& device, NsDevice& entry)
{
    entry.portType = nPort;
    entry.portId = device.portId;
    std::ranges::copy(device.portWwn, entry.portWwn);
    entry.portName = symbolic(device.symbolicName);
    std::ranges::copy(device.nodeWwn, entry.nodeWwn);
    entry.nodeName = symbolic(device.nodeSymbolicName);
    entry.classesOfService = class3;
    std::ranges::fill(entry.fc4Types, 0);
    // Type 8 is bit 8 of the first word, which gives 0x100.
    entry.fc4Types[0] = 1 << fcp;
    std::ranges::copy(fabricPortOf(device), entry.fabricPortWwn);
    entry.deviceType = device.type;
}

void describe(const Device& device, NsEntry& entry)
{
    // Replaces the whole entry and therefore comes before the fields are set.
    entry = usedMemory<NsEntry>();
    describeCommonPart(device, entry);
    std::ranges::fill(entry.ipAddress, 0);
}

void describe(const Device& device, nsEntryInternal& entry)
{
    const bool isInitiator = device.type & NS_INITIATOR;
    entry = usedMemory<nsEntryInternal>();
    describeCommonPart(device, entry);
    entry.portIndex = portIndexOf(device);
    entry.flags = device.flags;
    entry.portProperties = 0;
    entry.linkSpeed = device.port >= 0 ? model().ports.at(device.port).speed : model().chassis.speed;
    std::ranges::fill(entry.fc4Features, 0);
    // FC-4 types take a byte each here, unlike the bits of fc4Types. A target gives 1, an
    // initiator 2, and a device that is both 3.
    entry.fc4Features[fcp / 8] = (device.type & NS_TARGET ? 1 : 0) | (isInitiator ? 2 : 0);
    entry.registration = isInitiator ? fullRegistration : 0;
    // An NPIV login reports the WWN of its host here, other devices their own.
    std::ranges::copy(device.permanentWwn.value_or(device.portWwn), entry.permanentPortWwn);
}

// Lists the wanted devices, ordered by address.
template <typename Entry, typename Test>
int list(const char* function, Entry** out, Test isWanted)
{
    // Takes the name of the public function, so that the call counts as that one and not as
    // list().
    const Call call(function);
    *out = nullptr;
    if (call.fails)
        return call.code;
    std::vector<const Device*> found;
    for (const Device& device : currentFabric().devices)
        if (isLoggedIn(device) && isWanted(device))
            found.push_back(&device);
    std::ranges::sort(found, {}, &Device::portId);
    *out = static_cast<Entry*>(calloc(found.size() + 1, sizeof(Entry)));
    // The array has one zeroed entry more than the count, so that an empty result also asks
    // calloc() for memory. It belongs to the caller.
    for (size_t i = 0; i < found.size(); i++)
        describe(*found[i], (*out)[i]);
    return int(found.size());
}

// Finds the device with this id or, for a lookup other than NS_EXACT, the one with the next higher
// id. With devices at 0x010100 and 0x010300, the first id leads to the second, and the second to
// null. Passing on the id last found thus walks through the fabric in order.
const Device* lookUp(uint32_t portId, int lookup)
{
    if (lookup == NS_EXACT)
        return findDevice(portId);
    const Device* next = nullptr;
    for (const Device& device : currentFabric().devices)
        if (device.portId > portId && (!next || device.portId < next->portId) && isLoggedIn(device))
            next = &device;
    return next;
}

// Leaves the entry untouched if there is no device.
template <typename Entry>
bool describeIfAny(const Device* device, Entry* entry)
{
    if (device)
        describe(*device, *entry);
    return device;
}

} // namespace

int nsGetAllEntries(NsEntry** out)
{
    return list(__func__, out, [](const Device&) { return true; });
}

int nsGetLocEntries(NsEntry** out)
{
    return list(__func__, out, [](const Device& device) { return !device.remote; });
}

int nsGetAllEntriesInternal(nsEntryInternal** out)
{
    return list(__func__, out, [](const Device&) { return true; });
}

// Gives a list, since one node can have several ports.
int nsGetEntryInternalByNWWN(const uint8_t nodeWwn[8], nsEntryInternal** out, int)
{
    return list(__func__, out,
                [&](const Device& device) { return std::equal(nodeWwn, nodeWwn + 8, device.nodeWwn.begin()); });
}

int nsGetEntryByPid(uint32_t portId, int lookup, NsEntry* entry)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Success is 0 and an unknown device -1, while the functions for nsEntryInternal return 1 and
    // 0.
    return describeIfAny(lookUp(portId, lookup), entry) ? 0 : -1;
}

int nsGetEntryInternalByPid(uint32_t portId, int lookup, nsEntryInternal* entry)
{
    const Call call(__func__);
    return call.fails ? call.code : describeIfAny(lookUp(portId, lookup), entry);
}

int nsGetEntryInternalByPWWN(const uint8_t portWwn[8], nsEntryInternal* entry)
{
    const Call call(__func__);
    return call.fails ? call.code : describeIfAny(findDevice(portWwn), entry);
}

int nsGetSlotForPID(uint32_t portId)
{
    const Call call(__func__);
    const Device* device = findDevice(portId);
    if (call.fails || !device)
        return call.fails ? call.code : -1;
    // A device without a port here has its slot in its own record, as the virtual devices of a
    // blade do.
    return device->port >= 0 ? model().ports.at(device->port).slot : device->slot;
}

int fabGetDomain(const SwitchRecord*, uint32_t portId)
{
    return portId >> 16 & 0xff;
}

int fportAddressFind(SwitchHandle handle, uint32_t portId, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(handle);
    // The domain is compared without a mask, so an id of more than 24 bits finds no port.
    if (!asked || int(portId >> 16) != model().records.switches[asked->number].domain)
        return -1;
    // The low byte of the id is ignored, so an NPIV login leads to the port of its host: 0x010702
    // is looked up as area 7.
    for (const auto& [number, port] : model().ports)
        if (asked->ports.fc[number] & PortMap::MEMBER && model().records.ports[number].area == (portId >> 8 & 0xff))
            return number;
    return -1;
}

int fportGetArea(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return model().ports.contains(port) ? int(model().records.ports[port].area) : -1;
}
