// Zorvant_Node and Zorvant_Device: logged-in ports as the name server and the device management server know them.
#include "platform/application_error.h"
#include "platform/text/words.h"
#include "providers/fabric/devices/classes.h"
#include "providers/fabric/devices/devices.h"
#include "providers/fabric/fdmi/fdmi.h"
#include "tarix/fabric.h"

namespace mox {
namespace {

struct NodeGet : PropertyGet {
    NodeGet(MOX_Session* session, MOX_Instance& object, const NsEntry& entry)
        : PropertyGet(session, object), entry(entry)
    {
    }

    const NsEntry& entry;

    uint8_t nature() const { return entry.deviceType & NS_NATURE; }
};

void getPhysical(NodeGet& get)
{
    get.value(
        wordsFor<64>(nsDevTypePhyOrVirtual, get.nature() == NS_NPIV ? uint8_t{NS_PHYSICAL} : get.entry.deviceType));
}

void getTag(NodeGet& get)
{
    get.value(get.nature() <= NS_PHYSICAL ? "N/A" : wordsFor<64>(nsDevTypePhyOrVirtual, get.entry.deviceType));
}

constexpr PropertyRule<NodeGet> rules[] = {
    {NODE_CREATIONCLASSNAME, [](NodeGet& get) { get.value("Zorvant_Node"); }},
    {NODE_PORTWWN, [](NodeGet& get) { get.value(wwnText(get.entry.portWwn)); }},
    {NODE_NODEWWN, [](NodeGet& get) { get.value(wwnText(get.entry.nodeWwn)); }},
    {NODE_NODESYMBOLICNAME, [](NodeGet& get) { get.value(symbolicNameText(get.entry.nodeName)); }},
    {NODE_PORTSYMBOLICNAME, [](NodeGet& get) { get.value(symbolicNameText(get.entry.portName)); }},
    {NODE_FABRICPORTWWN, [](NodeGet& get) { get.value(wwnText(get.entry.fabricPortWwn)); }},
    {NODE_DESTINATIONTYPE, [](NodeGet& get) { get.value(wordsFor<64>(nsDevTypeHostOrTarget, get.entry.deviceType)); }},
    {NODE_PHYSICAL, getPhysical},
    {NODE_FC4TYPE, [](NodeGet& get) { get.value(wordsFor<64>(nsFC4sToStrEx, get.entry.fc4Types)); }},
    {NODE_COS, [](NodeGet& get) { get.value(wordsFor<16>(nsCosToStrEx, get.entry.classesOfService)); }},
    {NODE_PORTTYPE, [](NodeGet& get) { get.value(wordsFor<64>(nsPortTypeToStrEx, get.entry.portType)); }},
    {NODE_PID, [](NodeGet& get) { get.value(format("%06x", get.entry.portId)); }},
    {NODE_DOMAIN, [](NodeGet& get) { get.value(fabGetDomain(switchRecord(), get.entry.portId)); }},
    {NODE_IPADDRESS, [](NodeGet& get) { get.value(wordsFor<64>(nsIpAddrToStr, get.entry.ipAddress)); }},
    {NODE_NUMBEROFLUNS, [](NodeGet& get) { get.value(0); }},
    {NODE_LUNIDLIST, [](NodeGet& get) { get.texts(std::array{std::string("unknown")}); }},
    {NODE_TAG, getTag},
};

MOX_Result GetNodeInstance(MOX_Session* session, MOX_Instance& node, const NsEntry& entry)
{
    NodeGet get(session, node, entry);
    return getProperties(get, rules);
}

std::optional<Wwn> mox_ValidateNodeInstance(const ObjectRequest& request)
{
    return parsePortWwn(request.requiredText(ZORVANT_NODE_PORTWWN_ID, "Missing port WWN property"));
}

// Without a selection of properties, the objects have only their keys.
MOX_Result enumerateNodes(MOX_Session* session, const uint8_t* targetWwn, const MOX_Instance* selection,
                          MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_NODE_ID, targetWwn, out);
    const HandedArray<NsEntry> entries(nsGetAllEntries);
    if (entries.count < 0)
        return list.error(applicationError(entries.count, "nsGetAllEntries call failed"));
    for (const auto& entry : entries.entries()) {
        if (selection && nsWwnToId(entry.portWwn) < 0)
            continue;
        auto& node = list.addBare();
        set(session, node, ZORVANT_NODE_PORTWWN_ID, wwnText(entry.portWwn));
        if (!selection)
            continue;
        for (const auto& wanted : selection->properties) {
            const MOX_Property empty{wanted->id};
            if (!find(node, *wanted->id))
                check(MOX_AddProperty(session, &node, &empty));
        }
        check(GetNodeInstance(session, node, entry));
    }
    return list.finish(IfNone::NoEntries);
}

// Adds properties only for what the device has registered.
void mox_CreateDeviceInstance(MOX_Session* session, MOX_Instance& device, std::string_view portRecord)
{
    constexpr size_t countPlace = 16;
    constexpr uint16_t fc4Types = 1, supportedSpeed = 2, currentSpeed = 3, frameSize = 4;
    RecordReader record(portRecord);
    const uint32_t count = record.at(countPlace).u32();
    forEachAttribute(record, count, [&](uint16_t type, std::string_view bytes) {
        RecordReader value(bytes);
        if (type == fc4Types) {
            uint32_t words[8];
            std::ranges::generate(words, [&] { return value.u32(); });
            set(session, device, ZORVANT_DEVICE_SUPPORTEDFC4TYPES_ID, wordsFor<256>(nsFC4sToStrEx, words));
        } else if (type == supportedSpeed) {
            set(session, device, ZORVANT_DEVICE_MAXSPEED_ID, value.u32() & 0xffff);
        } else if (type == currentSpeed) {
            set(session, device, ZORVANT_DEVICE_SPEED_ID, value.u32() & 0xffff);
        } else if (type == frameSize) {
            set(session, device, ZORVANT_DEVICE_SUPPORTEDMAXIMUMTRANSMISSIONUNIT_ID, value.u32() & 0xffff);
        }
    });
}

} // namespace

MOX_Result mox_GetNodeInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const auto wwn = mox_ValidateNodeInstance({session, *instance, MOX_OP_NONE});
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    if (!wwn)
        request.refuse(badPortWwn(MOX_AREA_FC_ROUTE));
    const int portId = nsWwnToId(wwn->data());
    if (portId < 0)
        request.refuse(platformError(portId, "Failed to extract Id from port wwn", MOX_ERROR, MOX_AREA_FC_ROUTE));
    NsEntry entry{};
    if (nsGetEntryByPid(portId, NS_EXACT, &entry) != 0)
        request.refuse(platformError(portId, "No node found", MOX_ERROR, MOX_AREA_FC_ROUTE));
    return GetNodeInstance(session, *instance, entry);
}

MOX_Result mox_EnumerateNodeInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                         MOX_InstanceList* out)
{
    return enumerateNodes(session, targetWwn, nullptr, out);
}

MOX_Result mox_EnumerateSelectedNodeInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                              MOX_InstanceList* out, MOX_Instance* selection)
{
    return enumerateNodes(session, targetWwn, selection, out);
}

MOX_Result mox_EnumerateNodeAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                const MOX_ClassId* associated, MOX_Instance* instance,
                                                MOX_InstanceList* out)
{
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES);
    if (!matchesWord(associated->name, "ConnectedDevice", Match::LeadingAnyCase))
        request.refuse(MOX_NOT_SUPPORTED, "Operation not supported");
    ListBuilder list(session, &ZORVANT_DEVICE_ID, targetWwn, out);
    const auto wwn = mox_ValidateNodeInstance(request);
    if (!wwn)
        request.refuse(badPortWwn(MOX_AREA_APPLICATION));
    const auto record = readFdmiRecord(fdmix_getOnePort, wwn->data());
    if (record.status == 0)
        mox_CreateDeviceInstance(session, list.addBare(), record.bytes);
    else if (record.status != FDMI_NONE)
        request.refuse(applicationError(record.status, "FDMI Operation failed."));
    return list.finish(IfNone::NullList);
}

} // namespace mox
