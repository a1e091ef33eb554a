// What is attached to a port of this switch.
#include "platform/application_error.h"
#include "platform/ports/ports.h"
#include "platform/text/addresses.h"
#include "providers/fabric/devices/classes.h"
#include "providers/fabric/devices/devices.h"
#include "providers/fabric/fabric.h"
#include "providers/ports/port_keys.h"
#include "tarix/fabric.h"
#include "tarix/fabric_switches.h"
#include "tarix/port_link.h"

namespace mox {
namespace {

mox_obj_err_t lookupError(const char* text)
{
    return applicationError(-1, text);
}

// The devices behind an F-port trunk are logged in at its master port.
bool carriesDevices(const PortRecord& port)
{
    const bool followsMaster = port.kind & PortRecord::F_TRUNK_MEMBER && !(port.kind & PortRecord::F_TRUNK_MASTER);
    const bool isFPort = port.kind & PortRecord::F_PORT && !(port.flags & PortRecord::NOT_F_PORT);
    return (isFPort && !followsMaster) || port.kind & PortRecord::L_PORT;
}

void describeNeighbour(MOX_Session* session, MOX_Instance& node, int32_t port)
{
    const auto textIfKnown = [](const Wwn& wwn) { return wwn[0] ? wwnText(wwn.data()) : ""; };
    Wwn portName{}, nodeName{};
    bestEffort(fgetNpPortName(switchHandle(), port, portName.data())); // an unknown name is shown as empty
    bestEffort(fgetNpNodeName(switchHandle(), port, nodeName.data()));
    const int domain = ffabGetSwitchID(switchHandle(), nodeName.data());
    const uint32_t address = fabGetIpAddr(domain, SWITCH_ETHERNET);
    set(session, node, ZORVANT_NODE_PORTWWN_ID, textIfKnown(portName));
    set(session, node, ZORVANT_NODE_NODEWWN_ID, textIfKnown(nodeName));
    set(session, node, ZORVANT_NODE_DOMAIN_ID, domain);
    set(session, node, ZORVANT_NODE_IPADDRESS_ID, getIPAddrFromInt(address == UINT32_MAX ? 0 : address));
    set(session, node, ZORVANT_NODE_NODESYMBOLICNAME_ID, textFrom<64>([&](char* name, int size) {
            if (fabGetName(domain, name, size) == -1)
                copyText(name, size, "unresolved");
        }));
}

void addDevices(const ObjectRequest& request, const uint8_t* targetWwn, const uint8_t* portWwn, ListBuilder& list)
{
    const HandedArray<uint32_t> portIds([&](uint32_t** out) { return nsFPnameToIds(portWwn, out); });
    for (const uint32_t portId : portIds.entries()) {
        Wwn device{};
        if (nsIdToWwn(portId, device.data()) != 0) {
            request.reportOperation(lookupError("No connected device found"));
            continue;
        }
        list.add([&](MOX_Instance& node) {
            set(request.session, node, ZORVANT_NODE_PORTWWN_ID, wwnText(device.data()));
            return mox::mox_GetNodeInstance(request.session, targetWwn, &node);
        });
    }
}

} // namespace

MOX_Result mox_GetConnectedNode(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* portObject,
                                const uint8_t portWwn[8], MOX_InstanceList* out)
{
    return guarded([&] {
        ListBuilder list(session, &ZORVANT_NODE_ID, targetWwn, out);
        const ObjectRequest request(session, *portObject, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
        if (!portWwn)
            request.refuse(lookupError("Invalid port wwn"));
        Wwn named;
        std::copy_n(portWwn, named.size(), named.begin());
        const int32_t port = portWithWwn(named);
        const auto* record = usablePort(port);
        if (!record || record->state != PortRecord::ONLINE)
            request.refuse(platformError(0, "Port is offline", MOX_WARNING, MOX_AREA_APPLICATION));
        if (record->kind & PortRecord::E_PORT)
            describeNeighbour(session, list.addBare(), port);
        else if (carriesDevices(*record))
            addDevices(request, targetWwn, portWwn, list);
        return list.finish(IfNone::NoEntries);
    });
}

} // namespace mox
